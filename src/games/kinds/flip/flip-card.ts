/*
 * Draws one flash card and lets a tap switch between its question and its answer. Both sides are
 * rendered at once, and classes derived from `turned` and the private `wasTurned` decide which of
 * them is seen and which animation plays. A turn changes these fields, closes the hint and then
 * sends `change`, while the hint button only switches the hint on and off. Which hint belongs to
 * which side is decided in one method, used for the button as well as for the text.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { withPictures } from '../../../../shared/basics/media'
import type { FlipQuestion } from '../../../../shared/questions/kinds/flip'
import { isSameText } from '../../../../shared/questions/parts/sides'
import { text } from '../../../../shared/texts'
import { tagOf } from '../../../../shared/texts/languages'
import { player } from '../../../data/media/player'
import { controls } from '../../../widgets/controls/controls'
import '../../../widgets/signs/icons'
import '../../../widgets/media/markup'
import { fillsHeight } from '../../parts/card-look'
import '../../parts/side'
import { tell } from '../../../widgets/tell'

/**
 * Shows one side of a card; where there is room, the question stays beside the answer. A tap turns it over
 * and fires `change`; a tap on its hint fires `hint`.
 */
@customElement('app-flip-card')
export class FlipCard extends LitElement {
  /**
   * Only for the type checker: `declare` creates no field. It names the event that `toggleHint`
   * sends.
   */
  declare readonly tells: { hint: undefined }

  @property({ attribute: false }) question!: FlipQuestion
  /**
   * Changed from inside by `turn` and not reflected, so the attribute keeps the value that the
   * parent gave it last.
   */
  @property({ type: Boolean }) turned = false

  @state() private showsHint = false
  /**
   * Not reactive, since it is written in `turn` together with `turned`, whose change already
   * starts the render that reads both. If a parent sets `turned` itself, this keeps its old value.
   */
  private wasTurned = false

  protected override render() {
    const { question, turned } = this
    const { front, back } = question
    // May be empty although the back has a hint. The button is then drawn with `later`, which in
    // the narrow layout hides it but keeps its room, so the foot has the same height on both
    // sides.
    const hint = this.hintWhen(turned)
    // Before the first turn the class is empty, so that a new card doesn't play the way back.
    // Going to the answer gives `turned`, going back gives `returned`, and their animations start
    // from opposite angles.
    const look = turned ? 'turned' : this.wasTurned ? 'returned' : ''
    // The flip button has no listener of its own. Its click bubbles up to this one, and being a
    // real button it makes the turn possible from the keyboard.
    return html`<div class="card ${look}" data-answer @click=${this.turn}>
      <div class="sides" aria-live="polite">
        <app-side zoom class="front ${turned ? 'hidden' : ''}" .side=${front}></app-side>
        <app-side zoom class=${turned ? '' : 'hidden'} .side=${back}></app-side>
        <div class="picture"></div>
      </div>
      ${hint && this.showsHint ? html`<app-markup lang=${tagOf(front.writtenIn)} .text=${withPictures(hint)}></app-markup>` : nothing}
      <div class="foot">
        ${
          this.hintWhen(true)
            ? html`<button
                class=${hint ? '' : 'later'}
                aria-expanded=${this.showsHint}
                @click=${this.toggleHint}
              >
                <app-icon name="hint"></app-icon>${text('hint')}
              </button>`
            : nothing
        }
        <button><app-icon name="refresh"></app-icon>${text('flip')}</button>
      </div>
    </div>`
  }

  /** The hint for the current side. The front only has one if another is left for the back. */
  private hintWhen(turned: boolean) {
    const { front, back } = this.question
    // A front hint that repeats the answer would give it away, so it counts as no hint on both
    // sides.
    const before = isSameText(front.hint, back.text) ? '' : front.hint
    // With just the front hint "a fruit", the front shows none and the back shows "a fruit". If
    // the back also has "it is red", the front shows "a fruit" and the back "it is red".
    if (turned) return back.hint || before
    return back.hint && before
  }

  /**
   * Makes `updateComplete` wait for the content of both sides too. Otherwise code that measures or
   * scrolls after it could meet sides that haven't rendered yet.
   */
  protected override async getUpdateComplete() {
    const done = await super.getUpdateComplete()
    // Looked up after the card's own update, since the sides aren't in the shadow root before the
    // first one.
    const sides = this.renderRoot.querySelectorAll('app-side')
    await Promise.all([...sides].map(side => side.updateComplete))
    return done
  }

  /**
   * Not private, so other code can turn the card just as a tap does, with the same event.
   */
  turn() {
    player.stop()
    // Has to come before the next line, which overwrites the value that is kept here.
    this.wasTurned = this.turned
    this.turned = !this.turned
    // The new side may have another hint or none, so it has to be asked for again.
    this.showsHint = false
    // Sent after the fields are set, so that a listener already reads the new `turned`. It doesn't
    // bubble: listeners must be on the card element itself.
    this.dispatchEvent(new Event('change'))
  }

  private async toggleHint(event: Event) {
    // The button lies inside the card. Without this, the same click would reach `turn`, which
    // flips the card and closes the hint at once.
    event.stopPropagation()
    this.showsHint = !this.showsHint
    // Sent for closing the hint as well as for opening it.
    tell(this, 'hint')
    // The hint's text is only in the page after the render. When the hint was closed, nothing is
    // found and nothing scrolls.
    await this.updateComplete
    this.renderRoot.querySelector('app-markup')?.scrollIntoView({ block: 'nearest' })
  }

