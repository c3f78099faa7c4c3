/*
 * Answers devices that read or store a learner's settings, notes and profiles, and looks up the
 * profiles of other people. Settings and profile changes pass through learnerRows, while lookups
 * of other people end in people.profilesOf, which gets the caller along with the ids. saveProfiles
 * compares the learner's points before and after a write, and only a gain leads on to tellPassed,
 * which picks the friends to notify.
 */
import { EditionConfig } from '../../shared/editions/config'
import type { Profile } from '../../shared/records'
import { type Caller, everyone, learners } from '../callers/caller'
import { notify } from '../data/notices'
import { isOpen } from '../data/people'
import { among } from '../store/sql'
import type { ServiceContext } from './context'
import { defineMethods } from './method'

const mostFound = 50
/** So many friends hear that a learner has passed them. Devices tell the points, which can go up and down. */
const mostPassed = { most: 50, periodMs: 3_600_000 }

/** Settings and notes, which only their learner sees. */
export const settings = defineMethods({
  getUserSetting: {
    way: 'read',
    callers: everyone,
    // The answer is the first changed row, or undefined when the list is empty.
    run: async (caller, { userId, since }, { learnerRows, tables }) =>
      (await learnerRows.changed(caller, tables.settings, userId, since))[0],
  },
  updateUserSetting: {
    way: 'once',
    callers: learners,
    storesMore: true,
    run: (caller, { records }, { learnerRows }) => learnerRows.save(caller, records),
  },
  getNoteFromServer: {
    way: 'read',
    callers: everyone,
    async run(caller, { cardId, appId, userId }, { tables: { notes } }) {
      const own = await caller.own(userId)
      // Devices send it back with their text, so that none takes the place of a newer one.
      caller.mark = await caller.markOf(own)
      // Read after the mark was taken: a note saved in between then comes with a mark older than
      // itself, not with one that covers a text the device hasn't seen.
      return (await notes.select('userId = ? AND appId = ? AND cardId = ?', own, appId, cardId))[0]
    },
  },
  saveNote: {
    way: 'once',
    callers: learners,
    storesMore: true,
    run: (caller, { note }, { learnerRows }) => learnerRows.save(caller, [note]),
  },
})

/** The profile, which others see too. */
export const profiles = defineMethods({
  getUserProfiles: {
    way: 'read',
    callers: everyone,
    async run(caller, { userId, appId, since }, { learnerRows, tables }) {
      const changed = await learnerRows.changed(caller, tables.profiles, userId, since)
      // A profile keeps its edition in topicId, so that is what appId is compared with.
      return changed.filter(profile => profile.topicId === appId)
    },
  },
  updateProfiles: {
    way: 'once',
    callers: learners,
    storesMore: true,
    run: (caller, { records }, { learnerRows }) => learnerRows.save(caller, records),
  },
  getProfile: {
    way: 'read',
    callers: everyone,
    run: async (caller, { userId = '', appId }, { people }) =>
      (await people.profilesOf([userId], appId, caller))[0],
  },
  getFriendProfiles: {
    way: 'read',
    callers: everyone,
    async run(caller, { userId, friendIds, appId }, { people }) {
      await caller.own(userId)
      return people.profilesOf(friendIds, appId, caller)
    },
  },
  findProfiles: {
    way: 'read',
    callers: everyone,
    async run(caller, { userId, search = '' }, { people, store, searchIndex }) {
      const own = await caller.own(userId)
      // Holds a placeholder for the learner's own id, so each statement built from it must bind
      // own after its other values.
      const isFound = `Account.id <> ? AND ${isOpen}`
      const byAccount = `SELECT id FROM Account WHERE lower(account) = lower(?) AND ${isFound}`
      const named = await store.all<{ id: string }>(byAccount, search.trim(), own)
      const isOther = `EXISTS (SELECT 1 FROM Account WHERE Account.id = SearchWord.id AND ${isFound})`
      const found = await searchIndex.find('account', search, mostFound, isOther, own)
      // Exact matches of the account name come first, before at most 50 from the word index.
      const ids = [...named.map(({ id }) => id), ...found]
      return people.profilesOf(ids, EditionConfig.appId, caller)
    },
  },
})

/** Saves profiles, and tells the friends whom the learner has passed in this edition with the new points. */
export async function saveProfiles(
  caller: Caller,
  records: readonly Profile[],
  context: ServiceContext,
) {
  const { learnerRows, store } = context
  const own = caller.signedIn().id
  const sql = 'SELECT max(experience) AS points FROM Profile WHERE userId = ? AND topicId = ?'
  const reached = async () =>
    (await store.first<{ points: number | null }>(sql, own, EditionConfig.appId))?.points ?? 0
  // Must be read before the write, which may replace the row it comes from. Without a profile in
  // this edition, max gives null and the learner starts from 0.
  const earlier = await reached()
  await learnerRows.write(caller, context.tables.profiles, records)
  const experience = await reached()
  if (experience > earlier) await tellPassed(caller, earlier, experience, context)
}

async function tellPassed(
  caller: Caller,
  earlier: number,
  experience: number,
  context: ServiceContext,
) {
  const { people, rateLimits, store } = context
  const { appId } = EditionConfig
  const sender = caller.signedIn()
  const friends = await people.friendsOf(sender.id)
  if (!friends.length) return
  // Anybody can add anybody, so only those count who have added the learner too.
  const [isOne, ids] = among('userId', [...(await people.whoKnow(sender.id, friends))])
  // Both bounds are strict: when the learner goes from 120 to 150 points, a friend with 130 is
  // found, but not one with 120 or 150.
  const isPassed = `topicId = ? AND experience > ? AND experience < ? AND ${isOne}`
  const sql = `SELECT DISTINCT userId FROM Profile WHERE ${isPassed}`
  const passed = await store.all<{ userId: string }>(sql, appId, earlier, experience, ids)
  if (!passed.length) return
  const name = `friends passed by ${sender.id}`
  // The name holds only the sender, so all gains of a learner within the hour draw on the same 50.
  const told = await rateLimits.take(new Map([[name, passed.length]]), mostPassed)
  // If 12 friends were passed and 5 are granted, the first 5 rows hear of it and the others are
  // left out.
  const receivers = passed.slice(0, told.get(name)).map(({ userId }) => userId)
  const delivery = { sender, receivers, appId, time: Date.now() }
  await notify(context, delivery, target => ({ event: 'overtaken', details: { target } }))
}
