import { css, html, LitElement, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { withPictures } from '../../../shared/basics/media'
import type { Side } from '../../../shared/questions/parts/sides'
import { text } from '../../../shared/texts'
import { tagOf } from '../../../shared/texts/languages'
import { player } from '../../data/media/player'
import { controls } from '../../widgets/controls/controls'
import '../../widgets/media/markup'
import '../../widgets/signs/icons'
import { whyNotHeard } from '../../widgets/media/sound'
import { tell } from '../../widgets/tell'
import { heardOf } from './side'

/** A short delay before the sound, so that the learner sees the question first. */
const lookMs = 500

/** Whether the device couldn't speak the last text. Until it can, later questions show theirs immediately. */
let isMute = false

/**
 * A text that is played automatically and repeated on tap. It is shown after the answer, in a place that
 * is kept free for it. If the device can't speak, it is shown from the start, and the element fires
 * `unheard`.
 */
@customElement('app-heard-side')
export class HeardSide extends LitElement {
  declare readonly tells: { unheard: undefined }

  @property({ attribute: false }) side!: Side
  /** The part of the text to show, if it is shown elsewhere, too. */
  @property() rest?: string
  @property({ type: Boolean }) answered = false
  /** Seconds until it starts. */
  @property({ type: Number }) countdown = 0

  @state() private isPlaying = false
  /** Why nothing is heard, or a space until that is known. */
  @state() private silence = isMute ? text('readInstead') : ''

  private beginning?: ReturnType<typeof setTimeout>
  private readonly refresh = () => this.isPlaying && this.requestUpdate()

  protected override render() {
    const { answered, side, silence } = this
    const { rest = side.text } = this
    const isShown = answered || silence !== ''
    const look = rest.includes('<br>') ? 'transcript' : ''
    const language = tagOf(side.writtenIn)
    return html`${this.button(side.image !== '' && !rest)}
    ${silence ? html`<p role="status">${silence}</p>` : nothing}
    ${
      rest
        ? html`<div class=${look}>
            <app-markup class=${isShown ? '' : 'later'} lang=${language} .text=${withPictures(rest)}></app-markup>
            ${side.gapped && !isShown ? html`<app-markup lang=${language} .text=${withPictures(side.gapped)}></app-markup>` : nothing}
          </div>`
        : nothing
    }`
  }

  protected override updated() {
    if (this.silence) tell(this, 'unheard')
  }

  private button(isOnPicture: boolean) {
    const countdown = this.isPlaying ? player.status.countdown : 0
    return html`<button
      class="play ${isOnPicture ? 'corner' : ''} ${this.silence ? 'top' : ''}"
      aria-label=${countdown ? `${text('listen')} (${text('startsIn', text('seconds', countdown))})` : text('listen')}
      aria-pressed=${this.isPlaying}
      @click=${this.tap}
    >
      ${countdown > 0 ? html`<app-icon name="play" filled></app-icon><b>${text('seconds', countdown)}</b>` : html`<app-icon name="sound"></app-icon>`}
    </button>`
  }

  override connectedCallback() {
    super.connectedCallback()
    player.addEventListener('change', this.refresh)
    if (!this.answered) this.beginning = setTimeout(() => this.play(this.countdown), lookMs)
  }

  override disconnectedCallback() {
    super.disconnectedCallback()
    clearTimeout(this.beginning)
    player.removeEventListener('change', this.refresh)
    if (this.isPlaying) player.stop()
  }

  private tap() {
    clearTimeout(this.beginning)
    if (this.isPlaying && player.status.state !== 'counting') player.stop()
    else void this.play()
  }

  private async play(countdown = 0) {
    this.isPlaying = true
    const heard = heardOf(this.side)
    const ending = heard ? await player.play(heard, countdown) : 'failed'
    if (ending === 'stopped') return this.settle()
    this.settle()
    this.silence = ending === 'failed' ? this.silence || '\u00a0' : ''
    if (this.silence && heard) this.silence = await whyNotHeard(heard)
    // One moment without a network says nothing about the next text.
    isMute = this.silence === text('readInstead')
  }

  /** Checks the player, since another tap may have started the sound again. */
  private settle() {
    if (player.status.state === 'idle') this.isPlaying = false
  }

  static override styles = [
    controls,
    css`
      :host {
        display: grid;
        justify-items: center;
        gap: var(--space-3);
      }
      .play {
        display: grid;
        place-content: center;
        justify-items: center;
        width: 72px;
        height: 72px;
        border-radius: 50%;
        background: var(--color-theme-soft);
        color: var(--color-action);
        font-size: min(var(--text-s), 18px);
        font-variant-numeric: tabular-nums;
        line-height: var(--line-tight);
      }
      .play[aria-pressed='true'] {
        background: var(--color-theme);
        color: var(--color-dark);
      }
      app-icon {
        width: 32px;
        height: 32px;
      }
      [filled] {
        width: 20px;
        height: 20px;
      }
      p {
        margin: 0;
        color: var(--card-color, var(--color-text-soft));
        font-size: var(--text-s);
      }
      div {
        display: grid;
        width: 100%;
      }
      app-markup {
        grid-area: 1 / 1;
      }
      .later {
        visibility: hidden;
      }
      .transcript {
        font-size: max(1rem, 0.7em);
        font-weight: 400;
        line-height: 1.5;
        text-align: start;
      }
      /* The card around it is positioned. */
      .corner {
        position: absolute;
        right: var(--space-3);
        bottom: var(--space-3);
        width: 56px;
        height: 56px;
        background: var(--color-surface);
        box-shadow: var(--shadow-2);
      }
      /* Below the picture stands why nothing is heard. */
      .corner.top {
        top: var(--space-3);
        bottom: auto;
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-heard-side': HeardSide
  }
}
