import { css, html, LitElement, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { type Heard, player } from '../../data/media/player'
import { network } from '../../device/network'
import { formatMinutesSeconds } from '../../model/basics/day'
import { text } from '../../texts'
import '../signs/dots'
import '../controls/icon-button'
import { toast } from '../dialogs/toast'

/** How long a question is looked at before its recording begins to count down. */
const lookMs = 500

/** A recording of another device may not be here yet. */
export function whyNotHeard(heard: Heard) {
  if (!('sound' in heard)) return text('errorOccurred')
  return text(network.isOnline ? 'soundNotPlayed' : 'soundNeedsInternet')
}

/** A tap plays a recording or speaks a text, another one halts it. A recording can be moved along. */
@customElement('app-sound')
export class Sound extends LitElement {
  @property({ attribute: false }) heard!: Heard
  /** The recording begins by itself after so many seconds. */
  @property({ type: Number }) countdown = 0
  /** Only the button: there is no room to move along. */
  @property({ type: Boolean }) brief = false

  @state() private isPlaying = false

  private run?: object
  private beginning?: ReturnType<typeof setTimeout>
  private readonly refresh = () => this.isPlaying && this.requestUpdate()

  protected override render() {
    const status = this.isPlaying ? player.status : undefined
    const { countdown = 0, duration = 0, position = 0, state } = status ?? {}
    const isPaused = state === 'paused'
    const canPause = state === 'playing' && 'sound' in this.heard
    return html`<app-icon-button
        icon=${isPaused ? 'play' : canPause ? 'pause' : 'sound'}
        label=${text(canPause ? 'pause' : 'play')}
        .pressed=${this.isPlaying && !isPaused}
        @click=${this.tap}
      ></app-icon-button>
      ${countdown > 0 ? html`<b>${countdown}</b>` : nothing}
      ${state === 'loading' || (state === 'counting' && !countdown) ? html`<app-dots></app-dots>` : nothing}
      ${
        duration > 0 && !this.brief
          ? html`<input
                type="range"
                aria-label=${text('time')}
                max=${duration}
                .value=${String(position)}
                @click=${(event: Event) => event.stopPropagation()}
                @change=${this.move}
              />
              <span>${formatMinutesSeconds(position)} / ${formatMinutesSeconds(duration)}</span>`
          : nothing
      }`
  }

  override connectedCallback() {
    super.connectedCallback()
    player.addEventListener('change', this.refresh)
    if (this.countdown) this.beginning = setTimeout(() => this.play(this.countdown), lookMs)
  }

  /** A question that has gone is heard no longer. */
  override disconnectedCallback() {
    super.disconnectedCallback()
    clearTimeout(this.beginning)
    player.removeEventListener('change', this.refresh)
    if (this.isPlaying) player.stop()
  }

  private tap(event: Event) {
    // The button lies on cards that turn over when they are tapped.
    event.stopPropagation()
    clearTimeout(this.beginning)
    const { state } = player.status
    if (!this.isPlaying || state === 'counting') void this.play()
    else if ('sound' in this.heard && state !== 'loading') player.toggle()
    else player.stop()
  }

  private async play(countdown = 0) {
    const run = {}
    this.run = run
    this.isPlaying = true
    const ending = await player.play(this.heard, countdown)
    if (this.run !== run) return
    this.isPlaying = false
    // Some browsers play nothing before the first tap; whoever wants to hear it taps.
    if (ending === 'failed' && !countdown) toast(whyNotHeard(this.heard))
  }

  private move(event: Event) {
    player.seek(Number((event.target as HTMLInputElement).value))
  }

  static override styles = css`
    :host {
      display: inline-flex;
      align-items: center;
      gap: var(--space-2);
      max-width: 100%;
      font-size: 1rem;
      color: var(--color-action);
    }
    b {
      font-variant-numeric: tabular-nums;
    }
    input {
      flex: 1;
      min-width: 0;
      accent-color: var(--color-action);
    }
    span {
      color: var(--color-text-soft);
      font-size: var(--text-s);
      font-variant-numeric: tabular-nums;
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-sound': Sound
  }
}
