import { css, html, nothing, type PropertyValues } from 'lit'
import { customElement, property, query } from 'lit/decorators.js'
import { EditionConfig } from '../../../shared/editions/config'
import { kindOf } from '../../../shared/questions/kinds/kinds'
import type { CardStatistic, Topic, UserSetting } from '../../../shared/records'
import { LanguageId } from '../../../shared/records/codes'
import { outOf, text } from '../../../shared/texts'
import { cardScreen, View } from '../../frame/view'
import { WordTaps } from '../../frame/words/word-taps'
import type { AnswerPanel } from '../../games/feedback/answer-panel'
import '../../games/feedback/answer-panel'
import { CardPanel } from '../../games/feedback/card-panel'
import {
  askedQuestion,
  fitQuestion,
  type QuestionView,
  questionScreen,
} from '../../games/kinds/question-view'
import { useCardLook } from '../../games/parts/card-look'
import type { QuestionElement } from '../../games/parts/question-element'
import type { QuestionNumbers } from '../../games/playing/question-numbers'
import {
  askedCount,
  currentState,
  donePercent,
  lastResults,
  type Round,
} from '../../games/playing/round'
import '../../widgets/controls/button'
import { noteChange } from '../../widgets/controls/double-tap'
import '../../widgets/controls/icon-button'
import '../../widgets/layout/message'
import { swiped } from '../../widgets/layout/sideways'
import '../../widgets/signs/progress-bar'
import { tell } from '../../widgets/tell'
import { usePicture, useTone } from '../../widgets/topics/topic-picture'

/** The least space in pixels between the question and the feedback. */
const gap = 4

/** The response to a passage before its first answer, for which the feedback is measured. */
const noParts = { parts: [] }

/** Asks one question after another. */
@customElement('app-game')
export class GameView extends View {
  declare readonly tells: View['tells'] &
    QuestionElement['tells'] &
    QuestionNumbers['tells'] &
    Record<'next' | 'options' | 'slide-show' | 'ignored', undefined>

  /** The topic of the question, which has its colour and picture. */
  @property({ attribute: false }) topic?: Topic
  /** Undefined if there is nothing to ask. */
  @property({ attribute: false }) round?: Round
  /** The learner's response so far. */
  @property({ attribute: false }) response?: unknown
  /** Whether the current question was answered; the next one follows after a tap. */
  @property({ type: Boolean }) answered = false
  /** Whether the question is repeated after a wrong answer. */
  @property({ type: Boolean }) again = false
  /** Counts the shown questions, so that each gets a new element. */
  @property({ type: Number }) turn = 0
  /** Whether the cards can be shown as a slide show. */
  @property({ type: Boolean }) hasSlides = false
  @property({ attribute: false }) settings!: UserSetting
  @property({ attribute: false }) statistic?: CardStatistic

  @query('main') private screenElement!: HTMLElement
  @query('app-question') private questionElement?: QuestionView
  @query('app-answer-panel') private panelElement?: AnswerPanel

  private readonly words = new WordTaps(this, () => this.language)
  private get language() {
    const { frontLanguage } = (this.round && currentState(this.round).question.card) ?? {}
    return frontLanguage || LanguageId.english
  }

  private readonly kept = new CardPanel(this)

  protected override hasBell = false

  protected override actions() {
    return html`${
      this.hasSlides && this.round && this.state === 'ready'
        ? html`<app-icon-button icon="play" label=${text('slideShow')} @click=${() => tell(this, 'slide-show')}></app-icon-button>`
        : nothing
    }${this.round && !this.isCounted ? this.kept.bookmark() : nothing}${this.words.button()}<app-icon-button icon="options" label=${text('setting')} @click=${() => tell(this, 'options')}></app-icon-button>`
  }

  /** Passages scroll by themselves, above the feedback. */
  private get isPassage() {
    return this.round && currentState(this.round).question.kind === 'passage'
  }

  /** A single long text needs the space, so the progress bar is left out. */
  private get isCounted() {
    const { round } = this
    return !round || round.states.length > 1 || kindOf(currentState(round).question).repeats
  }

