import { ui } from '../../core/ui'
import { refusals } from '../../model/wire/refusals'
import type { CallFailure } from '../../remote'
import { text } from '../../texts'

/** Why the service refused a name or a password, by result code. */
const reasons = {
  1: 'usernameExists',
  2: 'usernameNotFound',
  3: 'wrongPassword',
  4: 'accountNameInvalid',
  5: 'accountNotVerified',
  6: 'socialAccountTaken',
} as const

export const reasonOf = (code = 0) => text(reasons[code as keyof typeof reasons] ?? 'errorOccurred')

/** Shows why something was refused. */
export function refuse(reason: string): false {
  ui.toast(reason)
  return false
}

/** Shows that a call failed. When the device is offline, the learner was already told. */
export function failed(error: unknown, message: string): false {
  const { code, problem } = error as CallFailure
  if (code === refusals.tooManyAttempts) return refuse(text('tooManyAttempts'))
  if (problem !== 'offline') ui.toast(message)
  return false
}
