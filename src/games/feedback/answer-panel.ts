import { css, html, LitElement, nothing, type PropertyValues } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { isMath } from '../../../shared/basics/is-math'
import { withPictures } from '../../../shared/basics/media'
import { plainText } from '../../../shared/basics/plain-text'
import { kindOf, type Question } from '../../../shared/questions/kinds/kinds'
import type { Explanation } from '../../../shared/questions/parts/question'
import type { CardStatistic } from '../../../shared/records'
import { labelled, text } from '../../../shared/texts'
import { tagOf } from '../../../shared/texts/languages'
import { controls } from '../../widgets/controls/controls'
import '../../widgets/controls/icon-button'
import '../../widgets/signs/icons'
import '../../widgets/media/markup'
import '../../widgets/signs/progress-bar'

/** With less space than this, in rem, the explanation starts closed and opens on tap. */
const leastRoom = 4

/** On narrower screens, in rem, large text would cover most of the question. */
const narrow = 14

/** How far a finger moves, in pixels, to raise or lower the panel. */
const shortestSwipe = 24

/** What the panel shows, from the most to the least: with the explanation, without it, or in one row. */
type Size = 'full' | 'shut' | 'brief'

/** The learner's text size: the pixels of 1 rem. */
const textSize = () => Number.parseFloat(getComputedStyle(document.documentElement).fontSize)

/** Feedback after an answer: the result and an explanation. Buttons are slotted in. */
@customElement('app-answer-panel')
export class AnswerPanel extends LitElement {
  @property({ attribute: false }) question!: Question
  @property({ attribute: false }) response?: unknown
  @property({ type: Boolean, reflect: true }) right = false
  /** The result in words. Without it, there is only the explanation. */
  @property() verdict = ''
  @property({ type: Number }) points?: number
  @property({ attribute: false }) statistic?: CardStatistic
  @property() note = ''

  /** With another number, the panel belongs to another question, and shows as much as it can again. */
  @property({ attribute: false }) turn = 0
  /** Set before the answer, when only the panel's size is of interest. */
  @property({ type: Boolean, reflect: true }) unseen = false
  /** Set if the learner doesn't see the right answer in the question. */
  @property({ type: Boolean }) tellsAnswer = false

  /** Whether the learner raised or lowered the panel; undefined until then. */
  @property({ type: Boolean, reflect: true, attribute: 'more' }) private wantsMore?: boolean
  /** What there is room for. Undefined if the panel stands below the question, where it covers nothing. */
  @state() private fitting?: Size

  private size: Size = 'full'
  private heights: readonly number[] = []
  private isNarrow = false
  /** The height in pixels without that of the explanation, when it is shown. */
  private frame = 0
  private touchedAt = 0

  private get isAnswerTold() {
    return this.tellsAnswer && !this.right
  }

  /** Also waits for the texts, so that the height can be measured. */
  protected override async getUpdateComplete() {
    const done = await super.getUpdateComplete()
    const texts = [...this.renderRoot.querySelectorAll('app-markup')]
    await Promise.all(texts.map(text => text.updateComplete))
    return done
  }

  /** Returns the heights in pixels for all sizes, as they are before the answer. */
  measure() {
    if (!this.unseen && this.heights.length) return this.heights
    const heightAs = (size: Size) => {
      this.setAttribute('size', size)
      return this.offsetHeight
    }
    const brief = heightAs('brief')
    this.isNarrow = this.offsetWidth <= narrow * textSize()
    const { isNarrow } = this
    const shut = isNarrow ? brief : heightAs('shut')
    // The last one is usually what stays, so that the page needn't be laid out again.
    const full = heightAs('full')
    const gap = Number.parseFloat(getComputedStyle(this).rowGap)
    const shown = this.renderRoot.querySelector<HTMLElement>('.more')?.offsetHeight ?? -gap
    this.frame = full - shown
    this.heights = [isNarrow ? brief : full, shut, brief]
    this.setAttribute('size', this.size)
    return this.heights
  }

