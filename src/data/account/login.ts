import { within } from '../../../shared/basics/within'
import { UserInfo } from '../../../shared/records'
import { AccountStatus } from '../../../shared/records/codes'
import { text } from '../../../shared/texts'
import { appId } from '../../core/edition'
import { on } from '../../core/events'
import { beginSession, isGuest, isLoggedIn, perSession, session, userId } from '../../core/session'
import { ui, withLoading } from '../../core/ui'
import { ask, connect } from '../../remote'
import { connection } from '../../remote/connection'
import { learner } from '../learner/learner'
import { keepMemberships } from '../learner/memberships'
import { loadFriends } from '../people/friends'
import { databases } from '../sync/databases'
import { findWaiting } from '../sync/waiting'
import { endHere, forgetLogin, greet, sayHello } from './account'
import { eraseLearner, isDeleted } from './deleted-account'
import { guestId, keepingSession } from './device-session'
import { type MarkField, refuse } from './failure'
import { adoptDeviceSettings, offerGuestData } from './guest-data'
import { refreshSocialFriends } from './social-friends'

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

async function moveDraftsTo(id: string) {
  const { moveDrafts } = await import('../people/unsent')
  await moveDrafts(await guestId(), id)
}

/** Stores the account that the app starts with next time. There is only one. */
export async function remember(user: UserInfo, session = connection.session) {
  const store = databases().account.store(UserInfo)
  await databases().account.write(
    store.removing('true'),
    store.saving([user]),
    keepingSession(session),
  )
}

/** After a sign-in, waits until the home screen knows what is due today. Everything else arrives in the background. */
export async function settleIn(): Promise<void> {
  const waiting = new AbortController()
  const isUsable = new Promise<void>(resolve =>
    on('LearnerDataChangedEvent', resolve, waiting.signal),
  )
  await withLoading(() => within(5000, Promise.race([meetService(), isUsable]), undefined))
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
  await withLoading(() => within(10_000, upload().catch(console.warn), undefined))
  const waiting = await findWaiting(learner().owner)
  if (await hasUnsent(userId())) waiting.push(text('unsentMessages'))
  if (waiting.length && !(await agree(waiting))) return false
  await leave()
  return true
}

async function leave() {
  await forgetLogin()
  await withLoading(endHere)
  await greet()
}

const locking = perSession(() => ({ hasBegun: false }))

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
