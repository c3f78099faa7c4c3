/*
 * Splits the ids into pages and draws a page's rows once `cards` has an entry for every id in it.
 * Until then the page is an empty box of a computed height with an invisible marker inside. When
 * the marker comes into view, `cards-wanted` goes out with that page's ids; the owner loads them
 * and passes in a new `cards` map, which draws the list again.
 */
import { css, html, LitElement, type PropertyValues } from 'lit'
import { customElement, property, queryAll } from 'lit/decorators.js'
import { repeat } from 'lit/directives/repeat.js'
import type { Card } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { tell } from '../../widgets/tell'
import './question-row'
import type { QuestionRow } from './question-row'

const pageSize = 20

/** The ids whose cards must be loaded before the list is shown. */
export const firstPage = (ids: readonly Id[]) => ids.slice(0, pageSize)

/**
 * A list of questions that renders rows only when they are about to be visible, so that it stays fast
 * with thousands. Fires `cards-wanted` with the ids to load.
 */
@customElement('app-question-list')
export class QuestionList extends LitElement {
  declare readonly tells: QuestionRow['tells'] & { 'cards-wanted': readonly Id[] }

  @property({ attribute: false }) ids: readonly Id[] = []
  /** The loaded cards; undefined for cards that no longer exist. */
  @property({ attribute: false }) cards: ReadonlyMap<Id, Card | undefined> = new Map()
  @property({ attribute: false }) bookmarks: ReadonlySet<Id> = new Set()
  /** Set for tests, where answers are hidden until the question was answered. */
  @property({ type: Boolean }) secret = false

  @queryAll('.coming') private coming!: NodeListOf<HTMLElement>
  private pages: (readonly Id[])[] = []

  /**
   * A newly observed marker is reported even when it is out of view, hence the check. `updated`
   * observes the remaining markers anew, so listeners must cope with being asked for the same page
   * again.
   */
  private readonly watcher = new IntersectionObserver(entries => {
    for (const { isIntersecting, target } of entries) {
      const page = this.pages[Number((target as HTMLElement).dataset.page)]
      if (isIntersecting && page) tell(this, 'cards-wanted', page)
    }
  })

  /**
   * 45 ids give pages of 20, 20 and 5. `ids` must be replaced, not changed in place, for this to
   * run.
   */
  protected override willUpdate(changed: PropertyValues<this>) {
    if (!changed.has('ids')) return
    this.pages = Array.from({ length: Math.ceil(this.ids.length / pageSize) }, (_, page) =>
      this.ids.slice(page * pageSize, (page + 1) * pageSize),
    )
  }

  protected override render() {
    // `has` counts a card that no longer exists as loaded, because its id is a key with the value
    // undefined. With `get`, its page would wait for ever. `flatMap` then leaves that card out.
    return this.pages.map((page, position) =>
      page.every(id => this.cards.has(id))
        ? repeat(
            page.flatMap(id => this.cards.get(id) ?? []),
            ({ id }) => id,
            (card, index) => html`<app-question-row
              role="listitem"
              aria-setsize=${this.ids.length}
              aria-posinset=${position * pageSize + index + 1}
              .card=${card}
              ?secret=${this.secret}
              ?bookmarked=${this.bookmarks.has(card.id!)}
            ></app-question-row>`,
          )
        : html`<div class="page" style="--rows: ${page.length}">
            <div class="coming" data-page=${position}></div>
          </div>`,
    )
  }

  protected override updated() {
    this.watcher.disconnect()
    for (const page of this.coming) this.watcher.observe(page)
  }

  override connectedCallback() {
    super.connectedCallback()
    this.role = 'list'
    // Leaving the document stopped the observer, and coming back doesn't render by itself. This
    // update makes `updated` observe the markers again.
    this.requestUpdate()
  }

  override disconnectedCallback() {
    super.disconnectedCallback()
    this.watcher.disconnect()
  }

  /**
   * 97px and 61px are the heights that undrawn rows reserve, 96px and 60px, plus the gap of 1px. A
   * full page of 20 thus takes 1940px on a narrow screen.
   */
  static override styles = css`
    :host {
      display: grid;
      grid-template-columns: minmax(0, 1fr);
      gap: 1px;
      border-radius: var(--radius-m);
      background: var(--color-line);
      box-shadow: var(--shadow-1);
    }
    app-question-row:first-child {
      border-radius: var(--radius-m) var(--radius-m) 0 0;
    }
    app-question-row:last-child {
      border-radius: 0 0 var(--radius-m) var(--radius-m);
    }
    app-question-row:only-child {
      border-radius: var(--radius-m);
    }
    .page {
      --row: 97px;
      position: relative;
      height: calc(var(--rows) * var(--row));
      background: linear-gradient(var(--color-surface) calc(100% - 1px), var(--color-line) 0) 0 0 /
        100% var(--row);
    }
    @container (min-width: 62rem) {
      .page {
        --row: 61px;
      }
    }
    /* Starts before the visible area, so that the rows are ready when they become visible. */
    .coming {
      position: absolute;
      inset: -1500px 0;
      pointer-events: none;
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-question-list': QuestionList
  }
}
