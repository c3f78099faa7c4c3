import { appId } from '../../core/edition'
import { fire, on } from '../../core/events'
import { panels } from '../../core/panels'
import { parked } from '../../core/parked'
import {
  beginAsGuest,
  beginSession,
  currentUser,
  displayName,
  isGuest,
  isLoggedIn,
  session,
  userId,
} from '../../core/session'
import { ui, withLoading } from '../../core/ui'
import { network } from '../../device/network'
import { platform } from '../../device/platform'
import { social } from '../../device/social'
import { updateApp } from '../../device/store'
import { laterThan } from '../../model/basics/merge'
import { newUuid } from '../../model/basics/uuid'
import { AppConstants } from '../../model/edition'
import { isEmail, isPassword, isUserName } from '../../model/people/checks'
import { DeviceInfo, Profile, UserInfo } from '../../model/records'
import { refusals } from '../../model/wire/refusals'
import { ask, type CallFailure, call, connect } from '../../remote'
import { connection } from '../../remote/connection'
import { text } from '../../texts'
import { learner } from '../learner/learner'
import { keepMemberships, recallMemberships } from '../learner/memberships'
import { loadFriends } from '../people/friends'
import { databases } from '../sync/databases'
import { endSessions, guestId, keepingSession, leaveSession, sessionId } from './device-session'
import { adoptDeviceSettings, offerGuestData } from './guest-data'

/** Loaded only by who signs in. */
const passwordValue = async (account: string, password: string) =>
  (await import('./password')).passwordValue(account, password)

/** Goes on as the learner who used the app last, or as a guest. Needs no network. */
export async function restoreUser(): Promise<void> {
  // Without the account the app still serves a guest.
  const stored = databases()
    .account.store(UserInfo)
    .load('true LIMIT 1')
    .catch((): UserInfo[] => [])
  connect({
    session: await sessionId(),
    isOnline: () => network.isOnline,
    settle: endSessions,
    update: updateApp,
  })
  beginAsGuest(await guestId())
  const forever = new AbortController().signal
  endLate()
  on('OnlineAgainEvent', endLate, forever)
  on('OnlineAgainEvent', () => void learner().synchronise(), forever)
  on('PushTokenEvent', () => void tellDevice(), forever)
  const [user] = await stored
  if (user) {
    await recallMemberships(user).catch(console.warn)
    beginSession(UserInfo.copy(user, { loggedIn: !isGuest(user) }))
  }
  await greet()
  void meetService()
}

/** Ends the sessions that were left without a network, also for a guest who has nothing else to tell. */
function endLate() {
  if (network.isOnline) endSessions().catch(console.warn)
}

/** Answers whether the learner is signed in now; if not, a toast has said why. */
export async function signIn(account: string, password: string): Promise<boolean> {
  if (!account) return refuse(text('invalidAccountName'))
  if (!password) return refuse(text('invalidPassword'))
  const name = account.trim().toLowerCase()
  try {
    const next = newUuid()
    const user = await call('signIn', {
      session: next,
      account: name,
      password: await passwordValue(name, password),
      appId: appId(),
    })
    if (!(await accept(user, next))) return false
  } catch (error) {
    return failed(error, text('loginFailed', '1'))
  }
  await withLoading(() => atMost(5, meetService()))
  return isLoggedIn()
}

/** Where people sign in with the social network; nothing where the service has none. */
export async function socialPage(): Promise<string | undefined> {
  try {
    const response = await connection.fetch(`${connection.base}tavrin/social`, {})
    return ((await response.json()) as { page?: string }).page
  } catch {
    return undefined
  }
}

/** Signs in with the account of the social network that a token is from; the first time makes one here. */
export async function signInSocially(facebookToken: string): Promise<boolean> {
  const next = newUuid()
  const user = UserInfo.create({ facebookToken, provider: 2 })
  try {
    const args = { session: next, user, friendIds: [], appId: appId() }
    if (!(await accept(await call('loginWith3RD', args), next))) return false
  } catch (error) {
    return failed(error, text('loginFailed', ''))
  }
  await withLoading(() => atMost(5, meetService()))
  return isLoggedIn()
}