  /** Shows as much as fits into this height, in pixels, until the learner wants more or less. */
  fitInto(height: number) {
    const [full = 0, shut = 0] = this.heights
    const room = height - shut
    const least = leastRoom * textSize()
    const isOpen = room >= Math.min(full - shut || least, least)
    this.fitting = this.isNarrow || room < 0 ? 'brief' : isOpen ? 'full' : 'shut'
    this.style.setProperty('--room', `${height - this.frame}px`)
  }

  protected override willUpdate(changed: PropertyValues<this>) {
    if (changed.has('turn')) {
      this.wantsMore = this.fitting = undefined
      this.tellsAnswer = false
      this.heights = []
      this.style.removeProperty('--room')
    }
    // The learner has just written the note, and wants to see it.
    if (this.hasUpdated && changed.has('note') && this.note && !this.unseen) this.wantsMore = true
    const { fitting = 'full', wantsMore } = this
    const least = this.fitting ? 'brief' : 'shut'
    this.size = wantsMore === undefined ? fitting : wantsMore ? 'full' : least
    this.setAttribute('size', this.size)
  }

  /** The explanation can be focused, so that keys scroll it. */
  protected override render() {
    const { question, response, size } = this
    const explained = kindOf(question).explain(question, response)
    const details = this.details(explained)
    const isOpen = size === 'full' && (details.length > 0 || this.wantsMore === true)
    const { answer, result } = explained
    const { points } = this
    const isSilent = !this.verdict
    this.toggleAttribute('silent', isSilent)
    this.hidden = isSilent && !details.length
    return html`<div
        class=${details.length ? 'head' : 'head alone'}
        ?hidden=${isSilent}
        role="status"
        @touchstart=${({ touches }: TouchEvent) => {
          this.touchedAt = touches[0]!.clientY
        }}
        @touchend=${({ changedTouches }: TouchEvent) => this.swipe(changedTouches[0]!.clientY - this.touchedAt)}
      >
        <app-icon name=${this.right ? 'right' : 'wrong'}></app-icon>
        <strong>${this.verdict}</strong>
        ${
          // Announced with the result, since screen readers don't read the explanation by themselves.
          this.right || !answer
            ? nothing
            : html`<span class="said">&nbsp;${
                isMath(answer)
                  ? html`${text('label', text('answer'))} <app-markup .text=${answer}></app-markup>`
                  : labelled(text('answer'), plainText(answer))
              }</span>`
        }
        ${result ? html`<span class="said">&nbsp;${result}</span>` : nothing}
        ${
          points === undefined
            ? nothing
            : html`<span aria-hidden="true">${points > 0 ? '+' : ''}${points}</span>
              <span class="said">&nbsp;${text(points < 0 ? 'pointsLost' : 'pointsWon', Math.abs(points))}</span>`
        }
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
        details.length
          ? html`<div class="more" role="group" aria-label=${text('explanation')} tabindex="0">${details}</div>`
          : nothing
      }
      <slot></slot>`
  }

  /** Down uncovers the question, and up brings the feedback back. */
  private swipe(distance: number) {
    if (Math.abs(distance) >= shortestSwipe) this.wantsMore = distance < 0
  }

