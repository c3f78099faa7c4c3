/*
 * Shows a share of 100 as a horizontal bar, with an optional label beside it. The value is cleaned
 * up in the render and not when it is set, so callers may pass fractions or numbers out of range.
 * For screen readers the whole bar is one image with one sentence, and the visible label is hidden
 * from them so that it isn't read twice.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { text } from '../../../shared/texts'

/** A progress bar, in percent. */
@customElement('app-progress-bar')
export class ProgressBar extends LitElement {
  @property({ type: Number }) value = 0
  /** Text beside the bar, such as "5/12". */
  @property() label = ''
  /** What screen readers say in place of the label. */
  @property() spoken = ''

  protected override render() {
    // Cut off rather than rounded, so that 99.9 stays at 99 and a full bar means really done. 140
    // becomes 100, -5 becomes 0, and 0.4 becomes 0 too, which hides the fill.
    const percent = Math.trunc(Math.min(100, Math.max(0, this.value)))
    return html`<div
        class="track"
        role="img"
        aria-label=${this.spoken || this.label || text('percent', percent)}
      >
        <div class="fill" style="width: ${percent}%" ?hidden=${percent === 0}></div>
      </div>
      ${this.label ? html`<span aria-hidden="true">${this.label}</span>` : nothing}`
  }

  static override styles = css`
    :host {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: var(--space-1) var(--space-3);
    }
    .track {
      flex: 1;
      height: 8px;
      overflow: hidden;
      border-radius: var(--radius-full);
      background: var(--color-sunken);
    }
    /* A long label stands below the bar, and leaves it the whole width. */
    .track:not(:last-child) {
      flex-basis: 64px;
    }
    /* A beginning is visible too. */
    .fill:not([hidden]) {
      min-width: 8px;
    }
    .fill {
      height: 100%;
      border-radius: inherit;
      background: var(--progress-color, var(--color-theme));
      transition: width var(--calm) var(--ease);
    }
    span {
      color: var(--color-text-soft);
      font-size: var(--text-s);
      font-variant-numeric: tabular-nums;
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-progress-bar': ProgressBar
  }
}
