import { laterThan } from '../../../shared/basics/merge'
import {
  newBoxes,
  sortIntoBoxes,
  toggleBookmark,
  toggleIgnored,
} from '../../../shared/learning/boxes'
import { MyCardData, type Waiting } from '../../../shared/records'
import { SourceCode } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { among } from '../../storage/store'
import type { Owner } from '../sync/owner'
import { SyncedTable } from '../sync/synced-table'
import type { CardProgressTable } from './card-progress'
import { ownCardsAmong } from './own-tables'

/** The cards under one parent. */
export interface CardList {
  readonly parentId: Id
  readonly cardIds: readonly Id[]
  /** The code of the cards' database. */
  readonly database: number
}

const markFields = { bookmarked: 'cardBookmarks', ignored: 'cardIgnores' } as const
export type MarkName = keyof typeof markFields
const markNames = Object.keys(markFields) as MarkName[]

/** What the learner did to a card, as it waits for the service. */
interface MarkChange {
  readonly mark: MarkName
  readonly cardId: Id
  readonly isSet: boolean
}

/**
 * The boxes of a topic's cards. A card's box is computed from its progress; only bookmarks and ignore
 * marks are stored here, and they are merged card by card.
 */
export class BoxTable extends SyncedTable<MyCardData> {
  /** Passed cards are reviewed in rounds. The current rounds are kept until the app is closed. */
  private readonly underReview = new Map<Id, readonly Id[]>()

  constructor(
    owner: Owner,
    private readonly progress: CardProgressTable,
  ) {
    super(owner, {
      type: MyCardData,
      fetch: ({ ask, userId, appId }, since) => ask('getMyCardIdsData', { userId, appId, since }),
      push: ({ ask }, records, asking) => ask('updateMyCardData', { records }, asking),
      addsUp: true,
    })
  }

  /** Sorts the cards of each list into boxes. */
  async sort(lists: readonly CardList[]): Promise<MyCardData[]> {
    const [marks, marked, boxOf] = await Promise.all([
      this.marksOf(lists.map(({ parentId }) => parentId)),
      this.marked(),
      this.progress.boxesOf(lists.flatMap(({ cardIds }) => cardIds)),
    ])
    return lists.map(({ parentId, cardIds, database }) => {
      const cardBoxm = [...(this.underReview.get(parentId) ?? [])]
      const own = marks.get(parentId)!
      const boxes = MyCardData.copy(withMarksOf(own, marked, cardIds), { cardBoxm, database })
      const sorted = sortIntoBoxes(boxes, cardIds, boxOf)
      this.keepReview([sorted])
      return sorted
    })
  }

  /** Remembers which cards are left in the current round of reviews. */
  keepReview(boxes: readonly MyCardData[]) {
    for (const { parentId, cardBoxm } of boxes) this.underReview.set(parentId!, cardBoxm)
  }

  /** The bookmarks and ignore marks below each parent. */
  async marksOf(parentIds: readonly Id[]): Promise<Map<Id, MyCardData>> {
    const { userId, appId } = this.owner
    const blank = parentIds.map((parentId): [Id, MyCardData] => [
      parentId,
      newBoxes(userId, parentId, appId, -1),
    ])
    const ids = blank.map(([, { id }]) => id!)
    const stored = await this.store.load(among('id'), [ids])
    return new Map([...blank, ...stored.map((row): [Id, MyCardData] => [row.parentId!, row])])
  }

  /** All marks of the edition, without those of deleted cards. */
  async allMarks(): Promise<MyCardData[]> {
    const rows = await this.marked()
    const own = rows.filter(({ database }) => database === SourceCode.own)
    const marked = own.flatMap(row => [...row.cardBookmarks, ...row.cardIgnores])
    const left = await ownCardsAmong(this.database, marked)
    for (const row of own) {
      for (const field of Object.values(markFields)) {
        row[field] = row[field].filter(id => left.has(id))
      }
    }
    return rows
  }

  /** All records of the edition that have marks. Deleted cards keep theirs, as they may come back. */
  private async marked(): Promise<MyCardData[]> {
    const rows = await this.load('appId = ?', [this.owner.appId])
    return rows.filter(
      ({ cardBookmarks, cardIgnores }) => cardBookmarks.length + cardIgnores.length,
    )
  }

  /** The record with the card's marks. A card that has moved to another topic leaves them where they were. */
  async marksOfCard(cardId: Id, parentId: Id): Promise<MyCardData> {
    const own = (await this.marksOf([parentId])).get(parentId)!
    if (hasMark(own, cardId)) return own
    return (await this.marked()).find(marks => hasMark(marks, cardId)) ?? own
  }

