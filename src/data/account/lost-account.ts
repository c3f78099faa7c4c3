import { session, userId } from '../../core/session'
import { ask } from '../../remote'

/**
 * Finds out whether the service still knows the account, after it has refused the session. The service
 * answers guests who name an id that nobody has, and refuses those who name another's.
 */
export async function findLostAccount(): Promise<void> {
  const own = session()
  if (!own.isRefused) return
  try {
    await ask('getUserSetting', { userId: userId(), since: -1 })
    own.isLost = true
  } catch {
    // The account is there, or the service can't be reached.
  }
}
