import { laterThan } from '../../../shared/basics/merge'
import { newNote, withBoth } from '../../../shared/learning/notes'
import { Note, type Waiting } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import type { Owner } from '../sync/owner'
import type { MissingRequests } from '../sync/recovery'
import { SyncedTable } from '../sync/synced-table'

/** The learner's notes on cards. */
export class NoteTable extends SyncedTable<Note> {
  private readonly asked = new Set<Id>()

  constructor(owner: Owner) {
    super(owner, {
      type: Note,
      push: ({ ask }, records, asking) => ask('updateObjects', { records }, asking),
    })
  }

  async ofCard(cardId: Id): Promise<Note | undefined> {
    const { appId } = this.owner
    return (await this.load('appId = ? AND cardId = ?', [appId, cardId]))[0]
  }

  async write(cardId: Id, noteContent: string, more: Partial<Note> = {}): Promise<void> {
    const { appId, turns, userId } = this.owner
    await turns.take(async () => {
      const before = (await this.ofCard(cardId)) ?? newNote(userId, appId, cardId)
      const lastUpdate = laterThan(before.lastUpdate)
      const after = Note.copy(before, { ...more, noteContent, lastUpdate })
      await this.database.write(this.replacing(after, [before], await this.loadWaiting()))
    })
    this.send()
  }

  /** The changes that store a note which includes or replaces the texts of these. Its own text is the last. */
  private replacing(note: Note, others: readonly Note[], waiting: readonly Waiting[]) {
    const known = [...others, note].map(({ noteContent }) => noteContent)
    const texts = [...replacedTexts(note, waiting), ...known]
    return [
      ...this.store.saving([note]),
      ...this.savingWaiting([this.toWaiting(note, { content: JSON.stringify(texts) })]),
    ]
  }

  protected override rename(note: Note): Note {
    const { userId } = this.owner
    return Note.copy(note, { userId, id: newNote(userId, note.appId!, note.cardId!).id })
  }

  /** Fetches the card's note from the service, once. Returns whether another device had changed it. */
  async refresh(cardId: Id): Promise<boolean> {
    if (!this.owner.hasAccount || this.asked.has(cardId)) return false
    // Takes a turn, so that no note is pushed during the request and comes back as if it were another
    // device's.
    const { hasNews } = await this.exchanges.take(() => this.fetch(cardId))
    this.asked.add(cardId)
    return hasNews
  }

  private async fetch(cardId: Id) {
    const { ask, appId, checkService, userId } = this.owner
    // After a restore of the service, its older note would replace the one here.
    if (await this.ofCard(cardId)) await checkService()
    const { result, mark } = await ask('getNoteFromServer', { cardId, appId, userId })
    return { hasNews: result !== undefined && (await this.take({ result: [result] })), mark }
  }

  /** If two devices have written on the same card, both texts are kept. */
  protected override async merging(notes: readonly Note[]) {
    const waiting = (await this.loadWaiting()).filter(({ content }) => content)
    const written = new Map((await this.stored(waiting)).map(note => [note.id, note]))
    const others = notes.filter(({ id }) => !written.has(id))
    const both = notes.flatMap(theirs => {
      const mine = written.get(theirs.id)
      if (!mine) return []
      const isReplaced = replacedTexts(mine, waiting).some(known =>
        typeof known === 'number'
          ? (theirs.lastUpdate ?? -1) <= known
          : known === theirs.noteContent,
      )
      const noteContent = isReplaced
        ? mine.noteContent
        : withBoth(mine.noteContent, theirs.noteContent)
      const lastUpdate = Math.max(laterThan(mine.lastUpdate), laterThan(theirs.lastUpdate))
      const next = Note.copy(mine, { noteContent, lastUpdate })
      return this.replacing(next, [mine, theirs], waiting)
    })
    return [...(await super.merging(others)), ...both]
  }

  /** The service keeps only the newest text, so the others are fetched before. */
  protected override async pushAll() {
    const waiting = await this.loadUnsent()
    const written = waiting.filter(({ content }) => content)
    for (const { cardId, id } of await this.stored(written)) {
      const { mark } = await this.fetch(cardId!)
      const now = await this.loadWaiting()
      await this.pushPart(
        now.filter(({ recordId }) => recordId === id),
        mark,
      )
    }
    await super.pushAll(waiting.filter(({ content }) => !content))
  }

  /**
   * Texts that came from other devices and got lost are merged with what was written since. They have replaced what
   * the service had by then.
   */
  protected override async allAsWaiting({ since }: MissingRequests) {
    return (await this.load()).map(note => {
      const isLost = (note.lastUpdate ?? -1) > since
      return this.toWaiting(
        note,
        isLost ? { content: JSON.stringify([since, note.noteContent]) } : {},
      )
    })
  }

  /** A lost text that is still the latest here is merged again: another device may have written since. */
  protected override renewed(row: Waiting, note: Note): Waiting {
    const texts: readonly Replaced[] = row.content ? JSON.parse(row.content) : []
    return texts.at(-1) === note.noteContent ? row : { ...row, content: '' }
  }

  protected override recordsOf(waiting: readonly Waiting[]) {
    return this.stored(waiting)
  }
}

/** A text, or the time up to which the note replaces all of them. */
type Replaced = string | number

/** The texts that the waiting note replaces. If the service has one of them, no other device has written since. */
const replacedTexts = ({ id }: Note, waiting: readonly Waiting[]): readonly Replaced[] =>
  waiting.flatMap(({ content, recordId }) =>
    recordId === id && content ? JSON.parse(content) : [],
  )
