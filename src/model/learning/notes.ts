import { Note } from '../records'
import type { Id } from '../records/fields'

export const newNote = (userId: string, appId: Id, cardId: Id) =>
  Note.create({
    id: noteId([userId, appId, cardId].join('_')),
    userId,
    appId,
    cardId,
    noteColor: '#1A58A4',
  })

/** One number a learner and card, whichever device writes the note: the FNV-1a hash of their names. */
function noteId(names: string): Id {
  let hash = 0xcbf29ce484222325n
  for (const byte of new TextEncoder().encode(names)) {
    hash = BigInt.asUintN(64, (hash ^ BigInt(byte)) * 0x100000001b3n)
  }
  return String(BigInt.asUintN(62, hash))
}

/** What the learner wrote, and below it the other text unless it is in there already. */
export const withBoth = (written: string, other: string) =>
  written.includes(other) ? written : `${written}\n\n${other}`
