import { allFriendIds, socialOf } from '../../../shared/people/users'
import { type Profile, UserSocial } from '../../../shared/records'
import { mostIds } from '../../../shared/wire/limits'
import { ownAppId, perEdition } from '../../core/edition'
import { currentUser, session } from '../../core/session'
import { ask, call } from '../../remote'
import { databases } from '../sync/databases'
import { Listing } from '../sync/listing'
import { meet } from './people'

const table = () => databases().learner.store(UserSocial)

/**
 * Loads the friends of the current user from the service, or the stored ones when it can't be reached. Throws if there
 * are none of these either, since nobody knows then whether the learner has friends.
 */
export async function loadFriends(): Promise<void> {
  const { signal, user } = session()
  let failure: unknown
  const fresh = await ask('getUserSocial', { userId: user.id })
    .then(({ result }) => result)
    .catch(error => {
      failure = error
    })
  const [known] = fresh ? [fresh] : await table().load('id = ?', [user.id])
  if (!known && failure) throw failure
  if (!known || signal.aborted) return
  currentUser().userSocial = known
  if (fresh) await table().save([fresh])
}

/** The friends by name, with their progress in this edition. */
export const friends = perEdition(() => {
  const edition = ownAppId()
  const { signal } = session()
  return new Listing<Profile>({
    idOf: ({ userId }) => userId,
    load: async () => {
      await loadFriends()
      const user = currentUser()
      // The service knows the others by itself.
      const friendIds = allFriendIds(socialOf(user)).slice(0, mostIds)
      if (signal.aborted || !friendIds.length) return { items: [] }
      const asked = { userId: user.id, friendIds, appId: edition }
      return { items: meet((await ask('getAllFriends', asked)).result) }
    },
    arrange: profiles => profiles.toSorted((a, b) => nameOf(a).localeCompare(nameOf(b))),
  })
}, ownAppId)

const nameOf = ({ userId, userName }: Profile) => userName || userId || ''

export const isFriend = (id: string) => allFriendIds(socialOf(currentUser())).includes(id)

/** Adds a friend, whom the service tells about it. Throws when it refuses. */
export async function addFriend(friend: Profile): Promise<void> {
  const { signal, user } = session()
  const { userId: friendId } = friend
  const list = friends()
  await call('addFriends', { userId: user.id, friendId })
  if (signal.aborted) return
  const social = socialOf(currentUser())
  if (!isFriend(friendId)) social.friendIds.push(friendId)
  list.put(friend)
  await table().save([social])
}
