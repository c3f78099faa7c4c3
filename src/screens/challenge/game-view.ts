/*
 * Draws a running challenge: a board with both players, their bars and the clock, then the
 * question numbers, the question itself and a footer with the outcome. It keeps no time and judges
 * no answers; the activity sets the properties several times a second, and Lit renders when one of
 * them has changed. `ending` switches the question from open to answered and fills the footer.
 * After a render with a new question, focus and scrolling start afresh and the question is fitted
 * to the height. The activity also awaits `drawn`, to hold the clock until the question can be
 * read.
 */
import { css, html, nothing, type PropertyValues } from 'lit'
import { customElement, property, query } from 'lit/decorators.js'
import { formatMinutesSeconds } from '../../../shared/basics/day'
import type { ChallengeAnswer } from '../../../shared/learning/challenges'
import type { Question } from '../../../shared/questions/kinds/kinds'
import { text } from '../../../shared/texts'
import { settings } from '../../core/settings'
import { cardScreen, View } from '../../frame/view'
import { askedQuestion, fitQuestion, questionScreen } from '../../games/kinds/question-view'
import { useCardLook } from '../../games/parts/card-look'
import type { QuestionElement } from '../../games/parts/question-element'
import { pointsFor } from '../../games/playing/points'
import '../../games/playing/question-numbers'
import '../../widgets/signs/icons'
import { board, type Player } from './versus'

/** The outcome of a question. */
export interface Ending {
  /**
   * Missing if the time ran out or the other player was quicker. A wrong answer is present, with
   * `right` being false.
   */
  readonly answer?: ChallengeAnswer
  /** The name of the other player, if they gave the right answer before the learner answered. */
  readonly quicker?: string
}

/** Shows the questions of a challenge, with the time limit and the score. */
@customElement('app-challenge-game')
export class ChallengeGameView extends View {
  /**
   * The events of the question count as events of this view, so the activity can listen for
   * `respond` here.
   */
  declare readonly tells: View['tells'] & QuestionElement['tells']

  @property({ attribute: false }) question?: Question
  @property({ attribute: false }) response?: unknown
  /**
   * Counted from 0, while the heading set by the activity counts from 1.
   */
  @property({ type: Number }) index = 0
  @property({ type: Number }) count = 0
  /** Set when the current question is finished. */
  @property({ attribute: false }) ending?: Ending
  /** Who created the challenge. */
  @property({ attribute: false }) left: Player = { people: [] }
  @property({ attribute: false }) right: Player = { people: [] }
  /** Whether the learner is on the left. */
  @property({ type: Boolean }) isHost = false
  /** No `opponent` score if the other player plays later. */
  @property({ attribute: false }) scores: { opponent?: number; own: number } = { own: 0 }
  /** The remaining seconds, and their share of the limit. Undefined without a time limit. */
  @property({ type: Number }) seconds?: number
  /**
   * From 1 at the start down to 0. The style sheet turns it into the coloured part of the ring:
   * 0.25 becomes 90 degrees.
   */
  @property({ type: Number }) share = 1

  /** How the learner answered each question; nothing where they haven't. */
  @property({ attribute: false }) results: readonly (boolean | undefined)[] = []

  /**
   * Looked up in the rendered tree on each access, so it can be used only after the first render.
   */
  @query('main') private screenElement!: HTMLElement

  /** Notices would cover the question while its time runs. */
  protected override hasBell = false

  protected override content() {
    const { ending, index, question, response } = this
    // There is no question until the activity has loaded the views and shown the first one.
    if (!question) return nothing
    // An entry stays undefined for a question without an answer, which is different from false for
    // a wrong one.
    const states = this.results.map(right => ({ right }))
    return html`<div class="board">
        <app-versus .left=${this.left} .right=${this.right}>
          ${this.clock()} ${this.bar('left', this.isHost)} ${this.bar('right', !this.isHost)}
        </app-versus>
      </div>
      <app-question-numbers still tabindex="0" .round=${{ index, states }}></app-question-numbers>
      ${askedQuestion(index, { question, response, answered: ending !== undefined })}`
  }

