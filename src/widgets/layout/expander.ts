/*
 * Wraps a native `details` element whose summary holds the heading, a smaller text and an icon.
 * The browser does the opening and closing; its `toggle` event copies the new state into `open`,
 * which is rendered back into the element and reflected as an attribute of the host.
 */
import { css, html, LitElement } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { controls } from '../controls/controls'
import '../signs/icons'
import { fitWords, longestWord } from './fit-words'

/** A heading that shows or hides the slotted content. */
@customElement('app-expander')
export class Expander extends LitElement {
  @property() heading = ''
  /** A short summary of the content. */
  @property() text = ''
  @property({ type: Boolean, reflect: true }) open = false

  protected override render() {
    // For the heading "Past participle", `longestWord` sets `--longest` to 10, so `.fits` asks for
    // 145cqi / 10. That is 14.5px if `.words` is 100px wide, and `--largest` keeps it at 1em where
    // there is more room.
    return html`<details ?open=${this.open} @toggle=${this.toggled}>
      <summary><span class="words"><span class="fits" style=${longestWord(this.heading)}>${this.heading}</span><small>${this.text}</small></span><app-icon name="open"></app-icon></summary>
      <slot></slot>
    </details>`
  }

  /**
   * Also runs after `open` was set from outside. The value is the same then, so Lit doesn't render
   * again. `toggle` doesn't bubble, so an expander in the slotted content can't change this one.
   */
  private toggled(event: Event) {
    this.open = (event.target as HTMLDetailsElement).open
  }

  static override styles = [
    controls,
    fitWords,
    css`
      :host {
        display: block;
        background: var(--color-surface);
      }
      summary {
        display: flex;
        align-items: center;
        gap: var(--space-3);
        min-height: 52px;
        padding: var(--space-2) var(--space-4);
        font-weight: var(--weight-bold);
        line-height: var(--line-tight);
        list-style: none;
        cursor: pointer;
      }
      summary::-webkit-details-marker {
        display: none;
      }
      .words {
        --largest: 1em;
        container-type: inline-size;
        display: flex;
        flex: 1;
        flex-wrap: wrap;
        align-items: center;
        justify-content: space-between;
        gap: 0 var(--space-3);
        min-width: 0;
        overflow-wrap: anywhere;
      }
      small {
        color: var(--color-text-soft);
        font-size: var(--text-s);
        font-weight: normal;
      }
      app-icon {
        color: var(--color-text-soft);
        transition: transform var(--calm) var(--ease);
      }
      [open] app-icon {
        transform: rotate(180deg);
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-expander': Expander
  }
}
