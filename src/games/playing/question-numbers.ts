/*
 * Turns swipes over a view into steps of 1 or -1, and draws the questions of a round as a row of
 * numbered buttons. The row doesn't move through the round itself: a tap only tells the position,
 * and the mark of the current question follows once a new `round` is set. After each update the
 * row scrolls to that mark.
 */
import { css, html, LitElement, type PropertyValues } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { labelled, text } from '../../../shared/texts'
import { controls } from '../../widgets/controls/controls'
import { showFocused } from '../../widgets/controls/show-focused'
import { keepSwipes } from '../../widgets/layout/sideways'
import { tell } from '../../widgets/tell'
import { Swipe } from '../parts/swipe'
import type { QuestionState, Round } from './round'

/** Calls `move` with 1 for a swipe to the next item, and with -1 for the previous one. */
export function followSwipes(view: HTMLElement, signal: AbortSignal, move: (step: number) => void) {
  // One instance serves both listeners, because `end` measures from the start that `begin` has
  // stored.
  const swipe = new Swipe()
  view.addEventListener('touchstart', event => swipe.begin(event), { passive: true, signal })
  // A step of 0 stands for a tap or a mostly vertical move and is dropped, so `move` only gets 1
  // or -1.
  const end = (event: TouchEvent) => {
    const step = swipe.end(event)
    if (step) move(step)
  }
  view.addEventListener('touchend', end, { signal })
}

/** The numbered questions of a test, coloured by result. A tap fires `question` with the position. */
@customElement('app-question-numbers')
export class QuestionNumbers extends LitElement {
  declare readonly tells: { question: number }

  @property({ attribute: false }) round!: Pick<Round, 'index'> & {
    readonly states: readonly Pick<QuestionState, 'right'>[]
  }
  /** Only to be seen. */
  @property({ type: Boolean, reflect: true }) still = false

  protected override firstUpdated() {
    keepSwipes(this)
  }

  protected override render() {
    const { index, states } = this.round
    return states.map(({ right }, position) => {
      // An undefined `right` gives neither colour nor result. Otherwise the label names the result
      // too, for those who can't see the colour.
      const result = right === undefined ? '' : right ? 'right' : 'wrong'
      const label = `${text('question')} ${position + 1}`
      return html`<button
        class=${result}
        ?disabled=${this.still}
        aria-current=${position === index}
        aria-label=${result ? labelled(label, text(result === 'right' ? 'correct' : 'incorrect')) : label}
        @click=${() => tell(this, 'question', position)}
        @focus=${showFocused}
      ><span>${position + 1}</span></button>`
    })
  }

  protected override updated(_changed: PropertyValues<this>) {
    // Lit writes the boolean as text, so the other buttons carry "false" and the value has to be
    // part of the selector. Without a match, nothing scrolls.
    const cell = this.renderRoot.querySelector('[aria-current="true"]')
    cell?.scrollIntoView({ block: 'nearest', inline: 'center' })
  }

  /**
   * `--cell` is the visible square, and the button around it is the larger area to tap. With
   * `still`, 8vw limits the square: at a width of 360px that is 28.8px, so ten buttons start from
   * 308px and grow to fill the row.
   */
  static override styles = [
    controls,
    css`
      :host {
        --cell: max(32px, 2.25 * var(--text-s));
        display: flex;
        flex: 1;
        min-width: 0;
        overflow: auto hidden;
        scrollbar-width: none;
      }
      :host::-webkit-scrollbar {
        display: none;
      }
      button {
        display: grid;
        flex: none;
        place-items: center;
        width: max(var(--touch), var(--cell) + 4px);
        height: max(var(--touch), var(--cell) + 4px);
      }
      /* Ten fit on a phone, also with large text. */
      :host([still]) {
        --cell: min(max(26px, 1.8 * var(--text-s)), 8vw);
      }
      :host([still]) span {
        font-size: min(var(--text-s), 4.5vw);
      }
      :host([still]) button {
        flex: 1 0 calc(var(--cell) + 2px);
        height: calc(var(--cell) + 6px);
      }
      span {
        display: grid;
        place-items: center;
        width: var(--cell);
        height: var(--cell);
        border: 2px solid transparent;
        border-radius: var(--radius-s);
        background: var(--color-sunken);
        color: var(--color-text-soft);
        font-size: var(--text-s);
        font-variant-numeric: tabular-nums;
      }
      [aria-current='true'] span {
        border-color: var(--color-action);
        font-weight: var(--weight-bold);
      }
      .right span {
        background: var(--color-right-soft);
        color: var(--color-right-text);
      }
      .wrong span {
        background: var(--color-wrong-soft);
        color: var(--color-wrong-text);
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-question-numbers': QuestionNumbers
  }
}
