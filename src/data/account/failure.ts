import { tellFailure, ui } from '../../core/ui'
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

/** Shows why a call failed. */
export function failed(error: unknown, message?: string): false {
  tellFailure(error, message)
  return false
}
