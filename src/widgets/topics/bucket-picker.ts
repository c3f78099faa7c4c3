/*
 * Draws a button for each bucket that can be practised, with its label and number of cards. A tap
 * only tells the chosen bucket to the outside; the selection here doesn't change until the owner
 * sets it.
 */
import { css, html, LitElement } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { type Bucket, type BucketCounts, practisedBuckets } from '../../../shared/learning/buckets'
import { amount, labelled, text } from '../../../shared/texts'
import { controls } from '../controls/controls'
import { tell } from '../tell'

/**
 * Keys of texts, not the texts themselves. The constant assertion keeps each one as a literal type
 * instead of a plain string.
 */
const labels = {
  all: 'boxAllLabel',
  wrong: 'boxIncorrectLabel',
  once: 'boxOneLabel',
  twice: 'boxTwoLabel',
  passed: 'boxPassedLabel',
  bookmarks: 'bookmarksLabel',
} as const

/** Lets the learner choose one of a topic's buckets, and shows the number of cards in each. */
@customElement('app-bucket-picker')
export class BucketPicker extends LitElement {
  /**
   * Only a declaration for the types of the events; it creates no field at run time.
   */
  declare readonly tells: { bucket: Bucket }

  /**
   * While the counts are missing, every bucket shows 0.
   */
  @property({ attribute: false }) counts?: BucketCounts
  @property() selected: Bucket = 'all'
  /** Whether the cards are passages with questions, each of which counts as one. */
  @property({ type: Boolean, attribute: 'of-passages' }) isOfPassages = false

  protected override render() {
    const unit = this.isOfPassages ? 'textCount' : 'questionCount'
    // The imported list decides which buckets appear and in what order. Number and label are
    // separate elements for the eye and hidden from screen readers, which get both from the last
    // span as one phrase with the right unit.
    return practisedBuckets.map(
      bucket => html`<button
        class=${bucket}
        aria-pressed=${bucket === this.selected}
        @click=${() => tell(this, 'bucket', bucket)}
      >
        <strong aria-hidden="true">${amount(this.counts?.[bucket] ?? 0)}</strong>
        <span aria-hidden="true">${text(labels[bucket])}</span>
        <span class="said">${labelled(text(labels[bucket]), text(unit, this.counts?.[bucket] ?? 0))}</span>
      </button>`,
    )
  }

  /**
   * The shared styles come first, so that rules of equal weight here win over them. A column is at
   * least as wide as the largest of the three minimums; with the default of 30% no more than three
   * fit in a row, as four would need 120%. The selector for a pressed button outweighs the single
   * classes below it, so the chosen bucket loses its colour, and the transparent border keeps the
   * size the same when it is selected.
   */
  static override styles = [
    controls,
    css`
      :host {
        display: grid;
        grid-template-columns: repeat(auto-fit, minmax(max(var(--least-share, 30%), 4.75rem, 11ch), 1fr));
        gap: var(--space-2);
        font-size: var(--text-xs);
      }
      button {
        position: relative;
        display: grid;
        align-content: center;
        min-height: var(--bucket-height, 64px);
        padding: var(--space-2) 2px;
        border: 2px solid transparent;
        border-radius: var(--radius-m);
        line-height: var(--line-tight);
        text-align: center;
        transition: border-color var(--fast), background var(--fast);
      }
      button[aria-pressed='true'] {
        border-color: var(--color-action);
        background: var(--color-surface);
      }
      strong {
        font-size: var(--text-xl);
        font-variant-numeric: tabular-nums;
      }
      span {
        overflow-wrap: break-word;
      }
      /* The colours of the boxes, at a fifth of their strength. */
      .all {
        background: #cceeec;
      }
      .wrong {
        background: #fce8e1;
      }
      .once {
        background: #fcf1da;
      }
      .twice {
        background: #edf5e0;
      }
      .passed {
        background: #dcf2e8;
      }
      .bookmarks {
        background: #d7e1e5;
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-bucket-picker': BucketPicker
  }
}