/** Lets the learner sign in with the social network too, and finds friends who do. */
export async function connectSocially(facebookToken: string): Promise<boolean> {
  const own = session()
  const user = UserInfo.create({ id: own.user.id, facebookToken })
  try {
    const code = await call('updateUserInfor', { user, fromEditor: true })
    if (code !== 0) return refuse(reasonOf(code))
  } catch (error) {
    return failed(error, text('errorOccurred'))
  }
  if (own.signal.aborted) return false
  await meetService()
  return true
}

/** Friends in the social network may have come to the app meanwhile. */
async function refreshSocialFriends() {
  const own = session()
  const facebookToken = own.user.facebookId && (await social.token())
  if (!facebookToken || own.signal.aborted) return
  const user = UserInfo.copy(own.user, { facebookToken, password: undefined })
  await ask('updateUserInfor', { user, fromEditor: false })
}

export interface Registration {
  account: string
  password: string
  confirmation: string
  name: string
  email: string
}

/** Makes an account and signs in to it; what a guest did here until then goes along. */
export async function signUp(form: Registration): Promise<boolean> {
  const { password } = form
  // Keyboards put a blank behind a word that they complete.
  const account = form.account.trim()
  const email = form.email.replaceAll(' ', '')
  if (!isUserName(account) || account.length < 6) return refuse(text('invalidAccountName'))
  if (!password) return refuse(text('invalidPassword'))
  if (!form.confirmation) return refuse(text('passwordMismatch'))
  if (!isPassword(password)) return refuse(text('invalidPassword'))
  if (password !== form.confirmation) return refuse(text('passwordMismatch'))
  if (!isEmail(email)) return refuse(text('emailInvalid'))

  const before = currentUser()
  const wasGuest = isGuest()
  const user = UserInfo.create({
    id: before.id,
    account,
    password: await passwordValue(account, password),
    name: form.name.trim(),
    email,
  })
  try {
    const { request, next } = attemptOf(JSON.stringify(user))
    const args = { session: next, user, wasSignedIn: before.loggedIn, appId: appId() }
    if (!(await accept(await call('signUp', args, { request }), next))) return false
  } catch (error) {
    return failed(error, text('registerFailed', '1'))
  }
  const data = learner()
  // What could not be taken over is offered again at the next start.
  if (wasGuest) await data.takeOver(before.id!).catch(() => ui.toast(text('errorOccurred')))
  if (!(await data.profiles.current())) {
    await data.profiles.save(data.profiles.blank())
  }
  void meetService()
  return true
}

/** Leaves the account; what is still on its way to the service waits for the next sign-in. */
export async function logOut(): Promise<void> {
  const hideLoading = ui.loading()
  try {
    await atMost(15, learner().synchronise())
    await leaveSession()
  } finally {
    hideLoading()
  }
  beginAsGuest()
  endLate()
  await greet()
}

export interface AccountChanges {
  name: string
  /** Both are given together: the service knows the password only together with the name. */
  account?: string
  password?: string
}

/** Changes what the learner is called, and how an account is signed in to. Guests keep it on the device. */
export async function updateAccount({ name, account, password }: AccountChanges): Promise<boolean> {
  const own = session()
  const { id, userType } = own.user
  // Another device may have changed the name that this one still shows.
  const changes = UserInfo.create({ id, userType, name: name === own.user.name ? '' : name })
  if (isLoggedIn()) {
    if (account) changes.account = account.toLowerCase()
    if (password) changes.password = await passwordValue(account || own.user.account, password)
    try {
      const code = await call('updateUserInfor', { user: changes, fromEditor: true })
      if (code !== 0) return refuse(reasonOf(code))
    } catch (error) {
      return failed(error, text('errorOccurred'))
    }
  }
  if (own.signal.aborted) return false
  const { user } = own
  if (name) user.name = name
  if (changes.account) user.account = changes.account
  await remember(user)
  await renameProfiles()
  return true
}

