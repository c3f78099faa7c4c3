/*
 * Draws a bar that shows either the heading, with an optional line below, or a search field in its
 * place. `searching` chooses between them, and `words` holds the text of the field. Typing and
 * closing the field both end in `search`, which stores the text and fires the event, so listeners
 * get an empty text when the search is over. The back and menu buttons just fire their events, and
 * the screen around the bar has to act on them.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { text } from '../../../shared/texts'
import { controls } from '../controls/controls'
import { noteChange } from '../controls/double-tap'
import { isEnter } from '../controls/enter-key'
import '../controls/icon-button'
import { tell } from '../tell'
import { cutLines } from './cut-lines'
import { fitWords, longestWord } from './fit-words'

/**
 * The bar at the top of a screen. Fires `back`, `menu` and, while the learner types, `search` with the
 * text. Further buttons can be slotted in, and a picture as `emblem`.
 */
@customElement('app-header')
export class Header extends LitElement {
  /**
   * Just a type, since `declare` creates no field at run time. It names the events fired through
   * `tell` and what they carry.
   */
  declare readonly tells: { back: undefined; menu: undefined; search: string }

  @property() heading = ''
  /** The language of the heading, if it isn't that of the app. */
  @property({ attribute: false }) headingLanguage: unknown = nothing
  /** A smaller line below the heading. */
  @property() subheading = ''
  /**
   * The back button stays during a search.
   */
  @property({ type: Boolean }) back = false
  /**
   * The menu button gives way to the field during a search.
   */
  @property({ type: Boolean }) menu = false
  /** Shows a dot on the menu button. */
  @property({ type: Boolean }) news = false
  /** The placeholder of the search field; without it there is no search. */
  @property() searchFor?: string
  /**
   * Setting this to false from outside keeps `words` and fires nothing; `endSearch` does both
   * steps. Setting it to true shows the field without focusing it.
   */
  @property({ type: Boolean }) searching = false
  /** The text in the search field. */
  @property() words = ''

  /**
   * `searchFor` is compared with `undefined`, so an empty string still gives a search button, but
   * no placeholder. One button both opens and closes the field, with its icon and label following
   * `searching`.
   */
  protected override render() {
    return html`<div class="bar">
      ${this.back ? this.button('back', text('back')) : nothing}
      ${this.menu && !this.searching ? this.button('menu', text('menu')) : nothing}
      <slot name="emblem" ?hidden=${this.searching}></slot>
      ${this.searching ? this.searchBox() : this.headings()}
      ${
        this.searchFor === undefined
          ? nothing
          : html`<app-icon-button
              icon=${this.searching ? 'close' : 'search'}
              label=${this.searching ? text('close') : text('search')}
              @click=${this.toggleSearch}
            ></app-icon-button>`
      }
      <slot ?hidden=${this.searching}></slot>
    </div>`
  }

  /**
   * While `headingLanguage` is `nothing`, Lit leaves out `lang`, and the heading inherits its
   * language. For "Irregular verbs", `--longest` is 9, so in 90px of room the font size is 145% of
   * 90px / 9 = 14.5px, unless `--largest` is smaller.
   */
  private headings() {
    return html`<div class="headings">
      <h1 class="cut fits" lang=${this.headingLanguage} style=${longestWord(this.heading)}>${this.heading}</h1>
      ${this.subheading ? html`<p>${this.subheading}</p>` : nothing}
    </div>`
  }

  /**
   * `name` serves as the icon and as the event, so a further name must be known as both. The back
   * button gets `false` for its dot even if there is `news`.
   */
  private button(name: 'back' | 'menu', label: string) {
    return html`<app-icon-button
      icon=${name}
      label=${label}
      .dot=${name === 'menu' && this.news}
      @click=${() => tell(this, name)}
    ></app-icon-button>`
  }

