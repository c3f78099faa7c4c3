import { css, html, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import '../controls/button'
import { fill } from '../tell'
import { Dialog } from './dialog'

export interface Alert {
  title?: string
  /** Plain text or a Lit template. */
  text: unknown
  /** The first button confirms and is highlighted. */
  buttons?: string[]
  /**
   * Whether only a button or "back" closes the dialog; there is no close button, and a tap beside it
   * does nothing.
   */
  insist?: boolean
}

/** Returns the index of the pressed button, or nothing if the alert was closed in another way. */
export function showAlert({ title = '', text, buttons = [], insist = false }: Alert) {
  const dialog = new AlertDialog()
  fill(dialog, { heading: title, text, buttons, insist })
  return dialog.show()
}

@customElement('app-alert')
export class AlertDialog extends Dialog<number> {
  @property({ attribute: false }) text: unknown
  @property({ attribute: false }) buttons: string[] = []
  @property({ type: Boolean }) insist = false

  protected override willUpdate() {
    this.hasCloseButton = !this.insist && this.buttons.length < 2
    this.closesOnBackground = !this.insist
    this.isMessage = typeof this.text === 'string' && this.text !== ''
  }

  protected override content() {
    return typeof this.text === 'string' ? html`<p>${this.text}</p>` : this.text
  }

  /** The confirming button is the last one, as in every dialog. */
  protected override footer() {
    if (this.buttons.length === 0) return nothing
    const buttons = this.buttons.map(
      (label, position) => html`<app-button
        ?autofocus=${position === 0}
        look=${position === 0 ? 'primary' : 'secondary'}
        @click=${() => this.hide(position)}
        >${label}</app-button
      >`,
    )
    return buttons.reverse()
  }

  static override styles = [
    Dialog.styles,
    css`
      p {
        margin: 0;
        color: var(--color-text-soft);
        white-space: pre-line;
        overflow-wrap: anywhere;
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-alert': AlertDialog
  }
}
