/*
 * Asks a yes-or-no question in a dialog. The buttons close it with true or false through `hide`,
 * while the checkbox only changes `dontAsk`, which is kept apart from that answer.
 */
import { css, html } from 'lit'
import { customElement } from 'lit/decorators.js'
import { text } from '../../texts'
import '../../widgets/controls/button'
import '../../widgets/controls/checkbox'
import { Dialog } from '../../widgets/dialogs/dialog'

/** Asks whether a topic may go to the service; `dontAsk` says whether to ask again another time. */
@customElement('app-upload-question')
export class UploadQuestion extends Dialog<boolean> {
  override heading = text('synchronize')
  /**
   * Starts as false to match the unticked box, because each change just flips it.
   */
  dontAsk = false

  protected override content() {
    return html`<p>${text('confirmSynchronize')}</p>
      <app-checkbox
        @change=${() => {
          this.dontAsk = !this.dontAsk
        }}
        >${text('dontAskAgain')}</app-checkbox
      >`
  }

  /**
   * Neither button resets `dontAsk`, so a tick stays set after cancelling too.
   */
  protected override footer() {
    return html`<app-button look="secondary" @click=${() => this.hide(false)}>${text('cancel')}</app-button>
      <app-button @click=${() => this.hide(true)}>${text('ok')}</app-button>`
  }

  static override styles = [
    Dialog.styles,
    css`
      p {
        margin: 0 0 var(--space-2);
        color: var(--color-text-soft);
      }
    `,
  ]
}
