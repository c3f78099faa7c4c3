/*
 * Connects the calendar view to the learner's data. The view holds the shown month; events change
 * it or start a review, and `count` reads it back to fetch the numbers for the six visible weeks.
 * Since loading takes time, a result is used only if its month is still the shown one.
 */
import { idleDay } from '../../../shared/learning/study-days'
import { goTo, type Place } from '../../core/places'
import { attempt, withLoading } from '../../core/ui'
import { learner } from '../../data/learner/learner'
import { askToNotify } from '../../data/learner/reminders'
import { Activity } from '../../frame/activity'
import { loadToday, review } from '../../games/asking/today'
import { daysAround } from './calendar-days'
import { ReviewCalendarView } from './calendar-view'

/** The last shown month, for when the learner comes back to this place. */
const lastMonths = new WeakMap<Place, number>()

/** Shows the number of reviews on each day, and starts the reviews of a day. */
export class CalendarActivity extends Activity<'calendar'> {
  readonly view = new ReviewCalendarView()

  private isStarting = false

  constructor(place: Place<'calendar'>) {
    super(place)
    this.view.month = lastMonths.get(place) ?? Date.now()
  }

  protected override bindEvents() {
    super.bindEvents()
    this.when('month-selected', month => this.showMonth(month))
    this.when('today', () => this.showMonth(Date.now()))
    this.when('day-selected', date => this.startReview(date))
    this.when('start', () => this.startReview(Date.now()))
    this.when('options', () => goTo({ name: 'intervals', previous: this.place }))
    this.onOtherData()
    askToNotify()
  }

  protected override loadData() {
    return this.count()
  }

  private async count() {
    // Kept from before the wait, to be compared with the month of the view afterwards.
    const { month } = this.view
    const { days } = learner()
    const shown = daysAround(month)
    const [reviews, studied, today] = await Promise.all([
      days.reviews(shown[0]!, shown.at(-1)!),
      days.studied(shown[0]!),
      loadToday(),
    ])
    // Set before the check below, because today's numbers are right whatever month is shown.
    this.view.today = today
    // The learner may have switched to another month meanwhile.
    if (month !== this.view.month) return
    // The midnights from `daysAround` are also the keys of both results; a day without an entry
    // counts as 0. A new map is needed, as Lit doesn't notice changes inside an old one.
    this.view.days = new Map(
      shown.map(date => {
        const { practised } = studied.get(date) ?? idleDay
        return [date, { due: reviews.get(date) ?? 0, practised }]
      }),
    )
  }

  private showMonth(month: number) {
    // Must precede the reload, since `count` takes the month from the view.
    this.view.month = month
    lastMonths.set(this.place, month)
    return this.reload()
  }

  private async startReview(date: number) {
    if (this.isStarting) return
    // Set before the first wait, so a second tap can't start another review meanwhile.
    this.isStarting = true
    await attempt(async () => {
      const hasAny = await withLoading(() => review(this.place, this.signal, date))
      // Nothing was left to review, so the shown numbers are out of date.
      if (!hasAny) await this.count()
    })
    this.isStarting = false
  }
}
