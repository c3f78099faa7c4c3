/*
 * Keeps friendships as one-way rows of `Friend`: the same table gives whom a learner added when
 * searched by `userId`, and who added them when searched by `friendId`. Reads put such ids
 * together and mostly leave profiles to `people`, while `addFriends` runs its checks in a fixed
 * order, then writes one row and notifies the other learner.
 */
import { EditionConfig } from '../../shared/editions/config'
import { UserSocial } from '../../shared/records'
import { Refused } from '../basics/refused'
import { everyone, learners } from '../callers/caller'
import { limitStrangers, notify } from '../data/notices'
import type { Store } from '../store/store'
import { defineMethods } from './method'

const mostFriends = 5000

/**
 * Who is whose friend. Each learner's list is their own: whom Ann adds is told so, and has Ann in the
 * list after adding her too.
 */
export const friends = defineMethods({
  getUserSocial: {
    way: 'read',
    callers: everyone,
    async run(caller, { userId }, { people, store }) {
      const own = await caller.own(userId)
      const friendIds = await addedBy(store, own)
      const followers = 'SELECT userId AS id FROM Friend WHERE friendId = ? ORDER BY since'
      const followerIds = (await store.all<{ id: string }>(followers, own)).map(({ id }) => id)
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
  },
  /** Also friends that were added on other devices. */
  getAllFriends: {
    way: 'read',
    callers: learners,
    async run(caller, { userId, friendIds, appId }, { people }) {
      const own = caller.signedIn(userId).id
      // The set merges the stored friends with those the device sent, so an id in both gives one
      // profile. The learner's own id is removed afterwards, because the device's list could
      // contain it.
      const ids = new Set([...(await people.friendsOf(own)), ...friendIds])
      ids.delete(own)
      return people.profilesOf([...ids], appId, caller)
    },
  },
  addFriends: {
    way: 'write',
    callers: learners,
    storesMore: true,
    async run(caller, { userId, friendId = '' }, context) {
      const { people, store } = context
      const sender = caller.signedIn(userId)
      const own = sender.id
      if (own === friendId) throw new Refused('impossible', 'Nobody is their own friend')
      // This comes before the check for room, so an unknown id is refused as `impossible` even if
      // the list is full.
      await people.mustExist(friendId)
      const known = await addedBy(store, own)
      // Adding the same friend again ends here, before any limit: it succeeds with 5000 friends
      // too, and doesn't count as contacting a stranger.
      if (known.includes(friendId)) return
      if (known.length >= mostFriends) throw new Refused('noRoom', 'The list is full')
      await limitStrangers(context, own, [friendId])
      const time = Date.now()
      const sql = 'INSERT INTO Friend VALUES(?, ?, ?) ON CONFLICT DO NOTHING'
      // An existing row keeps its `since`, and without a new row nobody is notified a second time.
      if (!(await store.run(sql, own, friendId, time))) return
      const delivery = { sender, receivers: [friendId], appId: EditionConfig.appId, time }
      // The receiver is told the id of the learner who added them, not their own.
      await notify(context, delivery, () => ({ event: 'friend', details: { FRIEND_ID: own } }))
    },
  },
  getRandomPlayers: {
    way: 'read',
    callers: everyone,
    maxPageLength: 200,
    async run(caller, { appId, count }, { people }) {
      const ids = await people.someIds(count, caller.account?.id)
      return people.profilesOf(ids, appId, caller)
    },
  },
})

/** Without friends from the social network. */
async function addedBy(store: Store, userId: string) {
  const sql = 'SELECT friendId AS id FROM Friend WHERE userId = ? ORDER BY since'
  return (await store.all<{ id: string }>(sql, userId)).map(({ id }) => id)
}
