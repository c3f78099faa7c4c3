import { css, html } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { pictureAddress } from '../../texts/pictures'
import { Dialog } from '../../widgets/dialogs/dialog'

const shownMs = 4000

/** Shows briefly that a new level was reached. A tap closes it. */
@customElement('app-level-popup')
export class LevelPopup extends Dialog {
  @property({ type: Boolean }) passed = false
  /** The name of the level. */
  @property() success = ''

  protected override hasCloseButton = false

  override show() {
    const closed = super.show()
    const timer = setTimeout(() => this.hide(), shownMs)
    this.signal.addEventListener('abort', () => clearTimeout(timer), { once: true })
    return closed
  }

  protected override content() {
    const picture = this.passed ? 'passed' : 'level-up'
    return html`<button @click=${() => this.hide()}>
      <img alt="" src=${pictureAddress(`images/icon/${picture}.png`)} />
      <strong>${this.success}</strong>
    </button>`
  }

  static override styles = [
    Dialog.styles,
    css`
      .content,
      .content button {
        display: grid;
        place-items: center;
        gap: var(--space-4);
        width: 100%;
        padding-top: var(--space-4);
        text-align: center;
      }
      img {
        width: min(60vw, 18rem);
      }
    `,
  ]
}
