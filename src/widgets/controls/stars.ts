/*
 * Draws five stars, each a pale one with a coloured copy above it that is cut to the share earned.
 * For reading they form a single image with a spoken rating; with `editable` each star is a
 * button, and a word below names the rating. A tap stores a whole number, which redraws the stars
 * and the word.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { text } from '../../../shared/texts'
import { controls } from './controls'
import '../signs/icons'

/**
 * The position gives the rating: the first word stands for 1 star, the last for 5.
 */
const words = ['ratingHated', 'ratingDisliked', 'ratingOk', 'ratingLiked', 'ratingLoved'] as const

/** A rating of up to five stars, in half steps. With `editable`, a tap sets 1 to 5 and fires `change`. */
@customElement('app-stars')
export class Stars extends LitElement {
  @property({ type: Number }) value = 0
  @property({ type: Boolean, reflect: true }) editable = false

  protected override render() {
    // Counts in half stars, rounded: 3.4 becomes 6.8 and then 7, which is read aloud as 3.5.
    const halves = Math.round(this.value * 2)
    const stars = words.map((word, position) => {
      // Each star takes up to two halves of what is left. With 7 halves the first three get 100%,
      // the fourth 7 - 6 = 1 and so 50%, and the fifth, at -1, is held at 0.
      const fill = Math.min(2, Math.max(0, halves - position * 2)) * 50
      const star = html`<span class="star">
        <app-icon name="star" filled></app-icon>
        <span class="fill" style="width: ${fill}%"><app-icon name="star" filled></app-icon></span>
      </span>`
      return this.editable
        ? html`<button
            aria-label=${text(word)}
            aria-pressed=${this.value === position + 1}
            @click=${() => this.rate(position + 1)}
          >
            ${star}
          </button>`
        : star
    })
    if (!this.editable) {
      return html`<span class="row" role="img" aria-label=${text('starsOfFive', halves / 2)}
        >${stars}</span
      >`
    }
    // A value of 0 or one with a half finds no word. The status element stays even then, so that
    // screen readers announce the word when it comes.
    const word = words[this.value - 1]
    return html`<span class="row">${stars}</span>
      <span class="word" role="status">${word ? text(word) : nothing}</span>`
  }

  /**
   * The value is set before the event, so listeners can read it from the element. Tapping the
   * present rating fires `change` again.
   */
  private rate(value: number) {
    this.value = value
    this.dispatchEvent(new Event('change', { bubbles: true }))
  }

  static override styles = [
    controls,
    css`
      :host {
        display: inline-grid;
        justify-items: center;
      }
      .row {
        display: flex;
      }
      .star {
        position: relative;
        display: inline-flex;
        color: var(--color-line);
      }
      .fill {
        position: absolute;
        inset: 0 auto 0 0;
        overflow: hidden;
        color: var(--color-star);
      }
      app-icon {
        width: 1.15em;
        height: 1.15em;
      }
      button {
        display: grid;
        place-items: center;
        width: var(--touch);
        height: var(--touch);
        font-size: min(var(--text-2xl), 36px);
      }
      .word {
        min-height: 1.5em;
        color: var(--color-text-soft);
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-stars': Stars
  }
}
