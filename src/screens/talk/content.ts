/*
 * Shows the body of one entry. `render` asks `imageOf` for a picture: if there is one, it goes
 * into a button and the entry's `content` is left out; if not, the text passes through `written`,
 * which puts in the emoticons.
 */
import { css, html, LitElement } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { mediaAddress } from '../../../shared/basics/media'
import { text } from '../../../shared/texts'
import { imageOf, type TalkEntry } from '../../data/people/talk'
import { controls } from '../../widgets/controls/controls'
import { written } from './emoticons'
import '../../widgets/media/picture'

/** The text or picture of an entry. A tap enlarges the picture. */
@customElement('app-entry-content')
export class EntryContent extends LitElement {
  @property({ attribute: false }) entry!: TalkEntry
  /** Whoever shows the entry then makes room. */
  @property({ type: Boolean, reflect: true, attribute: 'large' }) isLarge = false

  protected override render() {
    const image = imageOf(this.entry)
    if (!image) return html`<div dir="auto">${written(this.entry.content)}</div>`
    return html`<button
      aria-label=${text('picture')}
      aria-expanded=${this.isLarge}
      @click=${this.toggle}
    >
      <app-picture .src=${mediaAddress(image)}></app-picture>
    </button>`
  }

  /**
   * Flipping the reactive property is enough: Lit renders again, `aria-expanded` becomes true, and
   * the style rule for it raises `--picture-height` from 180px to the height of the viewport less
   * 200px. A second tap goes back.
   */
  private toggle() {
    this.isLarge = !this.isLarge
  }

  static override styles = [
    controls,
    css`
      :host {
        overflow-wrap: anywhere;
        white-space: pre-wrap;
      }
      /* Each line has a direction of its own. */
      div {
        unicode-bidi: plaintext;
      }
      button {
        display: block;
        white-space: normal;
      }
      app-picture {
        --picture-height: 180px;
        border-radius: var(--radius-s);
      }
      [aria-expanded='true'] app-picture {
        --picture-height: calc(100dvh - 200px);
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-entry-content': EntryContent
  }
}
