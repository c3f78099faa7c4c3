/*
 * Leafs through a game's marks in a dialog. `index` decides the page: the heading, the content and
 * the footer's buttons go with it, and both the buttons and a swipe change it through `move`,
 * after which Lit renders again. Whoever opens the dialog hands over `marks`; without any the page
 * stays empty.
 */
import { css, html } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { keyed } from 'lit/directives/keyed.js'
import { currentUser } from '../core/session'
import { isAdmin } from '../model/people/users'
import { text } from '../texts'
import { Dialog } from '../widgets/dialogs/dialog'
import '../widgets/controls/icon-button'
import './answer-panel'
import type { Mark } from './engine/round'
import { questionDialog } from './question'
import { Swipe } from './swipe'

/** Answered questions, one a page, with what was tapped and what was right. */
@customElement('app-question-preview')
export class QuestionPreview extends Dialog {
  @property({ attribute: false }) marks: readonly Mark[] = []
  /** The one that shows. */
  @property({ type: Number }) index = 0

  protected override look = 'page' as const
  private readonly swipe = new Swipe()

  /**
   * Runs before each rendering, so the heading keeps up with `index`. With 5 marks and index 1 a
   * learner sees 2/5 after the title; an admin sees the card's id instead, without the count.
   */
  protected override willUpdate() {
    const { length } = this.marks
    const number = length > 1 ? ` ${this.index + 1}/${length}` : ''
    const card = this.marks[this.index]?.question.card
    this.heading = isAdmin(currentUser()) ? `Id: ${card?.id}` : text('question') + number
  }

  protected override content() {
    const mark = this.marks[this.index]
    // A mark without a first response leaves the page empty, but the footer still leads past it.
    if (!mark?.first) return ''
    const { right, response } = mark.first
    // A new key makes Lit build new elements instead of reusing the old ones, so the animation
    // runs again.
    return keyed(
      this.index,
      html`<div class="question" @touchstart=${(event: TouchEvent) => this.swipe.begin(event)} @touchend=${(event: TouchEvent) => this.move(this.swipe.end(event))}>
        <app-question answered .question=${mark.question} .response=${response}></app-question>
        <app-answer-panel
          .question=${mark.question}
          .response=${response}
          ?right=${right}
          .verdict=${text(right ? 'correctAnswer' : 'incorrect')}
        ></app-answer-panel>
      </div>`,
    )
  }

  protected override footer() {
    if (this.marks.length < 2) return ''
    return html`<app-button look="secondary" icon="previous" @click=${() => this.move(-1)}>${text('previousQuestion')}</app-button>
      <app-button look="secondary" icon="next" @click=${() => this.move(1)}>${text('nextQuestion')}</app-button>`
  }

  /**
   * Goes round at both ends: with 3 marks, -1 from index 0 gives (0 - 1 + 3) % 3 = 2. A touch that
   * was no swipe brings 0 and changes nothing.
   */
  private move(step: number) {
    const { length } = this.marks
    if (length > 1 && step) this.index = (this.index + step + length) % length
  }

  static override styles = [
    Dialog.styles,
    questionDialog,
    css`
      .question {
        animation: enter var(--fast) var(--ease);
      }
      @keyframes enter {
        from {
          opacity: 0;
        }
      }
    `,
  ]
}
