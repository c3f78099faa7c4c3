import { KeptText, UserInfo } from '../../../shared/records'
import { AccountStatus } from '../../../shared/records/codes'
import { text } from '../../../shared/texts'
import { appId } from '../../core/edition'
import { fire, on } from '../../core/events'
import {
  beginAsGuest,
  beginSession,
  currentUser,
  displayName,
  isGuest,
  isLoggedIn,
  perSession,
  session,
  userId,
} from '../../core/session'
import { ui, withLoading } from '../../core/ui'
import { network } from '../../device/network'
import { preferences } from '../../device/preferences'
import { updateApp } from '../../device/store'
import { ask, connect } from '../../remote'
import { connection } from '../../remote/connection'
import { learner } from '../learner/learner'
import { keepMemberships, recallMemberships } from '../learner/memberships'
import { loadFriends } from '../people/friends'
import { databases } from '../sync/databases'
import { findWaiting } from '../sync/waiting'
import { eraseLearner, isDeleted } from './deleted-account'
import {
  endSessions,
  guestId,
  hasLeft,
  keepingSession,
  leaveSession,
  readAgain,
  sessionId,
} from './device-session'
import { type MarkField, refuse } from './failure'
import { adoptDeviceSettings, offerGuestData } from './guest-data'
import { tellDevice } from './push-device'
import { refreshSocialFriends } from './social-friends'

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
  if (isLoggedIn()) sayHello()
  void meetService()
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

/**
 * Logs out. Changes that the service doesn't have yet are sent after the next sign-in; `agree` is asked
 * about them first and may refuse. Returns whether the learner was logged out.
 */
export async function logOut(agree = async (_waiting: readonly string[]) => true) {
  const [{ hasUnsent }, { sendUnsent }] = await Promise.all([
    import('../people/unsent'),
    import('../people/talk'),
  ])
  const upload = async () => {
    await sendUnsent()
    await learner().synchronise()
  }
  await withLoading(() => atMost(10, upload().catch(console.warn)))
  const waiting = await findWaiting(learner().owner)
  if (await hasUnsent(userId())) waiting.push(text('unsentMessages'))
  if (waiting.length && !(await agree(waiting))) return false
  await leave()
  return true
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

async function leave() {
  await forgetLogin()
  await withLoading(endHere)
  await greet()
}

async function endHere() {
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

const locking = perSession(() => ({ hasBegun: false }))

async function moveDraftsTo(id: string) {
  const { moveDrafts } = await import('../people/unsent')
  await moveDrafts(await guestId(), id)
}

/** Logs out of an account that the service has locked or deleted, and says which. */
export async function lockOut() {
  const own = locking()
  if (own.hasBegun) return
  own.hasBegun = true
  const id = userId()
  const hasGone = isLoggedIn() && (await isDeleted(id))
  await leave()
  if (hasGone) await eraseLearner(id)
  await ui.ask({ text: text(hasGone ? 'accountDeleted' : 'accountLocked'), buttons: [text('ok')] })
}

/** Continues as the user who signed in. If the sign-in was refused, says why. */
export async function accept(
  user: UserInfo | undefined,
  next: string,
  { isNew = false, markField }: { isNew?: boolean; markField?: MarkField } = {},
): Promise<boolean> {
  if (!user?.id) return refuse(user?.loginResult, markField)
  user.loggedIn = true
  const { isLost, user: before } = session()
  await remember(user, next)
  if (isGuest(before)) await moveDraftsTo(user.id).catch(console.warn)
  connect({ session: next })
  beginSession(user)
  learner().beginSignedIn(isNew)
  if (isLost && !isNew && before.id !== user.id) session().lostId = before.id
  await greet()
  sayHello()
  return true
}

const sayHello = () => ui.toast(text('hello', displayName()))

/** Stores the account that the app starts with next time. There is only one. */
export async function remember(user: UserInfo, session = connection.session) {
  const store = databases().account.store(UserInfo)
  await databases().account.write(
    store.removing('true'),
    store.saving([user]),
    keepingSession(session),
  )
}

/** Applies the learner's settings and profile, and notifies the rest of the app of the login. */
async function greet() {
  const data = learner()
  if (isLoggedIn()) void preferences.set('signedInAs', currentUser().account || displayName())
  await Promise.all([data.settings.apply(), data.profiles.apply()])
  data.remind()
  void tellDevice()
  fire('OnLoginEvent')
}

/** Waits for the work, but no longer than this. The work itself continues in the background. */
export const atMost = (seconds: number, work: Promise<void>) =>
  Promise.race([work, new Promise(resolve => setTimeout(resolve, seconds * 1000))])

/** After a sign-in, waits until the home screen knows what is due today. Everything else arrives in the background. */
export async function settleIn(): Promise<void> {
  const waiting = new AbortController()
  const isUsable = new Promise<void>(resolve =>
    on('LearnerDataChangedEvent', resolve, waiting.signal),
  )
  await withLoading(() => atMost(5, Promise.race([meetService(), isUsable])))
  waiting.abort()
}

/** Loads the account from the service and synchronises the learner's data. */
export async function meetService(): Promise<void> {
  if (!isLoggedIn()) return
  const own = session()
  const data = learner()
  try {
    const { result: user } = await ask('getUserInfoForDevice', { userId: userId(), appId: appId() })
    if (own.signal.aborted) return
    if (user?.status === AccountStatus.locked) return lockOut()
    if (user) {
      own.user = Object.assign(user, { loggedIn: true })
      keepMemberships(user).catch(console.warn)
      await data.profiles.apply()
    }
  } catch (error) {
    console.warn(error)
  }
  void refreshSocialFriends().catch(console.warn).then(loadFriends).catch(console.warn)
  await data.synchronise()
  await adoptDeviceSettings(data)
  if (own.signal.aborted) return
  void offerGuestData(data)
}
