import { css, html, LitElement, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { live } from 'lit/directives/live.js'
import { text } from '../../../shared/texts'
import { controls } from './controls'
import './icon-button'
import { tell } from '../tell'
import { isEnter } from './enter-key'

/**
 * A text field; with `rows`, it has several lines and grows with its text. Fires `input` when `value`
 * changes, and `enter` when Enter is pressed in a single line, which also closes the on-screen
 * keyboard.
 */
@customElement('app-text-field')
export class TextField extends LitElement {
  declare readonly tells: { enter: string }

  @property() value = ''
  @property() label = ''
  /** The accessible name, if the visible text beside the field isn't its label. */
  @property({ attribute: 'spoken-label' }) spokenLabel = ''
  @property() placeholder = ''
  @property() type: 'text' | 'password' | 'email' | 'number' | 'search' | 'tel' | 'time' = 'text'
  /** What the browser may fill in, such as `username` or `current-password`. */
  @property({ attribute: 'fill-in' }) fillIn?: AutoFill
  /** The number of lines; without it there is only one. */
  @property({ type: Number }) rows?: number
  @property({ type: Number }) longest?: number
  /** The error message for the text. */
  @property() error = ''
  @property({ type: Boolean }) disabled = false
  /** Shows the text like that of a card, in the middle of the element and without a box. */
  @property({ type: Boolean, reflect: true }) paper = false
  /** Turns off correction and completion by the keyboard. */
  @property({ type: Boolean }) exact = false

  @state() private isShown = false

  protected override render() {
    return html`<label>
      ${this.label ? html`<span class="label">${this.label}</span>` : nothing}
      <span class="box" ?data-wrong=${!!this.error}>${this.rows ? this.area() : this.line()}</span>
      ${this.error ? html`<span class="error" id="error" role="alert">${this.error}</span>` : nothing}
    </label>`
  }

  private line() {
    const isPassword = this.type === 'password'
    return html`<input
        dir="auto"
        type=${isPassword && this.isShown ? 'text' : this.type}
        .value=${live(this.value)}
        placeholder=${this.placeholder}
        aria-label=${this.label || this.spokenLabel || this.placeholder}
        aria-invalid=${!!this.error}
        aria-describedby="error"
        autocomplete=${this.fillIn ?? 'off'}
        maxlength=${this.longest ?? nothing}
        autocapitalize=${this.exact ? 'off' : nothing}
        autocorrect=${this.exact ? 'off' : nothing}
        spellcheck=${this.exact ? 'false' : nothing}
        ?disabled=${this.disabled}
        @input=${this.typed}
        @keydown=${this.pressed}
      />
      ${
        isPassword
          ? html`<app-icon-button
              icon=${this.isShown ? 'hide' : 'show'}
              label=${this.isShown ? text('hidePassword') : text('showPassword')}
              about=${this.label}
              @click=${this.togglePassword}
            ></app-icon-button>`
          : nothing
      }`
  }

  /** An invisible copy of the text gives the area its height. */
  private area() {
    return html`<span class="grow" data-copy=${`${this.value || this.placeholder} `}>
      <textarea
        dir="auto"
        rows=${this.rows ?? 1}
        .value=${live(this.value)}
        placeholder=${this.placeholder}
        aria-label=${this.label || this.spokenLabel || this.placeholder}
        aria-invalid=${!!this.error}
        aria-describedby="error"
        maxlength=${this.longest ?? nothing}
        ?disabled=${this.disabled}
        @input=${this.typed}
      ></textarea>
    </span>`
  }

  /** Inserts text at the cursor, which keeps the focus. */
  insert(text: string) {
    const input = this.renderRoot.querySelector('input')!
    const { selectionStart, selectionEnd, value } = input
    input.setRangeText(text, selectionStart ?? value.length, selectionEnd ?? value.length, 'end')
    this.value = input.value
    input.focus()
  }

  private typed(event: Event) {
    this.value = (event.target as HTMLInputElement).value
  }

  private pressed(event: KeyboardEvent) {
    if (!isEnter(event)) return
    // Otherwise the same key press would also activate the button that gets the focus when a dialog
    // closes.
    event.preventDefault()
    ;(event.target as HTMLElement).blur()
    tell(this, 'enter', this.value)
  }

  private togglePassword(event: Event) {
    event.preventDefault()
    this.isShown = !this.isShown
  }

  static override shadowRootOptions = { ...LitElement.shadowRootOptions, delegatesFocus: true }

  static override styles = [
    controls,
    css`
      :host {
        display: block;
      }
      label {
        display: grid;
        gap: var(--space-1);
      }
      .label {
        /* A double click would select it, and then nothing could be pasted into the field. */
        user-select: none;
        color: var(--color-text-soft);
        font-size: var(--text-s);
        font-weight: var(--weight-medium);
      }
      .box {
        display: flex;
        align-items: center;
        min-height: 48px;
        border: 1px solid var(--color-control);
        border-radius: var(--radius-m);
        background: var(--color-surface);
        transition: border-color var(--fast), box-shadow var(--fast);
      }
      .box:focus-within {
        border-color: var(--color-action);
        box-shadow: 0 0 0 2px var(--color-theme-clear);
      }
      /* What can't be changed stands there as a text. */
      .box:has(:disabled) {
        border-color: transparent;
        background: var(--color-sunken);
        color: var(--color-text-soft);
      }
      .box[data-wrong] {
        border-color: var(--color-wrong-text);
      }
      input,
      textarea,
      .grow::after {
        flex: 1;
        width: 100%;
        min-width: 0;
        margin: 0;
        padding: 11px var(--field-space, var(--space-4));
        border: 0;
        outline: 0;
        background: none;
        color: inherit;
        font: inherit;
        text-overflow: ellipsis;
      }
      /* The focus is shown by the surrounding box. */
      :is(input, textarea):focus-visible {
        outline: 0;
      }
      /* The small arrows would cover the last digit. Firefox hides them with the second rule. */
      ::-webkit-inner-spin-button {
        appearance: none;
      }
      [type='number'] {
        appearance: textfield;
      }
      ::placeholder {
        color: var(--color-text-soft);
        opacity: 1;
      }
      .grow {
        display: grid;
        flex: 1;
        min-width: 0;
      }
      .grow > textarea,
      .grow::after {
        grid-area: 1 / 1;
        overflow: hidden;
        resize: none;
        white-space: pre-wrap;
        overflow-wrap: anywhere;
      }
      .grow::after {
        content: attr(data-copy);
        visibility: hidden;
      }
      :host([paper]) label {
        grid-template-rows: auto 1fr auto;
        height: 100%;
        cursor: text;
      }
      :host([paper]) .box {
        --field-space: 0;
        border: 0;
        background: none;
        box-shadow: none;
        font-size: var(--text-size, var(--text-2xl));
        line-height: 1.35;
      }
      :host([paper]) :is(textarea, .grow::after) {
        text-align: center;
      }
      .error {
        color: var(--color-wrong-text);
        font-size: var(--text-s);
      }
    `,
  ]
}

/** Puts the focus into the first field with an error, and brings it into view with its message. */
export async function leadToMistake(form: LitElement) {
  await form.updateComplete
  const fields = form.renderRoot.querySelectorAll<TextField>('app-text-field')
  const wrong = [...fields].find(({ error }) => error)
  if (!wrong) return
  await wrong.updateComplete
  wrong.focus({ preventScroll: true })
  wrong.scrollIntoView({ block: 'center' })
}

declare global {
  interface HTMLElementTagNameMap {
    'app-text-field': TextField
  }
}
