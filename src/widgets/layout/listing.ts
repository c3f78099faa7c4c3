import { css, html, LitElement, nothing, type PropertyValues } from 'lit'
import { customElement, property, query } from 'lit/decorators.js'
import { guard } from 'lit/directives/guard.js'
import { repeat } from 'lit/directives/repeat.js'
import { language, text } from '../../../shared/texts'
import { on } from '../../core/events'
import type { Listing } from '../../data/sync/listing'
import '../controls/button'
import '../signs/dots'
import { drawnNearby } from './drawn-nearby'
import { list } from './list'
import './message'
import { Parts } from './parts'
import './refresher'
import type { Refresh } from './refresher'
import { HeldPlace, scrollerOf } from './scroller'

interface Row<T> {
  readonly item: T
  readonly above?: T
}

/**
 * Displays a `Listing` inside a scrolling element, and loads further pages when needed. `row` renders
 * a record; its second argument is the record above. It is only called again for another record or with another
 * function. Slotted content is shown while the list is empty.
 */
@customElement('app-listing')
export class ListingView<T = unknown> extends LitElement {
  @property({ attribute: false }) listing!: Listing<T>
  @property({ attribute: false }) row!: (item: T, above?: T) => unknown
  /** Sorts the rows, for lists that are loaded completely. */
  @property({ attribute: false }) order?: (a: T, b: T) => number
  /** Puts the rows on a card. */
  @property({ type: Boolean }) card = false
  /** Numbers the rows of people. On a wide screen, the first three have cards of their own. */
  @property({ type: Boolean, reflect: true }) ranked = false
  /** For chats: starts at the bottom, and adds older pages at the top. */
  @property({ type: Boolean, attribute: 'newest-last' }) newestLast = false

  @query('.edge') private edge?: HTMLElement
  @query('.rows') private rows?: HTMLElement

  private owner?: AbortController
  private watcher?: IntersectionObserver
  private place?: HeldPlace
  private readonly keyOf = ({ item }: Row<T>) => this.listing.keyOf(item)
  private parts = new Parts(this.keyOf)

  protected override willUpdate(changed: PropertyValues<this>) {
    if (changed.has('listing')) this.parts = new Parts(this.keyOf)
    if (changed.has('listing') || !this.owner) this.listen()
  }

  private listen() {
    this.owner?.abort()
    this.owner = new AbortController()
    const { signal } = this.owner
    this.listing.onChange(() => this.requestUpdate(), signal)
    on('OnlineAgainEvent', () => this.listing.retry(), signal)
  }

  protected override render() {
    const { items, hasMore, failed, running } = this.listing
    if (!items.length) {
      if (failed) return html`<app-failed .text=${this.reason} @retry=${this.retry}></app-failed>`
      if (!hasMore) return this.pullable(html`<slot><app-empty></app-empty></slot>`)
    }
    const isLoading = running === 'more' || !items.length
    const edge = html`<div class="edge" role="status" ?data-more=${hasMore}>
      ${failed === 'more' ? this.problem() : isLoading ? html`<app-dots></app-dots>` : nothing}
    </div>`
    const rows = html`<div class="rows ${this.card && items.length ? 'list' : ''}">${this.entries(items)}</div>`
    return this.newestLast ? html`${edge}${rows}` : html`${this.pullable(rows)}${edge}`
  }

  private entries(items: readonly T[]) {
    const { newestLast, order, row } = this
    const sorted = order ? items.toSorted(order) : items
    const rows = sorted.map((item, place) => ({
      item,
      above: sorted[newestLast ? place + 1 : place - 1],
    }))
    const asShown = <R>(all: readonly R[]) => (newestLast ? all.toReversed() : all)
    // Another order would tear the parts apart.
    const parts = order ? [{ id: 0, rows }] : this.parts.divide(rows)
    return repeat(
      asShown(parts),
      ({ id }) => id,
      // The last part must grow with each page, also in a hidden tab, or else the next page would be loaded at once.
      part => html`<div class="part" ${part === parts.at(-1) ? nothing : drawnNearby()}>
        ${repeat(asShown(part.rows), this.keyOf, ({ above, item }) =>
          guard([row, item, above, language()], () => row(item, above)),
        )}
      </div>`,
    )
  }

  private pullable(content: unknown) {
    return html`<app-refresher @refresh=${this.refresh}>${content}</app-refresher>`
  }

  private get reason() {
    if (!navigator.onLine) return text('offlineMode')
    return text(this.listing.isUnreachable ? 'unreachable' : 'errorOccurred')
  }

  private problem() {
    return html`<span>${this.reason}</span>
      <app-button look="secondary" icon="refresh" @click=${this.retry}>${text('tryAgain')}</app-button>`
  }

  private refresh(event: CustomEvent<Refresh>) {
    event.stopPropagation()
    event.detail.until(this.reload())
  }

  /** Throws, so that the refresher shows a message. The old rows stay. */
  private async reload() {
    await this.listing.reload()
    if (this.listing.failed) throw new Error('The list stays as it was')
  }

