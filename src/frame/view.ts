import { type CSSResultGroup, css, html, LitElement, nothing } from 'lit'
import { property, query } from 'lit/decorators.js'
import { text } from '../texts'
import './bell'
import { controls } from '../widgets/controls/controls'
import '../widgets/signs/dots'
import '../widgets/layout/header'
import type { Header } from '../widgets/layout/header'
import '../widgets/layout/message'
import type { Failed } from '../widgets/layout/message'
import { tell } from '../widgets/tell'

/** For a view whose parts scroll by themselves and reach from edge to edge. */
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

/**
 * Base of the view of a screen: a header over content that scrolls, and a footer that stays.
 * A subclass shows what its properties say and tells what was tapped.
 */
export abstract class View extends LitElement {
  declare readonly tells: Header['tells'] & Failed['tells']

  @property() heading = ''
  @property() subheading = ''
  /** The activity's `loadData` runs, has ended, or has failed. */
  @property() state: 'loading' | 'ready' | 'failed' = 'loading'
  /** What can be searched here; without it the header has no search. */
  @property() searchFor?: string

  /** A dot on the menu: something there waits to be seen. */
  @property({ type: Boolean }) menuHasNews = false

  /** A screen without a way back has the menu instead. */
  protected hasBack = true

  /** Where nothing may distract, the notices wait. */
  protected hasBell = true

  /** There is only something to read, so keys scroll the content itself. */
  protected isText = false

  @query('main') private scroller!: HTMLElement

  protected abstract content(): unknown

  protected footer(): unknown {
    return nothing
  }

  /** Buttons at the right of the header. */
  protected actions(): unknown {
    return nothing
  }

  /** Shown until the data is there. */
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
        .subheading=${this.subheading}
        .searchFor=${this.searchFor}
        ?back=${this.hasBack}
        ?menu=${!this.hasBack}
        ?news=${this.menuHasNews}
      >
        ${this.actions()}
        ${this.hasBell ? html`<app-bell></app-bell>` : nothing}
      </app-header>
      <main aria-label=${this.heading}>
        ${state === 'ready' ? this.content() : state === 'failed' ? html`<app-failed></app-failed>` : this.waiting()}
      </main>
      <footer>${state === 'ready' ? this.footer() : nothing}</footer>
    `
  }

  /** Says where the learner is now, and lets keys scroll the screen at once. */
  protected override firstUpdated() {
    const { scroller } = this
    scroller.tabIndex = -1
    scroller.focus({ preventScroll: true })
    const letGo = () => {
      if (this.isText) scroller.tabIndex = 0
      else scroller.removeAttribute('tabindex')
    }
    scroller.addEventListener('blur', letGo, { once: true })
  }

  /** Returns whether there was a search to end. */
  endSearch() {
    const header = this.renderRoot.querySelector('app-header')
    if (!header?.searching) return false
    header.searching = false
    tell(this, 'search', '')
    return true
  }

  get scrollPosition() {
    return this.scroller?.scrollTop ?? 0
  }

  /** Ends when the elements inside have their heights too, before anything of it is painted. */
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
        padding: var(--space-4);
      }
      /* Where nothing stays below, the end of the content has to come up from behind bars and banners. */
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
        padding: var(--space-3) var(--space-4) calc(var(--space-3) + var(--safe-bottom));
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
