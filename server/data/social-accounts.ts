/*
 * Links accounts to ids of a social network and keeps the friend list of each by those ids. The
 * list also holds friends without an account here: friendsOf() joins both tables when asked, so a
 * friend who connects later appears without the list being written again.
 */
import type { SocialPerson } from '../outside/social-network'
import type { Store } from '../store/store'

/** Which accounts belong to which people of the social network, and their friends there. */
export class SocialAccounts {
  constructor(private readonly store: Store) {}

  async userOf(socialId: string) {
    const sql = 'SELECT userId FROM SocialAccount WHERE socialId = ?'
    return (await this.store.first<{ userId: string }>(sql, socialId))?.userId
  }

  async idOf(userId: string) {
    const sql = 'SELECT socialId FROM SocialAccount WHERE userId = ?'
    return (await this.store.first<{ socialId: string }>(sql, userId))?.socialId
  }

  async connect(userId: string, { id, friendIds }: SocialPerson) {
    const { store } = this
    await store.put('SocialAccount', { socialId: id, userId }, 'userId')
    // Without a list the stored friends stay, whereas an empty list clears them.
    if (!friendIds) return
    await store.run('DELETE FROM SocialFriend WHERE userId = ?', userId)
    // A friend named twice gets one row.
    const rows = [...new Set(friendIds)].map(friendId => [userId, friendId])
    await store.runAll('INSERT INTO SocialFriend VALUES(?, ?)', rows)
  }

  /** Only those who use the app with that account too. */
  async friendsOf(userId: string) {
    const sql = `SELECT SocialAccount.userId AS id FROM SocialFriend
      JOIN SocialAccount ON SocialAccount.socialId = SocialFriend.socialId
      WHERE SocialFriend.userId = ?`
    return (await this.store.all<{ id: string }>(sql, userId)).map(({ id }) => id)
  }
}
