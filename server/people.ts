import type { Id } from '../src/model/fields'
import { Profile } from '../src/model/records'
import { among, type Rows } from './rows'
import type { Store } from './store'

/** How learners see each other. */
export class People {
  constructor(
    private readonly store: Store,
    private readonly profiles: Rows<Profile>,
  ) {}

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
}
