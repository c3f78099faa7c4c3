import type { Discussion } from '../../shared/records'
import type { Id } from '../../shared/records/fields'
import { Refused } from '../basics/refused'
import type { Caller } from '../callers/caller'
import type { Store } from '../store/store'
import { CommentCounts } from './comment-counts'
import { Entries } from './entries'
import type { Live } from './live'
import { isParent, pathUp } from './parents'
import { TalkChanges, talkOf } from './talk-changes'
import { releaseImages } from './unused-files'

/** Who may read what learners write to each other, and who hears of changes. */
export class Talks {
  readonly entries: Entries
  readonly changes: TalkChanges
  readonly counts: CommentCounts

  constructor(
    private readonly store: Store,
    private readonly live: Live,
  ) {
    this.entries = new Entries(store)
    this.changes = new TalkChanges(store)
    this.counts = new CommentCounts(store, this.changes)
  }

  /** The two learners of a private conversation; empty for anything else. */
  async membersOf(id: Id): Promise<string[]> {
    const sql = 'SELECT userId FROM ConversationMember WHERE conversationId = ?'
    return (await this.store.all<{ userId: string }>(sql, id)).map(({ userId }) => userId)
  }

  exists(parentId: Id) {
    return isParent(this.store, parentId, ['Discussion', 'Conversation', 'Topic', 'Card'])
  }

  /** Everybody reads everything except the conversations of others. */
  async isOpenTo(parentId: Id, caller: Caller): Promise<boolean> {
    const top = (await pathUp(this.store, 'Discussion', parentId)).at(-1)!
    // Also finds a conversation that all members have left because their accounts were deleted.
    const sql = `SELECT userId FROM Conversation LEFT JOIN ConversationMember ON conversationId = Conversation.id
      WHERE Conversation.id = ?`
    const found = await this.store.all<{ userId: string | null }>(sql, top)
    return !found.length || found.some(({ userId }) => userId && userId === caller.account?.id)
  }

  /** Whether the caller may subscribe. Otherwise somebody could listen to a conversation before it begins. */
  async isThereFor(parentId: Id, caller: Caller) {
    return (await this.exists(parentId)) && this.isOpenTo(parentId, caller)
  }

  async mustBeOpen(parentId: Id, caller: Caller) {
    if (!(await this.isOpenTo(parentId, caller))) {
      throw new Refused('notAllowed', 'This conversation belongs to others')
    }
  }

  async find(id: Id | undefined, caller: Caller): Promise<Discussion | undefined> {
    const [discussion] = await this.entries.select('Discussion.id = ?', id)
    if (!discussion || !(await this.isOpenTo(discussion.parentId!, caller))) return undefined
    return discussion
  }

  /** Deletes an entry with all that was written below it. */
  async remove(discussion: Discussion) {
    const { store } = this
    const { id = '' } = discussion
    await this.removeBelow(id)
    await store.run('DELETE FROM Liking WHERE discussionId = ?', id)
    await this.changes.next(discussion.parentId!)
    await releaseImages(store, 'id = ?', id)
    if (await store.run('DELETE FROM Discussion WHERE id = ?', id)) {
      await this.counts.change(discussion, -1)
    }
    await this.tell(discussion)
  }

  /** Deletes a private conversation with the messages of both. */
  async removeConversation(id: Id) {
    await this.removeBelow(id)
    await this.store.run('DELETE FROM ConversationMember WHERE conversationId = ?', id)
    await this.store.run('DELETE FROM Conversation WHERE id = ?', id)
  }

  private async removeBelow(id: Id) {
    const { store } = this
    const isBelow = 'SELECT id FROM Discussion WHERE parentId = ?'
    await store.run(`DELETE FROM Liking WHERE discussionId IN (${isBelow})`, id)
    await this.changes.noteAllBelow(id)
    await releaseImages(store, 'parentId = ?', id)
    await store.run('DELETE FROM Discussion WHERE parentId = ?', id)
    this.live.publish(`talk/${id}`)
  }

  /** Records the change and informs open pages, also about the comment above: it shows its replies. */
  async tell(discussion: Discussion, mark?: number) {
    await this.tellOne(discussion, mark)
    const [above] = await this.entries.select('Discussion.id = ?', discussion.parentId)
    if (above) await this.tellOne(above)
  }

  private async tellOne(discussion: Discussion, mark?: number) {
    await this.changes.note(discussion, mark)
    this.live.publish(`talk/${talkOf(discussion)}`, { id: discussion.id, type: discussion.type })
  }
}
