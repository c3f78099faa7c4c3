import { css, html } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { text } from '../../texts'
import { pictureAddress } from '../../texts/pictures'
import { Dialog } from '../../widgets/dialog'

const shownMs = 4000

/** Celebrates a new level for a moment; a tap ends it earlier. */
@customElement('app-level-popup')
export class LevelPopup extends Dialog {
  @property({ type: Boolean }) passed = false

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
      <img alt=${text(this.passed ? 'exercisePassed' : 'level')} src=${pictureAddress(`images/icon/${picture}.png`)} />
    </button>`
  }

  static override styles = [
    Dialog.styles,
    css`
      .content,
      .content button {
        display: grid;
        place-items: center;
        width: 100%;
      }
      img {
        width: min(60vw, 18rem);
      }
    `,
  ]
}
