import { appId } from '../../core/edition'
import { currentUser, isGuest } from '../../core/session'
import { ui } from '../../core/ui'
import { newUuid } from '../../model/basics/uuid'
import { isEmail, isPassword, isUserName } from '../../model/people/checks'
import { UserInfo } from '../../model/records'
import { call } from '../../remote'
import { text } from '../../texts'
import { learner } from '../learner/learner'
import { accept, meetService } from './account'
import { newSession } from './device-session'
import { failed, refuse } from './failure'

export interface Registration {
  account: string
  password: string
  confirmation: string
  name: string
  email: string
}

/** Creates an account, signs in to it and moves the guest's data on this device to it. */
export async function signUp(form: Registration): Promise<boolean> {
  const { password } = form
  // Phone keyboards add a space after a word that they complete.
  const account = form.account.trim()
  const email = form.email.replaceAll(' ', '')
  if (!isUserName(account) || account.length < 6) return refuse(text('invalidAccountName'))
  if (!password) return refuse(text('invalidPassword'))
  if (!form.confirmation) return refuse(text('passwordMismatch'))
  if (!isPassword(password)) return refuse(text('invalidPassword'))
  if (password !== form.confirmation) return refuse(text('passwordMismatch'))
  if (!isEmail(email)) return refuse(text('emailInvalid'))

  const before = currentUser()
  const wasGuest = isGuest()
  const user = UserInfo.create({
    id: before.id,
    account,
    password: (await import('./password')).passwordValue(account, password),
    name: form.name.trim(),
    email,
  })
  try {
    const { request, next } = await attemptOf(JSON.stringify(user))
    const args = { session: next, user, wasSignedIn: before.loggedIn, appId: appId() }
    if (!(await accept(await call('signUp', args, { request }), next))) return false
  } catch (error) {
    return failed(error, text('registerFailed', '1'))
  }
  const data = learner()
  // If this fails, it is offered again at the next start.
  if (wasGuest) await data.takeOver(before.id!).catch(() => ui.toast(text('errorOccurred')))
  if (!(await data.profiles.current())) {
    await data.profiles.save(data.profiles.blank())
  }
  void meetService()
  return true
}

let lastAttempt = { form: '', request: '', next: '' }

/** A registration that is repeated because no response came must not create a second account. */
async function attemptOf(form: string) {
  if (lastAttempt.form !== form) {
    lastAttempt = { form, request: newUuid(), next: await newSession() }
  }
  return lastAttempt
}
