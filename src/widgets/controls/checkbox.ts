/*
 * Wraps a native checkbox, which does the toggling and the keyboard handling, and draws the tick
 * as an icon above it. The native change is copied into `checked` and then announced by a new
 * event on the host. Setting `checked` from outside redraws the box without firing that event.
 */
import { css, html, LitElement } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { controls } from './controls'
import '../signs/icons'

/** A checkbox with slotted text. Fires `change`; `checked` has the new value. */
@customElement('app-checkbox')
export class Checkbox extends LitElement {
  @property({ type: Boolean }) checked = false
  @property({ type: Boolean }) disabled = false
  /** The accessible name, if there is no slotted text. */
  @property() label?: string

  /**
   * The label encloses the input, so a tap on the slotted text toggles it too. An empty
   * `aria-label` counts as none, which leaves the naming to that text.
   */
  protected override render() {
    return html`<label>
      <input
        type="checkbox"
        aria-label=${this.label ?? ''}
        .checked=${this.checked}
        ?disabled=${this.disabled}
        @change=${this.changed}
      />
      <app-icon name="check"></app-icon>
      <slot></slot>
    </label>`
  }

  /**
   * The native `change` doesn't leave the shadow root, hence the second event. `checked` is
   * written first, so that listeners read the new value and Lit knows what the box shows;
   * otherwise it could skip a later reset as no change.
   */
  private changed(event: Event) {
    this.checked = (event.target as HTMLInputElement).checked
    this.dispatchEvent(new Event('change', { bubbles: true }))
  }

  static override shadowRootOptions = { ...LitElement.shadowRootOptions, delegatesFocus: true }

  /**
   * The tick has to follow the input directly, because `input:checked + app-icon` reveals it. It
   * is centred by its offset: (24 - 18) / 2 = 3 pixels.
   */
  static override styles = [
    controls,
    css`
      :host {
        display: inline-block;
      }
      label {
        position: relative;
        display: flex;
        align-items: center;
        gap: var(--space-3);
        min-width: var(--touch);
        min-height: var(--touch);
        cursor: pointer;
      }
      input {
        appearance: none;
        flex: none;
        width: 24px;
        height: 24px;
        margin: 0;
        border: 2px solid var(--color-control);
        border-radius: var(--radius-s);
        background: var(--color-surface);
        cursor: inherit;
        transition: background var(--fast);
      }
      input:checked {
        border-color: var(--color-action);
        background: var(--color-action);
      }
      app-icon {
        position: absolute;
        left: 3px;
        width: 18px;
        height: 18px;
        color: #fff;
        pointer-events: none;
        transform: scale(0);
        transition: transform var(--fast) var(--ease);
      }
      input:checked + app-icon {
        transform: none;
      }
      input:disabled {
        opacity: 0.5;
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-checkbox': Checkbox
  }
}