  private clock() {
    const { seconds } = this
    // Compared with undefined because 0 is a real value: when the time is up, the clock stays and
    // shows zero, and the icon is for games without a limit.
    if (seconds === undefined) return html`<app-icon name="challenge"></app-icon>`
    return html`<span
      class="clock ${seconds <= 5 ? 'late' : ''}"
      role="timer"
      aria-label=${text('time')}
      style=${`--share: ${this.share}`}
      ><span>${formatMinutesSeconds(seconds)}</span></span
    >`
  }

  /**
   * Draws the bar of one side. No points at all means that the other player plays later, so the
   * bar is faded, shows a dash and has no label; 0 points is a normal, empty bar.
   */
  private bar(side: 'left' | 'right', isOwn: boolean) {
    const points = isOwn ? this.scores.own : this.scores.opponent
    // With 3 points in 8 questions the bar is 37.5% wide. `count` can't be 0 here, since the bars
    // are drawn only when there is a question.
    const width = ((points ?? 0) * 100) / this.count
    return html`<span class="bar ${isOwn ? 'own' : ''} ${points === undefined ? 'later' : ''}" slot=${side}
      role=${points === undefined ? nothing : 'img'}
      aria-label=${points === undefined ? nothing : text('rightOf', points, this.count)}
      ><i style=${`width: ${width}%`}></i><b>${points ?? '–'}</b></span
    >`
  }

  /** Its room is kept free while the question is open, so that nothing moves when it appears. */
  protected override footer() {
    const { ending, question } = this
    if (!ending || !question) return html`<p role="status"></p>`
    const { answer, quicker } = ending
    // Turns a missing answer into false, so that everything but a right answer gets the wrong
    // colour.
    const isRight = answer?.right === true
    // The time of an answer is in milliseconds and is cut to whole seconds, so 3900 counts as 3.
    // The result is displayed only for a right answer.
    const points = pointsFor(question.gameType, isRight, Math.floor((answer?.time ?? 0) / 1000))
    // The order decides which message appears. The activity sets `quicker` only if the learner
    // gave no answer, so it doesn't hide that an answer was incorrect. With neither, the time ran
    // out.
    const said = isRight
      ? text('correct')
      : quicker
        ? text('quickerOpponent', quicker)
        : text(answer ? 'incorrect' : 'timeUp')
    return html`<p class=${isRight ? 'right' : 'wrong'} role="status">
      <app-icon name=${isRight ? 'right' : answer ? 'wrong' : 'clock'}></app-icon>
      <strong>${said}</strong>
      ${isRight ? html`<span>${text('speedPoints')} +${points}</span>` : nothing}
    </p>`
  }

  /** Resolves when the question can be read, with its formulas. */
  async drawn() {
    // The order is needed: this view's own update puts the question element into the tree, and
    // only then can its update be awaited. If there is no such element, the promise resolves after
    // the first step.
    await this.updateComplete
    await this.renderRoot.querySelector('app-question')?.updateComplete
  }

  /**
   * Runs before each render and reads the settings anew, so a changed setting is used from the
   * next update on.
   */
  protected override willUpdate() {
    useCardLook(this, settings())
  }

  protected override updated(changed: PropertyValues<this>) {
    // The clock causes updates all the time. Without this check, each of them would take the focus
    // away from an answer and scroll the learner back to the top.
    if (!changed.has('index') && !changed.has('state')) return
    const question = this.renderRoot.querySelector<HTMLElement>('.question')
    // Moves keyboard and screen reader users to the new question. The browser's own scrolling is
    // turned off, because the next line sets the position.
    question?.focus({ preventScroll: true })
    this.screenElement.scrollTop = 0
    void this.fit()
  }

  /**
   * Fits the question to the room above the footer. The `!` relies on the footer being there at
   * all times, which holds because `footer` returns a paragraph even while the question is open.
   */
  private fit() {
    const { offsetHeight } = this.renderRoot.querySelector('footer')!
    return fitQuestion(this.screenElement, settings(), [offsetHeight], offsetHeight)
  }

  /**
   * The observer also reports once soon after it starts, so the question is fitted then as well as
   * after each change of size.
   */
  protected override firstUpdated() {
    super.firstUpdated()
    // The phone may be turned while the clock runs.
    new ResizeObserver(() => this.fit()).observe(this)
  }

