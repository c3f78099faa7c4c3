import { css, html, LitElement, nothing, type PropertyValues } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { withPictures } from '../../../shared/basics/media'
import { plainText } from '../../../shared/basics/plain-text'
import { kindOf, type Question } from '../../../shared/questions/kinds/kinds'
import type { Explanation } from '../../../shared/questions/parts/question'
import type { CardStatistic } from '../../../shared/records'
import { labelled, text } from '../../../shared/texts'
import { controls } from '../../widgets/controls/controls'
import '../../widgets/controls/icon-button'
import '../../widgets/signs/icons'
import '../../widgets/media/markup'
import '../../widgets/signs/progress-bar'

/** With less space than this, in rem, the explanation starts closed and opens on tap. */
const leastRoom = 4

/** The learner's text size: the pixels of 1 rem. */
const textSize = () => Number.parseFloat(getComputedStyle(document.documentElement).fontSize)

/**
 * Estimates the height in pixels of the feedback to a question after a wrong answer: with the explanation,
 * without it, and brief.
 */
export function feedbackHeights(question: Question, width: number): readonly number[] {
  const rem = textSize()
  const brief = 32 + Math.max(44, 1.25 * rem + 18)
  // With large text on a phone, it is brief at first.
  if (width <= 14 * rem) return [brief, brief]
  const verdict = Math.max(44, 2.5 * rem)
  // On narrow screens, the buttons need two rows.
  // On a phone in landscape, the result and the buttons are in one row.
  const isFlat = matchMedia('(max-height: 30rem) and (min-width: 30rem)').matches
  const shut = brief + (isFlat ? 0 : verdict + (width < 260 + 7 * rem ? 56 : 8))
  const { why = '' } = kindOf(question).explain(question)
  const lines = Math.ceil((plainText(why).length * 0.52 * rem) / (width - 32))
  return [shut + rem * (lines ? 3 + 1.5 * lines : 1), shut, brief]
}

/** Feedback after an answer: the result and an explanation. Buttons are slotted in. */
@customElement('app-answer-panel')
export class AnswerPanel extends LitElement {
  @property({ attribute: false }) question!: Question
  @property({ attribute: false }) response?: unknown
  @property({ type: Boolean, reflect: true }) right = false
  /** The result in words. */
  @property() verdict = ''
  @property({ type: Number }) points?: number
  @property({ attribute: false }) statistic?: CardStatistic
  @property() note = ''

  /** The height in pixels that is left for the explanation; unlimited if not set. */
  @state() private room?: number
  /** Shows only a sign of the result, until the learner wants more. */
  @property({ type: Boolean, reflect: true }) brief = false
  /** Set if the learner doesn't see the right answer in the question. */
  @property({ type: Boolean }) tellsAnswer = false

  /** Whether the learner opened or closed the explanation; undefined until then. */
  @property({ type: Boolean, reflect: true, attribute: 'more' }) private wantsMore?: boolean

  private get isAnswerTold() {
    return this.tellsAnswer && !this.right
  }

  private get hasRoom() {
    return this.room === undefined || this.room >= leastRoom * textSize()
  }

  /** Shows as much as fits into this height, in pixels. */
  async fitInto(height: number) {
    const rem = textSize()
    this.brief = this.offsetWidth <= 14 * rem
    this.room = 0
    await this.updateComplete
    const { offsetHeight: shown = 0 } = this.renderRoot.querySelector<HTMLElement>('.more') ?? {}
    const left = height - this.offsetHeight
    // What the learner opened may cover the question.
    if (left + (this.wantsMore ? shown : 0) < 0) this.brief = true
    else this.room = left + (shown || -Number.parseFloat(getComputedStyle(this).rowGap))
    await this.updateComplete
  }

  protected override willUpdate(changed: PropertyValues<this>) {
    // The learner has just written the note, and wants to see it.
    if (this.hasUpdated && changed.has('note') && this.note) this.wantsMore = true
  }

  /** The explanation can be focused, so that keys scroll it. */
  protected override render() {
    const { question, response } = this
    const explained = kindOf(question).explain(question, response)
    const details = this.details(explained)
    // The result of a passage and an answer that can't be seen are shown in any case.
    const isNeeded = Boolean(explained.result) || this.isAnswerTold
    const isOpen = this.wantsMore ?? (details.length > 0 && (this.hasRoom || isNeeded))
    const { answer } = explained
    const { points } = this
    return html`<div class="head" role="status">
        <app-icon name=${this.right ? 'right' : 'wrong'}></app-icon>
        <strong>${this.verdict}</strong>
        ${
          // Announced with the result, since screen readers don't read the explanation by themselves.
          this.right || !answer
            ? nothing
            : html`<span class="said">${labelled(text('answer'), plainText(answer))}</span>`
        }
        ${points === undefined ? nothing : html`<span>${points > 0 ? '+' : ''}${points}</span>`}
        <app-icon-button
          class=${details.length ? '' : 'spare'}
          icon=${isOpen ? 'open' : 'shut'}
          label=${text(isOpen ? 'hide' : 'showMore')}
          @click=${() => {
            this.wantsMore = !isOpen
          }}
        ></app-icon-button>
      </div>
      ${
        isOpen && details.length
          ? html`<div
              class="more"
              role="group"
              aria-label=${text('explanation')}
              tabindex="0"
              style=${this.wantsMore || !this.room ? '' : `max-height: ${this.room}px`}
            >${this.brief && !this.wantsMore ? details[0] : details}</div>`
          : nothing
      }
      <slot></slot>`
  }

