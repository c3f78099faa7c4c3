import type { Discussion } from '../../shared/records'
import { TalkType } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import type { Store } from '../store/store'

/** With more than these a list is loaded anew. */
const mostTold = 100

/** Posts have the edition itself as their parent, as its own discussion has. */
export const isPost = ({ type, parentId, appId }: Discussion) =>
  type === TalkType.post && parentId === appId

/** Where an entry is read: the id of what it is about, or "posts-" and that of the edition. */
export const talkOf = (entry: Discussion) =>
  isPost(entry) ? `posts-${entry.appId}` : String(entry.parentId)

/** What the entries of a talk have as their parent. */
export const parentOfTalk = (talk: string): Id => talk.replace('posts-', '')

/** Entries of one parent are numbered by one clock. */
const clockOf = (parentId: Id) => `talk ${parentId}`

/** Notes when each entry was last written, liked, answered or deleted, for devices that were away. */
export class TalkChanges {
  constructor(private readonly store: Store) {}

  next(parentId: Id) {
    return this.store.nextMark(clockOf(parentId))
  }

  /** Up to which point a list is complete that is read after asking this. */
  mark(talk: string) {
    return this.store.mark(clockOf(parentOfTalk(talk)))
  }

  async note(entry: Discussion, mark?: number) {
    const row = {
      talk: talkOf(entry),
      id: entry.id,
      mark: mark ?? (await this.next(entry.parentId!)),
    }
    await this.store.put('TalkChange', row, 'talk', 'id')
  }

  /** All that was written below a comment goes with it. */
  async noteAllBelow(id: Id) {
    const sql = `INSERT INTO TalkChange(talk, id, mark)
      SELECT parentId, id, ? FROM Discussion WHERE parentId = ?
      ON CONFLICT(talk, id) DO UPDATE SET mark = excluded.mark`
    await this.store.run(sql, await this.next(id), id)
  }

  /** The ids of what changed since a mark; nothing when it is too much to tell. */
  async since(talk: string, mark: number): Promise<Id[] | undefined> {
    const sql = `SELECT id FROM TalkChange WHERE talk = ? AND mark > ? LIMIT ${mostTold + 1}`
    const found = await this.store.all<{ id: Id }>(sql, talk, mark)
    return found.length > mostTold ? undefined : found.map(({ id }) => id)
  }
}
