import { settings } from '../../core/settings'
import { Day, isValidDate } from '../../model/basics/day'
import { cardProgressId, scheduleReview, withReviewDate } from '../../model/learning/review'
import type { DueText } from '../../model/learning/review-plan'
import { CardProgress } from '../../model/records'
import type { Id } from '../../model/records/fields'
import { among } from '../../storage/store'
import type { Owner } from '../sync/owner'
import { SyncedTable } from '../sync/synced-table'

const earliestTime = Date.UTC(2026, 0)

/**
 * Selects the records that count as practice. Not counted are passages, since their questions count,
 * and cards that were never answered, such as looked-up words.
 */
export const isPractised = `cardType <> 1 AND coalesce(history, '') NOT IN ('', '[]')`

/**
 * The learner's progress with each card. The card's box and the number of reviews on each day are
 * computed from it.
 */
export class CardProgressTable extends SyncedTable<CardProgress> {
  constructor(owner: Owner) {
    super(owner, {
      type: CardProgress,
      fetch: ({ ask, userId, appId }, since) =>
        ask('getCardsProgress', { parentId: '-1', userId, appId, since }),
      push: ({ ask }, records, asking) => ask('updateCardProgress', { records }, asking),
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

  /** The boxes of the cards that have one. Much faster than loading their whole progress. */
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

  /** The cards due between two midnights. Overdue cards count as due today. */
  due(from: number, until: number): Promise<CardProgress[]> {
    return this.load(...this.dueBetween(from, until))
  }

  /** The passages due until then, each with the number of its questions. */
  async dueTexts(until: number): Promise<DueText[]> {
    const [where, args] = this.dueBetween(Day.start(Date.now()), until)
    const texts = await this.load(`cardType = 1 AND ${where}`, args)
    if (!texts.length) return []
    const { appId, userId } = this.owner
    const { values } = await this.database.read(
      `SELECT realParentId, count(*) FROM CardProgress
       WHERE userId = ? AND appId = ? AND reviewDate < '1' AND cardType = -1 GROUP BY realParentId`,
      [userId, appId],
    )
    const counts = new Map<Id, number>()
    for (let at = 0; at < values.length; at += 2) {
      counts.set(String(values[at]), Number(values[at + 1]))
    }
    return texts.map(progress => ({ progress, questions: counts.get(progress.cardId!) ?? 1 }))
  }

  /** The number of passages that were last read in this range. */
  async countRead(from: number, until: number): Promise<number> {
    const { appId, userId } = this.owner
    const { values } = await this.database.read(
      `SELECT count(*) FROM CardProgress
       WHERE userId = ? AND appId = ? AND lastUpdate >= ? AND lastUpdate < ? AND cardType = 1`,
      [userId, appId, String(from), String(until)],
    )
    return Number(values[0] ?? 0)
  }

  /**
   * The number of cards due on each day, by the day's midnight. Not counted are passages; days without
   * any are left out.
   */
  async countDue(from: number, until: number): Promise<Map<number, number>> {
    const [where, args] = this.dueBetween(from, until)
    const { values } = await this.database.read(
      `SELECT reviewDate, count(*) FROM CardProgress
       WHERE userId = ? AND cardType <> 1 AND ${where} GROUP BY reviewDate`,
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

  /**
   * Corrects what a guest practised while the clock was far ahead: such reviews would be as far away. The
   * service does the same for accounts. Returns whether anything was wrong.
   */
  async correctTimes(): Promise<boolean> {
    const { hasAccount, turns } = this.owner
    const now = Date.now()
    // Without an account, nothing tells whether the clock is right, but one that was reset is wrong.
    if (hasAccount || now < earliestTime) return false
    const ahead = () => this.load('lastUpdate > ?', [String(Day.add(now, 2))])
    if (!(await ahead()).length) return false
    await turns.take(async () => {
      const corrected = (await ahead()).map(progress => {
        const latest = scheduleReview(progress, settings(), Day.start(now))
        const isLate = progress.reviewDate > latest.reviewDate
        return CardProgress.copy(isLate ? latest : progress, { lastUpdate: now })
      })
      await this.store.save(corrected)
    })
    return true
  }

  /** The times in this range at which a card was last answered. */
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
   * Times are stored as texts of equal length, so that the index works. The values 0 and -1 mean no
   * date. Ignored cards aren't due.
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
