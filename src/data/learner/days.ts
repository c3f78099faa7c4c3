import { Day, formatDate } from '../../../shared/basics/day'
import { laterThan } from '../../../shared/basics/merge'
import type { DueReviews } from '../../../shared/learning/review-plan'
import { newCardDaily } from '../../../shared/learning/statistics'
import { periodsOf, type TimeZones, withPresentZone } from '../../../shared/learning/time-zones'
import { CardDaily, KeptText, PractisedDay } from '../../../shared/records'
import { DayStatus } from '../../../shared/records/codes'
import { parseJson } from '../../../shared/records/json'
import type { Change } from '../../storage/connection'
import type { Owner } from '../sync/owner'
import { Sums } from '../sync/sums'
import { SyncedTable } from '../sync/synced-table'
import type { CardProgressTable } from './card-progress'

const zonesId = 'time zones'

/** How many days before today determine whether something new has its turn. */
const daysBefore = 14

/**
 * Days are stored with the midnight of the time zone in which the learner was. Their id has the date, so
 * it stays the same elsewhere.
 */
const isNear = 'CAST(date AS INTEGER) BETWEEN ? AND ?'
const around = (first: number, last: number): [number, number] => [
  Day.add(first, -1),
  Day.add(last, 2),
]

/** The midnight in the present time zone of the date at the end of an id, like 20240305 or 05/03/2024. */
function dateIn(id = '') {
  const [, day, month, year] = /(\d\d)\/(\d\d)\/(\d{4})$/.exec(id) ?? []
  return Day.ofNumber(Number(day ? `${year}${month}${day}` : id.split('_').at(-1)))
}

const inThisZone = (day: CardDaily) =>
  CardDaily.copy(day, { date: dateIn(day.id) || Day.start(day.date) })

/** The completed reviews of all devices are added up. */
const completed = new Sums<CardDaily>(
  day => day.cardNumsStudied,
  (day, count) =>
    CardDaily.copy(day, {
      cardNumsStudied: day.cardNumsStudied + count,
      lastUpdate: laterThan(day.lastUpdate),
    }),
)

/**
 * The days of the review calendar. The number of due reviews is computed from the cards' progress.
 * Stored are only the number of completed reviews and whether the day's review was opened.
 */
export class DayTable extends SyncedTable<CardDaily> {
  private readonly asked = new Set<string>()

  constructor(
    owner: Owner,
    private readonly progress: CardProgressTable,
  ) {
    super(owner, {
      type: CardDaily,
      merging: completed,
      fetch: () => this.fetchLatest(),
      push: ({ ask }, records, asking) => ask('updateObjects', { records }, asking),
    })
  }

  /** The days between two midnights that have reviews or a stored record. */
  async between(first: number, last: number): Promise<CardDaily[]> {
    const { userId, appId } = this.owner
    const [near, due] = await Promise.all([
      this.load(`appId = ? AND ${isNear}`, [appId, ...around(first, last)]),
      this.reviews(first, last),
    ])
    const stored = near.map(inThisZone).filter(({ date }) => date >= first && date <= last)
    const days = new Map(stored.map(day => [formatDate(day.date), day]))
    for (const day of days.values()) day.cardNums = 0
    for (const [date, cardNums] of due) {
      const day = days.get(formatDate(date)) ?? newCardDaily(userId, appId, date)
      days.set(formatDate(date), CardDaily.copy(day, { cardNums }))
    }
    return [...days.values()].sort((a, b) => a.date - b.date)
  }

  /**
   * The number of questions to review on each day between two midnights. Overdue ones count for today, and
   * days without any are left out.
   */
  async reviews(first: number, last: number): Promise<Map<number, number>> {
    const due = await this.progress.countDue(Day.add(last, 1))
    return new Map([...due].filter(([day]) => day >= first))
  }

  /** How many questions were reviewed on each day around two midnights. */
  async reviewed(first: number, last: number): Promise<Map<number, number>> {
    const { appId } = this.owner
    const near = await this.load(`appId = ? AND ${isNear}`, [appId, ...around(first, last)])
    return new Map(near.map(inThisZone).map(({ date, cardNumsStudied }) => [date, cardNumsStudied]))
  }

  /** The records of single days, given by their midnights. */
  async of(dates: readonly number[]): Promise<CardDaily[]> {
    if (!dates.length) return []
    const wanted = new Set(dates)
    const days = await this.between(Math.min(...dates), Math.max(...dates))
    return days.filter(({ date }) => wanted.has(Day.start(date)))
  }

