/*
 * Keeps the current user's friend record in step with the service and lists the friends' profiles.
 * Loading the list first refreshes the record through `loadFriends`, then asks for the profiles of
 * the ids found in it. Adding a friend goes to the service first, then into the record, the list
 * and the local table.
 */
import { appId, perEdition } from '../core/edition'
import { currentUser, session } from '../core/session'
import { type Profile, UserSocial } from '../model/records'
import { allFriendIds, socialOf } from '../model/users'
import { ask, call } from '../remote'
import { databases } from './databases'
import { Listing } from './listing'

const table = () => databases().learner.store(UserSocial)

/** Brings the learner's friends into the current user: from the service, or as they were last known. */
export async function loadFriends(): Promise<void> {
  const { signal, user } = session()
  const fresh = await ask('getUserSocial', { userId: user.id })
    .then(({ result }) => result)
    .catch(() => undefined)
  const [known] = fresh ? [fresh] : await table().load('id = ?', [user.id])
  // The session may have ended during the awaits, and `currentUser()` could then be someone else.
  if (!known || signal.aborted) return
  currentUser().userSocial = known
  // A record that came from the table needs no saving.
  if (fresh) await table().save([fresh])
}

/** The friends by name, with how far they are in this edition. */
export const friends = perEdition(() => {
  const edition = appId()
  const { signal } = session()
  return new Listing<Profile>({
    idOf: ({ userId }) => userId,
    load: async () => {
      await loadFriends()
      const user = currentUser()
      const friendIds = allFriendIds(socialOf(user))
      if (signal.aborted || !friendIds.length) return { items: [] }
      const asked = { userId: user.id, friendIds, appId: edition }
      return { items: (await ask('getFriendProfiles', asked)).result }
    },
    arrange: profiles => profiles.toSorted((a, b) => nameOf(a).localeCompare(nameOf(b))),
  })
})

/**
 * An empty name falls back to the id: '' with id 'u7' sorts as 'u7'.
 */
const nameOf = ({ userId, userName }: Profile) => userName || userId || ''

/** Fails when the service doesn't take it. */
export async function addFriend(friend: Profile): Promise<void> {
  const { signal, user } = session()
  const { userId: friendId = '' } = friend
  const list = friends()
  // A rejection leaves here before anything local has changed.
  await call('addFriends', { userId: user.id, friendId })
  if (signal.aborted) return
  const social = socialOf(currentUser())
  if (!allFriendIds(social).includes(friendId)) social.friendIds.push(friendId)
  list.put(friend)
  await table().save([social])
}
