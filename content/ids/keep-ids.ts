import { createHash } from 'node:crypto'
import { groupBy } from '../../shared/basics/group'
import type { Id } from '../../shared/records/fields'
import { type Entry, shortLine } from './id-list'
import { findSimilar } from './similar'

/** Something that learners' data refer to: a folder, topic, question, course or lesson. */
export interface Item {
  /** If it is new, its id is made from this name. */
  name: string
  text: string
  marks?: string
  /** What the author calls it with `id:`, often its former text. */
  formerText?: string
  /** An id that the author has set. */
  id?: Id
  parts?: readonly Item[]
}

/**
 * Creates an id from a name. It is larger than any timestamp, since the app treats timestamps as local
 * ids.
 */
export function idOf(name: string): Id {
  const bits = createHash('sha256').update(name).digest().readBigUInt64BE()
  return String((bits & (2n ** 52n - 1n)) | (2n ** 52n))
}

/** An item while its id is searched for, with the lines by which it is recognised. */
class Place {
  id?: Id

  constructor(
    readonly item: Item,
    readonly parent?: Place,
  ) {}

  readonly text = shortLine(this.item.text)
  readonly marks = shortLine(this.item.marks ?? '')
  readonly depth: number = this.parent ? this.parent.depth + 1 : 0
  get parentId() {
    return this.parent?.id
  }
}

const placesOf = (items: readonly Item[], parent?: Place): Place[] =>
  items.flatMap(item => {
    const place = new Place(item, parent)
    return [place, ...placesOf(item.parts ?? [], place)]
  })

/**
 * Gives each item the id that it had before, even if it has been corrected, moved or renamed since.
 * Returns the ids by the names of the items, and the new entries. If an item has several earlier
 * entries, the first one counts.
 */
export function keepIds(items: readonly Item[], before: readonly Entry[]) {
  const places = placesOf(items)
  const entryOf = new Map(before.toReversed().map(entry => [entry.id, entry]))
  const used = new Set<Id>()
  const missing = () => places.filter(({ id }) => !id)
  const left = () => before.filter(({ id }) => !used.has(id))

  function claim(place: Place, id: Id | undefined) {
    if (place.id || !id || used.has(id)) return
    place.id = id
    used.add(id)
  }
  function claimByName(place: Place) {
    const id = idOf(place.item.name)
    if (entryOf.has(id)) claim(place, id)
  }
  function claimByLines(linesOf: (each: Place | Entry) => unknown[]) {
    const keyOf = (each: Place | Entry) => linesOf(each).join('\n')
    const entries = groupBy(left(), keyOf)
    for (const place of missing()) {
      claim(place, entries.get(keyOf(place))?.find(({ id }) => !used.has(id))?.id)
    }
  }
  /** A topic, folder or passage is the one from which most of its parts come. */
  function claimByParts() {
    const moved = places.flatMap(({ id = '', parent }) => {
      const from = entryOf.get(entryOf.get(id)?.parentId ?? '')
      return parent && !parent.id && from && !used.has(from.id) ? [{ parent, from }] : []
    })
    const groups = groupBy(moved, ({ parent, from }) => `${parent.item.name}\n${from.id}`)
    const most = [...groups.values()].sort((a, b) => b.length - a.length)
    for (const [{ parent, from }] of most as [(typeof moved)[0]][]) {
      if (isQuestion(parent) === isQuestion(from)) claim(parent, from.id)
    }
    // Then the folders of these can be found.
    if (moved.some(({ parent }) => parent.id)) claimByParts()
  }

  for (const place of places) claim(place, place.item.id)
  for (const place of places) if (place.item.formerText) claimByName(place)
  claimByLines(({ parentId, text, marks }) => [parentId, text, marks])
  for (const place of missing()) claimByName(place)
  claimByLines(({ text, marks }) => [text, marks])
  for (const place of missing()) {
    const former = shortLine(place.item.formerText ?? '')
    claim(place, former && left().find(({ text }) => text === former)?.id)
  }
  claimByParts()
  const similar = findSimilar(missing().filter(isQuestion), left().filter(isQuestion))
  for (const [place, { id }] of similar) claim(place, id)
  claimByParts()
  for (const place of missing()) {
    // Its first name can belong to another question whose text has changed since.
    for (let { name } = place.item; !place.id; name += ' 2') claim(place, idOf(name))
  }

  const kept = places.map(({ id, text, marks, depth, parentId }): Entry => {
    return { id: id!, text, marks, depth, parentId, isGone: false }
  })
  const gone = left().filter(entry => entryOf.get(entry.id) === entry)
  // The author has followed the advice about a reworded question, and replaced the id of the draft.
  const isReplaced = ({ text, marks }: Entry) =>
    places.some(place => place.item.id && place.text === text && place.marks === marks)
  return {
    ids: new Map(places.map(({ item, id }) => [item.name, id!])),
    entries: [...kept, ...gone.map((entry): Entry => ({ ...entry, isGone: true }))],
    /** What was still there before. */
    lost: gone.filter(entry => !entry.isGone && isQuestion(entry) && !isReplaced(entry)),
  }
}

/** Names of files and folders are in square brackets. */
const isQuestion = ({ text }: { text: string }) => !text.startsWith('[')
