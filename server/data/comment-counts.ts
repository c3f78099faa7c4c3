import type { Discussion } from '../../shared/records'
import { TalkType } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import type { Store } from '../store/store'
import { isPost, type TalkChanges } from './talk-changes'

/** Posts of an edition have the edition itself as their parent, as its own discussion has. */
export const isComment = `parentId = ? AND NOT (type = ${TalkType.post} AND parentId = appId)`

/** So many are counted in no time. */
const few = 1000

/** How many comments there are. Where there are very many, they are counted once, and then with each change. */
export class CommentCounts {
  constructor(
    private readonly store: Store,
    private readonly changes: TalkChanges,
  ) {}

  async of(parentId: Id): Promise<number> {
    const { store } = this
    const sql = 'SELECT count FROM CommentCount WHERE parentId = ?'
    const known = await store.first<{ count: number }>(sql, parentId)
    if (known) return known.count
    const count = await countUpTo(store, few + 1, isComment, parentId)
    if (count <= few) return count
    return store.write(async () => {
      // Until this ends, nobody else writes there.
      await this.changes.next(parentId)
      const all = await countUpTo(store, Number.MAX_SAFE_INTEGER, isComment, parentId)
      await store.put('CommentCount', { parentId, count: all }, 'parentId')
      return all
    })
  }

  /** Call this within the change, after `TalkChanges.next`. */
  async change(entry: Discussion, difference: 1 | -1) {
    if (isPost(entry)) return
    const sql = 'UPDATE CommentCount SET count = count + ? WHERE parentId = ?'
    await this.store.run(sql, difference, entry.parentId)
  }
}

/** The number of entries that fit a condition; no more than this are read. */
export async function countUpTo(
  store: Store,
  most: number,
  condition: string,
  ...values: (string | number)[]
) {
  const sql = `SELECT count(*) AS count FROM (
    SELECT 1 FROM Discussion WHERE ${condition} LIMIT ?) AS found`
  return (await store.first<{ count: number }>(sql, ...values, most))!.count
}
