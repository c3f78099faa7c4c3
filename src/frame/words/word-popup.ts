/*
 * Draws a highlighted copy of the word over the original and a box with its translation nearby.
 * The owner fills in the properties and may set `meanings` later; each render is followed by
 * `updated`, which measures the box and places it. While connected, listeners on the window remove
 * the element again, and leaving the document ends them.
 */
import { css, html, LitElement } from 'lit'
import { customElement, property, query } from 'lit/decorators.js'
import { text } from '../../../shared/texts'
import { tagOf } from '../../../shared/texts/languages'
import { settings } from '../../core/settings'
import { controls } from '../../widgets/controls/controls'
import '../../widgets/signs/dots'

const gap = 8

/** Shows the translation next to a word until the learner taps elsewhere. */
@customElement('app-word-popup')
export class WordPopup extends LitElement {
  @property() word = ''
  /** The language of the word. */
  @property({ attribute: false }) language?: number
  /** Undefined while loading; empty if there is no translation. */
  @property({ attribute: false }) meanings?: readonly string[]
  /** The position and font of the word on the screen. */
  @property({ attribute: false }) place!: DOMRect
  @property() font = ''

  @query('.box') private box!: HTMLElement

  /**
   * An aborted signal can't be renewed, so a popup works for one stay in the document; a further
   * word needs a new one.
   */
  private readonly life = new AbortController()

  protected override render() {
    const { left, top, width, height } = this.place
    return html`<span
        class="word"
        aria-hidden="true"
        style="left: ${left}px; top: ${top}px; width: ${width}px; height: ${height}px; font: ${this.font}; line-height: ${height}px"
        >${this.word}</span
      >
      <div class="box" role="status">
        <b lang=${tagOf(this.language)}>${this.word}</b>
        ${this.meanings ? html`<p lang=${tagOf(settings().nativeLangId)}>${this.meanings.join(', ') || text('noDataFound')}</p>` : html`<app-dots></app-dots>`}
      </div>`
  }

  /** Positions the popup below the word, or above it if there is no space, within the screen. */
  protected override updated() {
    const { box, place } = this
    const { width, height } = box.getBoundingClientRect()
    const below = place.bottom + gap
    // With a window 800 high, a word from 676 to 700 and a box of 120, the box would end at 828
    // below the word, past 792, so its top goes to 548. If there is no room above either, it stays
    // below.
    const isBelow = below + height < innerHeight - gap || place.top < height + 2 * gap
    // The left gap wins if the box is too wide for the window.
    const left = Math.max(gap, Math.min(place.left, innerWidth - width - gap))
    box.style.left = `${left}px`
    box.style.top = `${isBelow ? below : place.top - gap - height}px`
  }

  override connectedCallback() {
    super.connectedCallback()
    const { signal } = this.life
    // The `||` removes the popup only for events from outside it, so touching the box keeps it
    // open.
    const close = (event: Event) => event.composedPath().includes(this) || this.remove()
    addEventListener('pointerdown', close, { signal, capture: true })
    // The place was measured before opening, so after scrolling the copy would no longer cover its
    // word.
    addEventListener('scroll', close, { signal, capture: true })
    // `WordList` stops Escape from reaching the window while it has the focus; its `close` event
    // takes over there.
    addEventListener('keydown', event => event.key === 'Escape' && this.remove(), { signal })
  }

  override disconnectedCallback() {
    super.disconnectedCallback()
    this.life.abort()
  }

  static override styles = [
    controls,
    css`
      :host {
        inset: 0;
        width: auto;
        height: auto;
        margin: 0;
        padding: 0;
        border: 0;
        background: none;
        pointer-events: none;
      }
      .word,
      .box {
        position: fixed;
      }
      .word {
        border-radius: 3px;
        background: var(--color-dark);
        box-shadow: 0 0 0 3px var(--color-dark);
        color: #fff;
        white-space: nowrap;
      }
      .box {
        min-width: 70px;
        max-width: min(20rem, 100vw - 16px);
        padding: var(--space-3) var(--space-4);
        border-radius: var(--radius-m);
        background: var(--color-dark);
        box-shadow: var(--shadow-3);
        color: #fff;
        overflow-wrap: anywhere;
        pointer-events: auto;
      }
      b {
        font-size: var(--text-l);
      }
      p {
        margin: var(--space-1) 0 0;
        font-size: var(--text-l);
      }
      app-dots {
        margin-top: var(--space-2);
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-word-popup': WordPopup
  }
}