  /**
   * In the narrow layout both sides share one grid cell, so the card is as high as the longer side
   * and doesn't change its size when turned. In a container of at least 56rem, `.sides` becomes
   * `display: contents` and its children join the card's grid. There `.front` is visible again
   * although it still has the class `hidden`; this works because its rule comes later with the
   * same specificity. The card's background and animation move to `::before`.
   */
  static override styles = [
    controls,
    fillsHeight,
    css`
      :host {
        container-type: inline-size;
        min-width: 0;
      }
      /* The edge below looks like a pile of cards. */
      .card {
        display: flex;
        flex: 1;
        flex-direction: column;
        gap: var(--space-3);
        margin-bottom: 6px;
        padding: var(--space-4) var(--space-4) var(--space-2);
        border: 2px solid transparent;
        border-radius: var(--radius-l);
        background: var(--card-background, var(--subject-soft)) border-box;
        box-shadow: 0 10px 0 -4px var(--subject-deep);
        color: var(--card-color, var(--color-text));
        cursor: pointer;
      }
      .turned {
        border-color: var(--subject-deep);
        background: var(--card-background, var(--color-surface));
        animation: turn var(--calm) var(--ease);
      }
      .returned {
        animation: return var(--calm) var(--ease);
      }
      @keyframes turn {
        from {
          transform: perspective(60rem) rotateY(80deg);
        }
      }
      @keyframes return {
        from {
          transform: perspective(60rem) rotateY(-80deg);
        }
      }
      .sides {
        display: grid;
        flex: 1;
        font-size: var(--question-size);
        line-height: 1.35;
        text-align: center;
        text-wrap: pretty;
      }
      app-side {
        --picture-height: min(30dvh, 16rem);
        grid-area: 1 / 1;
        align-content: center;
      }
      .hidden,
      .later {
        visibility: hidden;
      }
      /* "Flip" keeps its place in the middle when the hint appears. */
      .foot {
        display: grid;
        grid-template-columns: minmax(0, 1fr);
        justify-items: center;
        gap: 0 var(--space-4);
      }
      button {
        display: inline-flex;
        align-items: center;
        gap: var(--space-2);
        min-height: var(--touch);
        padding: 0 var(--space-3);
        color: var(--card-color, var(--color-action));
        font-weight: var(--weight-bold);
      }
      app-markup {
        width: 100%;
        padding: var(--space-3);
        /* Keeps the hint above the sticky buttons when it is scrolled into view. */
        scroll-margin-bottom: 96px;
        border-radius: var(--radius-m);
        background: var(--color-sunken);
        color: var(--color-text);
        cursor: auto;
      }
      .picture {
        display: none;
      }
      /* On a phone in landscape, there is only room for one row. */
      @media (max-height: 30rem) and (orientation: landscape) {
        @container (min-width: 20rem) {
          .foot {
            grid-template-columns: 1fr auto 1fr;
            justify-items: end;
          }
          .foot > :last-child {
            grid-column: 2;
          }
        }
      }
      @media (min-width: 44rem) and (min-height: 40rem) {
        .sides {
          font-size: calc(var(--question-size) * 1.32);
        }
      }
      /* The question lies on the left. The answer is on the back of the card on the right. */
      @container (min-width: 56rem) {
        .card {
          --picture-size: min(168px, 24dvh);
          display: grid;
          grid-template: minmax(0, 1fr) auto auto / repeat(2, minmax(0, 1fr));
          gap: var(--space-3) var(--column-gap);
          padding: 0;
          border: 0;
          background: none;
          box-shadow: none;
          animation: none;
        }
        .sides {
          display: contents;
        }
        app-side {
          grid-area: 1 / 2;
          padding: var(--space-5);
        }
        .front {
          grid-area: 1 / 1 / -1;
          border-radius: var(--radius-l);
          background: var(--card-background, var(--subject-soft));
          visibility: visible;
        }
        .card::before {
          grid-area: 1 / 2 / -1;
          border: 2px solid transparent;
          border-radius: var(--radius-l);
          background: var(--card-background, var(--subject-deep)) border-box;
          box-shadow: 0 6px 0 rgb(19 23 49 / 10%), 0 6px 0 var(--subject-deep);
          content: "";
        }
        .turned::before {
          border-color: var(--subject-deep);
          background: var(--card-background, var(--color-surface));
          box-shadow: 0 6px 0 var(--subject-deep);
        }
        .turned::before {
          animation: turn var(--calm) var(--ease);
        }
        .returned::before {
          animation: return var(--calm) var(--ease);
        }
        .picture {
          display: var(--topic-picture-display, none);
          grid-area: 1 / 2;
          place-self: center;
          width: var(--picture-size);
          margin-bottom: calc(var(--touch) + var(--space-6));
          aspect-ratio: 1;
          background: var(--topic-picture) center / contain no-repeat;
        }
        .turned .picture {
          display: none;
        }
        .card > app-markup {
          grid-area: 2 / 2;
          width: auto;
          margin-inline: var(--space-5);
        }
        .foot {
          display: flex;
          grid-area: 3 / 2;
          flex-wrap: wrap;
          justify-content: center;
          padding-bottom: var(--space-4);
        }
        /* Below the picture. */
        .card:not(.turned) .foot {
          grid-area: 1 / 2;
          place-self: center;
          margin-top: calc(var(--picture-size) + var(--space-6));
          padding: 0;
        }
        .card:not(.turned) button {
          padding-inline: var(--space-5);
          border-radius: var(--radius-m);
          background: var(--color-surface);
          color: var(--color-action);
        }
        .card:not(.turned) .later {
          display: none;
        }
      }
    `,
  ]
}

/**
 * Lets `querySelector` and `createElement` return the right type for this tag name.
 */
declare global {
  interface HTMLElementTagNameMap {
    'app-flip-card': FlipCard
  }
}
