/*
 * Turns a name from the table of pictures into inline SVG, which takes its size from the host and
 * so from the font size around it.
 */
import { css, html, LitElement } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { unsafeHTML } from 'lit/directives/unsafe-html.js'
import { pictures } from './pictures'

export type IconName = keyof typeof pictures
export const iconNames = Object.keys(pictures) as IconName[]

/** An icon in the size and colour of the surrounding text. It is hidden from screen readers. */
@customElement('app-icon')
export class Icon extends LitElement {
  @property() name?: IconName
  /**
   * Reflected because the style sheet selects on the attribute, which a plain property would not
   * set.
   */
  @property({ type: Boolean, reflect: true }) filled = false

  protected override render() {
    // The pictures are strings of markup, which Lit would otherwise show as text. Without a name
    // nothing is drawn.
    return this.name && html`${unsafeHTML(pictures[this.name])}`
  }

  override connectedCallback() {
    super.connectedCallback()
    this.setAttribute('aria-hidden', 'true')
  }

  static override styles = css`
    :host {
      display: inline-flex;
      flex: none;
      width: 1.5em;
      height: 1.5em;
    }
    svg {
      width: 100%;
      height: 100%;
      stroke-width: 1.9;
    }
    :host([filled]) svg {
      fill: var(--icon-fill, currentcolor);
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-icon': Icon
  }
}
