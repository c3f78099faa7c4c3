import { refusals } from '../../shared/wire/refusals'
import { panels } from '../core/panels'
import { isLoggedIn, type Session, session } from '../core/session'

/**
 * Tells the learner if the service has refused a request because the account is locked or the session
 * has ended. Ignored if another learner has logged in since `own`, the session of the request.
 */
export function followRefusal(code: number | undefined, own: Session, isAwaited = false) {
  if (own !== session() || !isLoggedIn()) return
  if (code === refusals.locked) panels.lockOut?.()
  if (code === refusals.needsAccount) {
    own.isRefused = true
    panels.signInAgain?.(isAwaited)
  }
}
