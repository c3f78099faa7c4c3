import { Day } from '../../../shared/basics/day'
import { inParts } from '../../../shared/basics/group'
import type { Learnt } from '../../../shared/learning/learnt'
import {
  cardProgressId,
  joined,
  mostAheadMs,
  withReviewDate,
  withRightTimes,
} from '../../../shared/learning/review'
import type { AnsweredCard } from '../../../shared/learning/study-days'
import { CardProgress } from '../../../shared/records'
import { AnswerResult, CardType, lastBox, SourceCode } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { mostIds } from '../../../shared/wire/limits'
import { settings } from '../../core/settings'
import { type Argument, among, type Database } from '../../storage/store'
import type { Merging } from '../sync/exchange'
import { newestWins } from '../sync/newest-wins'
import type { Owner } from '../sync/owner'
import { SyncedTable } from '../sync/synced-table'

/** Up to this number, cards are found one by one. */
const fewCards = 1000

const earliestTime = Date.UTC(2026, 0)

const isAnswered = "coalesce(history, '') NOT IN ('', '[]')"

/** Whether an own card exists. */
export const isThere = 'cardId IN (SELECT id FROM Card)'

type CardIdsOf = readonly (readonly [database: number, cardIds: readonly Id[]])[]

/** Answered cards by their last answer. */
export interface LastAnswers {
  readonly right: CardIdsOf
  readonly wrong: CardIdsOf
  /** Whether any of them is a passage, which counts as one. */
  readonly hasPassages: boolean
}

/** A card has the answers of all devices, in whichever order these meet. */
const answersOfAll: Merging<CardProgress> = {
  ...newestWins,

  /** What the service lacks waits to be sent. */
  async merge(here, theirs) {
    const known = await here.known(theirs)
    const all = theirs.map(record => withKnown(record, known))
    const isTheirs = (record: CardProgress, at: number) => record === theirs[at]
    return [
      ...here.store.saving(all.filter(isTheirs)),
      ...here.saving(all.filter((record, at) => !isTheirs(record, at))),
    ]
  },

  async receive(here, records) {
    const known = await here.known(records)
    return here.saving(records.map(record => withKnown(record, known)))
  },
}

function withKnown(record: CardProgress, known: ReadonlyMap<Id, CardProgress>) {
  const own = known.get(record.id!)
  return own ? joined(own, record, settings()) : record
}

/** The learner's progress with each card. The card's box and its next review (`DueReviews`) follow from it. */
export class CardProgressTable extends SyncedTable<CardProgress> {
  constructor(owner: Owner) {
    super(owner, {
      type: CardProgress,
      merging: answersOfAll,
      fetch: ({ ask, userId, appId }, since) =>
        ask('getCardsProgress', { parentId: '-1', userId, appId, since }),
      push: ({ ask }, records, asking) => ask('updateCardProgress', { records }, asking),
    })
  }

  /**
   * Fetches what is due today, which a new device needs before all that was answered in years. Returns whether there
   * was anything.
   */
  async fetchDue(): Promise<boolean> {
    const { ask, appId, userId } = this.owner
    // Days in other time zones may begin later.
    const to = Day.add(Day.start(Date.now()), 2)
    const { result } = await ask('getCardProgress', { userId, appId, from: 1, to })
    const passages = result.filter(({ cardType }) => cardType === CardType.passage)
    if (passages.length) await this.fetchOf(await this.partsOf(passages))
    return this.exchange.storeReply({ result })
  }

  /** The questions of passages, by which these count. They have no date of their own. */
  private async partsOf(passages: readonly CardProgress[]): Promise<Id[]> {
    const { content } = this.owner.databases
    const ids = passages.map(({ cardId }) => cardId!)
    const { values } = await content.read(`SELECT id FROM Card WHERE ${among('parentId')}`, [ids])
    return values.map(String)
  }

