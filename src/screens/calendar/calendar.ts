/*
 * Draws one month as a grid of 42 day buttons and lets the learner turn it with arrows or a swipe.
 * Both ways end in `turn`, which changes `month` here at once and then tells the new value, so the
 * grid moves before any numbers are loaded. The owner answers with a new `days` map, looked up by
 * midnight; days missing from it show no number. `willUpdate` notes the direction of the turn
 * before `render` uses it for the animation.
 */
import { css, html, LitElement, nothing, type PropertyValues } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { keyed } from 'lit/directives/keyed.js'
import { Day } from '../../../shared/basics/day'
import { amount, labelled, perLanguage, text } from '../../../shared/texts'
import { Swipe } from '../../games/parts/swipe'
import { controls } from '../../widgets/controls/controls'
import { addMonths, daysAround, startOfMonth } from './calendar-days'
import '../../widgets/controls/icon-button'
import { tell } from '../../widgets/tell'

/**
 * Starts on Monday like `daysAround`; in another order the names would stand above the wrong
 * columns.
 */
const weekdays = [
  'monday',
  'tuesday',
  'wednesday',
  'thursday',
  'friday',
  'saturday',
  'sunday',
] as const

const shortestSwipe = 120

/** Screen readers say dates in words. */
const months = perLanguage(
  code => new Intl.DateTimeFormat(code, { month: 'long', year: 'numeric' }),
)
/**
 * Has no year, as the heading already says it with the month.
 */
const dates = perLanguage(code => new Intl.DateTimeFormat(code, { day: 'numeric', month: 'long' }))

/** The numbers of questions of a day. */
export interface CalendarDay {
  /**
   * Goes before `practised`: a day that has both shows only this number.
   */
  readonly due: number
  readonly practised: number
}

/**
 * Shows a month with the number of due questions on each day, or of studied ones on past days. Fires
 * `month-selected` with the start of the month, and `day-selected` with the midnight of a day that has
 * reviews. `daysAround(month)` returns the visible days.
 */
@customElement('app-calendar')
export class Calendar extends LitElement {
  declare readonly tells: { 'month-selected': number; 'day-selected': number }

  /** Any time in the month. */
  @property({ type: Number }) month = Date.now()
  /** The days, by their midnights. */
  @property({ attribute: false }) days: ReadonlyMap<number, CalendarDay> = new Map()

  private readonly swipe = new Swipe(shortestSwipe)
  /**
   * Whether the last turn went to an earlier month, so that the days come in from the left. It's
   * no reactive property, as it changes only just before a render.
   */
  private isBack = false

  protected override willUpdate(changed: PropertyValues<this>) {
    // The old value, if the month is what changed. It's undefined at the first render and when
    // only `days` arrives; the direction then stays as it was, so new numbers don't alter an
    // animation that is still running.
    const before = changed.get('month')
    if (before !== undefined) this.isBack = this.month < before
  }

  protected override render() {
    // The heading, the grid and the key of `keyed` all use this start. A new key makes Lit build
    // the grid anew, which plays the animation again. New numbers, or another time in the same
    // month, keep the key and update the buttons in place.
    const start = startOfMonth(this.month)
    const date = new Date(start)
    return html`<header>
        <app-icon-button
          icon="previous"
          label=${text('previousMonth')}
          @click=${() => this.turn(-1)}
        ></app-icon-button>
        <h2 aria-live="polite">
          <span aria-hidden="true">${date.getMonth() + 1}/${date.getFullYear()}</span>
          <span class="said">${months().format(date)}</span>
        </h2>
        <app-icon-button
          icon="next"
          label=${text('nextMonth')}
          @click=${() => this.turn(1)}
        ></app-icon-button>
      </header>
      <div class="week">${weekdays.map(day => this.weekday(text(day).slice(0, 3)))}</div>
      ${keyed(
        start,
        html`<div
          class="days ${this.isBack ? 'back' : ''}"
          @touchstart=${(event: TouchEvent) => this.swipe.begin(event)}
          @touchend=${this.released}
        >
          ${daysAround(start).map(day => this.day(day, startOfMonth(day) === start))}
        </div>`,
      )}`
  }

  /** Only two letters are seen where three don't fit, but all are said. */
  private weekday(name: string) {
    // "Mon" becomes "Mo" and a separate "n", which the styles hide in a narrow calendar. The split
    // text is hidden from screen readers, which get the whole name from the second span.
    return html`<div>
      <span aria-hidden="true">${name.slice(0, 2)}<span class="third">${name.slice(2)}</span></span>
      <span class="said">${name}</span>
    </div>`
  }

