import type { Id } from '../../../shared/records/fields'
import { fire, on } from '../../core/events'
import { ask } from '../../remote'
import { listen } from '../../remote/live'

/** The latest known numbers of comments on cards and other items. */
const counts = new Map<Id, number>()

/**
 * Calls `tell` with an item's number of comments, now and after each change by anybody. It isn't called
 * while the service can't be reached, except with the number that was known before.
 */
export function watchCommentCount(itemId: Id, tell: (count: number) => void, signal: AbortSignal) {
  let asked = 0
  let answered = 0
  const count = async () => {
    const own = ++asked
    const reply = await ask('getDiscussionsNumber', { parentId: itemId }).catch(console.warn)
    // A slow reply may come after that to a later request.
    if (!reply || own < answered) return
    answered = own
    const number = Math.max(reply.result, 0)
    counts.set(itemId, number)
    if (!signal.aborted) tell(number)
  }
  const known = counts.get(itemId)
  if (known !== undefined) tell(known)
  listen(`talk/${itemId}`, count, signal)
  on('UpdateDiscussionNumberEvent', id => id === itemId && void count(), signal)
}

/** Call this after the learner has added or deleted a comment. */
export const recountComments = (itemId: Id) => fire('UpdateDiscussionNumberEvent', itemId)