  protected override content() {
    const { round } = this
    if (!round) {
      return html`<app-empty text=${text('nothingToAsk')}>
        <app-button icon="back" @click=${() => tell(this, 'back')}>${text('back')}</app-button>
      </app-empty>`
    }
    const { question } = currentState(round)
    const { isCounted } = this
    return html`${isCounted ? this.bar(round) : nothing}
      ${this.again ? html`<p class="again">${text('wrongLastTime')}</p>` : nothing}
      ${askedQuestion(
        this.turn,
        {
          question,
          about: this.heading,
          response: this.response,
          answered: this.answered,
          again: this.again,
        },
        isCounted ? 'counted' : '',
      )}`
  }

  /** In the footer, so that the feedback doesn't cover the answers. Until then, it is there to be measured. */
  protected override footer() {
    const { round } = this
    if (!round || kindOf(currentState(round).question).goesOn) return nothing
    return this.panel(round)
  }

  private bar(round: Round) {
    const { isAlone } = this.kept
    const results = isAlone ? lastResults(round) : []
    const dots = Array.from({ length: 5 }, (_, index) => results[index])
    const { isOnce } = currentState(round)
    return html`<div class="bar">
      ${
        isOnce
          ? html`<app-question-numbers .round=${round}></app-question-numbers>`
          : html`<span
              class="count"
              role="heading"
              aria-level="2"
              aria-label=${text('questionOf', askedCount(round), round.states.length)}
              >${outOf(askedCount(round), round.states.length)}</span>
              <app-progress-bar aria-hidden="true" .value=${donePercent(round)}></app-progress-bar>`
      }
      <span class="dots" ?hidden=${!isAlone || isOnce} role=${results.length ? 'img' : nothing} aria-label=${results.map(right => text(right ? 'correct' : 'incorrect')).join(', ') || nothing}
        >${dots.map(right => html`<i class=${right === undefined ? '' : right ? 'right' : 'wrong'}></i>`)}</span
      >
      ${isAlone ? this.kept.bookmark() : nothing}
    </div>`
  }

  private panel(round: Round) {
    const current = currentState(round)
    const isRight = current.right === true
    const verdict = !EditionConfig.announcesRepeats
      ? text(isRight ? 'correctAnswer' : 'wrongAnswer')
      : kindOf(current.question).repeats
        ? text(
            isRight ? (current.first?.right ? 'correctAnswer' : 'questionPassed') : 'wrongSeeAgain',
          )
        : text(isRight ? 'questionPassed' : 'noMoreTries')
    return html`<app-answer-panel
      .turn=${this.turn}
      ?unseen=${!this.answered}
      .question=${current.question}
      .response=${this.response ?? (this.isPassage ? noParts : undefined)}
      ?right=${isRight}
      .verdict=${verdict}
      .points=${current.points}
      .statistic=${this.kept.isAlone ? this.statistic : undefined}
      .note=${this.kept.note}
    >
      <div class="actions">
        ${this.kept.buttons()}
        <app-button class="next" @click=${() => tell(this, 'next')}>${text('continueButton')}</app-button>
      </div>
    </app-answer-panel>`
  }

  protected override willUpdate(changed: PropertyValues<this>) {
    if (changed.has('settings')) useCardLook(this, this.settings)
    if (changed.has('topic') && this.topic) {
      useTone(this, this.topic)
      usePicture(this, this.topic)
    }
    if (this.round) this.kept.show(currentState(this.round).question)
  }

  protected override updated(changed: PropertyValues<this>) {
    // The feedback may cover answers, and the next question has some where the button to continue was.
    if (changed.has('turn') || changed.has('answered')) noteChange()
    if (changed.has('answered') && this.answered) void this.focusOn('.next')
    else if (changed.has('turn') || changed.has('state')) void this.focusOnQuestion()
    if (changed.has('turn') || changed.has('settings') || changed.has('state')) {
      // When the parts have rendered too, so that the page is only laid out once for this and the focus.
      queueMicrotask(() => {
        this.screenElement.scrollTop = 0
      })
      void this.fit()
    } else if (changed.has('answered')) {
      void this.showFeedback().then(() => {
        const question = this.answered ? this.questionElement : undefined
        const part = question?.seenPart
        // The feedback may cover what was answered last. If this is the whole question, it keeps its place.
        if (part !== question?.lastElementChild) part?.scrollIntoView({ block: 'nearest' })
      })
    }
  }

