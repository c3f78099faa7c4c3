import { Day } from '../../../shared/basics/day'
import { type CardProgress, KeptText } from '../../../shared/records'
import { CardType, SourceCode } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { parseJson } from '../../../shared/records/json'
import { among } from '../../storage/store'
import type { Owner } from '../sync/owner'
import { type CardProgressTable, inThisZone, isThere, numbersBy } from './card-progress'

/** A passage to review, with the number of its questions. */
export interface DuePassage {
  readonly progress: CardProgress
  readonly questions: number
}

/** What the learner has to review, and when. */
export class DueReviews {
  constructor(
    private readonly owner: Owner,
    private readonly progress: CardProgressTable,
  ) {}

  private get database() {
    return this.owner.databases.learner
  }

  /** The cards due before a midnight. Overdue cards count as due today. */
  async cards(until: number): Promise<CardProgress[]> {
    const records = (await this.progress.load(...this.dueBefore(until))).map(inThisZone)
    return records.filter(({ reviewDate }) => reviewDate < until)
  }

  /** The ids of all cards from this database that have a next review. */
  async planned(database: number): Promise<Id[]> {
    const { appId, userId } = this.owner
    const { values } = await this.database.read(
      `SELECT cardId FROM CardProgress
       WHERE userId = ? AND appId = ? AND reviewDate >= '1' AND dataType = ?`,
      [userId, appId, database],
    )
    return values.map(String)
  }

  /** The questions that the present content lacks. They aren't due until they come back. */
  async suspended(): Promise<Id[]> {
    const [kept] = await this.database.store(KeptText).load('id = ?', [this.suspendedId])
    return parseJson(kept?.content ?? '[]') as Id[]
  }

  async suspend(cardIds: readonly Id[]) {
    const kept = KeptText.create({ id: this.suspendedId, content: JSON.stringify(cardIds) })
    await this.database.store(KeptText).save([kept])
    this.owner.changed()
  }

  private get suspendedId() {
    return `suspended questions ${this.owner.appId}`
  }

  /** The passages due before a midnight, each with the number of its questions. */
  async passages(until: number): Promise<DuePassage[]> {
    const [where, args] = this.dueBefore(until)
    const passages = (
      await this.progress.load(`cardType = ${CardType.passage} AND ${where}`, args)
    ).map(inThisZone)
    const due = passages.filter(({ reviewDate }) => reviewDate < until)
    if (!due.length) return []
    const counts = await numbersBy(
      this.database,
      `SELECT realParentId, count(*) FROM CardProgress
       WHERE cardType = ${CardType.part} AND ${among('realParentId')} AND userId = ? AND appId = ?
       GROUP BY realParentId`,
      [due.map(({ cardId }) => cardId!), this.owner.userId, this.owner.appId],
    )
    return due.map(progress => ({ progress, questions: counts.get(progress.cardId!) ?? 1 }))
  }

  /** The number of questions due before a midnight on each card. A passage has several. */
  async questions(until: number): Promise<Map<Id, number>> {
    const [cards, passages] = await Promise.all([this.cards(until), this.passages(until)])
    return new Map([
      ...cards.map(({ cardId }) => [cardId!, 1] as const),
      ...passages.map(({ progress, questions }) => [progress.cardId!, questions] as const),
    ])
  }

  /**
   * The number of questions due on each day before a midnight, by the day's own midnight. Overdue ones
   * count for today, and a passage by its questions. Days without any are left out.
   */
  async count(until: number): Promise<Map<number, number>> {
    const [where, args] = this.dueBefore(until)
    const due = await numbersBy(
      this.database,
      `SELECT reviewDate, sum(iif(cardType = ${CardType.passage}, max((
         SELECT count(*) FROM CardProgress AS part INDEXED BY CardProgressPart WHERE part.cardType = ${CardType.part}
           AND part.realParentId = card.cardId AND part.userId = card.userId AND part.appId = card.appId
       ), 1), 1))
       FROM CardProgress AS card WHERE userId = ? AND ${where} GROUP BY reviewDate`,
      [this.owner.userId, ...args],
    )
    const today = Day.start(Date.now())
    const counts = new Map<number, number>()
    for (const [reviewDate, count] of due) {
      const day = Math.max(Day.ofMidnight(Number(reviewDate)), today)
      if (day < until) counts.set(day, (counts.get(day) ?? 0) + count)
    }
    return counts
  }

  /**
   * Times are stored as texts of equal length, so that the index works. The values 0 and -1 mean no
   * date. Ignored and deleted cards aren't due. Dates from other time zones may begin a day later, so this
   * also finds some that are due afterwards.
   */
  private dueBefore(until: number): [where: string, args: string[]] {
    const last = until > Day.start(Date.now()) ? Day.add(until, 1) : 1
    return [
      `appId = ? AND reviewDate >= '1' AND reviewDate < ? AND cardId NOT IN (
         SELECT CAST(ignored.value AS TEXT) FROM CardIdData AS marks,
           json_each(iif(json_valid(marks.cardIgnores), marks.cardIgnores, '[]')) AS ignored
         WHERE marks.userId = ?) AND (dataType IS NOT ${SourceCode.own} OR ${isThere})
       AND cardId NOT IN (SELECT suspended.value FROM Kept, json_each(Kept.content) AS suspended WHERE Kept.id = ?)`,
      [this.owner.appId, String(last), this.owner.userId, this.suspendedId],
    ]
  }
}
