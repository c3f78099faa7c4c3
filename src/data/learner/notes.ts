import { laterThan } from '../../../shared/basics/merge'
import { newNote, withBoth } from '../../../shared/learning/notes'
import { Note } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import type { Exchange, Merging } from '../sync/exchange'
import type { LocalTable } from '../sync/local-table'
import { newestWins } from '../sync/newest-wins'
import type { Owner } from '../sync/owner'
import { SyncedTable } from '../sync/synced-table'
import type { WaitingChange } from '../sync/waiting-change'

/** The learner's notes on cards. */
export class NoteTable extends SyncedTable<Note> {
  private readonly asked = new Set<Id>()

  constructor(owner: Owner) {
    super(owner, {
      type: Note,
      merging: bothTexts,
      push: ({ ask }, records, asking) => ask('updateObjects', { records }, asking),
      newKey: note => newNote(owner.userId, note.appId!, note.cardId!).id!,
    })
  }

  ofCard(cardId: Id): Promise<Note | undefined> {
    return noteOf(this.here, cardId)
  }

  async write(cardId: Id, noteContent: string, more: Partial<Note> = {}): Promise<void> {
    const { here, owner } = this
    await owner.mutex.runExclusive(async () => {
      const before = (await this.ofCard(cardId)) ?? newNote(owner.userId, owner.appId, cardId)
      const lastUpdate = laterThan(before.lastUpdate)
      const after = Note.copy(before, { ...more, noteContent, lastUpdate })
      await here.database.write(replacing(here, after, [before], await here.loadWaiting()))
    })
    this.send()
  }

  /** Fetches the card's note from the service, once. Returns whether another device had changed it. */
  async refresh(cardId: Id): Promise<boolean> {
    if (!this.owner.hasAccount || this.asked.has(cardId)) return false
    // Nothing is sent meanwhile, or the note could come back as if it were another device's.
    const { hasNews } = await this.exchange.runExclusive(() => fetchNote(this.exchange, cardId))
    this.asked.add(cardId)
    return hasNews
  }
}

async function noteOf(here: LocalTable<Note>, cardId: Id): Promise<Note | undefined> {
  return (await here.load('appId = ? AND cardId = ?', [here.owner.appId, cardId]))[0]
}

async function fetchNote(exchange: Exchange<Note>, cardId: Id) {
  const { here } = exchange
  const { ask, appId, checkService, userId } = here.owner
  // After a restore of the service, its older note would replace the one here.
  if (await noteOf(here, cardId)) await checkService()
  const { result, mark } = await ask('getNoteFromServer', { cardId, appId, userId })
  return {
    hasNews: result !== undefined && (await exchange.storeReply({ result: [result] })),
    mark,
  }
}

/**
 * If two devices have written on the same card, both texts are kept. What waits are the texts that a note replaces: if
 * the service has one of them, no other device has written since.
 */
const bothTexts: Merging<Note> = {
  waits: 'texts',

  async merge(here, notes) {
    const waiting = (await here.loadWaiting()).filter(isWritten)
    const written = new Map((await here.stored(waiting)).map(note => [note.id, note]))
    const others = notes.filter(({ id }) => !written.has(id))
    const both = notes.flatMap(theirs => {
      const mine = written.get(theirs.id)
      if (!mine) return []
      const isReplaced = textsReplacedBy(mine, waiting).some(known =>
        typeof known === 'number'
          ? (theirs.lastUpdate ?? -1) <= known
          : known === theirs.noteContent,
      )
      const noteContent = isReplaced
        ? mine.noteContent
        : withBoth(mine.noteContent, theirs.noteContent)
      const lastUpdate = Math.max(laterThan(mine.lastUpdate), laterThan(theirs.lastUpdate))
      const next = Note.copy(mine, { noteContent, lastUpdate })
      return replacing(here, next, [mine, theirs], waiting)
    })
    return [...(await newestWins.merge(here, others)), ...both]
  },

  receive: newestWins.receive,

  /** The service keeps only the newest text, so the others are fetched before. */
  async push(exchange) {
    const { here } = exchange
    const waiting = await here.loadUnsent()
    const written = waiting.filter(isWritten)
    for (const { cardId, id } of await here.stored(written)) {
      const { mark } = await fetchNote(exchange, cardId!)
      const now = await here.loadWaiting()
      await exchange.pushPart(
        now.filter(({ recordId }) => recordId === id),
        mark,
      )
    }
    await exchange.pushAll(waiting.filter(change => !isWritten(change)))
  },

  /**
   * Texts that came from other devices and got lost are merged with what was written since. They have replaced what
   * the service had by then.
   */
  async waitAgain(here, { since }) {
    return (await here.load()).map(note => {
      const isLost = (note.lastUpdate ?? -1) > since
      return here.toWaiting(
        note,
        isLost ? { is: 'texts', value: [since, note.noteContent] } : undefined,
      )
    })
  },

  /** A lost text that is still the latest here is merged again: another device may have written since. */
  renew(_here, lost, note) {
    const { content } = lost
    const isLatest = content.is === 'texts' && content.value.at(-1) === note.noteContent
    return isLatest ? lost : { ...lost, content: { is: 'row' } }
  },
}

/** The changes that store a note which includes or replaces the texts of these. Its own text is the last. */
function replacing(
  here: LocalTable<Note>,
  note: Note,
  others: readonly Note[],
  waiting: readonly WaitingChange[],
) {
  const known = [...others, note].map(({ noteContent }) => noteContent)
  const value = [...textsReplacedBy(note, waiting), ...known]
  return [
    ...here.store.saving([note]),
    ...here.savingWaiting([here.toWaiting(note, { is: 'texts', value })]),
  ]
}

const textsReplacedBy = ({ id }: Note, waiting: readonly WaitingChange[]) =>
  waiting.flatMap(({ content, recordId }) =>
    recordId === id && content.is === 'texts' ? content.value : [],
  )

/** Whether the learner wrote the text, and it isn't only sent again. */
const isWritten = ({ content }: WaitingChange) => content.is === 'texts'