  /** Leaves room for the feedback below the question, so that nothing moves when it appears. */
  private async fit() {
    const { panelElement: panel, screenElement: screen, settings } = this
    await panel?.updateComplete
    const heights = panel?.measure()
    await fitQuestion(screen, settings, heights && !this.isPassage ? heights : [0])
    await this.showFeedback()
  }

  /** Shows as much feedback as there is room for below the question. */
  private async showFeedback() {
    const { panelElement: panel, questionElement: question, screenElement: screen } = this
    if (!this.answered || !panel || !question) return
    await question.updateComplete
    const { bottom } = question.seenPart!.getBoundingClientRect()
    const room = this.getBoundingClientRect().bottom - bottom - gap
    panel.fitInto(this.isPassage ? Math.min(room, this.offsetHeight / 4) : room)
    await panel.updateComplete
    panel.tellsAnswer = !question.showsAnswer(screen)
  }

  private async focusOnQuestion() {
    const { response } = this
    if (this.isPassage) await this.questionElement?.updateComplete
    // The focus goes on with the answers that the learner has given meanwhile.
    if (this.response !== response) return
    const beginning = this.questionElement?.beginning
    if (beginning) beginning.focus({ preventScroll: true })
    else await this.focusOn('.question')
  }

  /** Moves the focus, for learners who use a keyboard or a screen reader. */
  private async focusOn(place: string) {
    const element = this.renderRoot.querySelector<HTMLElement & { updateComplete?: unknown }>(place)
    await element?.updateComplete
    element?.focus({ preventScroll: true })
  }

  protected override firstUpdated() {
    super.firstUpdated()
    // The size changes with the on-screen keyboard.
    new ResizeObserver(() => this.fit()).observe(this)
  }

  static override styles = [
    View.styles,
    cardScreen,
    questionScreen,
    css`
      main,
      footer {
        ${swiped}
      }
      .bar {
        position: sticky;
        top: 0;
        z-index: 1;
        display: flex;
        flex: none;
        align-items: center;
        gap: var(--space-3);
        min-height: 52px;
        background: var(--color-page);
      }
      .bar app-progress-bar {
        flex: 1;
      }
      .bar app-icon-button {
        margin: 0 calc(-1 * var(--space-3)) 0 calc(-1 * var(--space-2));
        color: var(--color-action);
      }
      .count {
        color: var(--color-text-soft);
        font-size: var(--text-s);
        font-variant-numeric: tabular-nums;
      }
      .dots {
        display: flex;
        gap: 4px;
      }
      i {
        width: 8px;
        height: 8px;
        border: 1.5px solid var(--color-line);
        border-radius: 50%;
      }
      i.right {
        border-color: var(--color-right-text);
        background: var(--color-right);
      }
      i.wrong {
        border-color: var(--color-wrong-text);
        border-radius: 1px;
        transform: rotate(45deg) scale(0.85);
      }
      .again {
        flex: none;
        margin-block: 0 var(--space-2);
        color: var(--color-wrong-text);
        font-size: var(--text-s);
        text-align: center;
      }
      main:has(app-passage-question) .bar {
        padding-inline: var(--space-4);
      }
      .counted {
        padding-top: 0;
      }
      footer {
        position: relative;
        padding: 0;
        border: 0;
        background: none;
      }
      main:has(+ footer > [unseen])::after {
        display: block;
        height: var(--safe-bottom);
        content: "";
      }
      .actions {
        display: flex;
        flex-wrap: wrap;
        align-items: center;
        gap: var(--space-1) 0;
        color: var(--color-text-soft);
      }
      .actions app-icon-button:first-of-type {
        margin-left: calc(-1 * var(--space-3));
      }
      .next {
        flex: 1 1 7rem;
      }
      [size='brief'] .actions app-icon-button {
        display: none;
      }
      .actions app-icon-button:last-of-type {
        margin-right: var(--space-2);
      }
    `,
  ]
}
