import { fire, on } from '../../core/events'
import type { Id } from '../../model/records/fields'
import { ask } from '../../remote'
import { listen } from '../../remote/live'
import { LoadOnce } from '../sync/load-once'

/** The number of comments on a card or another item. */
const counts = new LoadOnce(async (itemId: Id) => {
  const { result } = await ask('getDiscussionsNumber', { parentId: itemId })
  return Math.max(result, 0)
})

/** Returns 0 when the service can't be reached. */
export const discussionCount = (itemId: Id): Promise<number> => counts.get(itemId).catch(() => 0)

/** Calls `tell` with an item's number of comments, now and after each change by anybody. */
export function watchDiscussionCount(
  itemId: Id,
  tell: (count: number) => void,
  signal: AbortSignal,
) {
  const count = async () => {
    const result = await discussionCount(itemId)
    if (!signal.aborted) tell(result)
  }
  const recount = () => {
    counts.forget(itemId)
    return count()
  }
  void count()
  listen(`talk/${itemId}`, recount, signal)
  on('UpdateDiscussionNumberEvent', id => id === itemId && void count(), signal)
}

/** Call this after the learner has added or deleted a comment. */
export function recount(itemId: Id) {
  counts.forget(itemId)
  fire('UpdateDiscussionNumberEvent', itemId)
}
