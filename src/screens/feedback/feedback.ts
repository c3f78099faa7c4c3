/*
 * Opens the feedback form and sends its text together with details of the app and the device. The
 * email field and the sending step are exported because the form for reporting questions uses them
 * too.
 */
import { EditionConfig } from '../../../shared/editions/config'
import { isEmail } from '../../../shared/people/checks'
import { text } from '../../../shared/texts'
import { buildTime, version } from '../../core/build'
import { currentUser } from '../../core/session'
import { attempt, ui } from '../../core/ui'
import { describeDevice, isPhoneApp, platform } from '../../device/platform'
import { preferences } from '../../device/preferences'
import { openKept } from '../../frame/kept-form'
import { call } from '../../remote'

/** The address for a reply: that of the account if it has one. */
export const emailField = () => ({
  label: text('email'),
  type: 'email' as const,
  value: currentUser().email,
  startsAnew: Boolean(currentUser().email),
  missing: text('emailInvalid'),
  // Undefined means that the address is accepted; a text is the error to show.
  check: (typed: string) => (isEmail(typed) ? undefined : text('emailInvalid')),
})

/** Sends a form. If this fails, the form stays open with the typed text. */
export async function send(work: () => Promise<unknown>) {
  // The thanks appear only on success. The result is returned so that the caller can react to a
  // failure.
  const isSent = await attempt(work)
  if (isSent) ui.toast(text('submittedThanks'))
  return isSent
}

/** Opens the form to send feedback to the makers of the app. */
export const giveFeedback = () =>
  openKept('feedback', newForm(), (message = '', email = '') =>
    send(() => sendFeedback(message, email.trim())),
  )

/**
 * A function, so that texts and email are read anew at each opening. The order of the fields
 * matches the callback's parameters: message, then email.
 */
const newForm = () => ({
  heading: text('feedbackAbout', EditionConfig.appName),
  action: { icon: 'send' as const, label: text('send') },
  fields: [{ label: text('message'), rows: 6, missing: text('noContent') }, emailField()],
})

const names = { android: 'Android', ios: 'iOS', web: 'Browser' }

/**
 * The preference is set last: if the call fails, the error skips it and feedback does not count as
 * given.
 */
async function sendFeedback(message: string, email: string) {
  const { model, platform: system } = await describeDevice()
  const about = [
    `Platform: ${isPhoneApp() ? names[platform()] : 'Browser'}`,
    `Version: ${version}`,
    `BuildTime: ${buildTime()}`,
    `Platform: ${system}`,
    `Model: ${model}`,
  ]
  // Message and details travel as one text, with HTML line breaks between them.
  const whole = [message, ...about].join('<br>')
  await call(
    'sendFeedBackAboutApp',
    { text: whole, appName: EditionConfig.appName, email },
    { loading: false },
  )
  await preferences.set('feedbackApp', 'true')
}
