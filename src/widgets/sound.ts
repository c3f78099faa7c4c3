/*
 * Plays one sound through the player that is shared by the whole app. A tap starts it and waits
 * for its ending; meanwhile the player's change events make this element render again, which moves
 * the slider and the time. The element only remembers whether the playing sound is its own, while
 * duration and position are read from the player.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { type Heard, player } from '../data/media/player'
import { formatMinutesSeconds } from '../model/day'
import { text } from '../texts'
import './icon-button'
import { toast } from './toast'

/** A tap plays a recording or speaks a text, another one ends it. A recording can be moved along. */
@customElement('app-sound')
export class Sound extends LitElement {
  @property({ attribute: false }) heard!: Heard

  @state() private isPlaying = false

  protected override render() {
    // The status belongs to the shared player, so it is shown only while this element is the one
    // playing.
    const { duration, position } = player.status
    return html`<app-icon-button
        icon="sound"
        label=${text('play')}
        .pressed=${this.isPlaying}
        @click=${this.toggle}
      ></app-icon-button>
      ${
        this.isPlaying && duration > 0
          ? html`<input
                type="range"
                aria-label=${text('play')}
                max=${duration}
                .value=${String(position)}
                @click=${(event: Event) => event.stopPropagation()}
                @change=${this.move}
              />
              <span>${formatMinutesSeconds(position)} / ${formatMinutesSeconds(duration)}</span>`
          : nothing
      }`
  }

  /** A question that has gone is heard no longer. */
  override disconnectedCallback() {
    super.disconnectedCallback()
    // Without the check, removing a silent element would stop a sound that another one had
    // started.
    if (this.isPlaying) player.stop()
  }

  private async toggle(event: Event) {
    // The button lies on cards that turn over when they are tapped.
    event.stopPropagation()
    // Nothing is reset here: the first call is still waiting for the ending and tidies up when it
    // comes.
    if (this.isPlaying) return player.stop()
    // Lit doesn't watch the player's status. The function is kept in a constant because removing
    // the listener needs the same one.
    const update = () => this.requestUpdate()
    this.isPlaying = true
    player.addEventListener('change', update)
    const ending = await player.play(this.heard)
    player.removeEventListener('change', update)
    this.isPlaying = false
    if (ending === 'failed') toast(text('errorOccurred'))
  }

  private move(event: Event) {
    // The input gives its value as a string. It reports a change when the thumb is let go, so a
    // drag seeks once.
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
      accent-color: var(--color-theme);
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
