import { css, html, nothing } from 'lit'
import { customElement, query } from 'lit/decorators.js'
import { text } from '../../../texts'
import { controls } from '../../../widgets/controls/controls'
import '../../../widgets/controls/icon-button'
import { fillsHeight } from '../../parts/card-look'
import { QuestionElement } from '../../parts/question-element'
import type { FlipQuestion } from './flip'
import './flip-card'
import type { FlipCard } from './flip-card'

/** A card to turn over, with buttons for whether the learner knew the answer. */
@customElement('app-flip-question')
export class FlipQuestionView extends QuestionElement<FlipQuestion, boolean> {
  @query('app-flip-card') private card!: FlipCard

  /** In the review after a game, the answer side is shown first. */
  protected override render() {
    return html`<app-flip-card .question=${this.question} ?turned=${this.answered}></app-flip-card>
      ${this.answered ? nothing : this.buttons()}`
  }

  private buttons() {
    return html`<div class="buttons">
      <app-icon-button caption icon="right" label=${text('gotIt')} @click=${() => this.respond(true)}></app-icon-button>
      <app-icon-button caption icon="refresh" label=${text('flip')} @click=${() => this.card.turn()}></app-icon-button>
      <app-icon-button caption icon="wrong" label=${text('missed')} @click=${() => this.respond(false)}></app-icon-button>
    </div>`
  }

  static override styles = [
    controls,
    fillsHeight,
    css`
      :host {
        gap: var(--space-4);
      }
      .buttons {
        position: sticky;
        bottom: 0;
        display: flex;
        margin: 0 calc(-1 * var(--space-4)) calc(-1 * var(--space-4));
        padding: var(--space-2) var(--space-4) calc(var(--space-2) + var(--safe-bottom));
        background: var(--color-dark);
        color: var(--color-on-dark);
      }
      .buttons :first-child {
        color: var(--color-right);
      }
      .buttons :last-child {
        color: var(--color-wrong);
      }
      /* On wide screens the page is longer than the card, so the buttons get rounded corners and a margin. */
      @media (min-width: 42rem) {
        .buttons {
          bottom: var(--space-4);
          margin: 0;
          border-radius: var(--radius-l);
        }
      }
      @media (max-height: 30rem) and (orientation: landscape) {
        :host {
          flex-direction: row;
        }
        .buttons {
          top: 52px;
          flex-direction: column;
          align-self: flex-start;
          margin: 0;
          border-radius: var(--radius-l);
        }
      }
    `,
  ]
}
