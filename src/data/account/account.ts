import { KeptText, UserInfo } from '../../../shared/records'
import { text } from '../../../shared/texts'
import { fire, on } from '../../core/events'
import {
  beginAsGuest,
  beginSession,
  currentUser,
  displayName,
  isGuest,
  isLoggedIn,
  userId,
} from '../../core/session'
import { ui } from '../../core/ui'
import { network } from '../../device/network'
import { preferences } from '../../device/preferences'
import { updateApp } from '../../device/store'
import { connect } from '../../remote'
import { connection } from '../../remote/connection'
import { learner } from '../learner/learner'
import { recallMemberships } from '../learner/memberships'
import { databases } from '../sync/databases'
import { endSessions, guestId, hasLeft, leaveSession, readAgain, sessionId } from './device-session'
import { tellDevice } from './push-device'

/** Continues as the learner who used the app last, or as a guest. Needs no network. */
export async function restoreUser(): Promise<void> {
  // If the account can't be read, the app still works for a guest.
  const stored = storedUser().catch(() => undefined)
  connect({
    session: await sessionId(),
    isOnline: () => network.isOnline,
    beforeRequest: endSessions,
    update: updateApp,
  })
  beginAsGuest(await guestId())
  const forever = new AbortController().signal
  endLate()
  on('OnlineAgainEvent', endLate, forever)
  on('OnlineAgainEvent', () => void learner().synchronise(), forever)
  on('PushTokenEvent', () => void tellDevice(), forever)
  const user = await stored
  if (user) await goOnAs(user)
  await greet()
  if (!isLoggedIn()) return
  sayHello()
  meetService().catch(console.warn)
}

/** Guests don't need this part, so a first visit does without it. */
async function meetService() {
  const login = await import('./login').catch(console.warn)
  await (login ? login.meetService() : learner().synchronise())
}

/** The account that is logged in on this device. A guest has one, too, after choosing a name. */
const storedUser = async () => (await databases().account.store(UserInfo).load('true LIMIT 1'))[0]

/** Whether the learner has logged out in another window, of which this one hears when it is used again. */
export const hasLeftElsewhere = async () => isLoggedIn() && (await storedUser())?.id !== userId()

async function goOnAs(user: UserInfo) {
  await recallMemberships(user).catch(console.warn)
  beginSession(UserInfo.copy(user, { loggedIn: !isGuest(user) }))
  if (await hasLeft()) await endHere()
}

/** Goes on with what another window of the app has changed. Somebody may have logged in or out there. */
export async function meetOtherWindow(): Promise<void> {
  readAgain()
  const [user, device, guest] = [await storedUser(), await sessionId(), await guestId()]
  if (device === connection.session && (user?.id ?? guest) === userId()) {
    const { account = '', name = '' } = user ?? {}
    Object.assign(currentUser(), { account, name })
    const data = learner()
    await Promise.all([data.settings.apply(), data.profiles.apply()])
    data.remind()
  } else {
    connect({ session: device })
    if (user) await goOnAs(user)
    else beginAsGuest(guest)
    await greet()
  }
  fire('LearnerDataChangedEvent')
}

/** Tells the service about log-outs that happened offline, even if a guest is using the app now. */
function endLate() {
  if (network.isOnline) endSessions().catch(console.warn)
}

const endedLogin = KeptText.create({ id: 'ended login' })

/**
 * Whose login this device has lost: some browsers delete the databases, but not the preferences. These are written
 * late, so the name of somebody who has logged out may come back when the browser is killed.
 */
export async function lostLogin() {
  const name = isLoggedIn() ? '' : await preferences.get('signedInAs')
  if (!name) return ''
  const ended = await databases().account.store(KeptText).load('id = ?', [endedLogin.id])
  return ended.length ? '' : name
}

export async function forgetLogin() {
  await preferences.set('signedInAs', '')
  await databases().account.store(KeptText).save([endedLogin]).catch(console.warn)
}

export async function endHere() {
  await leaveSession()
  await forgetGuest().catch(console.warn)
  beginAsGuest()
  endLate()
}

/** Whoever uses the device next doesn't find what was typed before the login, perhaps with an email address. */
async function forgetGuest() {
  const { forgetDrafts } = await import('../people/unsent')
  await forgetDrafts(await guestId())
}

export const sayHello = () => ui.toast(text('hello', displayName()))

/** Applies the learner's settings and profile, and notifies the rest of the app of the login. */
export async function greet() {
  const data = learner()
  if (isLoggedIn()) void preferences.set('signedInAs', currentUser().account || displayName())
  await Promise.all([data.settings.apply(), data.profiles.apply()])
  data.remind()
  void tellDevice()
  fire('OnLoginEvent')
}
