/*
 * Shows a row with a number field for each entry of `intervals`, which holds the text as typed, so
 * that unfinished or invalid input survives until the activity parses it. Typing replaces the
 * array and sets `isChanged`, which brings up the save button in the footer. The button and the
 * enter key both tell `save` without a value, so the listener has to read `intervals` from the
 * view. It also sets `isSaving` and clears `isChanged`.
 */
import { css, html, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { text } from '../../../shared/texts'
import { View } from '../../frame/view'
import '../../widgets/controls/button'
import { list } from '../../widgets/layout/list'
import { tell } from '../../widgets/tell'
import '../../widgets/controls/text-field'

/**
 * Looked up by row, so the order has to match `intervals`: index 0 explains the box for wrong
 * answers. A sixth interval would need a sixth text here.
 */
const meanings = [
  'boxIncorrectHelp',
  'boxOneHelp',
  'boxTwoHelp',
  'boxThreeHint',
  'boxFourHelp',
] as const

/**
 * The number of days after which the cards of each box are reviewed. Fires `intervals` with the typed
 * values.
 */
@customElement('app-intervals')
export class IntervalsView extends View {
  declare readonly tells: View['tells'] & { save: undefined }

  /** The typed numbers of days, starting with the box for wrong answers. */
  @property({ attribute: false }) intervals: readonly string[] = []
  /**
   * Set by typing and cleared from outside after saving, which hides the button again.
   */
  @property({ type: Boolean }) isChanged = false
  @property({ type: Boolean }) isSaving = false

  override heading = text('calendarSetting')

  protected override content() {
    return html`<div class="list">${this.intervals.map((days, box) => this.row(days, box))}</div>`
  }

  /**
   * `box` counts from 0 for the texts, but the colours count from 1: row 0 takes `meanings[0]` and
   * `--color-box-1`.
   */
  private row(days: string, box: number) {
    return html`<label>
      <i style="background: var(--color-box-${box + 1})"></i>
      <span class="texts">
        <strong>${text('reviewBoxAfter', box)}</strong>
        <small>${text(meanings[box]!)}</small>
      </span>
      <span class="days"><app-text-field
        type="number"
        spoken-label=${`${text('reviewBoxAfter', box)} (${text('daysUnit')})`}
        .value=${days}
        @input=${(event: Event) => this.type(box, (event.target as HTMLInputElement).value)}
        @enter=${() => tell(this, 'save')}
      ></app-text-field>
      ${text('daysUnit')}</span>
    </label>`
  }

  private type(box: number, days: string) {
    // `with` makes a copy, and the new reference is what tells Lit to render. Writing into the old
    // array would go unnoticed, and it is readonly.
    this.intervals = this.intervals.with(box, days)
    this.isChanged = true
  }

  protected override footer() {
    if (!this.isChanged) return nothing
    return html`<app-button icon="save" .state=${this.isSaving ? 'busy' : 'idle'} @click=${() => tell(this, 'save')}>${text('save')}</app-button>`
  }

  static override styles = [
    View.styles,
    list,
    css`
      label {
        position: relative;
        display: flex;
        flex-wrap: wrap;
        align-items: center;
        gap: var(--space-2) var(--space-3);
        padding: var(--space-3) var(--space-4);
        background: var(--color-surface);
      }
      i {
        position: absolute;
        inset: var(--space-3) auto var(--space-3) 0;
        width: 5px;
        border-radius: 0 3px 3px 0;
      }
      .texts {
        display: grid;
        flex: 1 1 10.5rem;
        gap: 2px;
        min-width: 0;
        line-height: var(--line-tight);
      }
      strong {
        font-weight: var(--weight-medium);
      }
      small {
        color: var(--color-text-soft);
        font-size: var(--text-s);
      }
      .days {
        display: flex;
        align-items: center;
        gap: var(--space-2);
        margin-left: auto;
        color: var(--color-text-soft);
        font-size: var(--text-s);
      }
      app-text-field {
        width: 4.75rem;
        color: var(--color-text);
        font-size: var(--text-m);
      }
      footer app-button {
        display: block;
        max-width: var(--page-width);
        margin: 0 auto;
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-intervals': IntervalsView
  }
}
