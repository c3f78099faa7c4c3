import { createHash } from 'node:crypto'
import { groupBy } from '../../shared/basics/group'
import type { Id } from '../../shared/records/fields'
import { type ListedItem, shortLine } from './id-list'
import { findSimilar } from './similar'

/** Something that learners' data refer to: a folder, topic, question, course or lesson. */
export interface Item {
  /** If it is new, its id is made from this name. */
  name: string
  text: string
  /** What else tells it from others, such as the right answers. */
  details?: string
  /** What the author calls it with `id:`, often its former text. */
  formerText?: string
  /** An id that the author has set. */
  id?: Id
  parts?: readonly Item[]
}

export interface KeptIds {
  /** By the names of the items. */
  ids: ReadonlyMap<string, Id>
  /** The new list: all items, followed by those that are gone. */
  listed: readonly ListedItem[]
  /** The questions that are gone since the last list. */
  lost: readonly ListedItem[]
}

/**
 * Gives each item the id that it had before, even if it has been corrected, moved or renamed since. What
 * is most certain comes first, since each id can only be taken once.
 */
export function keepIds(items: readonly Item[], before: readonly ListedItem[]): KeptIds {
  const search = new IdSearch(items, before)
  search.takeGivenIds()
  search.findFormerNames()
  search.findUnchanged()
  search.findSameNames()
  search.findMoved()
  search.findFormerTexts()
  search.findByParts()
  search.findReworded()
  search.findByParts()
  search.makeNewIds()
  return search.result()
}

/**
 * Creates an id from a name. It is larger than any timestamp, since the app treats timestamps as local
 * ids.
 */
export function makeId(name: string): Id {
  const bits = createHash('sha256').update(name).digest().readBigUInt64BE()
  return String((bits & (2n ** 52n - 1n)) | (2n ** 52n))
}

/** An item whose id is searched for, with the lines by which it is recognised. */
class Claimant {
  id?: Id

  constructor(
    readonly item: Item,
    readonly parent?: Claimant,
  ) {}

  readonly text = shortLine(this.item.text)
  readonly details = shortLine(this.item.details ?? '')
  readonly depth: number = this.parent ? this.parent.depth + 1 : 0
  get parentId() {
    return this.parent?.id
  }
}

const claimantsOf = (items: readonly Item[], parent?: Claimant): Claimant[] =>
  items.flatMap(item => {
    const claimant = new Claimant(item, parent)
    return [claimant, ...claimantsOf(item.parts ?? [], claimant)]
  })

class IdSearch {
  private readonly claimants: readonly Claimant[]
  /** If an item is listed several times, the first one counts. */
  private readonly listedById: ReadonlyMap<string, ListedItem>
  private readonly taken = new Set<Id>()

  constructor(
    items: readonly Item[],
    private readonly before: readonly ListedItem[],
  ) {
    this.claimants = claimantsOf(items)
    this.listedById = new Map(before.toReversed().map(item => [item.id, item]))
  }

  /** The items that still have no id. */
  private get open() {
    return this.claimants.filter(({ id }) => !id)
  }

  /** The earlier items whose ids are still free. */
  private get free() {
    return this.before.filter(({ id }) => !this.taken.has(id))
  }

  private claim(claimant: Claimant, id: Id | undefined) {
    if (claimant.id || !id || this.taken.has(id)) return
    claimant.id = id
    this.taken.add(id)
  }

  /** Those that the author has set. */
  takeGivenIds() {
    for (const claimant of this.claimants) this.claim(claimant, claimant.item.id)
  }

  /** The author can set the text from which the id was made. */
  findFormerNames() {
    this.findByNames(this.claimants.filter(({ item }) => item.formerText))
  }

  /** The name of a question has its text, but seldom its answers. */
  findSameNames() {
    this.findByNames(this.open)
  }

  private findByNames(claimants: readonly Claimant[]) {
    for (const claimant of claimants) {
      const id = makeId(claimant.item.name)
      if (this.listedById.has(id)) this.claim(claimant, id)
    }
  }

  findUnchanged() {
    this.findByLines(({ parentId, text, details }) => [parentId, text, details])
  }

  findMoved() {
    this.findByLines(({ text, details }) => [text, details])
  }

  private findByLines(linesOf: (each: Claimant | ListedItem) => unknown[]) {
    const keyOf = (each: Claimant | ListedItem) => linesOf(each).join('\n')
    const free = groupBy(this.free, keyOf)
    for (const claimant of this.open) {
      this.claim(claimant, free.get(keyOf(claimant))?.find(({ id }) => !this.taken.has(id))?.id)
    }
  }

  /** The author can also set any text that the item had before. */
  findFormerTexts() {
    for (const claimant of this.open) {
      const former = shortLine(claimant.item.formerText ?? '')
      this.claim(claimant, former && this.free.find(({ text }) => text === former)?.id)
    }
  }

  /** A topic, folder or passage is the one from which most of its parts come. */
  findByParts() {
    const moved = this.claimants.flatMap(({ id = '', parent }) => {
      const from = this.listedById.get(this.listedById.get(id)?.parentId ?? '')
      return parent && !parent.id && from && !this.taken.has(from.id) ? [{ parent, from }] : []
    })
    const groups = groupBy(moved, ({ parent, from }) => `${parent.item.name}\n${from.id}`)
    const most = [...groups.values()].sort((a, b) => b.length - a.length)
    for (const [{ parent, from }] of most as [(typeof moved)[0]][]) {
      if (isQuestion(parent) === isQuestion(from)) this.claim(parent, from.id)
    }
    // Then the folders of these can be found.
    if (moved.some(({ parent }) => parent.id)) this.findByParts()
  }

  findReworded() {
    const similar = findSimilar(this.open.filter(isQuestion), this.free.filter(isQuestion))
    for (const [claimant, { id }] of similar) this.claim(claimant, id)
  }

  makeNewIds() {
    for (const claimant of this.open) {
      // Its first name can belong to another question whose text has changed since.
      for (let { name } = claimant.item; !claimant.id; name += ' 2') {
        this.claim(claimant, makeId(name))
      }
    }
  }

  result(): KeptIds {
    const kept = this.claimants.map(({ id, text, details, depth, parentId }) => {
      return { id: id!, text, details, depth, parentId, isGone: false }
    })
    const gone = this.free.filter(item => this.listedById.get(item.id) === item)
    return {
      ids: new Map(this.claimants.map(({ item, id }) => [item.name, id!])),
      listed: [...kept, ...gone.map(item => ({ ...item, isGone: true }))],
      lost: gone.filter(item => !item.isGone && isQuestion(item) && !this.isReplaced(item)),
    }
  }

  /** Whether the author has followed the advice about a reworded question, and replaced the id of the draft. */
  private isReplaced({ text, details }: ListedItem) {
    return this.claimants.some(
      each => each.item.id && each.text === text && each.details === details,
    )
  }
}

/** Names of files and folders are in square brackets. */
const isQuestion = ({ text }: { text: string }) => !text.startsWith('[')
