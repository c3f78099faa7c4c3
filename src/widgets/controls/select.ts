/*
 * Wraps a native drop-down list, with numbers as values, in a label that can hold slotted text. A
 * choice is turned back into a number, stored in `value` and announced by a new event on the host.
 * Setting `value` from outside fires nothing.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { controls, labelledControl } from './controls'

/** A drop-down list with slotted text before it. Fires `change`; `value` has the new value. */
@customElement('app-select')
export class Select extends LitElement {
  @property({ attribute: false }) options: readonly (readonly [value: number, name: string])[] = []
  /**
   * If no option has this value, the browser shows the first one while `value` stays as it was,
   * without a `change`.
   */
  @property({ type: Number }) value?: number
  /** The accessible name, if there is no slotted text. */
  @property() label = ''

  /**
   * The slot is drawn only if the host has an element or text other than blanks at the time of
   * rendering, so that no empty span takes room beside the list. Text added later shows with the
   * next render.
   */
  protected override render() {
    return html`<label>
      ${this.childElementCount || this.textContent?.trim() ? html`<span><slot></slot></span>` : nothing}
      <select aria-label=${this.label || nothing} @change=${this.changed}>
        ${this.options.map(([value, name]) => html`<option value=${value} ?selected=${value === this.value}>${name}</option>`)}
      </select>
    </label>`
  }

  /**
   * Option values come back as strings, so "62" has to become 62 to match `options` again. The
   * native event stays inside the shadow root, so another is sent once `value` is set.
   */
  private changed(event: Event) {
    this.value = Number((event.target as HTMLSelectElement).value)
    this.dispatchEvent(new Event('change', { bubbles: true }))
  }

  static override shadowRootOptions = { ...LitElement.shadowRootOptions, delegatesFocus: true }

  /**
   * On a shared line the text takes 999 of 1000 parts of the spare width: of 100px the list gets
   * 0.1px. Alone on its own line, the list takes it all.
   */
  static override styles = [
    controls,
    labelledControl,
    css`
      :host {
        display: block;
        min-width: 0;
      }
      /* If both don't fit in a line, the list moves below the text and fills the width. */
      label {
        flex-wrap: wrap;
        gap: var(--space-1) var(--space-4);
      }
      span {
        flex: 999 1 5rem;
      }
      select {
        flex: 1 0 auto;
        min-width: min(7.75rem, 100%);
        max-width: 100%;
        min-height: var(--touch);
        padding: 0 2.5rem 0 var(--space-3);
        appearance: none;
        border: 1px solid var(--color-control);
        border-radius: var(--radius-m);
        background: var(--color-surface) right 0.75rem center / 1rem no-repeat;
        background-image: url("data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 24 24' fill='none' stroke='%23575d78' stroke-width='2.5' stroke-linecap='round' stroke-linejoin='round'%3E%3Cpath d='m6 9 6 6 6-6'/%3E%3C/svg%3E");
        color: inherit;
        font: inherit;
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-select': Select
  }
}
