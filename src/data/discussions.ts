import type { Id } from '../model/fields'
import type { Discussion } from '../model/records'
import { ask } from '../remote'
import { Listing } from './listing'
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

const pageSize = 10

/** What was written about something or in a chat, the latest first. */
export const discussionOf = (parentId: Id) =>
  new Listing<Discussion, number>({
    idOf: ({ id }) => id,
    load: async (time = 0) => {
      const { result: items } = await ask('getDiscussions', { time, limit: pageSize, parentId })
      const last = items.length < pageSize ? undefined : items.at(-1)
      // A time below 0 asks for what is older.
      return { items, next: last?.createdTime && -last.createdTime }
    },
  })