  /** Fetches the progress with some cards, if the first synchronisation may not have come to it yet. */
  async fetchOf(cardIds: readonly Id[]): Promise<boolean> {
    if (!this.owner.hasAccount || !cardIds.length || (await this.isKnown())) return false
    const { ask, appId, userId } = this.owner
    let hasNews = false
    for (const part of inParts(cardIds, mostIds)) {
      const { result } = await ask('getProgressOfCards', { userId, cardIds: part, appId })
      hasNews = (await this.exchange.storeReply({ result })) || hasNews
    }
    return hasNews
  }

  /** By card id; cards that were never answered are missing. */
  async ofCards(cardIds: readonly Id[]): Promise<Map<Id, CardProgress>> {
    const { userId, appId } = this.owner
    const ids = cardIds.map(cardId => cardProgressId(userId, appId, cardId))
    const records = await this.here.store.load(among('id'), [ids])
    return new Map(records.map(record => [record.cardId!, inThisZone(record)]))
  }

  /** What is learnt of these cards. Those without a box are missing. Much faster than loading their whole progress. */
  async learnt(cardIds: readonly Id[]): Promise<ReadonlyMap<Id, Learnt>> {
    if (cardIds.length > fewCards) {
      const all = await this.allLearnt()
      return new Map(cardIds.flatMap(id => (all.has(id) ? [[id, all.get(id)!] as const] : [])))
    }
    const { userId, appId } = this.owner
    const ids = cardIds.map(cardId => cardProgressId(userId, appId, cardId))
    const { values } = await this.here.database.read(
      `SELECT cardId, boxNum, cardType, progress FROM CardProgress WHERE ${among('id')}`,
      [ids],
    )
    const learnt = new Map<Id, Learnt>()
    for (let at = 0; at < values.length; at += 4) {
      const [boxNum, cardType, progress] = values.slice(at + 1, at + 4).map(Number)
      const known = { boxNum: Math.max(boxNum!, 1), cardType: cardType!, progress: progress! }
      learnt.set(String(values[at]), known)
    }
    return learnt
  }

  /** All cards of a box come in one text, since thousands of rows would take ten times as long. */
  private async allLearnt(): Promise<ReadonlyMap<Id, Learnt>> {
    const { appId, userId } = this.owner
    const isPassage = `cardType = ${CardType.passage}`
    const boxes = [1, 2, 3, 4, lastBox]
    const ofBox = boxes.map(
      box => `group_concat(cardId) FILTER (
        WHERE NOT ${isPassage} AND min(max(boxNum, 1), ${lastBox}) = ${box})`,
    )
    const { values } = await this.here.database.read(
      `SELECT group_concat(cardId || ' ' || max(boxNum, 1) || ' ' || progress) FILTER (WHERE ${isPassage}), ${ofBox}
       FROM CardProgress WHERE userId = ? AND appId = ? AND cardType <> ${CardType.part}`,
      [userId, appId],
    )
    const [passages = [], ...single] = values.map(list => (list ? String(list).split(',') : []))
    const learnt = new Map<Id, Learnt>()
    single.forEach((cardIds, index) => {
      const known = { boxNum: boxes[index]!, cardType: CardType.single, progress: 0 }
      for (const id of cardIds) learnt.set(id, known)
    })
    for (const passage of passages) {
      const [id = '', boxNum, progress] = passage.split(' ')
      const known = { boxNum: Number(boxNum), progress: Number(progress) }
      learnt.set(id, { ...known, cardType: CardType.passage })
    }
    return learnt
  }

  /** Whether these questions were answered right the first time. Those that never were answered are missing. */
  async firstAnswers(cardIds: readonly Id[]): Promise<ReadonlyMap<Id, boolean>> {
    const { userId, appId } = this.owner
    const ids = cardIds.map(cardId => cardProgressId(userId, appId, cardId))
    const results = await numbersBy(
      this.here.database,
      `SELECT cardId, json_extract(history, '$[0]') FROM CardProgress WHERE ${among('id')} AND ${isAnswered}`,
      [ids],
    )
    return new Map([...results].map(([id, result]) => [id, result === AnswerResult.right]))
  }

