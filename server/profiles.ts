import { EditionConfig } from '../src/model/edition'
import type { Id } from '../src/model/fields'
import { Profile } from '../src/model/records'
import { type Desk, once, reads, writes } from './methods'
import { among } from './rows'

const mostFound = 50

/** Settings and notes, which only their learner sees, and the profile that others see too. */
export function profiles({ store, tables, rows }: Desk) {
  const { notes, settings, profiles } = tables

  /** What others see. The name is that of the account, whatever the device wrote into the profile. */
  function shown(profile: Profile) {
    const { userId, topicId } = profile
    const sql = "SELECT coalesce(nullif(name, ''), account) AS userName FROM Account WHERE id = ?"
    const account = store.first<{ userName: string }>(sql, userId)
    return account && { ...profile, ...account, id: `${userId}_${topicId}` }
  }

  /** Somebody who hasn't studied yet has a profile that says so. */
  function profileOf(userId: string, topicId: Id | undefined) {
    const [profile] = profiles.select('userId = ? AND topicId = ?', userId, topicId ?? null)
    return shown(profile ?? Profile.create({ userId, topicId }))
  }

  return {
    ...reads({
      getUserSetting: (caller, { userId, since }) =>
        rows.changed(caller, settings, userId, since)[0],
      getNoteFromServer: (caller, { cardId, appId, userId }) =>
        notes.select(
          'userId = ? AND appId = ? AND cardId = ?',
          ...[caller.own(userId), appId ?? null, cardId ?? null],
        )[0],
      getUserProfiles: (caller, { userId, appId, since }) =>
        rows.changed(caller, profiles, userId, since).filter(profile => profile.topicId === appId),
      getProfile: (_caller, { userId = '', appId }) => profileOf(userId, appId),
      getFriendProfiles(caller, { userId, friendIds, appId }) {
        caller.own(userId)
        const [isFriend, ids] = among('userId', friendIds)
        const found = profiles.select(`topicId = ? AND ${isFriend}`, appId, ids)
        return found.flatMap(profile => shown(profile) ?? [])
      },
      findProfiles(caller, { userId, search = '' }) {
        const own = caller.signedIn(userId).id
        const sql = `SELECT id FROM Account WHERE id <> ? AND status <> -1
          AND (instr(lower(name), lower(?)) OR account = ?) ORDER BY name LIMIT ${mostFound}`
        return store
          .all<{ id: string }>(sql, own, search.trim(), search.trim())
          .flatMap(({ id }) => {
            return profileOf(id, EditionConfig.appId) ?? []
          })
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
