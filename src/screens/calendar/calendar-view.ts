/*
 * Lays out the calendar screen: a summary of today, the month's grid, and a legend with the
 * month's totals. It loads nothing itself: `month`, `days` and `today` are set from outside, and
 * taps go out as events through `tell`. The summary depends on `today` alone, so it stays the same
 * while the learner turns the months, whereas the legend is added up from `days`. Both `days` and
 * `today` must be replaced and not changed in place, or Lit won't render again.
 */
import { css, html, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { amount, text } from '../../../shared/texts'
import { View } from '../../frame/view'
import type { Today } from '../../games/asking/today'
import '../../widgets/controls/button'
import './calendar'
import type { Calendar, CalendarDay } from './calendar'
import { startOfMonth } from './calendar-days'
import '../../widgets/controls/icon-button'
import '../../widgets/signs/icons'
import { tell } from '../../widgets/tell'

/** The reviews that are due today and on other days. */
@customElement('app-review-calendar')
export class ReviewCalendarView extends View {
  /**
   * Types only: `declare` creates no field, which matters because a real one would hide what the
   * base class may have. The events of `Calendar` are included though the template below has no
   * listener for them; whoever listens to this view handles them.
   */
  declare readonly tells: View['tells'] &
    Calendar['tells'] & { start: undefined; today: undefined; options: undefined }

  /** Any time in the month. */
  @property({ type: Number }) month = Date.now()
  /** The days, by their midnights. */
  @property({ attribute: false }) days: ReadonlyMap<number, CalendarDay> = new Map()
  /**
   * Undefined until it has been loaded; `summary` then counts with zeros.
   */
  @property({ attribute: false }) today?: Today

  override heading = text('reviewCalendar')

  protected override actions() {
    return html`<app-icon-button icon="options" label=${text('calendarSetting')} @click=${() => tell(this, 'options')}></app-icon-button>`
  }

  protected override content() {
    return html`${this.summary()}
      <app-calendar .month=${this.month} .days=${this.days}></app-calendar>
      <div class="legend">
        <span>${text('label', text('wholeMonth'))}</span>
        <span><b class="due">${amount(this.sum('due'))}</b>${text('dueReviews')}</span>
        <span><b class="studied">${amount(this.sum('practised'))}</b>${text('practiced')}</span>
        ${
          this.showsToday
            ? nothing
            : html`<app-button look="secondary" @click=${() => tell(this, 'today')}>${text('today')}</app-button>`
        }
      </div>
      <p class="intro">${text('calendarIntro')}</p>`
  }

  /**
   * Compares the starts of the months, since `month` may be any time in one. The clock is read at
   * each render, so the button to return to today appears or goes with the next render after a
   * change of month.
   */
  private get showsToday() {
    return startOfMonth(this.month) === startOfMonth(Date.now())
  }

  /** The total for the month. The totals also serve as the legend for the colours of the days. */
  private sum(count: keyof CalendarDay) {
    const month = startOfMonth(this.month)
    // `days` also covers the ends of the neighbouring months. For September 2024 it runs from 26
    // August to 6 October, and only the 30 days of September count. Right after a switch to
    // October it is still the old map, so the totals cover just 1 to 6 October until the new one
    // arrives.
    const days = [...this.days].filter(([date]) => startOfMonth(date) === month)
    return days.reduce((sum, [, day]) => sum + day[count], 0)
  }

  /**
   * Has three cases. With 3 due and 5 practised, it says that 3 are due and offers to start; what
   * is due goes first. With 0 due and 5 practised, it praises the 5 with the other icon. With 0
   * and 0, also before loading, it says that 0 are due, without a button.
   */
  private summary() {
    const { due = 0, practised = 0 } = this.today ?? {}
    // Nothing due isn't enough: without any practice today there is nothing to report as done.
    const isDone = due === 0 && practised > 0
    return html`<section class=${due > 0 ? 'open' : ''}>
      <app-icon name=${isDone ? 'right' : 'calendar'}></app-icon>
      <strong>${text(isDone ? 'practicedToday' : 'questionsDueToday', isDone ? practised : due)}</strong>
      ${
        due > 0
          ? html`<app-button @click=${() => tell(this, 'start')}>${text('startNow')}</app-button>`
          : nothing
      }
    </section>`
  }

  /**
   * `.due` and `.studied` repeat the colours that the calendar gives its days, because styles
   * don't cross from one shadow root into another; change them in both places, or the legend no
   * longer matches. Custom properties do cross, which is how `--day-height` makes the calendar's
   * days taller in the wide layout.
   */
  static override styles = [
    View.styles,
    css`
      main > * {
        margin-block: 0 var(--space-4);
      }
      section {
        display: flex;
        flex-wrap: wrap;
        align-items: center;
        gap: var(--space-3);
        padding: var(--space-4);
        border-radius: var(--radius-l);
        background: var(--color-surface);
        box-shadow: var(--shadow-1);
      }
      .open {
        background: var(--color-theme-soft);
      }
      app-icon {
        width: 28px;
        height: 28px;
        color: var(--color-action);
      }
      strong {
        flex: 1 1 10rem;
        font-size: var(--text-l);
        line-height: 1.35;
        text-wrap: balance;
      }
      section app-button {
        flex: 1 1 100%;
      }
      .legend {
        display: flex;
        flex-wrap: wrap;
        align-items: center;
        gap: var(--space-2) var(--space-4);
        min-height: var(--touch);
        color: var(--color-text-soft);
        font-size: var(--text-s);
      }
      .legend span {
        display: flex;
        align-items: center;
        gap: var(--space-2);
      }
      b {
        padding: 0 0.5em;
        border-radius: var(--radius-full);
        font-size: var(--text-xs);
        font-variant-numeric: tabular-nums;
      }
      .due {
        background: var(--color-action);
        color: #fff;
      }
      .studied {
        color: var(--color-right-text);
      }
      .legend app-button {
        margin-left: auto;
      }
      .intro {
        color: var(--color-text-soft);
        font-size: var(--text-s);
        text-align: center;
        text-wrap: balance;
      }
      /* The month on the left, and today on the right. */
      @container (min-width: 62rem) {
        main {
          display: grid;
          grid-template: auto auto 1fr / minmax(0, 1fr) 22rem;
          gap: var(--space-4) var(--column-gap);
          padding-inline: max(var(--side), (100% - 68rem) / 2);
        }
        main > * {
          width: 100%;
          max-width: none;
          margin: 0;
        }
        app-calendar {
          --day-height: min(6rem, 12dvh);
          grid-area: 1 / 1 / span 3;
          align-self: start;
        }
        section,
        .legend,
        .intro {
          grid-column: 2;
        }
        section {
          flex-direction: column;
          align-items: stretch;
          padding: var(--space-5);
        }
        section app-icon {
          width: 40px;
          height: 40px;
        }
        section strong {
          font-size: var(--text-xl);
        }
        section > *,
        section app-button {
          flex: none;
        }
        .intro {
          text-align: start;
          text-wrap: wrap;
        }
      }
    `,
  ]
}

/**
 * Gives `querySelector` and `createElement` the right type for this tag.
 */
declare global {
  interface HTMLElementTagNameMap {
    'app-review-calendar': ReviewCalendarView
  }
}
