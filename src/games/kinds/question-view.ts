import { css, html, LitElement } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { keyed } from 'lit/directives/keyed.js'
import type { Question } from '../../../shared/questions/kinds/kinds'
import type { UserSetting } from '../../../shared/records'
import { usableFont } from '../../../shared/records/repairs'
import type { QuestionElement } from '../parts/question-element'
import { fitText } from './fit-text'
import { loadViews, makeView } from './views'

/** Styles for a screen that shows one question at a time, in an element with the class `question`. */
export const questionScreen = css`
  main {
    display: flex;
    flex-direction: column;
    padding: 0 var(--side);
  }
  main > * {
    width: 100%;
  }
  /* The height doesn't depend on the feedback below, so that nothing moves when it appears. */
  .question {
    display: flex;
    flex: none;
    flex-direction: column;
    min-height: var(--question-height, 0);
    padding-block: var(--space-4);
    outline: none;
    animation: enter var(--fast) var(--ease);
  }
  /* A text and its questions scroll by themselves. */
  main:has(app-passage-question) {
    --end-room: 0px;
    overflow: hidden;
    padding: 0;
  }
  .question:has(app-passage-question) {
    flex: 1;
    min-height: 0;
    max-width: calc(68rem + 2 * var(--side));
    padding: 0;
  }
  /* What is given stands beside what one does. */
  @container (min-width: 62rem) {
    .question {
      --least-card: min(24dvh, 14rem);
      --least-picture: min(30dvh, 16rem);
    }
  }
`

interface Asked {
  readonly question: Question
  readonly about?: string
  readonly response?: unknown
  readonly answered?: boolean
  readonly again?: boolean
}

/**
 * Renders the current question. Each turn gets a new element, so that no state is left from the one
 * before.
 */
export const askedQuestion = (turn: number, asked: Asked, look = '') =>
  keyed(
    turn,
    html`<div class="question ${look}" tabindex="-1">
      <app-question .question=${asked.question} .about=${asked.about} .response=${asked.response} ?answered=${asked.answered} ?again=${asked.again}></app-question>
    </div>`,
  )

/**
 * Fits the question into the screen, and leaves room at the bottom for what follows an answer. `rooms` are the heights
 * that this can have, in pixels, the largest first: the question only takes more than the first one leaves if its text
 * is long. `taken` is the height at the bottom that is never free.
 */
export function fitQuestion(
  screen: HTMLElement,
  { gameFont }: UserSetting,
  rooms: readonly number[],
  taken = 0,
) {
  const place = screen.querySelector<HTMLElement>('.question')
  if (!place) return
  // On a wide screen, this element is only as high as its content.
  const { host } = screen.getRootNode() as ShadowRoot
  // The system's bar and banners cover what is after the content.
  const covered = Number.parseFloat(getComputedStyle(screen, '::after').height) || 0
  const { bottom } = host.getBoundingClientRect()
  const ends = [...rooms, taken].map(room => bottom - Math.max(room, covered))
  const top = screen.getBoundingClientRect().top + place.offsetTop - screen.offsetTop
  screen.style.setProperty('--question-height', `${Math.max(Math.floor(ends[0]! - top), 0)}px`)
  const question = place.querySelector('app-question')!
  return fitText(screen, question, usableFont(gameFont), rooms.length > 1 ? ends.slice(1) : ends)
}

/** Styles for a dialog with one question and its feedback. It needs `useCardLook`. */
export const questionDialog = css`
  .question {
    --question-size: var(--card-size);
    --least-picture: min(26dvh, 14rem);
    display: grid;
    gap: var(--space-4);
    max-width: var(--page-width);
    margin: 0 auto;
  }
  app-answer-panel {
    border-radius: var(--radius-m);
  }
  /* Narrower than the foot of a screen. */
  @container (min-width: 62rem) {
    app-answer-panel {
      grid-template-columns: minmax(0, 1fr) auto;
      padding-inline: var(--space-5);
    }
  }
  .page .content:has(app-passage-question) {
    --end-room: 0px;
    overflow: hidden;
    padding: 0;
  }
  .question:has(app-passage-question) {
    /* Leaves the questions enough room above the feedback. */
    --question-height: 66dvh;
    grid-template-rows: minmax(0, 1fr);
    gap: 0;
    max-width: 62rem;
    height: 100%;
  }
  .actions {
    display: flex;
    flex-wrap: wrap;
    justify-content: space-between;
    margin-inline: calc(-1 * var(--space-3));
    color: var(--color-text-soft);
  }
`

/** Shows a question with the element for its kind. */
@customElement('app-question')
export class QuestionView extends LitElement {
  @property({ attribute: false }) question!: Question
  /** The topic's name, which says what is asked about a single word, such as its opposite. */
  @property({ attribute: false }) about?: string
  @property({ attribute: false }) response?: unknown
  @property({ type: Boolean }) answered = false
  @property({ type: Boolean }) again = false

  private shown?: QuestionElement<Question>

  get scrolls() {
    return this.shown?.scrolls ?? false
  }

  get beginning() {
    return this.shown?.beginning
  }

  /** The part of the question that stays visible when there is feedback below. */
  get seenPart(): Element | undefined {
    return this.shown?.seenPart
  }

  get lastMark(): Element | undefined {
    return this.shown?.lastMark
  }

  /** Whether the right answer is marked in the visible part of the screen. */
  showsAnswer(screen: HTMLElement) {
    if (this.scrolls) return true
    const { bottom, top } = screen.getBoundingClientRect()
    const marks = [...(this.shown?.renderRoot.querySelectorAll('.right') ?? [])]
    return marks.every(mark => {
      const place = mark.getBoundingClientRect()
      return place.top < bottom && place.bottom > top
    })
  }

  /** Renders without a box of its own, so that the question's element takes part in the parent's layout. */
  protected override createRenderRoot() {
    this.style.display = 'contents'
    return this
  }

  protected override render() {
    const { about, again, answered, question, response } = this
    const { card, kind } = this.shown?.question ?? {}
    // The question object may be replaced while it is being answered, for instance to show more. The
    // element is only replaced for another question.
    if (!this.shown || card !== question.card || kind !== question.kind) {
      this.shown = makeView(question)
    }
    return Object.assign(this.shown, { about, again, answered, question, response })
  }

  protected override async scheduleUpdate() {
    await loadViews([this.question])
    super.scheduleUpdate()
  }

  protected override async getUpdateComplete() {
    const done = await super.getUpdateComplete()
    await this.shown?.updateComplete
    return done
  }
}

declare global {
  interface HTMLElementTagNameMap {
    'app-question': QuestionView
  }
}
