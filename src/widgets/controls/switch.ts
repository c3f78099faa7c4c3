/*
 * Wraps a native checkbox in a label, so that a tap on the slotted text toggles it too. When the
 * browser reports a change, `changed` copies the checkbox's state into `checked` and then
 * announces it from the element itself.
 */
import { css, html, LitElement } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { controls, labelledControl } from './controls'

/** A switch. Fires `change`; `checked` has the new value. */
@customElement('app-switch')
export class Switch extends LitElement {
  @property({ type: Boolean }) checked = false
  @property({ type: Boolean }) disabled = false

  protected override render() {
    return html`<label>
      <span><slot></slot></span>
      <input
        type="checkbox"
        role="switch"
        .checked=${this.checked}
        ?disabled=${this.disabled}
        @change=${this.changed}
      />
    </label>`
  }

  private changed(event: Event) {
    // Set before the event goes out, so that listeners already read the new value.
    this.checked = (event.target as HTMLInputElement).checked
    // The checkbox's own `change` isn't composed and ends at the shadow root, so listeners outside
    // depend on this one.
    this.dispatchEvent(new Event('change', { bubbles: true }))
  }

  static override shadowRootOptions = { ...LitElement.shadowRootOptions, delegatesFocus: true }

  /**
   * The 22px knob starts 3px from the left; moved by 20px it ends at 45px, which leaves 3px of the
   * 48px track.
   */
  static override styles = [
    controls,
    labelledControl,
    css`
      :host {
        display: block;
      }
      label {
        min-height: var(--touch);
        cursor: pointer;
      }
      input {
        appearance: none;
        position: relative;
        flex: none;
        width: 48px;
        height: 28px;
        margin: 0;
        border-radius: var(--radius-full);
        background: var(--color-control);
        cursor: inherit;
        transition: background var(--calm);
      }
      input::before {
        content: '';
        position: absolute;
        top: 3px;
        left: 3px;
        width: 22px;
        height: 22px;
        border-radius: 50%;
        background: #fff;
        box-shadow: 0 1px 3px rgb(19 23 49 / 30%);
        transition: transform var(--calm) var(--ease);
      }
      input:checked {
        background: var(--color-action);
      }
      input:checked::before {
        transform: translateX(20px);
      }
      input:disabled {
        opacity: 0.4;
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-switch': Switch
  }
}
