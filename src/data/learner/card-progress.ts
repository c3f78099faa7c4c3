import { Day, isValidDate } from '../../model/basics/day'
import { cardProgressId, withReviewDate } from '../../model/learning/review'
import { CardProgress } from '../../model/records'
import type { Id } from '../../model/records/fields'
import { among } from '../../storage/store'
import type { Owner } from '../sync/owner'
import { SyncedTable } from '../sync/synced-table'

/**
 * Which records count as practice. Not the questions of a passage, which is one itself, nor a card that is
 * due without ever having been asked, as words that were looked up.
 */
export const isPractised = `cardType <> -1 AND coalesce(history, '') NOT IN ('', '[]')`

/**
 * How the learner stands with each card. Everything else about reviews follows from these records:
 * which box a card lies in, and how many cards are due on a day.
 */
export class CardProgressTable extends SyncedTable<CardProgress> {
  constructor(owner: Owner) {
    super(owner, {
      type: CardProgress,
      fetch: ({ ask, userId, appId }, since) =>
        ask('getCardsProgress', { parentId: '-1', userId, appId, since }),
      push: ({ ask }, records) => ask('updateCardProgress', { records }),
      staysHere: ({ cardId }) => isValidDate(cardId),
    })
  }

  /** By card id; cards that were never answered are missing. */
  async ofCards(cardIds: readonly Id[]): Promise<Map<Id, CardProgress>> {
    const { userId, appId } = this.owner
    const ids = cardIds.map(cardId => cardProgressId(userId, appId, cardId))
    const records = await this.store.load(among('id'), [ids])
    return new Map(records.map(record => [record.cardId!, dueByToday(record)]))
  }

  /** The boxes of those cards that have one; far quicker than their whole progress. */
  async boxesOf(cardIds: readonly Id[]): Promise<Map<Id, number>> {
    const { userId, appId } = this.owner
    const ids = cardIds.map(cardId => cardProgressId(userId, appId, cardId))
    const { values } = await this.database.read(
      `SELECT cardId, boxNum FROM CardProgress WHERE ${among('id')}`,
      [ids],
    )
    const boxes = new Map<Id, number>()
    for (let at = 0; at < values.length; at += 2) {
      boxes.set(String(values[at]), Math.max(Number(values[at + 1]), 1))
    }
    return boxes
  }

  /** What is up for review from one midnight until before another; today has all late cards too. */
  due(from: number, until: number): Promise<CardProgress[]> {
    return this.load(...this.dueBetween(from, until))
  }

  /** How many cards are due on each day that has any, by its midnight. */
  async countDue(from: number, until: number): Promise<Map<number, number>> {
    const [where, args] = this.dueBetween(from, until)
    const { values } = await this.database.read(
      `SELECT reviewDate, count(*) FROM CardProgress WHERE userId = ? AND ${where} GROUP BY reviewDate`,
      [this.owner.userId, ...args],
    )
    const today = Day.start(Date.now())
    const counts = new Map<number, number>()
    for (let at = 0; at < values.length; at += 2) {
      const day = Math.max(Day.start(Number(values[at])), today)
      counts.set(day, (counts.get(day) ?? 0) + Number(values[at + 1]))
    }
    return counts
  }

  /** When the learner last answered each card that was answered within these times. */
  async answerTimes(from: number, until: number): Promise<number[]> {
    const { appId, userId } = this.owner
    const { values } = await this.database.read(
      `SELECT lastUpdate FROM CardProgress
       WHERE userId = ? AND appId = ? AND lastUpdate >= ? AND lastUpdate < ? AND ${isPractised}`,
      [userId, appId, String(from), String(until)],
    )
    return values.map(Number)
  }

  /**
   * Times are stored as texts of equal length, so the index finds them; 0 and -1 are no days. What the
   * learner never wants to see again isn't due.
   */
  private dueBetween(from: number, until: number): [where: string, args: string[]] {
    const today = Day.start(Date.now())
    const first = from > today ? from : until > today ? 1 : until
    return [
      `appId = ? AND reviewDate >= ? AND reviewDate < ? AND cardId NOT IN (
         SELECT CAST(ignored.value AS TEXT) FROM CardIdData AS marks,
           json_each(iif(json_valid(marks.cardIgnores), marks.cardIgnores, '[]')) AS ignored
         WHERE marks.userId = ?)`,
      [this.owner.appId, String(first), String(until), this.owner.userId],
    ]
  }
}

function dueByToday(progress: CardProgress): CardProgress {
  const today = Day.start(Date.now())
  const isLate = progress.reviewDate > 0 && progress.reviewDate < today
  return isLate ? withReviewDate(progress, today) : progress
}