  private details({ answer, result = '', saysMore = false, why, words }: Explanation) {
    const part = (label: string, content: string, look = '') =>
      content &&
      html`<section class=${look}><b>${label}</b><app-markup .text=${withPictures(content)} .highlight=${words}></app-markup></section>`
    return [
      part(text('resultLabel'), result, 'short'),
      (this.isAnswerTold || saysMore) && part(text('answer'), answer, 'short'),
      // The line can break after the slash, for large text.
      part(`${text('explanation')}/\u200b${text('example')}`, why),
      this.note && html`<section><b>${text('note')}</b><p dir="auto">${this.note}</p></section>`,
      this.peers(),
    ].filter(Boolean)
  }

  private peers() {
    if (!this.statistic) return undefined
    const { corrects, incorrects } = this.statistic
    const answers = corrects + incorrects
    const percent = answers ? Math.trunc((corrects * 100) / answers) : this.right ? 100 : 0
    const shown = Math.max(percent, 1)
    return html`<app-progress-bar .value=${shown} .label=${text('usersCorrectPercent', shown)}></app-progress-bar>`
  }

  static override styles = [
    controls,
    css`
      :host {
        --progress-color: var(--color-wrong);
        display: grid;
        gap: var(--space-2);
        padding: var(--space-2) var(--space-4) calc(var(--space-3) + var(--safe-bottom));
        border-top: 3px solid var(--color-wrong);
        border-radius: var(--radius-l) var(--radius-l) 0 0;
        background: var(--color-surface);
        box-shadow: var(--shadow-2);
        animation: rise var(--calm) var(--ease);
      }
      :host([right]) {
        --progress-color: var(--color-right);
        border-color: var(--color-right);
      }
      @keyframes rise {
        from {
          opacity: 0;
          transform: translateY(24px);
        }
      }
      .head {
        display: flex;
        align-items: center;
        gap: var(--space-2);
        color: var(--color-wrong-text);
        line-height: var(--line-tight);
      }
      :host([right]) .head {
        color: var(--color-right-text);
      }
      strong {
        flex: 1;
        font-weight: var(--weight-bold);
      }
      .head span {
        font-weight: var(--weight-bold);
        font-variant-numeric: tabular-nums;
      }
      .head app-icon-button {
        flex: none;
        margin-right: calc(-1 * var(--space-3));
        color: var(--color-text-soft);
      }
      .spare {
        display: none;
      }
      .more {
        display: grid;
        gap: var(--space-3);
        max-height: 32dvh;
        overflow: auto;
        overscroll-behavior: contain;
        padding: var(--card-inset, 0);
        border-radius: var(--radius-m);
        background: var(--card-background, none);
        color: var(--card-color, inherit);
        font-size: max(var(--text-s), 0.72 * var(--card-size, 1.4rem));
      }
      section {
        display: grid;
        gap: 2px;
      }
      .short {
        grid-template-columns: auto minmax(0, 1fr);
        align-items: baseline;
        gap: var(--space-3);
      }
      b {
        color: var(--card-color, var(--color-text-soft));
        font-size: var(--text-s);
        font-weight: var(--weight-medium);
      }
      p {
        margin: 0;
        white-space: pre-line;
        overflow-wrap: anywhere;
      }
      @container (max-width: 14rem) {
        .head {
          font-size: var(--text-s);
        }
        .short {
          grid-template-columns: minmax(0, 1fr);
          gap: 0;
        }
      }
      /* Only one row, so that it covers as little of the question as possible. */
      :host([brief]:not([more])) {
        grid-template-columns: auto minmax(0, 1fr);
        align-items: center;
        padding-top: var(--space-3);
      }
      :host([brief]:not([more])) strong {
        position: absolute;
        width: 1px;
        height: 1px;
        overflow: hidden;
        clip-path: inset(50%);
      }
      :host([brief]:not([more])) .more {
        grid-area: 1 / 1 / auto / -1;
      }
      :host([brief]) .more {
        max-height: 18dvh;
      }
      :host([brief]) .spare {
        display: inline-flex;
      }
      @media (max-height: 30rem) and (min-width: 30rem) {
        :host {
          grid-template-columns: minmax(0, 1fr) minmax(16rem, max-content);
          column-gap: var(--space-5);
          align-items: center;
          padding-block: var(--space-1);
        }
        .more {
          grid-column: 1 / -1;
        }
        ::slotted(*) {
          grid-area: 1 / 2;
        }
        :host([brief]:not([more])) .more {
          grid-row: 2;
        }
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-answer-panel': AnswerPanel
  }
}