  async today(): Promise<DueReviews> {
    const today = Day.start(Date.now())
    const first = Day.add(today, -daysBefore)
    const [due, passages, reviewed, read, practised] = await Promise.all([
      this.reviews(today, today),
      this.progress.duePassages(Day.add(today, 1)),
      this.reviewed(first, today),
      this.progress.countRead(today),
      this.practised(first, today),
    ])
    const before = [...practised].filter(([day]) => day < today).reverse()
    const hadNew = before.findIndex(([day, count]) => count > (reviewed.get(day) ?? 0))
    return {
      due: due.get(today) ?? 0,
      passages,
      reviewed: reviewed.get(today) ?? 0,
      read,
      practised: practised.get(today) ?? 0,
      daysOfReviews: hadNew < 0 ? before.length : hadNew,
    }
  }

  /** Records that the learner opened the review of a day. */
  async open(date: number) {
    const [day] = await this.of([Day.start(date)])
    if (!day || day.status === DayStatus.opened) return
    await this.save(
      CardDaily.copy(day, { status: DayStatus.opened, lastUpdate: laterThan(day.lastUpdate) }),
    )
  }

  /**
   * The number of questions practised on each day, by its midnight. A passage counts by its questions. Earlier
   * versions of the app stored no times of answers, but this number.
   */
  async practised(first: number, last: number): Promise<Map<number, number>> {
    const { appId, userId, databases } = this.owner
    const range = around(first, Math.min(last, Date.now()))
    const [zones, answered, noted] = await Promise.all([
      this.timeZones(),
      this.progress.answerTimes(...range),
      databases.learner
        .store(PractisedDay)
        .load(`userId = ? AND appId = ? AND ${isNear}`, [userId, appId, ...range]),
    ])
    const questionsOn = new Map(noted.map(day => [dateIn(day.id), day.questions]))
    const counts = new Map<number, number>()
    for (let date = first; date <= last; date = Day.add(date, 1)) {
      const periods = periodsOf(date, zones)
      const isThen = (time: number) => periods.some(([from, to]) => time >= from && time < to)
      const questions = answered.filter(times => times.some(isThen)).length
      const count = Math.max(questions, questionsOn.get(date) ?? 0)
      if (count) counts.set(date, count)
    }
    return counts
  }

  /** The time zones in which this device was used, with the present one. */
  private async timeZones(): Promise<TimeZones> {
    const store = this.owner.databases.learner.store(KeptText)
    const [kept] = await store.load('id = ?', [zonesId])
    const known = (parseJson(kept?.content ?? '[]') ?? []) as TimeZones
    const zones = withPresentZone(known)
    const content = JSON.stringify(zones)
    if (content !== kept?.content) await store.save([KeptText.create({ id: zonesId, content })])
    return zones
  }

  /** The change that moves the number of questions that a guest practised to this learner. */
  movingPractice(guestId: string): Change {
    const { userId, appId } = this.owner
    return {
      sql: `UPDATE OR REPLACE PractisedDay SET id = replace(id, ?, ?), userId = ?
        WHERE userId = ? AND appId = ?`,
      values: [guestId, userId, userId, guestId, appId],
    }
  }

  /** The changes that count completed reviews; `dates` has the day of each. Call within a turn. */
  async reviewing(dates: readonly number[]) {
    const { userId, appId } = this.owner
    const known = new Map((await this.of(dates)).map(day => [Day.start(day.date), day]))
    return [...new Set(dates)].flatMap(date => {
      const day = known.get(date) ?? newCardDaily(userId, appId, date)
      const count = dates.filter(other => other === date).length
      return completed.adding(this.here, completed.plus(day, count), count)
    })
  }

  /** Fetches the changes of other devices for these days, once. Returns whether there were any. */
  async refresh(first: number, last: number): Promise<boolean> {
    const range = `${first} ${last}`
    if (!this.owner.hasAccount || this.asked.has(range)) return false
    const hasNews = await this.exchange.alone(async () => {
      await this.exchange.begin()
      const since = await this.here.knownMark()
      return this.exchange.take({ ...(await this.fetch(first, last)), since })
    })
    this.asked.add(range)
    return hasNews
  }

  /**
   * Fetches the days that have unsent changes, and the last ones, whose completed reviews determine what
   * is left to do today. All other days are fetched when they are shown.
   */
  private async fetchLatest() {
    const changed = await this.here.stored(await this.here.loadWaiting())
    const today = Day.start(Date.now())
    const dates = [Day.add(today, -daysBefore), today, ...changed.map(({ date }) => date)]
    return this.fetch(Math.min(...dates), Math.max(...dates))
  }

  private fetch(first: number, last: number) {
    const { ask, appId, userId } = this.owner
    const [firstDay, lastDay] = around(first, last)
    return ask('getCardDailies', { userId, appId, firstDay, lastDay })
  }
}
