/*
 * Draws a loading animation purely with markup and CSS; it has no properties, so it runs for as
 * long as the element is in the page.
 */
import { css, html, LitElement } from 'lit'
import { customElement } from 'lit/decorators.js'

/** Three animated dots, shown while something loads. */
@customElement('app-dots')
export class Dots extends LitElement {
  protected override render() {
    return html`<i></i><i></i><i></i>`
  }

  /**
   * The delays of 0.15s and 0.3s turn three equal hops into a wave. With reduced motion only the
   * animation's name changes, so duration and delays stay and the dots fade in place.
   */
  static override styles = css`
    :host {
      display: flex;
      justify-content: center;
      gap: var(--space-2);
      padding: var(--space-2);
    }
    i {
      width: 10px;
      height: 10px;
      border-radius: 50%;
      background: var(--color-theme);
      animation: hop 1s ease-in-out infinite;
    }
    i:nth-child(2) {
      animation-delay: 0.15s;
    }
    i:nth-child(3) {
      animation-delay: 0.3s;
    }
    @keyframes hop {
      0%,
      60%,
      100% {
        opacity: 0.35;
        transform: none;
      }
      30% {
        opacity: 1;
        transform: translateY(-6px);
      }
    }
    @media (prefers-reduced-motion: reduce) {
      i {
        animation-name: fade;
      }
      @keyframes fade {
        50% {
          opacity: 0.35;
        }
      }
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-dots': Dots
  }
}
