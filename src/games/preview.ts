import { css, html } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { keyed } from 'lit/directives/keyed.js'
import { currentUser } from '../core/session'
import { isAdmin } from '../model/users'
import { text } from '../texts'
import { Dialog } from '../widgets/dialog'
import '../widgets/icon-button'
import './answer-panel'
import type { Mark } from './engine/round'
import './question'

const shortestSwipe = 60

/** Answered questions, one a page, with what was tapped and what was right. */
@customElement('app-question-preview')
export class QuestionPreview extends Dialog {
  @property({ attribute: false }) marks: readonly Mark[] = []
  @state() private index = 0

  protected override look = 'page' as const
  private touchStart?: { x: number; y: number }

  protected override willUpdate() {
    const { length } = this.marks
    const number = length > 1 ? ` ${this.index + 1}/${length}` : ''
    const card = this.marks[this.index]?.question.card
    this.heading = isAdmin(currentUser()) ? `Id: ${card?.id}` : text('question') + number
  }

  protected override content() {
    const mark = this.marks[this.index]
    if (!mark?.first) return ''
    const { right, response } = mark.first
    return keyed(
      this.index,
      html`<div class="question" @touchstart=${this.beginSwipe} @touchend=${this.endSwipe}>
        <app-question answered .question=${mark.question} .response=${response}></app-question>
        <app-answer-panel
          .question=${mark.question}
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

  private move(step: number) {
    const { length } = this.marks
    if (length > 1) this.index = (this.index + step + length) % length
  }

  private beginSwipe(event: TouchEvent) {
    const { clientX: x, clientY: y } = event.touches[0]!
    this.touchStart = { x, y }
  }

  private endSwipe(event: TouchEvent) {
    const { clientX, clientY } = event.changedTouches[0]!
    const x = clientX - (this.touchStart?.x ?? clientX)
    const y = clientY - (this.touchStart?.y ?? clientY)
    if (Math.abs(x) > shortestSwipe && Math.abs(x) > Math.abs(y)) this.move(x < 0 ? 1 : -1)
  }

  static override styles = [
    Dialog.styles,
    css`
      .question {
        --question-size: 1.35rem;
        display: grid;
        gap: var(--space-4);
        max-width: var(--page-width);
        margin: 0 auto;
        animation: enter var(--fast) var(--ease);
      }
      app-answer-panel {
        border-radius: var(--radius-m);
      }
      @keyframes enter {
        from {
          opacity: 0;
        }
      }
    `,
  ]
}
