import { UserInfo } from '../../../shared/records'
import { session } from '../../core/session'
import { social } from '../../device/social'
import { ask } from '../../remote'

/** Reloads the friends from the social network, since some may have joined the app meanwhile. */
export async function refreshSocialFriends() {
  const own = session()
  const facebookToken = own.user.facebookId && (await social.token())
  if (!facebookToken || own.signal.aborted) return
  const user = UserInfo.copy(own.user, { facebookToken, password: undefined })
  await ask('updateUserInfor', { user, fromEditor: false })
}
