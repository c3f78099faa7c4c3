import { laterThan } from '../../../shared/basics/merge'
import {
  newBoxes,
  sortIntoBoxes,
  toggleBookmark,
  toggleIgnored,
} from '../../../shared/learning/boxes'
import { MyCardData } from '../../../shared/records'
import { SourceCode } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { among } from '../../storage/store'
import type { Merging } from '../sync/exchange'
import type { LocalTable } from '../sync/local-table'
import type { Owner } from '../sync/owner'
import { SyncedTable } from '../sync/synced-table'
import type { ChangeContent, MarkName, WaitingChange } from '../sync/waiting-change'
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
const markNames = Object.keys(markFields) as MarkName[]

/**
 * The boxes of a topic's cards. A card's box is computed from its progress; only bookmarks and ignore
 * marks are stored here.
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
      merging: cardByCard,
      fetch: ({ ask, userId, appId }, since) => ask('getMyCardIdsData', { userId, appId, since }),
      push: ({ ask }, records, asking) => ask('updateMyCardData', { records }, asking),
    })
  }

  /** Sorts the cards of each list into boxes. */
  async sort(lists: readonly CardList[]): Promise<MyCardData[]> {
    const [marks, marked, learnt] = await Promise.all([
      this.marksOf(lists.map(({ parentId }) => parentId)),
      this.marked(),
      this.progress.learnt(lists.flatMap(({ cardIds }) => cardIds)),
    ])
    return lists.map(({ parentId, cardIds, database }) => {
      const cardBoxm = [...(this.underReview.get(parentId) ?? [])]
      const own = marks.get(parentId)!
      const boxes = MyCardData.copy(withMarksOf(own, marked, cardIds), { cardBoxm, database })
      const sorted = sortIntoBoxes(boxes, cardIds, learnt)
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
    const stored = await this.here.store.load(among('id'), [ids])
    return new Map([...blank, ...stored.map((row): [Id, MyCardData] => [row.parentId!, row])])
  }

  /** All marks of the edition, without those of deleted cards. */
  async allMarks(): Promise<MyCardData[]> {
    const rows = await this.marked()
    const own = rows.filter(({ database }) => database === SourceCode.own)
    const marked = own.flatMap(row => [...row.cardBookmarks, ...row.cardIgnores])
    const left = await ownCardsAmong(this.here.database, marked)
    for (const row of own) {
      for (const field of Object.values(markFields)) {
        row[field] = row[field].filter(id => left.has(id))
      }
    }
    return rows
  }

  /** The ids of all ignored cards. */
  async ignored(): Promise<ReadonlySet<Id>> {
    return new Set((await this.marked()).flatMap(({ cardIgnores }) => cardIgnores))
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
    const isChanged = await this.owner.mutex.runExclusive(async () => {
      const before = await this.marksOfCard(cardId, parentId)
      const lastUpdate = laterThan(before.lastUpdate)
      const after = MyCardData.copy(toggled(before, cardId, 0), { lastUpdate, database })
      await this.here.database.write(replacing(this.here, before, after))
      return before.cardIgnores.length !== after.cardIgnores.length
    })
    this.send()
    return isChanged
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

/** Bookmarks and ignore marks are merged card by card. What waits are the marks that were set or removed. */
const cardByCard: Merging<MyCardData> = {
  waits: 'mark',
  addsUp: true,

  /** Applies the marks that were changed here to the service's record. */
  async merge(here, records) {
    const waiting = await here.loadWaiting()
    return here.store.saving(
      records.map(record =>
        waiting
          .filter(({ recordId }) => recordId === record.id)
          .reduce((marks, { content }) => withMark(marks, content), record),
      ),
    )
  },

  async receive(here, records) {
    const known = await here.known(records)
    return records.flatMap(record => {
      const key = here.keyOf(record)
      const before = known.get(key) ?? MyCardData.create()
      const { cardBookmarks, cardIgnores } = before
      const after = changesBetween(MyCardData.create(), record).reduce(
        withMark,
        MyCardData.copy(record, { cardBookmarks, cardIgnores }),
      )
      known.set(key, after)
      return replacing(here, before, after)
    })
  },

  async waitAgain(here) {
    const { userId, appId } = here.owner
    return (await here.load()).flatMap(row =>
      waitingMarks(here, newBoxes(userId, row.parentId!, appId, -1), row),
    )
  },

  renew(_here, lost, marks) {
    if (lost.content.is !== 'mark') return lost
    const { mark, cardId } = lost.content.value
    return { ...lost, content: markIn(marks, mark, cardId) }
  },
}

type MarkChange = Extract<ChangeContent, { is: 'mark' }>

/** The card's mark as it is in this record. */
const markIn = (marks: MyCardData, mark: MarkName, cardId: Id): MarkChange => ({
  is: 'mark',
  value: { mark, cardId, isSet: marks[markFields[mark]].includes(cardId) },
})

const changesBetween = (before: MyCardData, after: MyCardData): MarkChange[] =>
  markNames.flatMap(mark => {
    const [had, has] = [new Set(before[markFields[mark]]), new Set(after[markFields[mark]])]
    const changed = [...new Set([...had, ...has])].filter(id => had.has(id) !== has.has(id))
    return changed.map(cardId => markIn(after, mark, cardId))
  })

/** The record after the change. A card has only one mark, even if another device has set the other one. */
function withMark(record: MyCardData, content: ChangeContent): MyCardData {
  const after = MyCardData.copy(record)
  if (content.is !== 'mark') return after
  const { mark, cardId, isSet } = content.value
  for (const name of markNames) {
    const field = markFields[name]
    if (isSet || name === mark) after[field] = after[field].filter(id => id !== cardId)
    if (isSet && name === mark) after[field].push(cardId)
  }
  return after
}

/** Each mark waits on its own. */
const waitingMarks = (here: LocalTable<MyCardData>, before: MyCardData, after: MyCardData) =>
  changesBetween(before, after).map((change): WaitingChange => {
    const row = here.toWaiting(after, change)
    return { ...row, id: `${row.id} ${change.value.mark} ${change.value.cardId}` }
  })

/** The changes that store a record, and let the marks wait that differ from the one before. */
const replacing = (here: LocalTable<MyCardData>, before: MyCardData, after: MyCardData) => [
  ...here.store.saving([after]),
  ...here.savingWaiting(waitingMarks(here, before, after)),
]
