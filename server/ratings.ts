import type { Id } from '../src/model/fields'
import { ItemInfo } from '../src/model/records'
import type { Store } from './store'

/** What learners think of a text, a course or the like. */
export async function ratingOf(store: Store, itemId: Id) {
  const sql = 'SELECT count(*) AS count, avg(stars) AS rating FROM Rating WHERE itemId = ?'
  const { count, rating } = (await store.first<{ count: number; rating?: number }>(sql, itemId))!
  return ItemInfo.create({ id: itemId, itemId, ratingNum: count, rating: rating ?? 0 })
}