  /**
   * Where rules are equally specific, the later one wins. The shared styles therefore come first,
   * and in the sheet below the rules for low screens follow the normal ones, with landscape after
   * both.
   */
  static override styles = [
    View.styles,
    cardScreen,
    questionScreen,
    board,
    css`
      .board {
        --name-size: min(var(--text-s), 5vw);
        position: sticky;
        top: 0;
        z-index: 1;
        flex: none;
        margin-top: var(--space-3);
        padding: var(--space-3);
      }
      app-question-numbers {
        flex: none;
        margin-top: var(--space-2);
      }
      .clock {
        display: grid;
        place-items: center;
        width: 68px;
        height: 68px;
        border-radius: 50%;
        background: conic-gradient(
          var(--color-theme) calc(var(--share) * 360deg),
          var(--color-dark-raised) 0
        );
      }
      .clock.late {
        background: conic-gradient(
          var(--color-wrong) calc(var(--share) * 360deg),
          var(--color-dark-raised) 0
        );
      }
      .clock span {
        display: grid;
        place-items: center;
        width: 58px;
        height: 58px;
        border-radius: 50%;
        background: var(--color-dark);
        font-size: min(var(--text-m), 18px);
        font-weight: var(--weight-bold);
        font-variant-numeric: tabular-nums;
      }
      .bar {
        display: grid;
        width: 100%;
        height: 20px;
        margin-top: var(--space-1);
        overflow: hidden;
        border-radius: var(--radius-full);
        background: var(--color-dark-raised);
      }
      .bar i {
        grid-area: 1 / 1;
        background: var(--opponent);
        transition: width var(--calm) var(--ease);
      }
      .bar.own i {
        background: var(--color-theme);
      }
      .bar[slot='right'] i {
        justify-self: end;
      }
      .bar b {
        grid-area: 1 / 1;
        z-index: 1;
        font-size: min(var(--text-xs), 16px);
        line-height: 20px;
        text-align: center;
        text-shadow: 0 0 3px var(--color-dark);
      }
      .later {
        opacity: 0.6;
      }
      /* The footer is always there, so the question can simply take the height that is left. */
      .question {
        flex: 1 0 auto;
        min-height: 0;
        padding-top: var(--space-3);
      }
      app-question > * {
        flex: 1 0 auto;
      }
      footer {
        padding-block: var(--space-2) calc(var(--space-2) + var(--safe-bottom));
      }
      footer:not(:has(.right, .wrong)) {
        border-color: transparent;
        background: none;
      }
      /* As high as two lines, for long names. */
      p {
        display: flex;
        align-items: center;
        gap: var(--space-2);
        max-width: var(--page-width);
        height: 2.5em;
        margin: 0 auto;
        color: var(--color-wrong-text);
        font-size: min(1rem, 5.5vw);
        line-height: var(--line-tight);
      }
      p app-icon {
        flex: none;
      }
      p strong {
        flex: 1;
        overflow-wrap: anywhere;
      }
      p span {
        font-size: 0.875em;
      }
      /* On a low screen, the board is the first to get smaller. */
      @media (max-height: 40rem) {
        .board {
          margin-top: var(--space-2);
          padding: var(--space-2) var(--space-3);
        }
        app-versus {
          font-size: min(0.9rem, 4.5vw);
        }
        .clock {
          width: 56px;
          height: 56px;
        }
        .clock span {
          width: 46px;
          height: 46px;
          font-size: 14px;
        }
        .question {
          --least-card: 4rem;
          --least-picture: 64px;
          padding-block: var(--space-2);
        }
      }
      /* On a phone in landscape, there is only room for the clock, the names and the points. */
      @media (max-height: 30rem) and (orientation: landscape) {
        .board {
          margin-top: var(--space-1);
          padding: var(--space-1) var(--space-3);
        }
        app-versus {
          font-size: 0.5rem;
        }
        app-question-numbers {
          display: none;
        }
        .question {
          padding-block: var(--space-1) 0;
        }
        p {
          height: 2em;
        }
      }
      /* With large text on a phone, the answers need the room. */
      @container (max-width: 14rem) {
        p span {
          display: none;
        }
      }
      .right {
        color: var(--color-right-text);
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-challenge-game': ChallengeGameView
  }
}
