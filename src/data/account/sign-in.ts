/*
 * Turns the typed name and password into the values that are sent, sends them with a new session
 * and lets `accept` make the user current. A failed call is reported here, a refusal by `accept`.
 */
import { text } from '../../../shared/texts'
import { appId } from '../../core/edition'
import { isLoggedIn } from '../../core/session'
import { call } from '../../remote'
import { newSession } from './device-session'
import { failed, type MarkField } from './failure'
import { accept, settleIn } from './login'
import { retryWhileBusy } from './retry-while-busy'

/** Returns whether the learner is signed in now. If not, a message has said why. */
export async function signIn(
  account: string,
  password: string,
  markField?: MarkField,
): Promise<boolean> {
  const name = account.trim().toLowerCase()
  try {
    const next = await newSession()
    const { passwordValue } = await import('../../../shared/wire/password')
    const typed = { account: name, password: passwordValue(name, password) }
    const user = await retryWhileBusy(() =>
      call('signIn', { session: next, ...typed, appId: appId() }),
    )
    if (!(await accept(user, next, { markField }))) return false
  } catch (error) {
    return failed(error, text('loginFailed'))
  }
  await settleIn()
  // `settleIn` may have found the account locked and logged out again, so success is read from the
  // session, not assumed.
  return isLoggedIn()
}
