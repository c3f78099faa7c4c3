import { css, html, LitElement, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { ui } from '../../../core/ui'
import { player } from '../../../data/media/player'
import { recordings } from '../../../data/media/recordings'
import { recorder } from '../../../device/recorder'
import type { Id } from '../../../model/records/fields'
import { text } from '../../../texts'
import '../../../widgets/controls/icon-button'
import { whyNotHeard } from '../../../widgets/media/sound'

/** Records and plays the learner's voice. Shows nothing if there is no microphone. */
@customElement('app-voice')
export class Voice extends LitElement {
  @property({ attribute: false }) cardId!: Id
  /** A recording that came with the card. It is played until the learner makes their own. */
  @property() given = ''

  @state() private canRecord = false
  @state() private recording?: AbortController
  @state() private address?: string
  @state() private isPlaying = false

  protected override render() {
    const { address, canRecord, isPlaying, recording } = this
    return html`${
      canRecord
        ? html`<app-icon-button
            class=${recording ? 'on' : ''}
            icon=${recording ? 'stop' : 'record'}
            label=${text(recording ? 'stopRecording' : 'record')}
            @click=${recording ? this.stop : this.record}
          ></app-icon-button>`
        : nothing
    }
    ${
      address && !recording
        ? html`<app-icon-button
            icon=${isPlaying ? 'pause' : 'replay'}
            label=${text(isPlaying ? 'pause' : 'playRecording')}
            @click=${this.play}
          ></app-icon-button>`
        : nothing
    }`
  }

  protected override firstUpdated() {
    const look = async () => {
      this.canRecord = await recorder.isHere()
    }
    for (const load of [() => this.find(), look]) load().catch(console.warn)
  }

  private async find() {
    this.address = (await recordings.find(this.cardId)) || this.given
  }

  override disconnectedCallback() {
    super.disconnectedCallback()
    this.stop()
    if (this.isPlaying) player.stop()
  }

  private async record() {
    const recording = new AbortController()
    this.recording = recording
    player.stop()
    try {
      const heard = await recorder.record(recording.signal)
      // The recording is empty if the learner left before the microphone was allowed.
      if (heard.size) await recordings.save(this.cardId, heard)
      await this.find()
    } catch (error) {
      console.warn(error)
      ui.toast(text('microphoneFailed'))
    }
    this.recording = undefined
  }

  private stop() {
    this.recording?.abort()
  }

  private async play() {
    if (this.isPlaying) return player.stop()
    this.isPlaying = true
    const heard = { sound: this.address! }
    const ending = await player.play(heard)
    this.isPlaying = false
    if (ending === 'failed') ui.toast(whyNotHeard(heard))
  }

  static override styles = css`
    :host {
      display: contents;
    }
    .on {
      color: var(--color-wrong-text);
      animation: pulse 1.2s infinite alternate;
    }
    @keyframes pulse {
      to {
        opacity: 0.5;
      }
    }
    @media (prefers-reduced-motion: reduce) {
      .on {
        animation: none;
      }
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-voice': Voice
  }
}
