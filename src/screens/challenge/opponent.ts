/*
 * Draws one selectable tile: the slotted picture or button, a name, an optional small line and a
 * check mark if chosen. It keeps no state of its own and doesn't toggle itself. A tap reaches the
 * parent as a normal click, and the parent then sets `chosen`.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { controls, wholeRow } from '../../widgets/controls/controls'
import { fitWords, longestWord } from '../../widgets/layout/fit-words'
import '../../widgets/signs/icons'

/** A tile for somebody who can be challenged, with a portrait in its slot. Listen to `click`. */
@customElement('app-opponent')
export class Opponent extends LitElement {
  @property() name = ''
  @property() text = ''
  /**
   * Reflected to an attribute, because the `:host([chosen])` styles depend on it.
   */
  @property({ type: Boolean, reflect: true }) chosen = false

  /**
   * The name and the small text lie inside a real button, so the tile can be reached by keyboard,
   * and `aria-pressed` says whether it is chosen. Slotted content stays outside that button, since
   * a button must not contain another one.
   */
  protected override render() {
    return html`<slot></slot>
      <button class="main" aria-pressed=${this.chosen}>
        <span class="fits" style=${longestWord(this.name)}>${this.name}</span>
        ${this.text ? html`<small>${this.text}</small>` : nothing}
      </button>
      ${this.chosen ? html`<app-icon name="check"></app-icon>` : nothing}`
  }

  /**
   * Without `--opponent-height` from outside, a tile is at least 9.5rem high. The host is a
   * container for size queries, so its content can be fitted to the width of the tile and not of
   * the screen. The check mark ignores the pointer, or it would catch taps meant for the tile.
   */
  static override styles = [
    controls,
    wholeRow,
    fitWords,
    css`
      :host {
        --avatar-size: 4rem;
        position: relative;
        display: flex;
        flex-direction: column;
        align-items: center;
        justify-content: center;
        gap: var(--space-2);
        container-type: inline-size;
        min-height: var(--opponent-height, 9.5rem);
        padding: var(--space-3) var(--space-2);
        border-radius: var(--radius-l);
        background: var(--color-surface);
        box-shadow: var(--shadow-1);
      }
      :host([chosen]) {
        background: var(--color-theme-soft);
        box-shadow: 0 0 0 3px var(--color-action);
      }
      /* A button lies above that of the whole tile. */
      ::slotted(app-icon-button) {
        position: relative;
        z-index: 1;
        display: grid;
        place-items: center;
        width: var(--avatar-size);
        height: var(--avatar-size);
        border-radius: 50%;
        background: var(--color-theme-soft);
        color: var(--color-action);
      }
      :host([chosen]) ::slotted(app-icon-button) {
        background: var(--color-surface);
      }
      .main {
        display: grid;
        width: 100%;
        line-height: var(--line-tight);
        text-align: center;
      }
      span {
        --largest: 1em;
        --smallest: 11px;
        font-weight: var(--weight-bold);
        overflow-wrap: anywhere;
      }
      small {
        overflow: hidden;
        color: var(--color-text-soft);
        font-size: var(--text-s);
        text-overflow: ellipsis;
      }
      app-icon {
        position: absolute;
        top: var(--space-2);
        right: var(--space-2);
        padding: 4px;
        border-radius: 50%;
        background: var(--color-action);
        color: #fff;
        pointer-events: none;
      }
    `,
  ]
}

/**
 * Lets TypeScript know the class behind the tag name.
 */
declare global {
  interface HTMLElementTagNameMap {
    'app-opponent': Opponent
  }
}
