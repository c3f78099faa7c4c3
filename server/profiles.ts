/*
 * Answers calls about a learner's settings, notes and profiles, through handlers grouped by
 * `reads`, `writes` and `once`. Settings, notes and a learner's own profiles are selected by the
 * learner's id, whereas what others see is put together by `people.profilesOf`. A search runs in
 * two steps, first for the exact account name and then by words, and hands the ids of both to that
 * same method. Whatever is saved goes through `rows.save`.
 */
import { EditionConfig } from '../src/model/edition'
import { once, reads, type ServiceContext, writes } from './methods'
import { isOpen } from './people'

/**
 * Limits the search by words only; accounts with exactly the name asked for come on top of it.
 */
const mostFound = 50

/** Settings and notes, which only their learner sees, and the profile that others see too. */
export function profiles({ store, tables, rows, people, words }: ServiceContext) {
  const { notes, settings, profiles } = tables

  return {
    ...reads({
      getUserSetting: async (caller, { userId, since }) =>
        (await rows.changed(caller, settings, userId, since))[0],
      async getNoteFromServer(caller, { cardId, appId, userId }) {
        const own = await caller.own(userId)
        return (
          await notes.select('userId = ? AND appId = ? AND cardId = ?', own, appId, cardId)
        )[0]
      },
      async getUserProfiles(caller, { userId, appId, since }) {
        const changed = await rows.changed(caller, profiles, userId, since)
        // `rows.changed` isn't told the app here, so other apps' profiles are dropped afterwards.
        // A profile keeps its app in `topicId`.
        return changed.filter(profile => profile.topicId === appId)
      },
      getProfile: async (caller, { userId = '', appId }) =>
        (await people.profilesOf([userId], appId, caller))[0],
      async getFriendProfiles(caller, { userId, friendIds, appId }) {
        await caller.own(userId)
        return people.profilesOf(friendIds, appId, caller)
      },
      async findProfiles(caller, { userId, search = '' }) {
        const own = await caller.own(userId)
        const isFound = `Account.id <> ? AND ${isOpen}`
        const byAccount = `SELECT id FROM Account WHERE lower(account) = lower(?) AND ${isFound}`
        const named = await store.all<{ id: string }>(byAccount, search.trim(), own)
        const isOther = `EXISTS (SELECT 1 FROM Account WHERE Account.id = SearchWord.id AND ${isFound})`
        const found = await words.find('account', search, mostFound, isOther, own)
        // The exact match stands first because `profilesOf` keeps the order of the ids, and an
        // account found both ways appears once.
        return people.profilesOf(
          [...named.map(({ id }) => id), ...found],
          EditionConfig.appId,
          caller,
        )
      },
    }),

    ...writes({
      updateUserSetting: (caller, { records }) => rows.save(caller, records),
      saveNote: (caller, { note }) => rows.save(caller, [note]),
    }),

    ...once({
      updateProfiles: (caller, { records }) => rows.save(caller, records),
    }),
  }
}