  private retry(event: Event) {
    event.stopPropagation()
    void this.listing.retry()
  }

  /** Scrolls to the newest record, for instance after the learner has added one. */
  showNewest() {
    this.place?.goToEnd()
  }

  /** Scrolls to the first row that fits the selector. */
  async showRow(selector: string) {
    await this.updateComplete
    // Until then, the rows have no content and thus no height.
    await new Promise(requestAnimationFrame)
    const row = this.rows?.querySelector(selector)
    if (row) this.place?.goTo(row)
  }

  protected override updated() {
    const { rows, newestLast } = this
    if (newestLast && rows && this.place?.rows !== rows) {
      this.place?.end()
      this.place = new HeldPlace(scrollerOf(this), rows, this)
    }
    this.nameRows()
    if (this.ranked) this.numberRows()
    this.watch()
  }

  /** Lets screen readers count and skip the rows, unless these are buttons. */
  private nameRows() {
    const { rows } = this
    if (!rows?.querySelector('.part > *') || rows.querySelector('.part > button')) return
    rows.role = 'list'
    for (const row of rows.querySelectorAll('.part > :not([role])')) row.role = 'listitem'
  }

  /** In older browsers, the counters of style sheets don't reach into the rows. */
  private numberRows() {
    const rows = this.rows?.querySelectorAll<HTMLElement>('.part > *') ?? []
    for (const [index, row] of [...rows].entries()) {
      row.style.setProperty('--place', `'${index + 1}\u2002'`)
    }
  }

  /** Loads the next page when the end of the list is near. */
  private watch() {
    this.watcher?.disconnect()
    const { edge, listing } = this
    if (!edge || !listing.hasMore || listing.failed || listing.running) return
    const scroller = scrollerOf(this)
    const root = scroller === document.documentElement ? null : scroller
    const isNear = (entries: IntersectionObserverEntry[]) =>
      entries.some(({ isIntersecting }) => isIntersecting) && void listing.loadMore()
    this.watcher = new IntersectionObserver(isNear, { root, rootMargin: '600px 0px' })
    this.watcher.observe(edge)
  }

  override connectedCallback() {
    super.connectedCallback()
    this.requestUpdate()
  }

  override disconnectedCallback() {
    super.disconnectedCallback()
    this.owner?.abort()
    this.watcher?.disconnect()
    this.place?.end()
    this.owner = this.place = undefined
  }

  static override styles = [
    list,
    css`
      :host {
        display: block;
      }
      /* Turned off, since HeldPlace keeps the scroll position. */
      :host([newest-last]) {
        overflow-anchor: none;
      }
      .rows,
      .part {
        display: grid;
        grid-template-columns: repeat(var(--listing-columns, 1), minmax(0, 1fr));
        gap: var(--row-gap, var(--space-3));
      }
      .part {
        display: var(--part-display, grid);
        /* Shadows and outlines of its rows. */
        overflow-clip-margin: 8px;
      }
      .rows.list,
      .list .part {
        gap: 1px;
      }
      /* With two columns, the card would be grey beside the last of an odd number. */
      :where(.list .part > :last-child:nth-child(odd)) {
        grid-column: 1 / -1;
      }
      :host([ranked]) .part > * {
        --item-number: var(--place);
      }
      @container (min-width: 62rem) {
        :host([ranked]) .rows {
          grid-template-columns: repeat(6, minmax(0, 1fr));
          gap: var(--space-3);
          overflow: visible;
          background: none;
          box-shadow: none;
        }
        :host([ranked]) .part > * {
          grid-column: span 3;
          overflow: hidden;
          border-radius: var(--radius-m);
          box-shadow: var(--shadow-1);
        }
        :host([ranked]) .part > :nth-child(-n + 3) {
          --item-direction: column;
          --item-align: center;
          --item-texts: none;
          --item-height: 17rem;
          --avatar-size: 6rem;
          position: relative;
          grid-column: span 2;
          border-radius: var(--radius-l);
        }
        :host([ranked]) .part > :first-child {
          --color-surface: var(--yellow-soft);
        }
        :host([ranked]) .part > :first-child::after {
          position: absolute;
          top: 3rem;
          left: calc(50% + 1.25rem);
          width: 3.5rem;
          height: 3rem;
          background: var(--crown) center / contain no-repeat;
          pointer-events: none;
          content: '';
          transform: rotate(14deg);
        }
      }
      .edge {
        display: flex;
        flex-wrap: wrap;
        align-items: center;
        justify-content: center;
        gap: var(--space-2) var(--space-4);
        min-height: 1px;
        color: var(--color-text-soft);
        font-size: var(--text-s);
      }
      /* Has the same height before the dots appear, so that nothing moves. */
      .edge[data-more] {
        min-height: 72px;
      }
      .edge app-button {
        margin-block-end: var(--space-3);
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    // biome-ignore lint/suspicious/noExplicitAny: each list has entries of its own type.
    'app-listing': ListingView<any>
  }
}
