import { type CSSResultGroup, css, html, LitElement, nothing } from 'lit'
import { property, query } from 'lit/decorators.js'
import type { Topic } from '../../shared/records'
import { text } from '../../shared/texts'
import './bell'
import { controls } from '../widgets/controls/controls'
import '../widgets/signs/dots'
import '../widgets/layout/header'
import type { Header } from '../widgets/layout/header'
import '../widgets/layout/message'
import type { Failed } from '../widgets/layout/message'
import { nameLanguage } from '../widgets/topics/name-language'
import '../widgets/topics/topic-picture'

/** Styles for views whose parts scroll separately and use the full width. */
export const edgeToEdge = css`
  main {
    --end-room: 0px;
    overflow: hidden;
    padding: 0;
  }
  main > * {
    max-width: none;
  }
`

/** Styles for screens that mainly consist of cards. */
export const cardScreen = css`
  :host {
    --page-width: var(--cards-width);
  }
`

/**
 * Base class for the views of screens: a header, scrolling content and a fixed footer. Subclasses
 * render their properties and fire events; they contain no logic.
 */
export abstract class View extends LitElement {
  declare readonly tells: Header['tells'] & Failed['tells']

  @property() heading = ''
  @property() subheading = ''
  /** Shows the picture of this topic beside the heading. */
  @property({ attribute: false }) emblem?: Topic
  /** The state of the activity's `loadData`. */
  @property() state: 'loading' | 'ready' | 'failed' = 'loading'
  /** The placeholder of the search field; without it there is no search. */
  @property() searchFor?: string

  /** Shows a dot on the menu button. */
  @property({ type: Boolean }) menuHasNews = false

  /** Screens without a back button have a menu button. */
  protected hasBack = true

  /** Whether the header has a button for notices. */
  protected hasBell = true

  /** Set if the content has no controls, so that it can be scrolled with the keyboard. */
  protected isText = false

  @query('app-header') private header?: Header
  @query('main') private scroller!: HTMLElement

  protected abstract content(): unknown

  protected footer(): unknown {
    return nothing
  }

  /** Buttons on the right side of the header. */
  protected actions(): unknown {
    return nothing
  }

  /** What screen readers say as soon as it is known or changes, wherever the learner is. */
  protected announcement(): unknown {
    return nothing
  }

  /** Shown while the data is loading. */
  protected waiting(): unknown {
    return html`<div class="waiting" role="status">
      <app-dots></app-dots>${text('loading')}
    </div>`
  }

  protected override render() {
    const { state } = this
    return html`
      <app-header
        role="banner"
        .heading=${this.heading}
        .headingLanguage=${this.emblem?.name === this.heading ? nameLanguage(this.emblem) : nothing}
        .subheading=${this.subheading}
        .searchFor=${this.searchFor}
        ?back=${this.hasBack}
        ?menu=${!this.hasBack}
        ?news=${this.menuHasNews}
      >
        ${this.emblem ? html`<app-topic-picture slot="emblem" .topic=${this.emblem}></app-topic-picture>` : nothing}
        ${this.actions()}
        ${this.hasBell ? html`<app-bell></app-bell>` : nothing}
      </app-header>
      <p class="said" role="status">${this.announcement()}</p>
      <main aria-label=${this.heading}>
        ${state === 'ready' ? this.content() : state === 'failed' ? html`<app-failed></app-failed>` : this.waiting()}
      </main>
      <footer>${state === 'ready' ? this.footer() : nothing}</footer>
    `
  }

  /** Focuses the content, so that screen readers announce the new screen and the keyboard scrolls it. */
  protected override firstUpdated() {
    const { scroller } = this
    scroller.tabIndex = this.isText ? 0 : -1
    scroller.focus({ preventScroll: true })
    if (this.isText) return
    scroller.addEventListener('blur', () => scroller.removeAttribute('tabindex'), { once: true })
  }

  /** What the learner searches for; empty if there is no search. */
  get searchWords() {
    return this.header?.words ?? ''
  }

  /** Repeats a search, without opening the keyboard. */
  async searchAgain(words: string) {
    await this.updateComplete
    this.header!.searching = true
    this.header!.search(words)
  }

  /** Returns whether a search was open. */
  endSearch() {
    if (!this.header?.searching) return false
    this.header.endSearch()
    return true
  }

  get scrollPosition() {
    return this.scroller?.scrollTop ?? 0
  }

  /** Waits until nested elements have been rendered, too, so that their heights are known. */
  protected async layout() {
    await this.updateComplete
    await new Promise(requestAnimationFrame)
  }

  async scrollBackTo(position: number) {
    await this.layout()
    this.scroller.scrollTop = position
  }

  static override styles: CSSResultGroup = [
    controls,
    css`
      :host {
        display: flex;
        flex-direction: column;
        height: 100dvh;
        background: var(--color-page);
        animation: enter var(--calm) var(--ease);
      }
      @keyframes enter {
        from {
          opacity: 0;
        }
      }
      main {
        flex: 1;
        min-height: 0;
        overflow: hidden auto;
        overscroll-behavior: contain;
        padding: var(--space-4) var(--side);
      }
      /*
       * Without a footer, adds space so that the end of the content isn't hidden by system bars and
       * banners.
       */
      main:has(+ footer:empty)::after {
        display: block;
        height: var(--end-room, var(--safe-bottom));
        content: "";
      }
      main:focus-visible {
        outline: 0;
      }
      main > * {
        max-width: var(--page-width);
        margin-inline: auto;
      }
      footer {
        flex: none;
        padding: var(--space-3) var(--side) calc(var(--space-3) + var(--safe-bottom));
        border-top: 1px solid var(--color-line);
        background: var(--color-surface);
      }
      footer:empty {
        display: none;
      }
      .waiting {
        display: grid;
        justify-items: center;
        gap: var(--space-4);
        padding: var(--space-7) var(--space-4);
        color: var(--color-text-soft);
        text-align: center;
      }
    `,
  ]
}
