/*
 * Draws a small marker for news, as a dot, a number or nothing at all. Both properties are
 * reactive, so changing either one renders again, and the render tries the dot first, then the
 * empty case, then the number.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { text } from '../../../shared/texts'

/** The number of new items. Hidden for 0; without a number it is a dot. */
@customElement('app-badge')
export class Badge extends LitElement {
  @property({ type: Number }) count = 0
  @property({ type: Boolean }) dot = false

  protected override render() {
    // The dot wins over the count, so it shows even while the count is 0. The span has no text, so
    // its label is all that a screen reader can say.
    if (this.dot) return html`<span class="dot" role="img" aria-label=${text('newSign')}></span>`
    if (this.count <= 0) return nothing
    // 99 is still written out, and from 100 on it reads +99.
    return html`<span class="count">${this.count > 99 ? '+99' : this.count}</span>`
  }

  static override styles = css`
    :host {
      display: inline-flex;
      font-size: var(--text-xs);
      pointer-events: none;
    }
    span {
      box-sizing: border-box;
      background: var(--color-badge);
      border-radius: var(--radius-full);
      box-shadow: 0 0 0 2px var(--badge-edge, transparent);
    }
    .dot {
      width: 10px;
      height: 10px;
    }
    .count {
      min-width: 1.7em;
      padding: 0 0.45em;
      color: #fff;
      font-weight: var(--weight-bold);
      font-variant-numeric: tabular-nums;
      line-height: 1.7;
      text-align: center;
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-badge': Badge
  }
}
