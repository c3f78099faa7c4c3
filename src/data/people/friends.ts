import { ownAppId, perEdition } from '../../core/edition'
import { currentUser, displayName, isLoggedIn, session } from '../../core/session'
import { network } from '../../device/network'
import { allFriendIds, socialOf } from '../../model/people/users'
import { MessageInfo, type Profile, UserSocial } from '../../model/records'
import { MessageKind } from '../../model/records/codes'
import { ask, call } from '../../remote'
import { text } from '../../texts'
import { databases } from '../sync/databases'
import { Listing } from '../sync/listing'
import { meet } from './people'

const table = () => databases().learner.store(UserSocial)

/** Loads the friends of the current user from the service, or the stored ones when it can't be reached. */
export async function loadFriends(): Promise<void> {
  const { signal, user } = session()
  const fresh = await ask('getUserSocial', { userId: user.id })
    .then(({ result }) => result)
    .catch(() => undefined)
  const [known] = fresh ? [fresh] : await table().load('id = ?', [user.id])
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
      const friendIds = allFriendIds(socialOf(user))
      if (signal.aborted || !friendIds.length) return { items: [] }
      const asked = { userId: user.id, friendIds, appId: edition }
      return { items: meet((await ask('getAllFriends', asked)).result) }
    },
    arrange: profiles => profiles.toSorted((a, b) => nameOf(a).localeCompare(nameOf(b))),
  })
}, ownAppId)

const nameOf = ({ userId, userName }: Profile) => userName || userId || ''

export const isFriend = (id: string) => allFriendIds(socialOf(currentUser())).includes(id)

/** Adds a friend and notifies them. Throws when the service refuses. */
export async function addFriend(friend: Profile): Promise<void> {
  const { signal, user } = session()
  const { userId: friendId } = friend
  const list = friends()
  const notice = requestTo(friendId)
  await call('addFriends', { userId: user.id, friendId })
  if (signal.aborted) return
  const social = socialOf(currentUser())
  if (!isFriend(friendId)) social.friendIds.push(friendId)
  list.put(friend)
  await table().save([social])
  ask('updateObjects', { records: [notice] }).catch(console.warn)
}

/** Notifies the friends whom the learner has overtaken with these points, which must already be added. */
export async function tellOvertaken(points: number, time: number): Promise<void> {
  const { user } = session()
  const friendIds = allFriendIds(socialOf(user))
  if (points <= 0 || !friendIds.length || !isLoggedIn() || !network.isOnline) return
  const after = user.profiles.get(ownAppId())?.experience ?? 0
  const { result } = await ask('getFriendProfiles', {
    userId: user.id,
    friendIds,
    appId: ownAppId(),
  })
  const overtaken = result.filter(
    ({ experience }) => experience > after - points && experience < after,
  )
  // The game's time makes the message unique, so a repeated one isn't stored twice.
  const records = overtaken.map(({ userId: target }) =>
    MessageInfo.copy(noticeTo(target, 'friend_activity', text('hasPassedYou'), { target }), {
      sendTime: time,
    }),
  )
  if (records.length) await ask('updateObjects', { records })
}

function requestTo(receiverId: string) {
  const { id: target } = currentUser()
  const friend = { FRIEND_ID: target, FRIEND_NAME: displayName() }
  const notice = noticeTo(receiverId, 'add_friend', text('wantsToBeFriend'), { target }, friend)
  return MessageInfo.copy(notice, { kind: MessageKind.friend })
}

/** Creates a message whose text begins with the learner's name. */
function noticeTo(receiverId: string, type: string, words: string, about: object, more = {}) {
  const message = `${displayName()} ${words}`
  const content = JSON.stringify({ ...about, type, message, app_id: Number(ownAppId()), ...more })
  const { id: senderId } = currentUser()
  return MessageInfo.create({
    senderId,
    receiverId,
    content,
    sendTime: Date.now(),
    appId: ownAppId(),
  })
}
