import { fire } from '../core/events'
import type { Id } from '../model/fields'
import { ask } from '../remote'
import { LoadOnce } from './load-once'

/** How many comments a card or another item has. */
const counts = new LoadOnce(async (itemId: Id) => {
  const { result } = await ask('getDiscussionsNumber', { parentId: itemId })
  return Math.max(result, 0)
})

/** 0 also while the service can't be asked. */
export const discussionCount = (itemId: Id): Promise<number> => counts.get(itemId).catch(() => 0)

/** The learner wrote one more, or took one back. */
export function recount(itemId: Id) {
  counts.forget(itemId)
  fire('UpdateDiscussionNumberEvent', itemId)
}
