import { css, html, LitElement, nothing } from 'lit'
import { customElement, property, query, state } from 'lit/decorators.js'
import { text } from '../texts'
import './dots'
import { tell } from './tell'

/** What `refresh` and `more` carry: the dots stay until the promise settles. */
export interface Refresh {
  until(work: Promise<unknown>): void
}

const enough = 72

/**
 * Stands around a list in something that scrolls. Pulled down it tells `refresh`; with `has-more`
 * it tells `more` when the end of the list comes into view.
 */
@customElement('app-refresher')
export class Refresher extends LitElement {
  declare readonly tells: { refresh: Refresh; more: Refresh }

  @property({ type: Boolean, attribute: 'has-more' }) hasMore = false
  /** For a list that only grows at its end. */
  @property({ type: Boolean }) fixed = false

  @state() private pulled = 0
  @state() private work?: 'refresh' | 'more'
  @state() private failed = false

  @query('.end') private end?: HTMLElement

  private startY?: number
  private watcher?: IntersectionObserver

  override connectedCallback() {
    super.connectedCallback()
    // Not a listener of the template: the browser must know that it may hold the page back.
    this.addEventListener('touchmove', this.moved, { passive: false })
    this.watcher = new IntersectionObserver(([entry]) => entry?.isIntersecting && this.loadMore())
    if (this.end) this.watcher.observe(this.end)
  }

  override disconnectedCallback() {
    super.disconnectedCallback()
    this.removeEventListener('touchmove', this.moved)
    this.watcher?.disconnect()
  }

  protected override firstUpdated() {
    if (this.end) this.watcher?.observe(this.end)
  }

  protected override render() {
    const refreshing = this.work === 'refresh'
    const height = refreshing ? 56 : this.pulled
    return html`<div
        class="start"
        role="status"
        ?data-held=${this.startY !== undefined}
        style="height: ${height}px"
      >
        ${refreshing ? html`<app-dots></app-dots>` : this.pulled ? this.invitation() : nothing}
      </div>
      ${this.failed ? html`<p role="alert">${text('errorOccurred')}</p>` : nothing}
      <div @touchstart=${this.started} @touchend=${this.released} @touchcancel=${this.released}>
        <slot></slot>
      </div>
      <div class="end">${this.work === 'more' ? html`<app-dots></app-dots>` : nothing}</div>`
  }

  private invitation() {
    return html`<span>${text(this.pulled < enough ? 'pullDown' : 'releaseToLoad')}</span>`
  }

  private started(event: TouchEvent) {
    const isAtTop = !this.fixed && !this.work && scrollerOf(this).scrollTop <= 0
    this.startY = isAtTop && event.touches.length === 1 ? event.touches[0]?.clientY : undefined
  }

  private readonly moved = (event: TouchEvent) => {
    if (this.startY === undefined) return
    const distance = (event.touches[0]?.clientY ?? 0) - this.startY
    if (distance <= 0 || scrollerOf(this).scrollTop > 0) {
      this.pulled = 0
      return
    }
    if (event.cancelable) event.preventDefault()
    this.pulled = Math.min(110, distance / 2)
  }

  private released() {
    const isEnough = this.pulled >= enough
    this.startY = undefined
    this.pulled = 0
    if (isEnough) void this.run('refresh')
  }

  private async loadMore() {
    if (!this.hasMore || this.work || this.failed) return
    const wasHeard = await this.run('more')
    // A short page may leave the end in view, which the watcher tells only once.
    if (!wasHeard || !this.end) return
    this.watcher?.unobserve(this.end)
    this.watcher?.observe(this.end)
  }

  private async run(name: 'refresh' | 'more') {
    const works: Promise<unknown>[] = []
    this.work = name
    this.failed = false
    tell(this, name, { until: work => works.push(work) })
    try {
      await Promise.all(works)
    } catch (error) {
      console.error(error)
      this.failed = true
    } finally {
      this.work = undefined
    }
    return works.length > 0
  }

  static override styles = css`
    :host {
      display: block;
    }
    .start {
      display: grid;
      place-items: center;
      overflow: hidden;
      color: var(--color-action);
      font-size: var(--text-s);
      transition: height var(--calm) var(--ease);
    }
    .start[data-held] {
      transition: none;
    }
    .end {
      min-height: 1px;
    }
    p {
      margin: 0;
      padding: var(--space-3);
      color: var(--color-wrong-text);
      font-size: var(--text-s);
      text-align: center;
    }
  `
}

/** The nearest element around this one that scrolls down, through shadow roots. */
function scrollerOf(element: Element): Element {
  let node: Element | null = element
  while (node) {
    if (/auto|scroll/.test(getComputedStyle(node).overflowY)) return node
    const root = node.getRootNode()
    node =
      node.assignedSlot ?? node.parentElement ?? (root instanceof ShadowRoot ? root.host : null)
  }
  return document.documentElement
}

declare global {
  interface HTMLElementTagNameMap {
    'app-refresher': Refresher
  }
}
