import { isLoggedIn, session, userId } from '../../core/session'
import { listen } from '../../remote/live'
import { learner } from './learner'

/** What a device sends after a game comes in several requests. */
const gatheringMs = 2000

/** Fetches what the learner does on other devices while this page is open. */
export function followOtherDevices() {
  if (!isLoggedIn()) return
  const { signal } = session()
  let latest = -1
  let isPlanned = false
  const fetch = () => {
    isPlanned = false
    if (!signal.aborted) learner().catchUp(latest).catch(console.warn)
  }
  const hear = (news?: unknown) => {
    // Without a connection there are no news. When it is back, the first ones tell what was missed.
    const { mark = -1 } = (news ?? {}) as { mark?: number }
    latest = Math.max(latest, mark)
    if (mark < 0 || isPlanned) return
    isPlanned = true
    setTimeout(fetch, gatheringMs)
  }
  listen(`learner/${userId()}`, hear, signal)
}
