/*
 * Asks the learner to judge their own answer: a flip card on top, and below it two buttons whose
 * response is a plain boolean, true for known. The card handles turning and hints itself; this
 * element passes it the question and whether it was answered. The buttons can't be pressed until
 * the look time is over, and they disappear once there is a response.
 */
import { css, html, nothing } from 'lit'
import { customElement } from 'lit/decorators.js'
import type { FlipQuestion } from '../../../../shared/questions/kinds/flip'
import { text } from '../../../../shared/texts'
import { controls } from '../../../widgets/controls/controls'
import '../../../widgets/signs/icons'
import { fillsHeight, tones } from '../../parts/card-look'
import { LookTime } from '../../parts/look-time'
import { QuestionElement } from '../../parts/question-element'
import './flip-card'

/** A card to turn over, with buttons for whether the learner knew the answer. */
@customElement('app-flip-question')
export class FlipQuestionView extends QuestionElement<FlipQuestion, boolean> {
  /**
   * Gets this element as its host. `isOver` is read while rendering, so the buttons become enabled
   * with the first render after it has changed.
   */
  private readonly look = new LookTime(this)

  /** In the review after a game, the answer side is shown first. */
  protected override render() {
    // Lit sets the attribute only when `answered` changes, so other renders don't undo a turn made
    // by the learner. When the answer is given, the card shows its back, even if the learner had
    // turned it to the front again.
    return html`<app-flip-card .question=${this.question} ?turned=${this.answered}></app-flip-card>
      ${this.answered ? nothing : html`<div class="buttons">${this.button(false)} ${this.button(true)}</div>`}`
  }

  /**
   * Both buttons are made here, so they share the lock and differ in tone, icon, text and the
   * value they respond with.
   */
  private button(knew: boolean) {
    return html`<button
      class=${knew ? 'right' : 'wrong'}
      ?disabled=${!this.look.isOver}
      @click=${() => this.answer(knew)}
    >
      <app-icon name=${knew ? 'check' : 'close'}></app-icon>${text(knew ? 'gotIt' : 'missed')}
    </button>`
  }

  private answer(knew: boolean) {
    this.respond(knew)
    // Called on the class and not on `look`, so it isn't bound to this element. It comes after the
    // response has been handed over.
    LookTime.begin()
  }

  /**
   * The buttons stick to the lower edge, so they need an opaque background for the card that
   * scrolls beneath them. On a low landscape screen they stand beside the card instead and are no
   * longer sticky.
   */
  static override styles = [
    controls,
    fillsHeight,
    tones,
    css`
      /* Stays on the screen while a long card is scrolled. */
      .buttons {
        position: sticky;
        bottom: 0;
        display: grid;
        grid-template-columns: repeat(auto-fit, minmax(min(8rem, 100%), 1fr));
        gap: var(--space-3);
        margin-bottom: calc(-1 * var(--space-4));
        padding-block: var(--space-4) calc(var(--space-4) + var(--safe-bottom));
        background: var(--color-page);
      }
      button {
        display: flex;
        align-items: center;
        justify-content: center;
        gap: var(--space-2);
        min-height: 64px;
        padding: var(--space-2);
        border: 2px solid var(--tone);
        border-radius: var(--radius-m);
        background: var(--color-surface);
        color: var(--tone-text);
        font-size: var(--text-l);
        font-weight: var(--weight-bold);
        transition: color var(--calm), border-color var(--calm);
      }
      button:active:not(:disabled) {
        background: var(--tone-soft);
      }
      button:disabled {
        border-color: var(--color-line);
        color: var(--color-control);
      }
      @media (max-height: 30rem) and (orientation: landscape) {
        :host {
          flex-direction: row;
          gap: var(--space-4);
        }
        .buttons {
          position: static;
          grid-template-columns: minmax(0, 12rem);
          align-content: end;
          margin: 0;
          padding: 0;
        }
      }
      /* A foot from edge to edge, like that of other screens. */
      @container (min-width: 62rem) {
        .buttons {
          grid-template-columns: repeat(2, 22rem);
          justify-content: end;
          gap: var(--space-4);
          margin-top: var(--space-5);
          padding-block: var(--space-3) calc(var(--space-3) + var(--safe-bottom));
          border-image: linear-gradient(var(--color-line) 1px, var(--color-surface) 1px) fill 0 / 0 / 0 100vw;
        }
        button {
          min-height: 48px;
          font-size: var(--text-m);
        }
      }
      /* With large text on a small phone, the card needs the room. */
      @container (max-width: 14rem) {
        .buttons {
          gap: var(--space-2);
          padding-block: var(--space-2) calc(var(--space-2) + var(--safe-bottom));
        }
        button {
          min-height: var(--touch);
          font-size: var(--text-m);
        }
      }
    `,
  ]
}
