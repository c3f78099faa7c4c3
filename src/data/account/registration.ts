import { newUuid } from '../../../shared/basics/uuid'
import { isEmail, isPassword, isUserName, tidyName } from '../../../shared/people/checks'
import { UserInfo } from '../../../shared/records'
import { text } from '../../../shared/texts'
import { appId } from '../../core/edition'
import { currentUser, isGuest, session } from '../../core/session'
import { ui } from '../../core/ui'
import { call } from '../../remote'
import { learner } from '../learner/learner'
import { newSession } from './device-session'
import { failed, type MarkField } from './failure'
import { takeOver } from './guest-data'
import { accept, meetService } from './login'
import { retryWhileBusy } from './retry-while-busy'

export interface Registration {
  account: string
  password: string
  confirmation: string
  name: string
  email: string
}

const shortestAccount = 6

// Phone keyboards add a space after a word that they complete.
const accountIn = ({ account }: Registration) => account.trim()
const emailIn = ({ email }: Registration) => email.replaceAll(' ', '')

/** What is wrong with the typed values, by field. */
export function mistakesIn(form: Registration): Partial<Registration> {
  const mistakes: Partial<Registration> = {}
  const account = accountIn(form)
  if (!isUserName(account) || account.length < shortestAccount) {
    mistakes.account = text('invalidAccountName')
  }
  const email = emailIn(form)
  if (!isEmail(email)) mistakes.email = text(email ? 'emailInvalid' : 'emailMissing')
  if (!isPassword(form.password)) mistakes.password = text('invalidPassword')
  else if (form.password !== form.confirmation) mistakes.confirmation = text('passwordMismatch')
  return mistakes
}

/**
 * Creates an account, signs in to it and moves the guest's data on this device to it. A learner whose
 * account the service has lost may go on with its data. The form has no mistakes.
 */
export async function signUp(form: Registration, markField?: MarkField): Promise<boolean> {
  const { password } = form
  const account = accountIn(form)
  const before = currentUser()
  const wasGuest = isGuest()
  const { isLost } = session()
  const goesOn = isLost && (await wantsToGoOn(form))
  const user = UserInfo.create({
    id: isLost && !goesOn ? undefined : before.id,
    account,
    password: (await import('../../../shared/wire/password')).passwordValue(account, password),
    name: tidyName(form.name),
    email: emailIn(form),
  })
  try {
    const { request, next } = await attemptOf(JSON.stringify(user))
    const args = { session: next, user, wasSignedIn: before.loggedIn, appId: appId() }
    const accepted = await retryWhileBusy(() => call('signUp', args, { request }))
    if (!(await accept(accepted, next, { isNew: true, markField }))) return false
  } catch (error) {
    return failed(error, text('registerFailed'))
  }
  const data = learner()
  const isSame = data.owner.userId === before.id
  // If this fails, it is offered again at the next start.
  if (wasGuest || (goesOn && !isSame)) {
    await takeOver(data, before.id!).catch(() => ui.toast(text('errorOccurred')))
  }
  if (goesOn && isSame) await data.recovery.sendAgain().catch(console.warn)
  if (!(await data.profiles.current())) {
    await data.profiles.save(data.profiles.blank())
  }
  void meetService()
  return true
}

/** Asks whether the new account goes on with what lies on this device. */
async function wantsToGoOn({ account, name }: Registration) {
  const question = text('confirmGuestDataTakeOver', name.trim() || account.trim())
  return (await ui.ask({ text: question, buttons: [text('ok'), text('cancel')] })) === 0
}

let lastAttempt = { form: '', request: '', next: '' }

/** A registration that is repeated because no response came must not create a second account. */
async function attemptOf(form: string) {
  if (lastAttempt.form !== form) {
    lastAttempt = { form, request: newUuid(), next: await newSession() }
  }
  return lastAttempt
}
