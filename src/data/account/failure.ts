import { AccountResult } from '../../../shared/records/codes'
import { text } from '../../../shared/texts'
import { tellFailure, ui } from '../../core/ui'

/** Why the service refused a name or a password. */
const reasons = {
  [AccountResult.nameTaken]: 'usernameExists',
  [AccountResult.unknownName]: 'usernameNotFound',
  [AccountResult.wrongPassword]: 'wrongPassword',
  [AccountResult.badName]: 'accountNameInvalid',
  [AccountResult.notVerified]: 'accountNotVerified',
  [AccountResult.socialAccountTaken]: 'socialAccountTaken',
} as const

/** The fields of a form that can be the reason. */
const fields: Record<number, 'account' | 'password'> = {
  [AccountResult.nameTaken]: 'account',
  [AccountResult.unknownName]: 'account',
  [AccountResult.wrongPassword]: 'password',
  [AccountResult.badName]: 'account',
}

/** Shows a message at a field of a form. */
export type MarkField = (field: 'account' | 'password', message: string) => void

/** Shows why the service refused: at the field that is wrong, if the form marks it, or else in a toast. */
export function refuse(code = 0, markField?: MarkField): false {
  const reason = text(reasons[code as keyof typeof reasons] ?? 'errorOccurred')
  const { [code]: field } = fields
  if (field && markField) markField(field, reason)
  else ui.toast(reason)
  return false
}

/** Shows why a call failed. */
export function failed(error: unknown, message?: string): false {
  tellFailure(error, message)
  return false
}
