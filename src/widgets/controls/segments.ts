/*
 * Draws one button for each option and marks the one whose value is the selected one. A tap on
 * another option stores its value, which redraws the row, and then fires `change`. Setting `value`
 * from outside redraws without an event.
 */
import { css, html, LitElement } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { controls } from './controls'

/** A few options side by side, of which one is selected. */
@customElement('app-segments')
export class Segments<T = unknown> extends LitElement {
  /**
   * Replace the array to change the options; Lit doesn't notice changes made inside it.
   */
  @property({ attribute: false }) options: readonly (readonly [value: T, name: string])[] = []
  /**
   * Compared by identity, so an object has to be the very one in `options`. With a value that
   * isn't among them, no button is pressed.
   */
  @property({ attribute: false }) value?: T
  /** The accessible name of the group. */
  @property() label = ''

  protected override render() {
    return html`<div role="group" aria-label=${this.label}>
      ${this.options.map(
        ([value, name]) => html`<button
          aria-pressed=${value === this.value}
          @click=${() => this.choose(value)}
        >
          ${name}
        </button>`,
      )}
    </div>`
  }

  /**
   * A tap on the selected option ends here, so `change` means a different value. The event doesn't
   * bubble: listen on the element itself.
   */
  private choose(value: T) {
    if (value === this.value) return
    this.value = value
    this.dispatchEvent(new Event('change'))
  }

  /**
   * The selected look hangs on `aria-pressed`, so what is seen and what is read aloud can't
   * differ.
   */
  static override styles = [
    controls,
    css`
      :host {
        display: block;
      }
      div {
        display: flex;
        flex-wrap: wrap;
        gap: var(--space-1);
        padding: var(--space-1);
        border-radius: var(--radius-m);
        background: var(--color-sunken);
      }
      button {
        flex: 1 1 0;
        min-height: var(--touch);
        padding: 0 var(--space-2);
        border-radius: var(--radius-s);
        color: var(--color-text-soft);
        font-size: var(--text-s);
        font-weight: var(--weight-medium);
        text-align: center;
        overflow-wrap: break-word;
        transition: background var(--fast);
      }
      [aria-pressed='true'] {
        background: var(--color-surface);
        color: var(--color-action-pressed);
        box-shadow: var(--shadow-1);
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-segments': Segments
  }
}
