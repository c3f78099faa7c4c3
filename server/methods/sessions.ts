import { dayMs } from '../../shared/basics/day'
import { Permission, Profile, UserInfo } from '../../shared/records'
import { AccountStatus } from '../../shared/records/codes'
import { type Account, type Caller, type NewSession, permissionsOf } from '../callers/caller'
import { adoptVotes } from '../callers/guest-votes'
import { addMemberships } from '../data/memberships'
import { isClockSteady } from '../store/steady-clock'
import type { Store } from '../store/store'
import type { ServiceContext } from './context'

/** New sessions of one account in a quarter of an hour. */
const mostSessions = 100
/** Devices may be without a network for months. */
const sessionTimeoutMs = 400 * dayMs

/** Begins a new session and ends the one before, which somebody may have read on a shared device. */
export async function openSession(
  caller: Caller,
  id: string,
  { id: session, device }: NewSession,
  context: ServiceContext,
) {
  const { rateLimits, store } = context
  await adoptVotes(store, caller.session, id)
  await endSession(store, caller.session)
  await rateLimits.count(`sessions of ${id}`, mostSessions)
  await store.put('Session', { id: session, userId: id, usedAt: store.now() }, 'id')
  await endUnused(store, id)
  await store.put('TrustedDevice', { userId: id, device, time: Date.now() }, 'userId', 'device')
  const latest = 'SELECT device FROM TrustedDevice WHERE userId = ? ORDER BY time DESC LIMIT 50'
  await store.run(
    `DELETE FROM TrustedDevice WHERE userId = ? AND device NOT IN (${latest})`,
    id,
    id,
  )
  caller.entered = id
  return toUser((await store.first<Account>('SELECT * FROM Account WHERE id = ?', id))!, context)
}

/** Ends the account's sessions that nobody uses any more. Their devices are told so, if they ever come back. */
async function endUnused(store: Store, userId: string) {
  if (!(await isClockSteady(store))) return
  const now = Date.now()
  const isUnused = 'userId = ? AND usedAt < ?'
  const ended = await store.all<{ id: string }>(
    `SELECT id FROM Session WHERE ${isUnused} ORDER BY usedAt LIMIT 20`,
    '',
    now - sessionTimeoutMs,
  )
  for (const { id } of ended) await endSession(store, id)
  const sql = `UPDATE Session SET userId = '', usedAt = ? WHERE ${isUnused}`
  await store.run(sql, now, userId, now - sessionTimeoutMs)
}

export async function endSession(store: Store, session: string) {
  await store.run('DELETE FROM Session WHERE id = ?', session)
  for (const table of ['PushDevice', 'GuestSession', 'SourceToken']) {
    await store.run(`DELETE FROM ${table} WHERE session = ?`, session)
  }
}

/** Ends the sessions of all who knew an earlier password, and of lost devices. */
export async function endOthers(store: Store, userId: string, session = '') {
  await store.run("UPDATE Session SET userId = '' WHERE userId = ? AND id <> ?", userId, session)
  // Whoever repeats the sign-up, with the old password, must not get the account in response.
  await store.run('DELETE FROM RequestReply WHERE userId = ?', userId)
}

/** The account as its own learner sees it. */
export async function toUser(account: Account, { people, store, tables }: ServiceContext) {
  const { id, status } = account
  // An account from a social network has no name until its owner chooses one.
  const name = account.account === id ? '' : account.account
  const user = UserInfo.create({ id, account: name, status, loggedIn: true })
  // The app shows that the account is locked and logs out; it needs no more for that.
  if (status === AccountStatus.locked) return user
  user.name = account.name
  user.email = account.email
  user.facebookId = (await people.social.idOf(id)) ?? ''
  user.privacy = account.privacy
  user.userType = account.userType
  user.permission = Permission.create({ id, codes: permissionsOf(account) })
  for (const profile of await tables.profiles.select('userId = ?', id)) {
    if (profile.topicId) user.profiles.set(profile.topicId, Profile.copy(profile))
  }
  return addMemberships(store, user)
}