  /** Sorts cards by their last answer. Those that were never answered come first. */
  async byLastAnswer(cardIds: readonly Id[]): Promise<Id[]> {
    const { userId, appId } = this.owner
    const ids = cardIds.map(cardId => cardProgressId(userId, appId, cardId))
    const { values } = await this.here.database.read(
      `SELECT cardId FROM CardProgress WHERE ${among('id')} ORDER BY lastUpdate`,
      [ids],
    )
    const answered = new Set(values.map(String))
    return [...cardIds.filter(id => !answered.has(id)), ...answered]
  }

  /**
   * Corrects answers from a clock that was far ahead, which would always be the latest ones. `now` tells the service's
   * time. An answer that the service has is never that late, and keeps its time: under another one it would be a new
   * answer.
   */
  async correctTimes(now: () => number): Promise<void> {
    const { here, owner } = this
    // A clock that was reset tells nothing about the others.
    if (now() < earliestTime) return
    const isAhead = `appId = ? AND lastUpdate > ? AND '${here.kind} ' || id IN (SELECT id FROM Waiting)`
    const ahead = () => this.load(isAhead, [owner.appId, String(now() + mostAheadMs)])
    if (!(await ahead()).length) return
    await owner.mutex.runExclusive(async () => {
      const right = (await ahead()).map(record => withRightTimes(record, now(), settings()))
      await here.database.write(here.saving(right))
    })
  }

  /** The ids of all answered cards by their databases: those whose last answer was right, and the others. */
  async lastAnswers(): Promise<LastAnswers> {
    const { appId, userId } = this.owner
    const rows = await this.here.database.query(
      `SELECT dataType, lastResult, group_concat(cardId) AS cardIds,
         max(cardType = ${CardType.passage}) AS hasPassages FROM CardProgress
       WHERE userId = ? AND appId = ? AND cardType <> ${CardType.part} AND ${isAnswered}
         AND (dataType IS NOT ${SourceCode.own} OR ${isThere})
       GROUP BY dataType, lastResult`,
      [userId, appId],
    )
    const listOf = (isWanted: boolean) =>
      rows.flatMap(({ cardIds, dataType, lastResult }) =>
        (lastResult === AnswerResult.right) === isWanted
          ? [[Number(dataType), String(cardIds).split(',')] as const]
          : [],
      )
    return {
      right: listOf(true),
      wrong: listOf(false),
      hasPassages: rows.some(({ hasPassages }) => Number(hasPassages)),
    }
  }

  /** The cards that were answered since a time. They come in one text, since thousands of rows would take longer. */
  async answeredSince(time: number): Promise<AnsweredCard[]> {
    const { appId, userId } = this.owner
    const { values } = await this.here.database.read(
      `SELECT json_group_array(json_object('cardId', cardId, 'cardType', cardType, 'realParentId', realParentId,
         'history', json(history), 'answerTimes', json(answerTimes)))
       FROM CardProgress WHERE userId = ? AND appId = ? AND lastUpdate >= ? AND ${isAnswered}`,
      [userId, appId, String(time)],
    )
    // On a first visit, there is no row until SQLite has loaded.
    const cards = JSON.parse(String(values[0] ?? '[]')) as AnsweredCard[]
    return cards.map(card => ({ ...card, answerTimes: card.answerTimes.map(Number) }))
  }
}

/** Runs a query whose rows have an id or date and its number. */
export async function numbersBy(database: Database, sql: string, args: readonly Argument[]) {
  const { values } = await database.read(sql, args)
  const numbers = new Map<Id, number>()
  for (let at = 0; at < values.length; at += 2) {
    numbers.set(String(values[at]), Number(values[at + 1]))
  }
  return numbers
}

/** The next review stays on its date, also after a flight. */
export function inThisZone(progress: CardProgress): CardProgress {
  const { reviewDate } = progress
  const date = reviewDate > 0 ? Day.ofMidnight(reviewDate) : reviewDate
  return date === reviewDate ? progress : withReviewDate(progress, date)
}
