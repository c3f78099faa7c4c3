import { UserInfo } from '../../../shared/records'
import { AccountResult, SignInWay } from '../../../shared/records/codes'
import { text } from '../../../shared/texts'
import { appId } from '../../core/edition'
import { isLoggedIn, session } from '../../core/session'
import { ui } from '../../core/ui'
import { network } from '../../device/network'
import { social } from '../../device/social'
import { call } from '../../remote'
import { request } from '../../remote/connection'
import { newSession } from './device-session'
import { failed, refuse } from './failure'
import { accept, meetService, settleIn } from './login'

const timeoutMs = 8000

/** The sign-in page of the social network, or nothing when the service has none. */
export async function socialPage(): Promise<string | undefined> {
  try {
    const response = await request('tavrin/social', timeoutMs, {})
    return ((await response.json()) as { page?: string }).page
  } catch {
    return undefined
  }
}

/**
 * Lets the learner sign in at the page of the social network. Returns the token for the service, or
 * nothing; then a message has said why.
 */
export async function askSocialNetwork(page: string, signal: AbortSignal) {
  if (!network.isOnline) return void ui.toast(text('offlineMode'))
  const token = await social.login(page, signal).catch(console.warn)
  if (!token && !signal.aborted) ui.toast(text('socialLoginDeclined'))
  return token || undefined
}

/** Signs in with a token of the social network. The first time, this creates an account. */
export async function signInSocially(facebookToken: string): Promise<boolean> {
  const next = await newSession()
  const user = UserInfo.create({ facebookToken, provider: SignInWay.socialNetwork })
  try {
    const args = { session: next, user, friendIds: [], appId: appId() }
    if (!(await accept(await call('loginWith3RD', args), next))) return false
  } catch (error) {
    return failed(error, text('loginFailed'))
  }
  await settleIn()
  return isLoggedIn()
}

/** Links the account with the social network, so that the learner can sign in there and find friends. */
export async function connectSocially(facebookToken: string): Promise<boolean> {
  const own = session()
  const user = UserInfo.create({ id: own.user.id, facebookToken })
  try {
    const code = await call('updateUserInfor', { user, fromEditor: true })
    if (code !== AccountResult.done) return refuse(code)
  } catch (error) {
    return failed(error)
  }
  if (own.signal.aborted) return false
  await meetService()
  return true
}
