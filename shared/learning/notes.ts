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

/** The same id on all devices: an FNV-1a hash of the learner's and the card's id. */
function noteId(names: string): Id {
  let hash = 0xcbf29ce484222325n
  for (const byte of new TextEncoder().encode(names)) {
    hash = BigInt.asUintN(64, (hash ^ BigInt(byte)) * 0x100000001b3n)
  }
  return String(BigInt.asUintN(62, hash))
}

/** The learner's text, followed by the paragraphs of the other one that it lacks. */
export function withBoth(written: string, other: string) {
  if (written.includes(other)) return written
  if (!written) return other
  const known = written.split('\n\n')
  return [...known, ...other.split('\n\n').filter(part => !known.includes(part))].join('\n\n')
}
