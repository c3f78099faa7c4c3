import { EditionConfig } from '../../src/model/edition'
import { everyone, learners } from '../callers/caller'
import { isOpen } from '../data/people'
import { defineMethods } from './method'

const mostFound = 50

/** Settings and notes, which only their learner sees. */
export const settings = defineMethods({
  getUserSetting: {
    way: 'read',
    callers: everyone,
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
      return (await notes.select('userId = ? AND appId = ? AND cardId = ?', own, appId, cardId))[0]
    },
  },
  saveNote: {
    way: 'write',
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
    async run(caller, { userId, search = '' }, { people, store, words }) {
      const own = await caller.own(userId)
      const isFound = `Account.id <> ? AND ${isOpen}`
      const byAccount = `SELECT id FROM Account WHERE lower(account) = lower(?) AND ${isFound}`
      const named = await store.all<{ id: string }>(byAccount, search.trim(), own)
      const isOther = `EXISTS (SELECT 1 FROM Account WHERE Account.id = SearchWord.id AND ${isFound})`
      const found = await words.find('account', search, mostFound, isOther, own)
      const ids = [...named.map(({ id }) => id), ...found]
      return people.profilesOf(ids, EditionConfig.appId, caller)
    },
  },
})
