import { groupBy } from '../../shared/basics/group'
import { Discussion } from '../../shared/records'
import type { Id } from '../../shared/records/fields'
import { shownName } from '../callers/caller'
import { among } from '../store/sql'
import type { Argument, Store } from '../store/store'

const hourMs = 3_600_000

/** Replies that are sent together with a comment. */
const repliesShown = 3

/** The parts of a discussion that the table holds. The name is what the account is called now. */
const columns = `Discussion.id, appId, parentId, userId, type, content, image, createdTime,
  (SELECT ${shownName} FROM Account WHERE Account.id = userId) AS userName`

/** Reads what learners have written. */
export class Entries {
  constructor(private readonly store: Store) {}

  async select(condition: string, ...values: Argument[]) {
    const sql = `SELECT ${columns} FROM Discussion WHERE ${condition}`
    const rows = await this.store.all<Partial<Discussion>>(sql, ...values)
    return rows.map(row => Discussion.create({ ...row, userName: row.userName ?? '' }))
  }

  /**
   * The time of a new entry. No two below one parent have the same, so a page can begin after any of them. Call this
   * after `TalkChanges.next`, which lets nobody else write there.
   */
  async nextTime(parentId: Id): Promise<number> {
    const now = Date.now()
    // What is further ahead was written while the clock was wrong.
    const sql =
      'SELECT max(createdTime) AS time FROM Discussion WHERE parentId = ? AND createdTime < ?'
    const latest = await this.store.first<{ time: number | null }>(sql, parentId, now + hourMs)
    return Math.max(now, (latest!.time ?? 0) + 1)
  }

  /** Adds the ids of those who like them. */
  async withLikes(found: readonly Discussion[]): Promise<Discussion[]> {
    const [isOne, ids] = among(
      'discussionId',
      found.map(({ id }) => id),
    )
    const sql = `SELECT discussionId AS id, userId FROM Liking WHERE ${isOne} ORDER BY time`
    const likings = await this.store.all<{ id: Id; userId: string }>(sql, ids)
    const likes = groupBy(likings, ({ id }) => id)
    return found.map(discussion => ({
      ...discussion,
      likeIds: (likes.get(discussion.id!) ?? []).map(({ userId }) => userId),
    }))
  }

  /** Adds likes, the ids of all replies, and the first of them. */
  async complete(found: readonly Discussion[]): Promise<Discussion[]> {
    const [isBelow, parents] = among(
      'parentId',
      found.map(({ id }) => id),
    )
    const sql = `SELECT id, parentId FROM Discussion WHERE ${isBelow} ORDER BY createdTime`
    const below = groupBy(
      await this.store.all<{ id: Id; parentId: Id }>(sql, parents),
      ({ parentId }) => parentId,
    )
    const shown = [...below.values()].flatMap(list => list.slice(0, repliesShown))
    const [isShown, ids] = among(
      'Discussion.id',
      shown.map(({ id }) => id),
    )
    const replies = shown.length
      ? await this.withLikes(await this.select(`${isShown} ORDER BY createdTime`, ids))
      : []
    return (await this.withLikes(found)).map(discussion => ({
      ...discussion,
      childIds: (below.get(discussion.id!) ?? []).map(({ id }) => id),
      replies: replies.filter(({ parentId }) => parentId === discussion.id),
    }))
  }

  /** A time of 0 asks for the newest, a positive one for what is newer, a negative one for what is older. */
  async page(time: number, limit: number, condition: string, ...values: string[]) {
    const [isInTime, border] = time < 0 ? ['<', -time] : ['>', time]
    const sql = `${condition} AND createdTime ${isInTime} ? ORDER BY createdTime DESC LIMIT ?`
    return this.complete(await this.select(sql, ...values, border, limit))
  }
}
