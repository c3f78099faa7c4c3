/*
 * Renders a tab bar with its pages and keeps track of the selected one. A subclass passes its
 * pages to `pages` on each render; a `tab-selected` event changes `selected`, which renders again
 * and moves the `data-shown` mark. The scroll position is read from and written to the marked
 * page, not the view as a whole.
 */
import { css, html } from 'lit'
import { property, query } from 'lit/decorators.js'
import '../widgets/layout/tabs'
import type { Tab, Tabs } from '../widgets/layout/tabs'
import { edgeToEdge, View } from './view'

export interface ViewPage extends Tab {
  content: unknown
  /** Set if the content fills the page and scrolls by itself, like a chat. */
  fills?: boolean
}

/** A view with tabs at the bottom. Each page has its own scroll position. */
export abstract class PagedView extends View {
  /**
   * Only narrows the type: `declare` emits no field that would hide the inherited one.
   */
  declare readonly tells: View['tells'] & Tabs['tells']

  @property({ type: Number }) selected = 0

  /**
   * Looked up at each access, so it follows the mark after a change of tab.
   */
  @query('.page[data-shown]') private page?: HTMLElement

  protected pages(pages: readonly ViewPage[]) {
    return html`<app-tabs
      .tabs=${[...pages]}
      .selected=${this.selected}
      @tab-selected=${({ detail }: CustomEvent<number>) => {
        this.selected = detail
      }}
    >
      ${pages.map(
        ({ label, content, fills }, position) => html`<div
          class="page"
          role="tabpanel"
          aria-label=${label}
          ?data-shown=${position === this.selected}
        >
          ${fills ? content : html`<div class="column">${content}</div>`}
        </div>`,
      )}
    </app-tabs>`
  }

  /**
   * Is 0 before the first render, when there is no page yet.
   */
  override get scrollPosition() {
    return this.page?.scrollTop ?? 0
  }

  override async scrollBackTo(position: number) {
    // The page must be laid out first, since a `scrollTop` beyond the present content is cut off.
    await this.layout()
    if (this.page) this.page.scrollTop = position
  }

  static override styles = [
    View.styles,
    edgeToEdge,
    css`
      main {
        display: flex;
        flex-direction: column;
      }
      main > * {
        width: 100%;
      }
      .page {
        height: 100%;
        overflow: hidden auto;
        overscroll-behavior-y: contain;
      }
      .column {
        display: grid;
        grid-template-columns: minmax(0, 1fr);
        gap: var(--space-4);
        max-width: calc(var(--page-width) + 2 * var(--side));
        margin-inline: auto;
        padding: var(--space-4) var(--side);
      }
    `,
  ]
}
