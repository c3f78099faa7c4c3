import { css, html } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import type { FlipQuestion } from '../../../shared/questions/kinds/flip'
import type { Topic } from '../../../shared/records'
import { text } from '../../../shared/texts'
import { settings } from '../../core/settings'
import { ui } from '../../core/ui'
import '../../widgets/controls/button'
import '../../widgets/controls/icon-button'
import { Dialog } from '../../widgets/dialogs/dialog'
import { fill } from '../../widgets/tell'
import { useTone } from '../../widgets/topics/topic-picture'
import '../kinds/flip/flip-card'
import { useCardLook } from '../parts/card-look'
import { SlideShow } from './slide-show'

/** Shows new cards before they are asked. Returns whether the learner continues to the game. */
@customElement('app-new-cards')
export class NewCards extends Dialog<boolean> {
  @property({ attribute: false }) cards: readonly FlipQuestion[] = []
  /** Gives the cards their colour. */
  @property({ attribute: false }) topic?: Topic

  protected override look = 'page' as const
  private isAsking = false

  protected override willUpdate() {
    useCardLook(this, settings())
    if (this.topic) useTone(this, this.topic)
  }

  protected override actions() {
    return html`<app-icon-button
      icon="play"
      label=${text('slideShow')}
      @click=${() => fill(new SlideShow(), { slides: this.cards, topic: this.topic }).show()}
    ></app-icon-button>`
  }

  protected override content() {
    return html`<p>${text('newQuestionsIntro', this.cards.length)}</p>
      <div class="cards">
        ${this.cards.map(card => html`<app-flip-card .question=${card}></app-flip-card>`)}
      </div>`
  }

  protected override footer() {
    return html`<app-button @click=${() => this.hide(true)}>${text('practice')}</app-button>`
  }

  /** Going back leaves the game, so this asks first. A second call closes the page. */
  override hide(goesOn?: boolean) {
    if (goesOn !== undefined || this.isAsking) return super.hide(goesOn)
    this.isAsking = true
    void this.confirm()
  }

  private async confirm() {
    // All dialogs may be closing, with a second call of `hide`.
    await this.updateComplete
    if (!this.isShowing) return
    const answer = await ui.ask({
      title: text('confirmQuitGame'),
      text: '',
      buttons: [text('ok'), text('cancel')],
    })
    this.isAsking = false
    if (answer === 0) this.hide(false)
    // Some browsers close a dialog without asking when Escape is pressed again.
    else if (this.isShowing && !this.renderRoot.querySelector('dialog')?.open) void this.show()
  }

  static override styles = [
    Dialog.styles,
    css`
      p {
        margin-block: 0 var(--space-4);
        color: var(--color-text-soft);
        text-align: center;
        text-wrap: pretty;
      }
      .cards {
        --question-size: calc(0.9 * var(--card-size));
        display: grid;
        gap: var(--space-4);
      }
    `,
  ]
}
