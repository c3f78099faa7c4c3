/*
 * Shows the picture from the first address that loads, and until then the first letter of the name
 * or an icon. The counter `failures` is the index into the list from `avatarAddresses`: a loading
 * error raises it, and the next render gives the image the next address. Past the end of the list
 * there is no image and the letter stays.
 */
import { css, html, LitElement, nothing, type PropertyValues } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { colorOfPerson, firstLetter } from '../../../shared/learning/topic-look'
import { text } from '../../../shared/texts'
import { avatarAddresses } from './avatar-addresses'
import '../signs/icons'

/** A user's picture, or the first letter of the name. `font-size` sets the size. */
@customElement('app-avatar')
export class Avatar extends LitElement {
  /** The reference from the user's record: an address, an id in the social network or a file name. */
  @property() picture?: string
  @property() name = ''
  /** Gives the person's colour to the letter's background. */
  @property({ attribute: 'user-id' }) userId = ''

  @state() private failures = 0
  @state() private isShown = false

  protected override willUpdate(changed: PropertyValues<this>) {
    // An empty id sets an empty value, which removes the property, so the background falls back to
    // `--teal-deep`.
    if (changed.has('userId')) {
      const color = this.userId && `var(--${colorOfPerson(this.userId)}-deep)`
      this.style.setProperty('--person', color)
    }
    if (!changed.has('picture')) return
    // Without this, a new reference would start at the index where the last one stopped.
    this.failures = 0
    this.isShown = false
  }

  protected override render() {
    // An id of digits has two addresses, at 0 and 1; after two errors the index is 2 and the
    // result undefined. Without a picture it is undefined at once.
    const address = avatarAddresses(this.picture ?? '')[this.failures]
    const isNamed = this.name !== text('anonymous')
    const letter = isNamed && firstLetter(this.name)
    return html`
      ${this.isShown ? nothing : html`<span aria-hidden="true">${letter || html`<app-icon name="user"></app-icon>`}</span>`}
      ${
        address
          ? html`<img
              alt=""
              src=${address}
              ?data-shown=${this.isShown}
              @load=${() => {
                this.isShown = true
              }}
              @error=${() => {
                this.isShown = false
                this.failures++
              }}
            />`
          : nothing
      }
    `
  }

  /**
   * The image lies over the letter and is transparent until it has loaded. At a size of 40px the
   * letter gets 16px.
   */
  static override styles = css`
    :host {
      position: relative;
      display: inline-grid;
      flex: none;
      place-items: center;
      width: var(--avatar-size);
      height: var(--avatar-size);
      overflow: hidden;
      border-radius: 50%;
      background: var(--person, var(--teal-deep));
      color: var(--color-text);
      font-weight: var(--weight-bold);
      line-height: 1;
      user-select: none;
    }
    span {
      font-size: calc(var(--avatar-size) / 2.5);
    }
    img {
      position: absolute;
      inset: 0;
      width: 100%;
      height: 100%;
      object-fit: cover;
      opacity: 0;
    }
    [data-shown] {
      opacity: 1;
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-avatar': Avatar
  }
}
