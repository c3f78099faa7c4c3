import { displayName, isLoggedIn, session } from '../../core/session'
import { laterThan } from '../../model/basics/merge'
import { Profile, UserInfo } from '../../model/records'
import { call } from '../../remote'
import { text } from '../../texts'
import { learner } from '../learner/learner'
import { remember } from './account'
import { failed, reasonOf, refuse } from './failure'

export interface AccountChanges {
  name: string
  /** Both are given together: the service knows the password only together with the name. */
  account?: string
  password?: string
}

/** Changes what the learner is called, and how an account is signed in to. Guests keep it on the device. */
export async function updateAccount({ name, account, password }: AccountChanges): Promise<boolean> {
  const own = session()
  const { id, userType } = own.user
  // Another device may have changed the name that this one still shows.
  const changes = UserInfo.create({ id, userType, name: name === own.user.name ? '' : name })
  if (isLoggedIn()) {
    if (account) changes.account = account.toLowerCase()
    if (password)
      changes.password = (await import('./password')).passwordValue(
        account || own.user.account,
        password,
      )
    try {
      const code = await call('updateUserInfor', { user: changes, fromEditor: true })
      if (code !== 0) return refuse(reasonOf(code))
    } catch (error) {
      return failed(error, text('errorOccurred'))
    }
  }
  if (own.signal.aborted) return false
  const { user } = own
  if (name) user.name = name
  if (changes.account) user.account = changes.account
  await remember(user)
  await renameProfiles()
  return true
}

async function renameProfiles() {
  const { profiles } = learner()
  const userName = displayName()
  const renamed = (await profiles.load()).filter(profile => profile.userName !== userName)
  await profiles.save(
    ...renamed.map(profile =>
      Profile.copy(profile, { userName, lastUpdate: laterThan(profile.lastUpdate) }),
    ),
  )
}
