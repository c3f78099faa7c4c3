/*
 * A bar for writing, with buttons for emoticons, pictures and sending. The text lives in `value`,
 * which typing and the emoticons both change. Nothing is sent from here: send() tells the owner
 * the text, and the owner has to clear `value` afterwards. The emoticons open below the bar and
 * close when the text field gets the focus.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { longestEntry } from '../../../shared/people/checks'
import { text } from '../../../shared/texts'
import { pictureAddress } from '../../core/picture-address'
import { displayName, userId } from '../../core/session'
import { keyboard } from '../../device/keyboard'
import { controls } from '../../widgets/controls/controls'
import { isEnter } from '../../widgets/controls/enter-key'
import { offeredEmoticons } from './emoticon-codes'
import '../../widgets/controls/icon-button'
import '../../widgets/people/portrait'
import { tell } from '../../widgets/tell'
import '../../widgets/controls/text-field'

/** The text field for comments and messages. Fires `input` when `value` changes. */
@customElement('app-composer')
export class Composer extends LitElement {
  /**
   * `send` carries the text as typed, without trimming. `send-picture` is a mere request, and
   * choosing the picture is up to the listener.
   */
  declare readonly tells: { send: string; 'send-picture': undefined }

  @property() value = ''
  @property() placeholder = text('writeComment')
  /** Shows the learner's picture, where others see the text with it. */
  @property({ type: Boolean }) signed = false
  /** For longer texts: Enter starts a new line, and only the button sends. */
  @property({ type: Boolean }) long = false

  @state() private hasEmoticons = false
  /**
   * The time of the last sending with text, in milliseconds. It is no state, as nothing drawn
   * depends on it.
   */
  private sentAt = 0

  /**
   * Lit calls the listeners with this element as `this`, so the methods can be passed without
   * binding.
   */
  protected override render() {
    return html`<div class="bar">
        ${this.signed ? html`<app-portrait user-id=${userId()} name=${displayName()}></app-portrait>` : nothing}
        <app-icon-button
          icon=${this.hasEmoticons ? 'open' : 'smile'}
          label=${text(this.hasEmoticons ? 'hide' : 'emoticons')}
          about=${this.hasEmoticons ? text('emoticons') : ''}
          @click=${this.toggle}
        ></app-icon-button>
        <app-text-field
          rows="1"
          longest=${longestEntry}
          .value=${this.value}
          placeholder=${this.placeholder}
          @input=${this.typed}
          @keydown=${this.pressed}
          @focusin=${this.hideEmoticons}
        ></app-text-field>
        <app-icon-button
          icon="picture"
          label=${text('picture')}
          @click=${() => tell(this, 'send-picture')}
        ></app-icon-button>
        <app-icon-button
          class="send"
          icon="send"
          label=${text('send')}
          @click=${this.send}
        ></app-icon-button>
      </div>
      ${this.hasEmoticons ? this.choice() : nothing}`
  }

  /**
   * A code goes to the end of the text, not to the cursor: "Hi" and a code get a space between
   * them, while an empty text gets the code alone. The choice stays open, so several can be added
   * in a row.
   */
  private choice() {
    return html`<div class="choice" role="group" aria-label=${text('emoticons')}>
      ${offeredEmoticons.map(
        ({ code, name, picture }) => html`<button
          title=${code}
          lang="en"
          aria-label=${name}
          @click=${() => this.change([this.value, code].filter(Boolean).join(' '))}
        >
          <img src=${pictureAddress(picture)} alt="" loading="lazy" />
        </button>`,
      )}
    </div>`
  }

  /** They come after the text field, which hides them again. So the keyboard goes on with the first one. */
  private async toggle() {
    this.hasEmoticons = !this.hasEmoticons
    keyboard.hide()
    // The buttons exist only after the next render. When the choice was closed instead, none is
    // found and the focus stays where it is.
    await this.updateComplete
    this.renderRoot.querySelector<HTMLElement>('.choice button')?.focus({ preventScroll: true })
  }

  private hideEmoticons() {
    this.hasEmoticons = false
  }

  private typed(event: Event) {
    this.value = (event.target as HTMLInputElement).value
  }

  /**
   * Setting `value` in code fires no event, so it is made here. The value comes first, because
   * listeners read it from the element.
   */
  private change(value: string) {
    this.value = value
    this.dispatchEvent(new Event('input'))
  }

  /** Shift+Enter always starts a new line, but phones don't have it. */
  private pressed(event: KeyboardEvent) {
    // With `long` or Shift the key keeps its usual effect, a new line.
    if (!isEnter(event) || this.long || event.shiftKey) return
    // Without this, Enter would also put a line break into the field.
    event.preventDefault()
    this.send()
  }

  private send() {
    // Blank text is told as well, except shortly after a sending. If a text goes out at 1000 ms
    // and the owner clears it, a tap at 1200 ms is dropped, but one at 1600 ms tells the blank
    // text. Text that isn't blank is never held back, so clearing it late lets a double tap send
    // it twice.
    const isEmpty = !this.value.trim()
    // The second tap of a double tap comes when the text has already been sent.
    if (isEmpty && Date.now() - this.sentAt < 500) return
    if (!isEmpty) this.sentAt = Date.now()
    tell(this, 'send', this.value)
  }

  /**
   * The text field may shrink below its content through `min-width: 0`; otherwise long words could
   * push the buttons out of the bar. In narrow containers `order: -1` and the full basis put it on
   * a line above the buttons. The field and the emoticons scroll within their own limits, so
   * neither can fill the screen.
   */
  static override styles = [
    controls,
    css`
      :host {
        display: block;
        padding: var(--space-2) var(--space-2) calc(var(--space-2) + var(--safe-bottom));
        border-top: 1px solid var(--color-line);
        background: var(--color-surface);
      }
      .bar,
      .choice {
        max-width: var(--page-width);
        margin-inline: auto;
      }
      .bar {
        display: flex;
        align-items: flex-end;
        gap: var(--space-1);
        user-select: none;
      }
      .bar app-icon-button {
        margin-bottom: 3px;
        color: var(--color-text-soft);
      }
      .bar app-portrait {
        align-self: center;
        font-size: 0.75rem;
      }
      /* Leaves the space to the text. */
      @media (width < 23rem) {
        .bar app-portrait {
          display: none;
        }
      }
      .bar .send {
        color: var(--color-action);
      }
      app-text-field {
        --field-space: var(--space-3);
        flex: 1;
        min-width: 0;
        max-height: 30dvh;
        overflow: auto;
      }
      /* With large text on a phone, the text has its own line. */
      @container (max-width: 14rem) {
        .bar {
          flex-wrap: wrap;
          justify-content: space-between;
        }
        app-text-field {
          order: -1;
          flex-basis: 100%;
        }
      }
      .choice {
        display: grid;
        grid-template-columns: repeat(auto-fill, minmax(var(--touch), 1fr));
        max-height: 30dvh;
        margin-top: var(--space-2);
        overflow: hidden auto;
        overscroll-behavior: contain;
      }
      .choice button {
        display: grid;
        place-items: center;
        height: var(--touch);
        border-radius: var(--radius-s);
      }
      .choice button:active {
        background: var(--color-sunken);
      }
      img {
        width: 26px;
        height: 26px;
      }
    `,
  ]
}

/**
 * The tag here must be the one given to the decorator, or typed lookups would name an element that
 * isn't registered.
 */
declare global {
  interface HTMLElementTagNameMap {
    'app-composer': Composer
  }
}
