/*
 * Shows the two sides of a card in one place, one visible at a time, and lets learners judge for
 * themselves whether they knew it. Turning is local state and gives no answer: a click on the card
 * or on the middle button flips `isTurned`, while the outer buttons pass true or false to
 * `respond()`. Once `answered` is set the buttons go, but the card can still be turned. The hint
 * on offer depends on the side in view, so a turn also closes an open hint.
 */
import { css, html, nothing } from 'lit'
import { customElement, state } from 'lit/decorators.js'
import { text } from '../../texts'
import { controls } from '../../widgets/controls'
import '../../widgets/icon-button'
import '../../widgets/icons'
import '../../widgets/markup'
import { withPictures } from '../../model/media'
import { isSameText } from '../engine/sides'
import { QuestionElement } from '../question-element'
import '../side'
import type { FlipQuestion } from './flip'

/** A card to turn over. */
@customElement('app-flip-question')
export class FlipQuestionView extends QuestionElement<FlipQuestion, boolean> {
  @state() private isTurned = false
  @state() private showsHint = false

  /**
   * Runs each time the element enters the page, so an unanswered card that was turned before
   * starts again with its front.
   */
  override connectedCallback() {
    super.connectedCallback()
    // Looked at again, the card begins with its answer.
    this.isTurned = this.answered
  }

  protected override render() {
    const { front, back } = this.question
    // An empty result removes both the hint button and the hint text below.
    const hint = this.hint()
    // Both sides stay rendered and share one grid cell, so the card is as high as the taller one
    // and doesn't jump when turned. The hidden side is only transparent, and `inert` is what keeps
    // it from taking clicks and focus. Lit calls the listeners with this element as `this`, so the
    // methods can be passed unbound.
    return html`<div class="card" @click=${this.turn}>
        <app-icon name=${this.isTurned ? 'hint' : 'help'}></app-icon>
        <div class="sides">
          <app-side zoom class=${this.isTurned ? 'hidden' : ''} ?inert=${this.isTurned} .side=${front}></app-side>
          <app-side zoom class=${this.isTurned ? '' : 'hidden'} ?inert=${!this.isTurned} .side=${back}></app-side>
        </div>
        ${
          hint
            ? html`<button
                class="hint"
                aria-expanded=${this.showsHint}
                @click=${this.toggleHint}
              >
                ${text('hint')}<app-icon name=${this.showsHint ? 'shut' : 'open'}></app-icon>
              </button>`
            : nothing
        }
        ${hint && this.showsHint ? html`<app-markup .text=${withPictures(hint)}></app-markup>` : nothing}
      </div>
      ${this.answered ? nothing : this.buttons()}`
  }

  private buttons() {
    // These lie outside the card element. Inside it, a click on the middle button would also reach
    // the card's own listener and turn it twice, back to where it was.
    return html`<div class="buttons">
      <app-icon-button caption icon="right" label=${text('gotIt')} @click=${() => this.respond(true)}></app-icon-button>
      <app-icon-button caption icon="refresh" label=${text('flip')} @click=${this.turn}></app-icon-button>
      <app-icon-button caption icon="wrong" label=${text('missed')} @click=${() => this.respond(false)}></app-icon-button>
    </div>`
  }

  /** Before the answer there is a hint only when another one is left for after it. */
  private hint() {
    const { front, back } = this.question
    // A front hint that equals the back's text would give the answer away, so it counts as empty.
    const before = isSameText(front.hint, back.text) ? '' : front.hint
    // With the hints "a" in front and "b" on the back, the front offers "a" and the back "b". With
    // only "a", the front offers nothing and the back shows "a".
    if (this.isTurned) return back.hint || before
    return back.hint && before
  }

  private turn() {
    this.isTurned = !this.isTurned
    // The other side may have another hint, which must not appear already open.
    this.showsHint = false
  }

  private async toggleHint(event: Event) {
    // The button is inside the card, whose listener would otherwise turn it and close the hint
    // again.
    event.stopPropagation()
    this.showsHint = !this.showsHint
    // The text is in the page only after the update. When the hint was closed there is none, and
    // nothing scrolls.
    await this.updateComplete
    this.renderRoot.querySelector('app-markup')?.scrollIntoView({ block: 'nearest' })
  }

  /**
   * The negative margins stretch the button bar by `--space-4` beyond this element, and padding of
   * the same size keeps the buttons in line with the card.
   */
  static override styles = [
    controls,
    css`
      :host {
        display: flex;
        flex: 1;
        flex-direction: column;
        gap: var(--space-4);
      }
      .card {
        display: flex;
        flex: 1;
        flex-direction: column;
        align-items: center;
        gap: var(--space-3);
        padding: var(--space-4);
        border-radius: var(--radius-l);
        background: var(--card-background, var(--color-surface));
        box-shadow: var(--shadow-1);
        color: var(--card-color, var(--color-text));
        cursor: pointer;
      }
      .card > app-icon {
        align-self: flex-end;
        color: var(--color-action);
      }
      .sides {
        display: grid;
        flex: 1;
        width: 100%;
        font-size: var(--question-size);
        line-height: 1.35;
        text-align: center;
        text-wrap: pretty;
      }
      app-side {
        --picture-height: min(30dvh, 16rem);
        grid-area: 1 / 1;
        align-content: center;
        transition: opacity var(--fast), transform var(--fast);
      }
      .hidden {
        opacity: 0;
        transform: rotateX(20deg);
      }
      .hint {
        display: inline-flex;
        align-items: center;
        gap: var(--space-2);
        min-height: var(--touch);
        padding: 0 var(--space-4);
        color: var(--color-action);
        font-weight: var(--weight-bold);
      }
      app-markup {
        width: 100%;
        padding: var(--space-3);
        /* The buttons lie over the end of the page. */
        scroll-margin-bottom: 96px;
        border-radius: var(--radius-m);
        background: var(--color-sunken);
        color: var(--color-text);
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
      /* Where the card doesn't fill the screen, they belong to it. */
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
        .card {
          min-width: 0;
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
