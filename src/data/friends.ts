import { appId } from '../core/edition'
import { currentUser, perSession, session, userId } from '../core/session'
import { network } from '../device/network'
import type { Id } from '../model/fields'
import { type Profile, UserSocial } from '../model/records'
import { allFriendIds, socialOf } from '../model/users'
import { ask, call } from '../remote'
import { databases } from './databases'
import { LoadOnce } from './load-once'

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

/** Fails when the service doesn't take it. */
export async function addFriend(friendId: string): Promise<void> {
  const { signal, user } = session()
  await call('addFriends', { userId: user.id, friendId })
  if (signal.aborted) return
  const social = socialOf(currentUser())
  if (!allFriendIds(social).includes(friendId)) social.friendIds.push(friendId)
  profiles().forget(appId())
  await table().save([social])
}

const profiles = perSession(
  () =>
    new LoadOnce((topicId: Id) =>
      call('getFriendProfiles', { userId: userId(), friendIds: friendIds(), appId: topicId }),
    ),
)
const friendIds = () => allFriendIds(socialOf(currentUser()))

/** How far the friends are in this edition. */
export async function friendProfiles(): Promise<Profile[]> {
  if (!friendIds().length || !network.isOnline) return []
  return profiles().get(appId())
}
