import { css, html, LitElement, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { player } from '../../../data/media/player'
import { text } from '../../../texts'
import { controls } from '../../../widgets/controls/controls'
import '../../../widgets/controls/icon-button'
import '../../../widgets/signs/icons'
import '../../../widgets/media/markup'
import { withPictures } from '../../../model/basics/media'
import { isSameText } from '../../engine/sides'
import { fillsHeight, paper } from '../../parts/card-look'
import '../../parts/side'
import { tell } from '../../../widgets/tell'
import type { FlipQuestion } from './flip'

/** Shows one side of a card. A tap turns it over and fires `change`; a tap on its hint fires `hint`. */
@customElement('app-flip-card')
export class FlipCard extends LitElement {
  declare readonly tells: { hint: undefined }

  @property({ attribute: false }) question!: FlipQuestion
  @property({ type: Boolean }) turned = false
  /** Set when there is no other button to turn the card. */
  @property({ type: Boolean }) alone = false

  @state() private showsHint = false

  protected override render() {
    const { front, back } = this.question
    const hint = this.hintWhen(this.turned)
    const sign = this.turned ? 'hint' : 'help'
    return html`<div class="card paper" @click=${this.turn}>
      ${
        this.alone
          ? html`<app-icon-button class="sign" icon=${sign} label=${text('flip')}></app-icon-button>`
          : html`<app-icon class="sign" name=${sign}></app-icon>`
      }
      <div class="sides">
        <app-side zoom class=${this.turned ? 'hidden' : ''} ?inert=${this.turned} .side=${front}></app-side>
        <app-side zoom class=${this.turned ? '' : 'hidden'} ?inert=${!this.turned} .side=${back}></app-side>
      </div>
      ${
        this.hintWhen(true)
          ? html`<button
              class=${hint ? 'hint' : 'hint later'}
              aria-expanded=${this.showsHint}
              @click=${this.toggleHint}
            >
              ${text('hint')}<app-icon name=${this.showsHint ? 'shut' : 'open'}></app-icon>
            </button>`
          : nothing
      }
      ${hint && this.showsHint ? html`<app-markup .text=${withPictures(hint)}></app-markup>` : nothing}
    </div>`
  }

  /** The hint for the current side. The front only has one if another is left for the back. */
  private hintWhen(turned: boolean) {
    const { front, back } = this.question
    const before = isSameText(front.hint, back.text) ? '' : front.hint
    if (turned) return back.hint || before
    return back.hint && before
  }

  protected override async getUpdateComplete() {
    const done = await super.getUpdateComplete()
    const sides = this.renderRoot.querySelectorAll('app-side')
    await Promise.all([...sides].map(side => side.updateComplete))
    return done
  }

  turn() {
    player.stop()
    this.turned = !this.turned
    this.showsHint = false
    this.dispatchEvent(new Event('change'))
  }

  private async toggleHint(event: Event) {
    event.stopPropagation()
    this.showsHint = !this.showsHint
    tell(this, 'hint')
    await this.updateComplete
    this.renderRoot.querySelector('app-markup')?.scrollIntoView({ block: 'nearest' })
  }

  static override styles = [
    controls,
    fillsHeight,
    paper,
    css`
      :host {
        min-width: 0;
      }
      .card {
        display: flex;
        flex: 1;
        flex-direction: column;
        align-items: center;
        gap: var(--space-3);
        padding: var(--space-4);
        border-radius: var(--radius-l);
        cursor: pointer;
      }
      .sign {
        align-self: flex-end;
        color: var(--card-color, var(--color-action));
      }
      .sides {
        display: grid;
        flex: 1;
        width: 100%;
        font-size: var(--question-size);
        line-height: 1.35;
        text-align: center;
        text-wrap: pretty;
      }
      app-side {
        --picture-height: min(30dvh, 16rem);
        grid-area: 1 / 1;
        align-content: center;
        transition: opacity var(--fast), transform var(--fast);
      }
      .hidden {
        opacity: 0;
        transform: rotateX(20deg);
      }
      .hint {
        display: inline-flex;
        align-items: center;
        gap: var(--space-2);
        min-height: var(--touch);
        padding: 0 var(--space-4);
        color: var(--card-color, var(--color-action));
        font-weight: var(--weight-bold);
      }
      /* Hidden but still takes up space, so that the card has the same height on both sides. */
      .later {
        visibility: hidden;
      }
      app-markup {
        width: 100%;
        padding: var(--space-3);
        /* Keeps the hint above the sticky buttons when it is scrolled into view. */
        scroll-margin-bottom: 96px;
        border-radius: var(--radius-m);
        background: var(--color-sunken);
        color: var(--color-text);
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-flip-card': FlipCard
  }
}
