import { randomUUID } from 'node:crypto'
import { PlayerState } from '../../shared/learning/challenges'
import { Profile } from '../../shared/records'
import { AccountStatus } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import { Refused } from '../basics/refused'
import { type Caller, shownName } from '../callers/caller'
import type { RecordTable } from '../store/record-table'
import { among } from '../store/sql'
import type { Store } from '../store/store'
import { SocialAccounts } from './social-accounts'

/**
 * Whoever turned this setting off is found by nobody, and only their own friends see what they do. A name
 * stays beside what somebody wrote.
 */
export const isOpen = `Account.status <> ${AccountStatus.locked} AND NOT EXISTS (
  SELECT 1 FROM UserSetting WHERE UserSetting.userId = Account.id AND UserSetting.privacy = 0
)`

/** Whether an account has somebody as a friend, in the app or in the social network. Takes their id twice. */
const hasFriend = `(EXISTS (
  SELECT 1 FROM Friend WHERE Friend.userId = Account.id AND friendId = ?
) OR EXISTS (
  SELECT 1 FROM SocialFriend JOIN SocialAccount ON SocialAccount.socialId = SocialFriend.socialId
  WHERE SocialFriend.userId = Account.id AND SocialAccount.userId = ?
))`

/** Whether an account's activity is visible: to its learner, to friends, and to all if it is open. Takes the three values of `viewer`. */
const isShownTo = `(${isOpen} OR Account.id = ? OR ${hasFriend})`
const viewer = ({ account }: Caller) => [account?.id, account?.id, account?.id]

/** In characters, of a profile: it holds ids and a name that isn't shown. */
const longestText = 200

const isPlayed = `state = ${PlayerState.done}`

/** How learners see each other. */
export class People {
  readonly social: SocialAccounts

  constructor(
    private readonly store: Store,
    private readonly profiles: RecordTable<Profile>,
  ) {
    this.social = new SocialAccounts(store)
  }

  /**
   * The profile of each account, in the order of the ids. It only has a name if the learner hasn't studied yet, or
   * isn't shown to the caller (`privacy` is 0). The name is the account's, whatever a device has written into the
   * profile.
   */
  async profilesOf(
    userIds: readonly string[],
    appId: Id | undefined,
    caller: Caller,
  ): Promise<Profile[]> {
    const [isOne, ids] = among('id', userIds)
    const sql = `SELECT id, ${shownName} AS name,
      CASE WHEN ${isShownTo} THEN 1 ELSE 0 END AS isShown FROM Account WHERE ${isOne}`
    const accounts = await this.store.all<{ id: string; name: string; isShown: number }>(
      sql,
      ...viewer(caller),
      ids,
    )
    const byId = new Map(accounts.map(account => [account.id, account]))
    const [isTheirs] = among('userId', userIds)
    const isAsked = `topicId = ? AND ${isTheirs}`
    const found = await this.profiles.selectShort(longestText, isAsked, appId, ids)
    const known = new Map(found.map(profile => [profile.userId, profile]))
    return [...new Set(userIds)].flatMap(userId => {
      const account = byId.get(userId)
      if (!account) return []
      const profile = account.isShown ? known.get(userId) : undefined
      const { name: userName, isShown: privacy } = account
      const own = { userId, userName, privacy, topicId: appId, id: `${userId}_${appId}` }
      return { ...(profile ?? Profile.create()), ...own }
    })
  }

  /** The friends whom somebody has added, here or in the social network. */
  async friendsOf(userId: string): Promise<string[]> {
    const sql = 'SELECT friendId AS id FROM Friend WHERE userId = ? ORDER BY since'
    const added = await this.store.all<{ id: string }>(sql, userId)
    return [...new Set([...added.map(({ id }) => id), ...(await this.social.friendsOf(userId))])]
  }

  /** Those of the others who have this learner as a friend. */
  async whoKnow(userId: string, others: readonly string[]): Promise<Set<string>> {
    const [isOne, ids] = among('id', others)
    const sql = `SELECT id FROM Account WHERE ${isOne} AND ${hasFriend}`
    const found = await this.store.all<{ id: string }>(sql, ids, userId, userId)
    return new Set(found.map(({ id }) => id))
  }

  /** Those of the others with whom this learner has played a challenge to its end. */
  async whoPlayedWith(userId: string, others: readonly string[]): Promise<Set<string>> {
    const [isRival, ids] = among('competitorId', others)
    const [isHost] = among('hostId', others)
    const sql = `SELECT competitorId AS id FROM ChallengePair WHERE hostId = ? AND ${isRival} AND ${isPlayed}
      UNION SELECT hostId AS id FROM ChallengePair WHERE competitorId = ? AND ${isHost} AND ${isPlayed}`
    const found = await this.store.all<{ id: string }>(sql, userId, ids, userId, ids)
    return new Set(found.map(({ id }) => id))
  }

  async exists(userId: string) {
    return (await this.store.first('SELECT 1 FROM Account WHERE id = ?', userId)) !== undefined
  }

  /** Those of the ids that belong to an account, in their order. */
  async thoseOf(userIds: readonly string[]): Promise<string[]> {
    const [isOne, ids] = among('id', userIds)
    const found = await this.store.all<{ id: string }>(`SELECT id FROM Account WHERE ${isOne}`, ids)
    const there = new Set(found.map(({ id }) => id))
    return userIds.filter(id => there.has(id))
  }

  async mustExist(userId: string) {
    if (!(await this.exists(userId))) {
      throw new Refused('impossible', 'There is nobody with this id')
    }
  }

  /** Whether the caller may see what somebody does. */
  async isShown(userId: string, caller: Caller): Promise<boolean> {
    const sql = `SELECT 1 FROM Account WHERE id = ? AND ${isShownTo}`
    return (await this.store.first(sql, userId, ...viewer(caller))) !== undefined
  }

  /** Some learners by chance, each time others: the ids are random, so any place in their order will do. */
  async someIds(count: number, except = ''): Promise<string[]> {
    const start = randomUUID()
    const find = (condition: string, most: number) =>
      this.store.all<{ id: string }>(
        `SELECT id FROM Account WHERE id ${condition} ? AND id <> ? AND ${isOpen} ORDER BY id LIMIT ?`,
        start,
        except,
        most,
      )
    const after = await find('>=', count)
    const before = after.length < count ? await find('<', count - after.length) : []
    return [...after, ...before].map(({ id }) => id)
  }
}
