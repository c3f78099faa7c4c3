/*
 * Shows a picture in a frame of 5 to 3, cropped to fill it, or a lesson icon if the address is not
 * of an accepted kind.
 */
import { css, html, LitElement } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import '../../widgets/signs/icons'

/** The wide picture of a course or an article, or an icon if there is none. */
@customElement('app-cover')
export class Cover extends LitElement {
  @property() src = ''

  protected override render() {
    // Accepts `http:`, `https:` and inline image data. An empty string or a relative path such as
    // `/a.png` gives the icon.
    return /^(https?:|data:image\/)/.test(this.src)
      ? html`<img src=${this.src} alt="" />`
      : html`<app-icon name="lesson"></app-icon>`
  }

  static override styles = css`
    :host {
      display: grid;
      place-items: center;
      overflow: hidden;
      aspect-ratio: 40 / 24;
      background: var(--color-theme-soft);
      color: var(--color-action);
    }
    img {
      width: 100%;
      height: 100%;
      object-fit: cover;
    }
    app-icon {
      width: 30%;
      height: auto;
      max-width: 64px;
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-cover': Cover
  }
}
