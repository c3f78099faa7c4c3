import { laterThan } from '../../../shared/basics/merge'
import { Profile, UserInfo } from '../../../shared/records'
import { AccountResult } from '../../../shared/records/codes'
import { displayName, isLoggedIn, session } from '../../core/session'
import { call } from '../../remote'
import { learner } from '../learner/learner'
import { hasLeftElsewhere } from './account'
import { failed, refuse } from './failure'
import { remember } from './login'

export interface AccountChanges {
  name: string
  /** Name and password are given together, since the password's hash depends on the name. */
  account?: string
  password?: string
}

/** Changes the learner's display name, account name or password. A guest's are stored on the device only. */
export async function updateAccount({ name, account, password }: AccountChanges): Promise<boolean> {
  const own = session()
  const { id, userType } = own.user
  // An unchanged name isn't sent: another device may have changed it since.
  const changes = UserInfo.create({ id, userType, name: name === own.user.name ? '' : name })
  if (isLoggedIn()) {
    if (account) changes.account = account.toLowerCase()
    if (password)
      changes.password = (await import('../../../shared/wire/password')).passwordValue(
        account || own.user.account,
        password,
      )
    try {
      const code = await call('updateUserInfor', { user: changes, fromEditor: true })
      if (code !== AccountResult.done) return refuse(code)
    } catch (error) {
      return failed(error)
    }
  }
  // What is stored now would log them in again.
  if (own.signal.aborted || (await hasLeftElsewhere())) return false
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