  /**
   * With 4 due and 2 practised, the day shows and says the 4 and can be pressed. With 0 due and 2
   * practised it shows the 2 but is disabled, as there is nothing to review. With neither,
   * `reviews` is false, and the filter leaves only the date to be said. Days outside the month
   * follow the same rules, just paler.
   */
  private day(day: number, isInMonth: boolean) {
    const { due = 0, practised = 0 } = this.days.get(day) ?? {}
    const reviews =
      due > 0 ? text('reviewCount', due) : practised > 0 && labelled(text('practiced'), practised)
    // Today isn't marked when it's only at the edge of a neighbouring month. Otherwise `nothing`
    // removes the attribute altogether; the styles match its mere presence, so an empty value
    // would highlight the day too.
    const isToday = isInMonth && Day.isSame(day, Date.now())
    return html`<button
      class=${isInMonth ? '' : 'outside'}
      aria-current=${isToday ? 'date' : nothing}
      ?disabled=${due <= 0}
      @click=${() => tell(this, 'day-selected', day)}
    >
      <span aria-hidden="true">${new Date(day).getDate()}</span>
      ${
        due > 0
          ? html`<b class="due" aria-hidden="true">${amount(due)}</b>`
          : practised > 0
            ? html`<b class="studied" aria-hidden="true">${amount(practised)}</b>`
            : nothing
      }
      <span class="said">${[dates().format(day), reviews].filter(Boolean).join(', ')}</span>
    </button>`
  }

  private turn(months: number) {
    // Always gives the start of a month, whatever time it was before: from 31 January, one month
    // on is 1 February. That's the value listeners get.
    this.month = addMonths(this.month, months)
    tell(this, 'month-selected', this.month)
  }

  /**
   * Can be passed to the template unbound, because Lit calls listeners with the element as `this`.
   */
  private released(event: TouchEvent) {
    const months = this.swipe.end(event)
    // A result of 0 or nothing leaves the month as it is; otherwise its sign gives the direction,
    // as with the arrows.
    if (months) this.turn(months)
  }

  /**
   * `pan-y` leaves vertical scrolling to the browser and sideways movement to the swipe. The days
   * come in from 32px to the right, unless `.back` sets `--from` to the left. `overflow: hidden`
   * on the host cuts off what sticks out meanwhile.
   */
  static override styles = [
    controls,
    css`
      :host {
        display: block;
        overflow: hidden;
        padding: var(--space-2);
        border-radius: var(--radius-l);
        background: var(--color-surface);
        box-shadow: var(--shadow-1);
      }
      header {
        display: flex;
        align-items: center;
        justify-content: space-between;
      }
      h2 {
        position: relative;
        margin: 0;
        font-size: var(--text-l);
        font-variant-numeric: tabular-nums;
      }
      .week,
      .days {
        display: grid;
        container-type: inline-size;
        grid-template-columns: repeat(7, minmax(0, 1fr));
        gap: 2px;
        /* The seven columns must fit, even with large text. */
        font-size: min(var(--text-xs), 5vw);
      }
      .week {
        position: relative;
        padding: var(--space-2) 0;
        color: var(--color-text-soft);
        font-weight: var(--weight-medium);
        text-align: center;
      }
      .days {
        touch-action: pan-y;
        animation: enter var(--calm) var(--ease);
      }
      .back {
        --from: -32px;
      }
      @keyframes enter {
        from {
          opacity: 0;
          transform: translateX(var(--from, 32px));
        }
      }
      button {
        position: relative;
        display: grid;
        align-content: start;
        justify-items: center;
        gap: 2px;
        min-height: var(--day-height, 52px);
        padding: 5px 0;
        border: 2px solid transparent;
        border-radius: var(--radius-m);
        font-size: min(var(--text-m), 6vw);
        font-variant-numeric: tabular-nums;
        line-height: 1.3;
      }
      button:not(:disabled):active {
        background: var(--color-sunken);
      }
      .outside {
        opacity: 0.65;
      }
      [aria-current] {
        border-color: var(--color-theme);
        background: var(--color-theme-soft);
        font-weight: var(--weight-bold);
      }
      b {
        min-width: 1.7em;
        padding: 0 0.35em;
        border-radius: var(--radius-full);
        font-size: min(var(--text-xs), 4vw);
        line-height: 1.5;
        text-align: center;
      }
      /* A browser's minimum font size makes the text wider than the sizes above say. */
      @container (max-width: 29ch) {
        .third {
          display: none;
        }
        b {
          padding: 0;
          border-radius: var(--radius-s);
          letter-spacing: -1.5px;
        }
      }
      .due {
        background: var(--color-action);
        color: #fff;
      }
      .studied {
        color: var(--color-right-text);
      }
    `,
  ]
}

/**
 * Lets TypeScript know the element by its tag, for instance in `querySelector`.
 */
declare global {
  interface HTMLElementTagNameMap {
    'app-calendar': Calendar
  }
}
