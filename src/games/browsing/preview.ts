/*
 * Lets a learner step through questions that have been answered, one per page, each with its
 * response and result. `states` and `index` decide what is shown: before each render, `willUpdate`
 * derives the colours, the heading and the note panel from them, and `content` then draws that
 * question. The buttons and the swipes both end in `move`, which only changes `index` and so
 * causes the next render. For the learner's own answers, `show` also starts loading statistics,
 * which appear once they arrive.
 */
import { css, html, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { keyed } from 'lit/directives/keyed.js'
import { isAdmin } from '../../../shared/people/users'
import { cardsOf } from '../../../shared/questions/parts/question'
import type { CardStatistic, Topic } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { outOf, text } from '../../../shared/texts'
import { currentUser } from '../../core/session'
import { settings } from '../../core/settings'
import { loadCardStatistics } from '../../data/study/card-facts'
import { Dialog } from '../../widgets/dialogs/dialog'
import '../../widgets/controls/icon-button'
import { swiped } from '../../widgets/layout/sideways'
import '../feedback/answer-panel'
import { CardPanel } from '../feedback/card-panel'
import { questionDialog } from '../kinds/question-view'
import { useCardLook } from '../parts/card-look'
import { Swipe } from '../parts/swipe'
import type { QuestionState } from '../playing/round'
import '../../widgets/controls/button'
import { usePicture, useTone } from '../../widgets/topics/topic-picture'

/** Shows answered questions one at a time, with the learner's response and the right answer. */
@customElement('app-question-preview')
export class QuestionPreview extends Dialog {
  /**
   * Exists for the type checker alone: `declare` creates no field at run time.
   */
  declare readonly tells: { ignored: undefined }

  @property({ attribute: false }) states: readonly QuestionState[] = []
  /** Each question has the colour and picture of its topic. If that isn't among these, it has those of the first. */
  @property({ attribute: false }) topics?: readonly Topic[]
  /** The position of the current question. */
  @property({ type: Number }) index = 0
  /** Content that is shown below each question. */
  @property({ attribute: false }) about: readonly unknown[] = []
  /** What stands in place of the result, such as why the learner hasn't answered. It may be empty. */
  @property({ attribute: false }) missed: readonly (string | undefined)[] = []
  /** Set for the learner's own answers: adds the buttons for notes and marks. */
  @property({ type: Boolean }) own = false

  /**
   * Empty until loading ends. The map is replaced as a whole, since Lit wouldn't notice entries
   * added to the old one.
   */
  @state() private statistics: ReadonlyMap<Id, CardStatistic> = new Map()

  protected override look = 'page' as const
  /**
   * Shared by both touch handlers in `content`: it is given the start of a touch, and its result
   * at the end is the step for `move`.
   */
  private readonly swipe = new Swipe()
  private readonly kept = new CardPanel(this)

  override show() {
    // Not awaited, so the page opens at once. If loading fails, there is a warning in the console
    // and the answers are shown without statistics.
    if (this.own) this.loadStatistics().catch(console.warn)
    return super.show()
  }

  private async loadStatistics() {
    // A question can have several cards. Those of all questions are loaded together, so moving on
    // needs no further request.
    const cards = this.states.flatMap(({ question }) => cardsOf(question))
    this.statistics = await loadCardStatistics(cards)
  }

  protected override willUpdate() {
    useCardLook(this, settings())
    const { topics = [] } = this
    const { length } = this.states
    // Undefined if there are no states or `index` is outside them, hence the optional access
    // below.
    const question = this.states[this.index]?.question
    const topic = topics.find(({ id }) => id === question?.card.topicId) ?? topics[0]
    if (topic) {
      useTone(this, topic)
      usePicture(this, topic)
    }
    // Has to happen before the render, because `content` reads the note, the row of buttons and
    // `isAlone` from this panel.
    if (this.own && question) this.kept.show(question)
    const number = length > 1 ? ` ${outOf(this.index + 1, length)}` : ''
    this.heading = isAdmin(currentUser()) ? `Id: ${question?.card.id}` : text('question') + number
  }

  protected override content() {
    const current = this.states[this.index]
    // Without a first answer there is no result to show. The page stays empty, but the footer
    // still leads to the other questions.
    if (!current?.first) return ''
    // In the verdict below, `??` replaces only a missing entry of `missed`. An empty string is
    // kept and hides the usual words for right or wrong.
    const { right, response } = current.first
    // A new key makes Lit build new elements instead of reusing the old ones. So no state of the
    // previous question is carried over, and the `enter` animation runs again.
    return keyed(
      this.index,
      html`<div class="question" @touchstart=${(event: TouchEvent) => this.swipe.begin(event)} @touchend=${(event: TouchEvent) => this.move(this.swipe.end(event))}>
        <app-question answered .question=${current.question} .response=${response}></app-question>
        ${this.about[this.index] ?? nothing}
        <app-answer-panel
          .question=${current.question}
          .response=${response}
          ?right=${right}
          .verdict=${this.missed[this.index] ?? text(right ? 'correctAnswer' : 'incorrect')}
          .statistic=${this.kept.isAlone ? this.statistics.get(current.question.card.id!) : undefined}
          .note=${this.kept.note}
        >
          ${this.own ? this.kept.row() : nothing}
        </app-answer-panel>
      </div>`,
    )
  }

  protected override footer() {
    if (this.states.length < 2) return ''
    return html`<app-button look="secondary" icon="previous" @click=${() => this.move(-1)}>${text('previousQuestion')}</app-button>
      <app-button look="secondary" icon="next" @click=${() => this.move(1)}>${text('nextQuestion')}</app-button>`
  }

  /**
   * Goes round at both ends. Adding `length` keeps the sum from being negative: with 5 questions,
   * a step of -1 from index 0 gives (0 - 1 + 5) % 5 = 4, and a step of 1 from index 4 gives 10 % 5
   * = 0. A step of 0 changes nothing.
   */
  private move(step: number) {
    const { length } = this.states
    if (length > 1 && step) this.index = (this.index + step + length) % length
  }

  /**
   * What is passed in `about` is rendered inside this element, where styles from outside don't
   * reach it. The rules for `.player` apply to such content, as the template here has no element
   * of that class.
   */
  static override styles = [
    Dialog.styles,
    questionDialog,
    css`
      .question {
        ${swiped}
        animation: enter var(--fast) var(--ease);
      }
      .player {
        display: flex;
        align-items: center;
        gap: var(--space-2);
        margin: 0;
        overflow-wrap: anywhere;
      }
      .player > span:nth-child(2) {
        flex: 1;
        min-width: 0;
      }
      .player [role='img'] {
        color: var(--color-control);
        line-height: 0;
      }
      .player .right {
        color: var(--color-right-text);
      }
      .player .wrong {
        color: var(--color-wrong-text);
      }
      @keyframes enter {
        from {
          opacity: 0;
        }
      }
    `,
  ]
}
