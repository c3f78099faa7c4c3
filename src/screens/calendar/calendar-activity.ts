import { goTo, hasPlace } from '../../core/places'
import { settings } from '../../core/settings'
import { attempt, ui } from '../../core/ui'
import { learner } from '../../data/learner'
import { cardsToReview } from '../../data/reviews'
import { notifications } from '../../device/notifications'
import { Activity } from '../../frame/activity'
import { questionCount } from '../../games/prepare'
import { Day } from '../../model/day'
import { AppConstants } from '../../model/edition'
import type { CardDaily } from '../../model/records'
import { text } from '../../texts'
import { daysAround } from '../../widgets/calendar-days'
import { fill } from '../../widgets/tell'
import { ReviewCalendarView } from './calendar-view'

/** Shows which day brings how many reviews, and begins those of a day. */
export class CalendarActivity extends Activity<'calendar'> {
  readonly view = new ReviewCalendarView()

  private isStarting = false

  protected override bindEvents() {
    super.bindEvents()
    this.view.hasOptions = hasPlace('calendarSetting')
    this.when('month-selected', month => this.turnTo(month))
    this.when('today', () => this.turnTo(Date.now()))
    this.when('day-selected', day => this.review(day))
    this.when('start', () => this.view.today && this.review(this.view.today))
    this.when('options', () => goTo({ name: 'calendarSetting', previous: this.place }))
    this.onOtherData()
    if (settings().pushSetting === AppConstants.pushOn) {
      notifications.askPermission().catch(console.warn)
    }
  }

  protected override async loadData() {
    await this.count()
    void this.refresh()
  }

  private get range(): [first: number, last: number] {
    const days = daysAround(this.view.month)
    return [days[0]!, days.at(-1)!]
  }

  private async count() {
    const { month } = this.view
    const { days, progress } = learner()
    const [shown, today, practised] = await Promise.all([
      days.between(...this.range),
      days.today(),
      progress.countSince(Day.start(Date.now())),
    ])
    fill(this.view, { today, practised })
    // Another month may have been turned to meanwhile.
    if (month !== this.view.month) return
    this.view.days = new Map(shown.map(day => [Day.start(day.date), day]))
  }

  /** Other devices may have practised on these days. */
  private async refresh() {
    try {
      if (await learner().days.refresh(...this.range)) await this.count()
    } catch (error) {
      console.warn('The days stay as they are:', error)
    }
  }

  private turnTo(month: number) {
    this.view.month = month
    return this.reload()
  }

  private async review(day: CardDaily) {
    if (this.isStarting) return
    this.isStarting = true
    await attempt(async () => {
      await learner().days.open(day)
      const cardIds = await cardsToReview(Day.start(day.date), questionCount(settings()))
      if (this.signal.aborted) return
      if (cardIds.size) {
        goTo({ name: 'game', mode: 'practice', source: 'CALENDAR', cardIds, previous: this.place })
        return
      }
      ui.toast(text('noData'))
      await this.count()
    })
    this.isStarting = false
  }
}