  private details({
    answer,
    answerIn,
    result = '',
    saysMore = false,
    why,
    whyIn,
    words,
  }: Explanation) {
    const part = (label: string, content: string, look = '', language?: number) =>
      content &&
      html`<section class=${look}><b>${label}</b><app-markup lang=${tagOf(language)} .text=${withPictures(content)} .highlight=${words}></app-markup></section>`
    // The result of a passage and an answer that can't be seen are shown in any case.
    return [
      part(text('resultLabel'), result, 'short needed'),
      (this.isAnswerTold || saysMore) &&
        part(text('answer'), answer, this.isAnswerTold ? 'short needed' : 'short', answerIn),
      // The line can break after the slash, for large text.
      part(`${text('explanation')}/\u200b${text('example')}`, why, '', whyIn),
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
        /* What others answered is neither right nor wrong. */
        --progress-color: var(--color-control);
        display: grid;
        gap: var(--space-2);
        padding: var(--space-2) var(--space-4) calc(var(--space-3) + var(--safe-bottom));
        border-top: 3px solid var(--color-wrong);
        border-radius: var(--radius-l) var(--radius-l) 0 0;
        background: var(--color-surface);
        box-shadow: var(--shadow-2);
      }
      :host([hidden]) {
        display: none;
      }
      /* Nothing was answered. */
      :host([silent]) {
        --color-wrong: var(--color-line);
        --color-right: var(--color-line);
        --color-right-soft: var(--color-surface);
      }
      :host([unseen]) {
        position: absolute;
        inset: auto 0 0;
        visibility: hidden;
      }
      :host(:not([unseen])) {
        animation: rise var(--calm) var(--ease);
      }
      :host([right]) {
        border-color: var(--color-right);
      }
      @keyframes rise {
        from {
          opacity: 0;
          transform: translateY(24px);
        }
      }
      /* As wide as a formula, or keys would have to scroll it. */
      .said app-markup {
        width: max-content;
      }
      .head {
        display: flex;
        align-items: center;
        gap: var(--space-2);
        color: var(--color-wrong-text);
        line-height: var(--line-tight);
        touch-action: none;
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
        max-height: var(--room, 32dvh);
        overflow: auto;
        scrollbar-gutter: stable;
        /* On the coloured bar of laptops, Firefox would show a white strip. */
        scrollbar-color: var(--color-control) transparent;
        overscroll-behavior: contain;
        touch-action: var(--pans, auto);
        padding: var(--card-inset, 0);
        /* Without a background, round corners would only cut off what lies in them. */
        border-radius: min(var(--radius-m), var(--card-inset, 0px));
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
      :host([more]) .more {
        max-height: 50dvh;
      }
      :host(:not([size='full'])) .more {
        max-height: 25dvh;
      }
      :host(:not([size='full'])) :is(.more:not(:has(.needed)), .more > :not(.needed)) {
        display: none;
      }
      /* Only one row, so that it covers as little of the question as possible. */
      :host([size='brief']) {
        grid-template-columns: auto minmax(0, 1fr);
        align-items: center;
        padding-top: var(--space-3);
      }
      :host([size='brief']) strong {
        position: absolute;
        width: 1px;
        height: 1px;
        overflow: hidden;
        clip-path: inset(50%);
      }
      /* With large text on a small phone, the button needs the room of the points. */
      @container (max-width: 11rem) {
        :host([size='brief']) .head span:not(.said) {
          display: none;
        }
      }
      :host([size='brief']) .more {
        grid-area: 1 / 1 / auto / -1;
      }
      :host([size='brief']) .spare,
      :host([more]) .spare {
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
        :host([size='brief']) .more {
          grid-row: 2;
        }
      }
      /* On larger screens, it is the foot of the screen, as wide as the screen itself. */
      @media (min-width: 44rem) and (min-height: 40rem), (min-width: 62rem) {
        :host {
          --color-text-soft: var(--color-text);
          padding-inline: max(var(--side), (100% - 68rem) / 2);
          border-width: 2px;
          border-radius: 0;
          background: var(--color-wrong-soft);
          box-shadow: none;
        }
        :host([right]) {
          background: var(--color-right-soft);
        }
      }
      /* Beside the explanation are the buttons. */
      @media (min-width: 62rem) {
        :host,
        :host([size='brief']) {
          grid-template-columns: minmax(0, 1fr) minmax(0, 32rem);
          align-items: center;
          column-gap: var(--column-gap);
          padding-block: var(--space-4) calc(var(--space-4) + var(--safe-bottom));
        }
        .head {
          grid-area: 1 / 1;
        }
        .alone {
          grid-row: 1 / span 2;
        }
        .more,
        :host([size='brief']) .more {
          grid-area: 2 / 1;
        }
        ::slotted(*) {
          grid-area: 1 / 2 / span 2;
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
