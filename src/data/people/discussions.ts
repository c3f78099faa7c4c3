import { fire, on } from '../../core/events'
import type { Id } from '../../model/records/fields'
import { ask } from '../../remote'
import { LoadOnce } from '../sync/load-once'

/** How many comments a card or another item has. */
const counts = new LoadOnce(async (itemId: Id) => {
  const { result } = await ask('getDiscussionsNumber', { parentId: itemId })
  return Math.max(result, 0)
})

/** 0 also while the service can't be asked. */
export const discussionCount = (itemId: Id): Promise<number> => counts.get(itemId).catch(() => 0)

/** Tells how many comments an item has, now and after each of the learner's own, until the signal ends. */
export function watchDiscussionCount(
  itemId: Id,
  tell: (count: number) => void,
  signal: AbortSignal,
) {
  const count = async () => {
    const result = await discussionCount(itemId)
    if (!signal.aborted) tell(result)
  }
  void count()
  on('UpdateDiscussionNumberEvent', id => id === itemId && void count(), signal)
}

/** The learner wrote one more, or took one back. */
export function recount(itemId: Id) {
  counts.forget(itemId)
  fire('UpdateDiscussionNumberEvent', itemId)
}
