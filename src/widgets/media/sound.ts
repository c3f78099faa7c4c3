import { css, html, LitElement, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { formatMinutesSeconds } from '../../../shared/basics/day'
import { LanguageId } from '../../../shared/records/codes'
import { capital, text } from '../../../shared/texts'
import { type Heard, player } from '../../data/media/player'
import { network } from '../../device/network'
import { isServiceThere } from '../../remote'
import '../signs/dots'
import '../controls/icon-button'
import { toast } from '../dialogs/toast'

/** The time to look at the question before the countdown starts. */
const lookMs = 500

/** Whether the learner was told that the device has no voice, for texts that begin without a tap. */
let hasToldOnce = false

/** English texts have recordings, which need the network unless they were downloaded. */
export async function whyNotHeard(heard: Heard) {
  const isRecorded = 'sound' in heard || heard.languageId === LanguageId.english
  if (isRecorded && !(network.isOnline && (await isServiceThere()))) {
    return `${text('soundNeedsInternet')} ${text('downloadHelps', text('downloadMedia'))}`
  }
  return text('sound' in heard ? 'soundNotPlayed' : 'readInstead')
}

/**
 * Plays a recording or speaks a text when tapped, and pauses on the next tap. Recordings have a slider
 * for the position.
 */
@customElement('app-sound')
export class Sound extends LitElement {
  @property({ attribute: false }) heard!: Heard
  /** Seconds until the recording starts automatically. */
  @property({ type: Number }) countdown = 0
  /** Speaks without a tap. */
  @property({ type: Boolean }) autoplay = false
  /** Shows only the button, without the slider. */
  @property({ type: Boolean }) brief = false

  @state() private isPlaying = false

  private run?: object
  private autoplayTimer?: ReturnType<typeof setTimeout>
  private readonly refresh = () => this.isPlaying && this.requestUpdate()

  protected override render() {
    const status = this.isPlaying ? player.status : undefined
    const { countdown = 0, duration = 0, position = 0, state } = status ?? {}
    const isPaused = state === 'paused'
    const isText = !('sound' in this.heard)
    const canPause = state === 'playing' && !isText
    return html`<app-icon-button
        icon=${isPaused ? 'play' : canPause ? 'pause' : 'sound'}
        label=${text(canPause ? 'pause' : 'listen')}
        .pressed=${this.isPlaying && !isPaused}
        @click=${this.tap}
      ></app-icon-button>
      ${countdown > 0 ? html`<span>${capital(text('startsIn', text('seconds', countdown)))}</span>` : nothing}
      ${state === 'loading' || (state === 'counting' && !countdown) ? html`<app-dots></app-dots>` : nothing}
      ${
        duration > 0 && !this.brief && !isText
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
    // A question that was answered meanwhile is silent.
    const mustPlay = () => this.countdown > 0 || this.autoplay
    const playAlone = () => mustPlay() && this.play(this.countdown, true)
    if (mustPlay()) this.autoplayTimer = setTimeout(playAlone, lookMs)
  }

  /** Stops the sound when the question is gone. */
  override disconnectedCallback() {
    super.disconnectedCallback()
    clearTimeout(this.autoplayTimer)
    player.removeEventListener('change', this.refresh)
    if (this.isPlaying) player.stop()
  }

  private tap(event: Event) {
    // The button may be on a card that turns over when it is tapped.
    event.stopPropagation()
    clearTimeout(this.autoplayTimer)
    const { state } = player.status
    if (!this.isPlaying || state === 'counting') void this.play()
    else if ('sound' in this.heard && state !== 'loading') player.toggle()
    else player.stop()
  }

  private async play(countdown = 0, isUntapped = false) {
    const run = {}
    this.run = run
    this.isPlaying = true
    const ending = await player.play(this.heard, countdown)
    if (this.run !== run) return
    this.isPlaying = false
    // Some browsers don't play sounds before the first tap. This is no error: the learner can tap the
    // button.
    if (ending !== 'failed' || countdown || (isUntapped && hasToldOnce)) return
    hasToldOnce ||= isUntapped
    toast(await whyNotHeard(this.heard))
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
