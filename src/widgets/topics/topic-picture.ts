/*
 * Turns the look of a topic, as given by `lookOf`, into custom properties on an element and into a
 * picture with a letter as fallback. The properties are inherited, also into shadow roots, so a
 * host toned once colours everything inside it. `TopicPicture` tones itself as well and therefore
 * works in places without a toned parent.
 */
import { css, html, LitElement, nothing, type PropertyValues } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { firstLetter, lookOf } from '../../../shared/learning/topic-look'
import type { Topic } from '../../../shared/records'
import { pictureAddress } from '../../core/picture-address'

/**
 * Only these fields are needed, so callers can pass something smaller than a whole topic.
 */
type Shown = Pick<Topic, 'avatar' | 'courseId' | 'id' | 'name'>

/** Gives an element, and everything inside it, the colour of the topic's subject. */
export function useTone({ style }: HTMLElement, topic: Shown) {
  // A colour called `blue` would need `--blue`, `--blue-soft` and `--blue-deep` in the palette,
  // since all three names are built from it.
  const { color } = lookOf(topic)
  style.setProperty('--subject', `var(--${color})`)
  style.setProperty('--subject-soft', `var(--${color}-soft)`)
  style.setProperty('--subject-deep', `var(--${color}-deep)`)
}

/** Lets short questions inside an element stand below the topic's picture. */
export function usePicture({ style }: HTMLElement, topic: Shown) {
  // The address is made absolute, because a relative `url()` in a custom property may be resolved
  // against the stylesheet that uses it. `JSON.stringify` adds the quotes, so brackets or spaces
  // in the address don't end the `url()`.
  const { picture } = lookOf(topic)
  const { href } = new URL(pictureAddress(picture), document.baseURI)
  style.setProperty('--topic-picture', picture && `url(${JSON.stringify(href)})`)
  style.setProperty('--topic-picture-display', picture && 'block')
  style.setProperty('--has-topic-picture', picture && '1')
}

/**
 * The picture of a topic, or its first letter if there is none. `font-size` sets the size. A finished
 * topic wears a crown.
 */
@customElement('app-topic-picture')
export class TopicPicture extends LitElement {
  /**
   * Has to be set before the first drawing, which reads it without a check.
   */
  @property({ attribute: false }) topic!: Shown
  @property({ type: Boolean }) crowned = false

  /** The address that couldn't be loaded. */
  @state() private missing?: string

  protected override willUpdate(changed: PropertyValues<this>) {
    if (changed.has('topic')) useTone(this, this.topic)
  }

  /**
   * Remembers the failed address instead of a flag, so a new topic with another picture is tried
   * again.
   */
  protected override render() {
    const { picture } = lookOf(this.topic)
    const isShown = picture && picture !== this.missing
    return html`${
      isShown
        ? html`<img alt="" src=${pictureAddress(picture)} @error=${() => {
            this.missing = picture
          }} />`
        : html`<span aria-hidden="true">${firstLetter(this.topic.name)}</span>`
    }${this.crowned ? html`<img class="crown" alt="" src=${pictureAddress('images/icon/crown.svg')} />` : nothing}`
  }

  /**
   * Everything is in `em`: a font size of 40px gives a square of 40px and a letter of 24px.
   */
  static override styles = css`
    :host {
      position: relative;
      display: inline-grid;
      flex: none;
      place-items: center;
      width: 1em;
      height: 1em;
    }
    img {
      display: block;
      width: 100%;
      height: 100%;
      object-fit: contain;
    }
    span {
      display: grid;
      place-items: center;
      width: 100%;
      height: 100%;
      border-radius: 28%;
      background: var(--letter-back, var(--subject-deep));
      color: var(--color-text);
      font-size: 0.6em;
      font-weight: var(--weight-bold);
      line-height: 1;
    }
    .crown {
      position: absolute;
      top: -0.3em;
      right: -0.16em;
      width: 0.54em;
      height: 0.46em;
      transform: rotate(14deg);
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-topic-picture': TopicPicture
  }
}
