/*
 * Counts and averages the stars of all asked items in one query, then returns one ItemInfo for
 * each asked id, in the same order.
 */
import { ItemInfo } from '../../shared/records'
import type { Id } from '../../shared/records/fields'
import { among } from '../store/sql'
import type { Store } from '../store/store'

/** What learners think of texts, courses and the like. */
export async function ratingsOf(store: Store, itemIds: readonly Id[]): Promise<ItemInfo[]> {
  const [isOne, ids] = among('itemId', itemIds)
  const sql = `SELECT itemId, count(*) AS ratingNum, avg(stars) AS rating FROM Rating
    WHERE ${isOne} GROUP BY itemId`
  const found = await store.all<{ itemId: Id; ratingNum: number; rating: number }>(sql, ids)
  const byId = new Map(found.map(each => [each.itemId, each]))
  // Unrated items have no row, and spreading undefined adds nothing, so they keep the defaults.
  return itemIds.map(itemId => ItemInfo.create({ id: itemId, itemId, ...byId.get(itemId) }))
}
