/*
 * Lets the learner record a card's text and listen to the result. After the first update it looks
 * for a microphone and for an earlier recording, independently of each other. One button starts
 * and ends a recording: the AbortController in the state both tells that a recording is running
 * and carries the signal that ends it. What was heard is saved under the card's id and then looked
 * up again, which gives the address for the replay button.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import type { Id } from '../../../../shared/records/fields'
import { text } from '../../../../shared/texts'
import { ui } from '../../../core/ui'
import { player } from '../../../data/media/player'
import { recordings } from '../../../data/media/recordings'
import { recorder } from '../../../device/recorder'
import '../../../widgets/controls/button'
import '../../../widgets/controls/icon-button'
import '../../../widgets/signs/icons'
import { whyNotHeard } from '../../../widgets/media/sound'

/** Records and plays the learner's voice, or says that there is no microphone. */
@customElement('app-voice')
export class Voice extends LitElement {
  /**
   * Recordings are saved and found under this id. It has to be set before the first update, which
   * already looks for one.
   */
  @property({ attribute: false }) cardId!: Id
  /** A recording that came with the card. It is played until the learner makes their own. */
  @property() given = ''

  /** Undefined until it is known. The button's room is kept free meanwhile. */
  @state() private canRecord?: boolean
  @state() private recording?: AbortController
  /**
   * The learner's recording, or else the given one. The replay button is left out while this is
   * empty.
   */
  @state() private address?: string
  @state() private isPlaying = false

  protected override render() {
    const { address, canRecord, isPlaying, recording } = this
    // Lit calls the handlers with this element as `this`, so the methods can be passed without
    // binding them.
    return html`${
      canRecord !== false
        ? html`<app-button
            class=${canRecord ? '' : 'later'}
            look=${recording ? 'danger' : 'primary'}
            icon=${recording ? 'stop' : 'record'}
            @click=${recording ? this.stop : this.record}
            >${text(recording ? 'stopRecording' : 'record')}</app-button
          >`
        : html`<p><app-icon name="record"></app-icon>${text('noMicrophone')}</p>`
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
      // A failed check counts as having no microphone, so that the message appears instead of an
      // empty space.
      this.canRecord = await recorder.isHere().catch(() => false)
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
    // Set before waiting for the microphone, so that the button can already stop, and leaving the
    // page can abort.
    this.recording = recording
    // Otherwise the microphone could pick up what is being played.
    player.stop()
    try {
      const heard = await recorder.record(recording.signal)
      // The recording is empty if the learner left before the microphone was allowed.
      if (heard.size) await recordings.save(this.cardId, heard)
      // After an empty recording, this finds the earlier or the given one again.
      await this.find()
    } catch (error) {
      console.warn(error)
      ui.toast(text('microphoneFailed'))
    }
    // Reached after a failure too, since the error is caught above. Otherwise the button would
    // stay a stop button.
    this.recording = undefined
  }

  private stop() {
    this.recording?.abort()
  }

  private async play() {
    // A second tap only stops the player. The first call is still waiting for the ending and
    // resets isPlaying itself.
    if (this.isPlaying) return player.stop()
    this.isPlaying = true
    const heard = { sound: this.address! }
    const ending = await player.play(heard)
    this.isPlaying = false
    if (ending === 'failed') ui.toast(await whyNotHeard(heard))
  }

  static override styles = css`
    :host {
      display: flex;
      align-items: center;
      gap: var(--space-2);
      color: var(--color-action);
    }
    p {
      display: flex;
      flex: 1;
      align-items: center;
      justify-content: center;
      gap: var(--space-2);
      min-height: 56px;
      margin: 0;
      color: var(--color-text-soft);
      font-size: var(--text-s);
      line-height: var(--line-tight);
    }
    app-button {
      display: grid;
      flex: 1;
      min-height: 56px;
      font-size: var(--text-l);
    }
    .later {
      visibility: hidden;
    }
    [look='danger'] {
      animation: pulse 1.2s infinite alternate;
    }
    @keyframes pulse {
      to {
        opacity: 0.75;
      }
    }
    @media (prefers-reduced-motion: reduce) {
      [look='danger'] {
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