  /**
   * `.value` is set as a property, because the attribute no longer changes a field in which
   * someone has typed. Enter only takes the focus away, as each `input` event has already passed
   * the text on.
   */
  private searchBox() {
    return html`<h1 class="said">${this.heading}</h1>
      <input
      type="search"
      enterkeyhint="search"
      aria-label=${text('search')}
      placeholder=${this.searchFor ?? ''}
      .value=${this.words}
      @input=${(event: Event) => this.search((event.target as HTMLInputElement).value)}
      @keydown=${(event: KeyboardEvent) => {
        if (isEnter(event)) (event.target as HTMLInputElement).blur()
      }}
    />`
  }

  /**
   * Stores the text before firing, so that a listener reading `words` finds the new one. Called
   * from outside, it doesn't open the field.
   */
  search(words: string) {
    this.words = words
    tell(this, 'search', words)
  }

  /**
   * Fires `search` with an empty text even if no search was open.
   */
  endSearch() {
    this.searching = false
    this.search('')
  }

  private async toggleSearch() {
    // The other buttons make room for the search field, or return.
    noteChange()
    // Closing goes through `endSearch` to clear the text. Opening fires nothing until the learner
    // types.
    if (this.searching) this.endSearch()
    else this.searching = true
    // The field exists only after the render that `searching` has caused. After closing, no
    // `input` is found, and nothing gets the focus.
    await this.updateComplete
    this.renderRoot.querySelector('input')?.focus()
  }

  /**
   * The two container queries measure different things. The emblem lies outside `.headings`, so
   * its 23rem refer to a container around this element, while the 7rem for `h1` and `p` refer to
   * `.headings` itself, whose width shrinks with each button beside it.
   */
  static override styles = [
    controls,
    cutLines,
    fitWords,
    css`
      :host {
        display: block;
        flex: none;
        padding-top: var(--safe-top);
        background: var(--color-dark);
        color: var(--color-on-dark);
        --badge-edge: var(--color-dark);
      }
      .bar {
        display: flex;
        align-items: center;
        gap: var(--space-1);
        min-height: var(--header-height);
        padding: var(--space-1);
      }
      ::slotted([slot='emblem']) {
        box-sizing: content-box;
        margin-right: var(--space-2);
        padding: 5px;
        border-radius: 10px;
        background: var(--subject-soft);
        font-size: 26px;
      }
      /* The heading needs the room. */
      @container (max-width: 23rem) {
        ::slotted([slot='emblem']) {
          display: none;
        }
      }
      .headings {
        display: grid;
        grid-template-columns: minmax(0, 1fr);
        container-type: inline-size;
        flex: 1;
        min-width: 0;
      }
      .headings:first-child {
        padding-left: var(--space-3);
      }
      /* Long headings need two lines on a phone. */
      h1 {
        --largest: var(--text-m);
        --lines: var(--heading-lines, 2);
        text-align: left;
        unicode-bidi: plaintext;
        font-weight: var(--weight-bold);
        line-height: normal;
        --below: 0px;
      }
      p {
        margin: -0.5em 0;
        padding: 0.5em 0;
        overflow: hidden;
        white-space: nowrap;
        text-align: left;
        text-overflow: ellipsis;
        unicode-bidi: plaintext;
        color: var(--color-on-dark-soft);
        font-size: var(--text-s);
        font-weight: var(--weight-medium);
        line-height: var(--line-tight);
      }
      /* With large text, or beside many buttons. */
      @container (max-width: 7rem) {
        h1 {
          --largest: var(--text-s);
          --lines: var(--heading-lines, 3);
        }
        p {
          display: none;
        }
      }
      input {
        flex: 1;
        min-width: 0;
        height: var(--touch);
        margin-left: var(--space-2);
        padding: 0 var(--space-3);
        border: 0;
        border-radius: var(--radius-full);
        background: var(--color-dark-raised);
        color: inherit;
        font: inherit;
      }
      input::placeholder {
        color: var(--color-on-dark-soft);
        opacity: 1;
      }
      input::-webkit-search-cancel-button {
        display: none;
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-header': Header
  }
}
