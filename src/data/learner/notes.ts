import { isValidDate } from '../../model/basics/day'
import { laterThan } from '../../model/basics/merge'
import { newNote, withBoth } from '../../model/learning/notes'
import { Note } from '../../model/records'
import type { Id } from '../../model/records/fields'
import type { Owner } from '../sync/owner'
import { SyncedTable } from '../sync/synced-table'

/** The learner's notes on cards. */
export class NoteTable extends SyncedTable<Note> {
  private readonly asked = new Set<Id>()

  constructor(owner: Owner) {
    super(owner, {
      type: Note,
      push: ({ ask }, records, asking) => ask('updateObjects', { records }, asking),
      staysHere: ({ cardId }) => isValidDate(cardId),
    })
  }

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

  /** Fetches the card's note from the service, once. Returns whether another device had changed it. */
  async refresh(cardId: Id): Promise<boolean> {
    const { ask, appId, hasAccount, userId } = this.owner
    if (!hasAccount || this.asked.has(cardId)) return false
    const before = await this.ofCard(cardId)
    // Takes a turn, so that no note is pushed during the request and comes back as if it were another
    // device's.
    const { result } = await this.exchanges.take(() =>
      ask('getNoteFromServer', { cardId, appId, userId }),
    )
    this.asked.add(cardId)
    if (!result) return false
    const now = await this.ofCard(cardId)
    // The learner changed the note during the request, so both texts are kept.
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