async function renameProfiles() {
  const { profiles } = learner()
  const userName = displayName()
  const renamed = (await profiles.load()).filter(profile => profile.userName !== userName)
  await profiles.save(
    ...renamed.map(profile =>
      Profile.copy(profile, { userName, lastUpdate: laterThan(profile.lastUpdate) }),
    ),
  )
}

/** Why the service refused a name or a password, by its number. */
const reasons = {
  1: 'usernameExists',
  2: 'usernameNotFound',
  3: 'wrongPassword',
  4: 'accountNameInvalid',
  5: 'accountNotVerified',
} as const

const reasonOf = (code = 0) => text(reasons[code as keyof typeof reasons] ?? 'errorOccurred')

async function accept(user: UserInfo | undefined, next: string): Promise<boolean> {
  if (!user?.id) return refuse(reasonOf(user?.loginResult))
  user.loggedIn = true
  await remember(user, next)
  connect({ session: next })
  beginSession(user)
  await greet()
  ui.toast(text('hello', displayName()))
  return true
}

/** The one account that the app begins with next time. */
async function remember(user: UserInfo, session = connection.session) {
  const store = databases().account.store(UserInfo)
  await databases().account.write(
    store.removing('true'),
    store.saving([user]),
    keepingSession(session),
  )
}

/** Shows the app as this person left it. */
async function greet() {
  const data = learner()
  await Promise.all([data.settings.apply(), data.profiles.apply()])
  data.remind()
  void tellDevice()
  fire('OnLoginEvent')
}

/** Work that goes on by itself when it takes longer: nobody waits minutes for a network that has gone. */
const atMost = (seconds: number, work: Promise<void>) =>
  Promise.race([work, new Promise(resolve => setTimeout(resolve, seconds * 1000))])

/** Hears what the service knows of the account, and brings everything up to date. */
async function meetService(): Promise<void> {
  if (!isLoggedIn()) return
  const own = session()
  const data = learner()
  try {
    const { result: user } = await ask('getUserInfoForDevice', { userId: userId(), appId: appId() })
    if (own.signal.aborted) return
    if (user?.status === -1) return lockOut()
    if (user) {
      own.user = Object.assign(user, { loggedIn: true })
      keepMemberships(user).catch(console.warn)
      await data.profiles.apply()
    }
  } catch (error) {
    if ((error as CallFailure).code === refusals.needsAccount) void offerLogin()
  }
  void refreshSocialFriends().catch(console.warn).then(loadFriends)
  await data.synchronise()
  await adoptDeviceSettings(data)
  if (!own.signal.aborted) void offerGuestData(data)
}

/** The session ended elsewhere, as by a new password. Until the next login nothing reaches the account. */
async function offerLogin() {
  const buttons = [text('login'), text('cancel')]
  if ((await ui.ask({ text: text('sessionEnded'), buttons })) === 0) await panels.login({})
}

async function lockOut() {
  await logOut()
  await ui.ask({ text: text('accountLocked'), buttons: [text('ok')] })
}

/** Push messages reach the device by its token. */
async function tellDevice() {
  if (!parked.pushToken) return
  const info = DeviceInfo.create({
    appVersion: AppConstants.version,
    clientPlatform: platform() === 'android' ? 0 : 1,
    deviceId: await guestId(),
    pushToken: parked.pushToken,
    userId: userId(),
  })
  await ask('updateDeviceInfo', { device: info }).catch(console.warn)
}

let lastAttempt = { form: '', request: '', next: '' }

/** The same registration, sent again since no answer came, must not make a second account. */
function attemptOf(form: string) {
  if (lastAttempt.form !== form) lastAttempt = { form, request: newUuid(), next: newUuid() }
  return lastAttempt
}

function refuse(reason: string): false {
  ui.toast(reason)
  return false
}

/** Being offline has been told by then. */
function failed(error: unknown, message: string): false {
  const { code, problem } = error as CallFailure
  if (code === refusals.tooManyAttempts) return refuse(text('tooManyAttempts'))
  if (problem !== 'offline') ui.toast(message)
  return false
}
