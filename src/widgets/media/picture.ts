import { css, html, LitElement, nothing, type PropertyValues } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { text } from '../../../shared/texts'
import { keepMedia, mediaSource } from '../../data/media/files'
import '../signs/icons'
import { toast } from '../dialogs/toast'
import { tell } from '../tell'

/**
 * A picture that may come from the network. It is tried twice. Then an icon is shown if the device is
 * offline; if the picture doesn't exist, the element is hidden and fires `gone`.
 */
@customElement('app-picture')
export class Picture extends LitElement {
  declare readonly tells: { gone: undefined }

  @property() src = ''
  /** The address for the second attempt, if `src` is a copy on the device. */
  @property() original?: string
  @property() alt = ''
  /** For pictures in lists: shows nothing if the device is offline. */
  @property({ type: Boolean }) quiet = false

  /** The address of the copy on the device, if there is one, or else the original one. */
  @state() private address = ''
  @state() private tries = 0
  @state() private state: 'loading' | 'shown' | 'offline' | 'gone' = 'loading'

  protected override willUpdate(changed: PropertyValues<this>) {
    if (!changed.has('src')) return
    this.tries = 0
    this.state = this.src ? 'loading' : 'gone'
    this.address = ''
    void this.find(this.src)
  }

  private async find(src: string) {
    const address = await mediaSource(src)
    if (src === this.src) this.address = address
  }

  protected override render() {
    if (this.state === 'gone') return nothing
    if (this.state === 'offline') return html`<app-icon name="offline"></app-icon>`
    const address = this.tries === 0 ? this.address : (this.original ?? this.src)
    return html`<img
      class=${this.state}
      alt=${this.alt}
      src=${address || nothing}
      @load=${this.loaded}
      @error=${this.failed}
    />`
  }

  private loaded() {
    this.state = 'shown'
    keepMedia(this.src).catch(console.warn)
  }

  private failed(event: Event) {
    this.tries++
    if (this.tries === 1) {
      // Setting the same address again wouldn't load the picture again.
      if (!this.original || this.original === this.src) {
        ;(event.target as HTMLImageElement).src = this.src
      }
      return
    }
    const isGone = navigator.onLine || this.quiet
    this.state = isGone ? 'gone' : 'offline'
    if (isGone) tell(this, 'gone')
    else toast(text('imagesNeedInternet'), { long: true, position: 'centre' })
  }

  static override styles = css`
    :host {
      display: inline-grid;
      place-items: center;
      max-width: 100%;
    }
    img {
      display: block;
      max-width: 100%;
      max-height: var(--picture-height, 100%);
      border-radius: inherit;
      object-fit: contain;
    }
    .loading {
      min-width: min(64px, 100%);
      min-height: min(64px, var(--picture-height, 64px));
      border-radius: var(--radius-m);
      background: var(--color-sunken);
      animation: wait 1.2s ease-in-out infinite alternate;
    }
    app-icon {
      width: 40px;
      height: 40px;
      color: var(--color-text-soft);
    }
    @keyframes wait {
      to {
        opacity: 0.5;
      }
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-picture': Picture
  }
}
