import { randomUUID } from 'node:crypto'
import type { Id } from '../src/model/fields'
import { Profile } from '../src/model/records'
import type { Caller } from './caller'
import { Refused } from './refused'
import { among, type Rows } from './rows'
import { SocialAccounts } from './social-accounts'
import type { Store } from './store'

/**
 * Whoever turned this setting off is found by nobody, and only their own friends see what they do. A name
 * stays beside what somebody wrote.
 */
export const isOpen = `Account.status <> -1 AND NOT EXISTS (
  SELECT 1 FROM UserSetting WHERE UserSetting.userId = Account.id AND UserSetting.privacy = 0
)`

/** How learners see each other. */
export class People {
  readonly social: SocialAccounts

  constructor(
    private readonly store: Store,
    private readonly profiles: Rows<Profile>,
  ) {
    this.social = new SocialAccounts(store)
  }

  async profileOf(userId: string, appId: Id | undefined): Promise<Profile | undefined> {
    return (await this.profilesOf([userId], appId))[0]
  }

  /**
   * One for each account, in the order of the ids; that of somebody who hasn't studied yet says so. The
   * name is that of the account, whatever the device wrote into the profile.
   */
  async profilesOf(userIds: readonly string[], appId: Id | undefined): Promise<Profile[]> {
    const [isOne, ids] = among('id', userIds)
    const sql = `SELECT id, coalesce(nullif(name, ''), account) AS name FROM Account WHERE ${isOne}`
    const accounts = await this.store.all<{ id: string; name: string }>(sql, ids)
    const names = new Map(accounts.map(({ id, name }) => [id, name]))
    const [isTheirs] = among('userId', userIds)
    const found = await this.profiles.select(`topicId = ? AND ${isTheirs}`, appId, ids)
    const known = new Map(found.map(profile => [profile.userId, profile]))
    return [...new Set(userIds)].flatMap(userId => {
      const userName = names.get(userId)
      if (userName === undefined) return []
      const profile = known.get(userId) ?? Profile.create({ userId, topicId: appId })
      return { ...profile, userName, id: `${userId}_${appId}` }
    })
  }

  async mustExist(userId: string) {
    if (!(await this.store.first('SELECT 1 FROM Account WHERE id = ?', userId))) {
      throw new Refused('impossible', 'There is nobody with this id')
    }
  }

  /** Whether the caller may see what somebody does: the learner, friends of theirs, and all if it is open. */
  async isShown(userId: string, caller: Caller): Promise<boolean> {
    const own = caller.account?.id
    if (userId === own) return true
    const sql = `SELECT 1 FROM Account WHERE id = ? AND (${isOpen} OR EXISTS (
      SELECT 1 FROM Friend WHERE Friend.userId = Account.id AND friendId = ?
    ))`
    if (await this.store.first(sql, userId, own)) return true
    return own !== undefined && (await this.social.friendsOf(userId)).includes(own)
  }

  /** Some learners by chance, each time others: the ids are random, so any place in their order will do. */
  async someIds(count: number, except = ''): Promise<string[]> {
    const start = randomUUID()
    const find = (condition: string, most: number) =>
      this.store.all<{ id: string }>(
        `SELECT id FROM Account WHERE id ${condition} ? AND id <> ? AND ${isOpen} ORDER BY id LIMIT ?`,
        ...[start, except, most],
      )
    const after = await find('>=', count)
    const before = after.length < count ? await find('<', count - after.length) : []
    return [...after, ...before].map(({ id }) => id)
  }
}
