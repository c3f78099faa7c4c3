import { UserSocial } from '../src/model/records'
import { Attempts } from './attempts'
import { reads, type ServiceContext, writes } from './methods'
import { Refused } from './refused'

/** New friends in a quarter of an hour: each gets a notice. */
const mostNew = 50
const mostFriends = 5000
const mostSuggested = 200

/**
 * Who is whose friend. Each learner's list is their own: whom Ann adds is told so, and has Ann in the
 * list after adding her too.
 */
export function friends({ live, store, people }: ServiceContext) {
  live.offer('presence', {
    isOpenTo: (userId, caller) => people.isShown(userId, caller),
    current: userId => live.presence.of(userId),
  })
  const attempts = new Attempts(store)

  async function idsOf(wanted: 'friendId' | 'userId', by: 'friendId' | 'userId', id: string) {
    const sql = `SELECT ${wanted} AS id FROM Friend WHERE ${by} = ? ORDER BY since`
    return (await store.all<{ id: string }>(sql, id)).map(row => row.id)
  }

  return {
    ...reads({
      async getUserSocial(caller, { userId }) {
        const own = await caller.own(userId)
        const friendIds = await idsOf('friendId', 'userId', own)
        const followerIds = await idsOf('userId', 'friendId', own)
        const facebookFriendIds = await people.social.friendsOf(own)
        const lastUpdate = Date.now()
        return UserSocial.create({
          id: own,
          friendIds,
          followedIds: friendIds,
          followerIds,
          facebookFriendIds,
          lastUpdate,
        })
      },
      /** Also friends that were added on other devices. */
      async getAllFriends(caller, { userId, friendIds, appId }) {
        const own = caller.signedIn(userId).id
        const known = [idsOf('friendId', 'userId', own), people.social.friendsOf(own)]
        const ids = new Set([...(await Promise.all(known)).flat(), ...friendIds])
        ids.delete(own)
        return people.profilesOf([...ids], appId, caller)
      },
      async getRandomPlayers(caller, { appId, count }) {
        const ids = await people.someIds(
          Math.min(Math.max(count, 0), mostSuggested),
          caller.account?.id,
        )
        return people.profilesOf(ids, appId, caller)
      },
    }),

    ...writes({
      async addFriends(caller, { userId, friendId = '' }) {
        const own = caller.signedIn(userId).id
        if (own === friendId) throw new Refused('impossible', 'Nobody is their own friend')
        await people.mustExist(friendId)
        const known = await idsOf('friendId', 'userId', own)
        if (known.includes(friendId)) return
        if (known.length >= mostFriends) throw new Refused('impossible', 'The list is full')
        await attempts.count(`friends of ${own}`, mostNew)
        const sql = 'INSERT INTO Friend VALUES(?, ?, ?) ON CONFLICT DO NOTHING'
        await store.run(sql, own, friendId, Date.now())
      },
    }),
  }
}
