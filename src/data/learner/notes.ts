import { isValidDate } from '../../model/basics/day'
import { laterThan } from '../../model/basics/merge'
import { newNote, withBoth } from '../../model/learning/notes'
import { Note } from '../../model/records'
import type { Id } from '../../model/records/fields'
import type { Owner } from '../sync/owner'
import { SyncedTable } from '../sync/synced-table'

/** What the learner wrote on cards. */
export class NoteTable extends SyncedTable<Note> {
  private readonly asked = new Set<Id>()

  constructor(owner: Owner) {
    super(owner, {
      type: Note,
      push: ({ ask }, notes) => ask('updateObjects', { records: notes }),
      staysHere: ({ cardId }) => isValidDate(cardId),
    })
  }

  /** The learner's note on a card, or nothing. */
  async ofCard(cardId: Id): Promise<Note | undefined> {
    const { appId } = this.owner
    return (await this.load('appId = ? AND cardId = ?', [appId, cardId]))[0]
  }

  async write(cardId: Id, noteContent: string, more: Partial<Note> = {}): Promise<void> {
    const { userId, appId } = this.owner
    const before = (await this.ofCard(cardId)) ?? newNote(userId, appId, cardId)
    await this.save(
      Note.copy(before, { ...more, noteContent, lastUpdate: laterThan(before.lastUpdate) }),
    )
  }

  protected override rename(note: Note): Note {
    const { userId } = this.owner
    return Note.copy(note, { userId, id: newNote(userId, note.appId!, note.cardId!).id })
  }

  /** Asks once whether another device has a newer note on the card, and answers whether it had. */
  async refresh(cardId: Id): Promise<boolean> {
    const { ask, appId, hasAccount, userId } = this.owner
    if (!hasAccount || this.asked.has(cardId)) return false
    const before = await this.ofCard(cardId)
    // What is written meanwhile goes up after the answer, which would be that text otherwise.
    const { result } = await this.exchanges.take(() =>
      ask('getNoteFromServer', { cardId, appId, userId }),
    )
    this.asked.add(cardId)
    if (!result) return false
    const now = await this.ofCard(cardId)
    // What was written while the answer was on its way doesn't build on it.
    if (
      now &&
      now.noteContent !== before?.noteContent &&
      result.noteContent !== before?.noteContent
    ) {
      await this.write(cardId, withBoth(now.noteContent, result.noteContent))
      return true
    }
    return this.take([result])
  }
}
