import { css, html, LitElement, nothing, type PropertyValues } from 'lit'
import { customElement, property, query } from 'lit/decorators.js'
import { repeat } from 'lit/directives/repeat.js'
import { on } from '../../core/events'
import type { Listing } from '../../data/sync/listing'
import { text } from '../../texts'
import '../controls/button'
import '../signs/dots'
import { list } from './list'
import './message'
import './refresher'
import type { Refresh } from './refresher'
import { HeldPlace, scrollerOf } from './scroller'

/**
 * Draws a `Listing` in something that scrolls, and loads its pages as they come near. `row` makes the
 * element of a record; it also gets the record above. What stands inside shows while the list is empty.
 */
@customElement('app-listing')
export class ListingView<T = unknown> extends LitElement {
  @property({ attribute: false }) listing!: Listing<T>
  @property({ attribute: false }) row!: (item: T, above?: T) => unknown
  /** Another order than that of the listing, for one that is here as a whole. */
  @property({ attribute: false }) order?: (a: T, b: T) => number
  /** For rows that lie on one card. */
  @property({ type: Boolean }) card = false
  /** A talk: it opens at its end, and older pages come at the top. */
  @property({ type: Boolean, attribute: 'newest-last' }) newestLast = false

  @query('.edge') private edge?: HTMLElement
  @query('.rows') private rows?: HTMLElement

  private owner?: AbortController
  private watcher?: IntersectionObserver
  private place?: HeldPlace

  protected override willUpdate(changed: PropertyValues<this>) {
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
      if (failed)
        return html`<app-failed ?offline=${!navigator.onLine} @retry=${this.retry}></app-failed>`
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
    const sorted = this.order ? items.toSorted(this.order) : items
    const shown = this.newestLast ? sorted.toReversed() : sorted
    return repeat(shown, this.listing.idOf, (item, position) => this.row(item, shown[position - 1]))
  }

  private pullable(content: unknown) {
    return html`<app-refresher @refresh=${this.refresh}>${content}</app-refresher>`
  }

  private problem() {
    return html`<span>${text(navigator.onLine ? 'errorOccurred' : 'offlineMode')}</span>
      <app-button look="secondary" icon="refresh" @click=${this.retry}>${text('tryAgain')}</app-button>`
  }

  private refresh(event: CustomEvent<Refresh>) {
    event.stopPropagation()
    event.detail.until(this.reload())
  }

  /** What shows stays when this fails, and the refresher says that it did. */
  private async reload() {
    await this.listing.reload()
    if (this.listing.failed) throw new Error('The list stays as it was')
  }

  private retry(event: Event) {
    event.stopPropagation()
    void this.listing.retry()
  }

  /** Scrolls to the newest record, as after one of the learner's own. */
  showNewest() {
    this.place?.goToEnd()
  }

  protected override updated() {
    const { rows, newestLast } = this
    if (newestLast && rows && this.place?.rows !== rows) {
      this.place?.end()
      this.place = new HeldPlace(scrollerOf(this), rows)
    }
    this.watch()
  }

  /** A page that leaves the edge in view calls for the next one. */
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
      /* The element itself keeps the place. */
      :host([newest-last]) {
        overflow-anchor: none;
      }
      .rows {
        display: grid;
        grid-template-columns: minmax(0, 1fr);
        gap: var(--row-gap, var(--space-3));
      }
      .rows.list {
        gap: 1px;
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
      /* As high before the dots show, so that nothing moves. */
      .edge[data-more] {
        min-height: 72px;
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-listing': ListingView
  }
}
