import type { Id } from '../model/fields'
import { ask } from '../remote'
import { LoadOnce } from './load-once'

/** How many posts a card or another item has. */
const counts = new LoadOnce(async (itemId: Id) => {
  const { result } = await ask('getDiscussionsNumber', { parentId: itemId })
  return Math.max(result, 0)
})

/** 0 also while the service can't be asked. */
export const discussionCount = (itemId: Id): Promise<number> => counts.get(itemId).catch(() => 0)

/** The learner posted one more. Answers the new count. */
export async function countNewPost(itemId: Id): Promise<number> {
  const count = (await discussionCount(itemId)) + 1
  counts.set(itemId, count)
  return count
}
