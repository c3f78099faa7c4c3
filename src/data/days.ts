import { Day, formatDate } from '../model/day'
import { laterThan } from '../model/merge'
import { CardDaily } from '../model/records'
import { newCardDaily } from '../model/statistics'
import type { CardProgressTable } from './card-progress'
import type { Owner } from './owner'
import { SummedTable } from './summed-table'

/**
 * The days of the review calendar. How many cards are due is counted from their progress; only what
 * that can't tell is stored: how many were practised, and whether the day's review was opened.
 */
export class DayTable extends SummedTable<CardDaily> {
  private readonly asked = new Set<string>()

  constructor(
    owner: Owner,
    private readonly progress: CardProgressTable,
  ) {
    super(owner, {
      type: CardDaily,
      push: ({ ask }, records, asking) => ask('updateObjects', { records }, asking),
      addsUp: true,
    })
  }

  /** Each day from one midnight up to another that has something to tell. */
  async between(first: number, last: number): Promise<CardDaily[]> {
    const { userId, appId } = this.owner
    const [stored, due] = await Promise.all([
      this.load('appId = ? AND CAST(date AS INTEGER) BETWEEN ? AND ?', [appId, first, last]),
      this.progress.countDue(first, Day.add(last, 1)),
    ])
    const days = new Map(stored.map(day => [formatDate(day.date), day]))
    for (const day of days.values()) day.cardNums = 0
    for (const [date, cardNums] of due) {
      const day = days.get(formatDate(date)) ?? newCardDaily(userId, appId, date)
      days.set(formatDate(date), CardDaily.copy(day, { cardNums }))
    }
    return [...days.values()].sort((a, b) => a.date - b.date)
  }

  /** The same for some midnights. */
  async of(dates: readonly number[]): Promise<CardDaily[]> {
    if (!dates.length) return []
    const wanted = new Set(dates)
    const days = await this.between(Math.min(...dates), Math.max(...dates))
    return days.filter(({ date }) => wanted.has(Day.start(date)))
  }

  async today(): Promise<CardDaily | undefined> {
    return (await this.of([Day.start(Date.now())]))[0]
  }

  /** The learner opened the review of a day. */
  open(day: CardDaily) {
    return this.save(CardDaily.copy(day, { status: 1, lastUpdate: laterThan(day.lastUpdate) }))
  }

  /** The changes that follow from reviews, each given by the day on which it was due. Takes place within a turn. */
  async reviewing(dates: readonly number[]) {
    const { userId, appId } = this.owner
    const known = new Map((await this.of(dates)).map(day => [Day.start(day.date), day]))
    return [...new Set(dates)].flatMap(date => {
      const day = known.get(date) ?? newCardDaily(userId, appId, date)
      const count = dates.filter(other => other === date).length
      return this.adding(this.plus(day, count), count)
    })
  }

  /** Asks once what other devices know of these days, and answers whether that was news. */
  async refresh(first: number, last: number): Promise<boolean> {
    const range = `${first} ${last}`
    if (!this.owner.hasAccount || this.asked.has(range)) return false
    const hasNews = await this.afterLetter(() => this.fetch(first, last))
    this.asked.add(range)
    return hasNews
  }

  /** Days that changed here have to be known before they go up; others are asked for when they show. */
  protected override async pull() {
    const dates = (await this.stored(await this.loadNotes())).map(({ date }) => date)
    return dates.length > 0 && this.fetch(Math.min(...dates), Math.max(...dates))
  }

  private async fetch(first: number, last: number) {
    const { ask, appId, userId } = this.owner
    const { result, mark } = await ask('getCardDailies', {
      userId,
      appId,
      firstDay: first,
      lastDay: last,
    })
    return this.take(result, mark)
  }

  protected sumOf({ cardNumsStudied }: CardDaily) {
    return cardNumsStudied
  }

  protected plus(day: CardDaily, count: number) {
    return CardDaily.copy(day, {
      cardNumsStudied: day.cardNumsStudied + count,
      lastUpdate: laterThan(day.lastUpdate),
    })
  }
}
