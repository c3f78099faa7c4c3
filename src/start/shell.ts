import type { Id } from '../../shared/records/fields'
import { fire } from '../core/events'
import { panels } from '../core/panels'
import { parked } from '../core/parked'
import { currentPlace, goTo } from '../core/places'
import { isLoggedIn } from '../core/session'
import { app } from '../device/app'
import { notifications } from '../device/notifications'
import { push } from '../device/push'
import { closeMenu } from '../frame/menu'
import { dialogStack } from '../widgets/dialogs/dialog-stack'

declare global {
  interface Window {
    onRegisteredNotification(token: string): void
    onNotification(message: unknown): void
    onLocalNotification(notice: { data?: unknown } | undefined): void
    handleOpenURL(link: string): void
  }
}

/**
 * Defines the functions that the phone app and its plug-ins call. They may be called before the app is
 * ready, so values are stored in `parked` until `openParked` uses them.
 */
export function listenToShell() {
  window.onRegisteredNotification = token => {
    if (parked.pushToken || !token) return
    parked.pushToken = token
    fire('PushTokenEvent')
  }
  window.onNotification = message => {
    // Delayed, since the live connection has usually delivered the message already.
    if (cameWhileOpen(message)) setTimeout(() => isLoggedIn() && void lookForNotices(), 3000)
  }
  window.onLocalNotification = notice => {
    parked.notificationView = viewOf(notice?.data)
    openParked()
  }
  window.handleOpenURL = link => {
    parked.link = link
    openParked()
  }
  // In a browser, the link is the page's own address.
  if (readSharedQuestion(globalThis.location?.href ?? '')) parked.link = location.href
  void notifications.onTap(data => window.onLocalNotification({ data }))
  push
    .listen(
      token => window.onRegisteredNotification(token),
      message => window.onNotification(message),
    )
    .catch(console.warn)
  void app.onLink(link => window.handleOpenURL(link))
}

const lookForNotices = async () => (await import('./news')).countNotices().catch(console.warn)

/** Opens the link or the reminder that the learner has tapped, as soon as there is a screen. */
export function openParked() {
  if (!currentPlace()) return
  if (parked.notificationView) {
    parked.notificationView = ''
    closeMenu()
    dialogStack.closeAll()
    goTo({ name: 'calendar' })
  }
  const shared = readSharedQuestion(parked.link)
  if (shared) {
    parked.link = ''
    // Otherwise a reload would open it again.
    if (readSharedQuestion(location.href)) {
      history.replaceState(history.state, '', location.pathname)
    }
    panels.sharedQuestion(new Map([[shared.databaseCode, shared.cardIds]]), shared.gameType)
  }
}

/**
 * Reads a link to shared questions, like "…question12-34database2gametype3". Messengers and social
 * networks append their own parameters.
 */
export function readSharedQuestion(link: string) {
  const [, ids, code, type] = /question([\d-]+)database(\d+).*gametype(\d+)(?!\w)/.exec(link) ?? []
  const cardIds: Id[] = ids?.split('-').filter(Boolean) ?? []
  if (!cardIds.length) return undefined
  return { cardIds, databaseCode: Number(code), gameType: Number(type) }
}

/** Whether a push message arrived while the app was open and contains a JSON object. */
export function cameWhileOpen(payload: unknown) {
  const message = asObject(payload)
  const isOpen = asObject(message?.additionalData)?.foreground === true
  return isOpen && typeof message?.message === 'string' && asObject(message.message) !== undefined
}

/** The screen to open, from the data of a reminder that the learner tapped. */
export function viewOf(data: unknown) {
  const view = typeof data === 'string' ? asObject(data)?.view : undefined
  return typeof view === 'string' ? view : ''
}

function asObject(value: unknown): Record<string, unknown> | undefined {
  try {
    const object = typeof value === 'string' ? JSON.parse(value) : value
    return object && typeof object === 'object' && !Array.isArray(object) ? object : undefined
  } catch {
    return undefined
  }
}
