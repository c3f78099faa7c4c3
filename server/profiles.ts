import { EditionConfig } from '../src/model/edition'
import { type Desk, once, reads, writes } from './methods'
import { isOpen } from './people'

const mostFound = 50

/** Settings and notes, which only their learner sees, and the profile that others see too. */
export function profiles({ store, tables, rows, people }: Desk) {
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
        return changed.filter(profile => profile.topicId === appId)
      },
      getProfile: (_caller, { userId = '', appId }) => people.profileOf(userId, appId),
      async getFriendProfiles(caller, { userId, friendIds, appId }) {
        await caller.own(userId)
        return people.profilesOf(friendIds, appId)
      },
      async findProfiles(caller, { userId, search = '' }) {
        const own = await caller.own(userId)
        const sql = `SELECT id FROM Account WHERE id <> ? AND ${isOpen}
          AND (instr(lower(name), lower(?)) > 0 OR lower(account) = lower(?))
          ORDER BY name LIMIT ${mostFound}`
        const found = await store.all<{ id: string }>(sql, own, search.trim(), search.trim())
        return people.profilesOf(
          found.map(({ id }) => id),
          EditionConfig.appId,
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