  /**
   * Sets or removes a mark. A bookmark removes the ignore mark, and the reverse. Returns whether the card
   * is now ignored and wasn't before, or the reverse.
   */
  async toggle(mark: MarkName, cardId: Id, parentId: Id, database: number): Promise<boolean> {
    const toggled = mark === 'bookmarked' ? toggleBookmark : toggleIgnored
    const isChanged = await this.owner.turns.take(async () => {
      const before = await this.marksOfCard(cardId, parentId)
      const lastUpdate = laterThan(before.lastUpdate)
      const after = MyCardData.copy(toggled(before, cardId, 0), { lastUpdate, database })
      await this.database.write(
        this.store.saving([after]),
        this.savingWaiting(this.waitingMarks(before, after)),
      )
      return before.cardIgnores.length !== after.cardIgnores.length
    })
    this.send()
    return isChanged
  }

  /** The changes to store when cards get new ids, and possibly a new topic. Call within a turn. */
  async moving(from: Id, to: Id, newIds: ReadonlyMap<Id, Id>) {
    const marks = await this.marksOf([from, to])
    const [old, before] = [marks.get(from)!, marks.get(to)!]
    const { database } = old
    const after = MyCardData.copy(before, { database, lastUpdate: laterThan(before.lastUpdate) })
    for (const field of Object.values(markFields)) {
      after[field] = old[field].map(id => newIds.get(id) ?? id)
    }
    return [
      ...this.store.removing('id = ?', [old.id]),
      ...this.store.saving([after]),
      ...this.savingWaiting(this.waitingMarks(before, after)),
    ]
  }

  override async receiving(records: readonly MyCardData[]) {
    const known = await this.known(records)
    return records.flatMap(record => {
      const key = this.keyOf(record)
      const before = known.get(key) ?? MyCardData.create()
      const { cardBookmarks, cardIgnores } = before
      const after = this.waitingMarks(MyCardData.create(), record).reduce(
        withMark,
        MyCardData.copy(record, { cardBookmarks, cardIgnores }),
      )
      known.set(key, after)
      return [
        ...this.store.saving([after]),
        ...this.savingWaiting(this.waitingMarks(before, after)),
      ]
    })
  }

  /** Applies the marks that were changed here to the service's record. */
  protected override async merging(records: readonly MyCardData[]) {
    const waiting = await this.loadWaiting()
    return this.store.saving(
      records.map(record =>
        waiting.filter(({ recordId }) => recordId === record.id).reduce(withMark, record),
      ),
    )
  }

  protected override recordsOf(waiting: readonly Waiting[]) {
    return this.stored(waiting)
  }

  protected override async allAsWaiting() {
    const { userId, appId } = this.owner
    return (await this.load()).flatMap(row =>
      this.waitingMarks(newBoxes(userId, row.parentId!, appId, -1), row),
    )
  }

  protected override renewed(row: Waiting, marks: MyCardData): Waiting {
    const change = changeIn(row)
    const isSet = marks[markFields[change.mark]].includes(change.cardId)
    return { ...row, content: JSON.stringify({ ...change, isSet }) }
  }

  private waitingMarks(before: MyCardData, after: MyCardData): Waiting[] {
    return markNames.flatMap(mark => {
      const field = markFields[mark]
      const changed = new Set([...before[field], ...after[field]])
      for (const cardId of before[field]) if (after[field].includes(cardId)) changed.delete(cardId)
      return [...changed].map(cardId => {
        const isSet = after[field].includes(cardId)
        const change: MarkChange = { mark, cardId, isSet }
        const row = this.toWaiting(after, { content: JSON.stringify(change) })
        return { ...row, id: `${row.id} ${mark} ${cardId}` }
      })
    })
  }
}

const hasMark = (marks: MyCardData, cardId: Id) =>
  markNames.some(mark => marks[markFields[mark]].includes(cardId))

/** The record with the marks of these cards alone, also of those that got them while they belonged to other topics. */
function withMarksOf(own: MyCardData, all: readonly MyCardData[], cardIds: readonly Id[]) {
  const isHere = new Set(cardIds)
  const after = MyCardData.copy(own)
  const others = all.filter(({ id }) => id !== own.id)
  for (const field of Object.values(markFields)) {
    after[field] = [own, ...others].flatMap(marks => marks[field]).filter(id => isHere.has(id))
  }
  return after
}

const changeIn = ({ content }: Waiting): MarkChange => JSON.parse(content)

/** The record after the change. A card has only one mark, even if another device has set the other one. */
function withMark(record: MyCardData, row: Waiting): MyCardData {
  const { mark, cardId, isSet } = changeIn(row)
  const after = MyCardData.copy(record)
  for (const name of markNames) {
    const field = markFields[name]
    if (isSet || name === mark) after[field] = after[field].filter(id => id !== cardId)
    if (isSet && name === mark) after[field].push(cardId)
  }
  return after
}
