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

/** Brings the learner's friends into the current user: from the service, or as they were last known. */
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

/** The friends by name, with how far they are in this edition. */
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

/** Fails when the service doesn't take it. The new friend is told. */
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

/** Lets friends know whom the learner's latest points, which are counted already, have brought past them. */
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
  // The same game told twice counts once by its time.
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

/** A message whose text begins with the learner's name. */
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
