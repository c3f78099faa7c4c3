/*
 * Turns a pull at the top of the scroller into a `refresh` event. `started` notes where a touch
 * begins, `moved` stretches the space above the list, and `released` starts the refresh if the
 * pull was long enough. `refresh` collects promises from the listeners and shows dots while it
 * waits for them; a failure leaves a message until the next refresh.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, state } from 'lit/decorators.js'
import { text } from '../../../shared/texts'
import '../signs/dots'
import { tell } from '../tell'
import { scrollerOf } from './scroller'

/** The detail of `refresh`. The dots are shown until the promise given to `until` settles. */
export interface Refresh {
  /**
   * Call it before the listener returns or awaits something, as promises given later aren't waited
   * for.
   */
  until(work: Promise<unknown>): void
}

/**
 * Compared with `pulled`, which is half the way of the finger, so 144px on the screen are needed.
 */
const enough = 72

/** Wraps a list inside a scrolling element, and fires `refresh` when the learner pulls it down. */
@customElement('app-refresher')
export class Refresher extends LitElement {
  declare readonly tells: { refresh: Refresh }

  @state() private pulled = 0
  @state() private refreshing = false
  @state() private failed = false

  /**
   * Set only while a single finger that began at the top is down. Otherwise `moved` ignores the
   * touch.
   */
  private startY?: number

  override connectedCallback() {
    super.connectedCallback()
    // Not in the template, since this listener must not be passive: it prevents scrolling.
    this.addEventListener('touchmove', this.moved, { passive: false })
  }

  override disconnectedCallback() {
    super.disconnectedCallback()
    this.removeEventListener('touchmove', this.moved)
  }

  protected override render() {
    const { refreshing } = this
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
      </div>`
  }

  private invitation() {
    return html`<span>${text(this.pulled < enough ? 'pullDown' : 'releaseToLoad')}</span>`
  }

  private started(event: TouchEvent) {
    // Browsers that bounce at the top can report a negative position.
    const isAtTop = !this.refreshing && scrollerOf(this).scrollTop <= 0
    this.startY = isAtTop && event.touches.length === 1 ? event.touches[0]?.clientY : undefined
  }

  /**
   * An arrow function in a field, so that adding and removing the listener use the same function,
   * with `this` bound.
   */
  private readonly moved = (event: TouchEvent) => {
    if (this.startY === undefined) return
    const distance = (event.touches[0]?.clientY ?? 0) - this.startY
    // Scrolling is left to the browser here. `startY` stays, so the same touch can pull again.
    if (distance <= 0 || scrollerOf(this).scrollTop > 0) {
      this.pulled = 0
      return
    }
    if (event.cancelable) event.preventDefault()
    // A way of 100px gives 50, which isn't enough; 160px give 80, which is; from 220px on it stays
    // at 110.
    this.pulled = Math.min(110, distance / 2)
  }

  private released() {
    // Must be read before `pulled` is reset. Clearing `startY` in the same step turns the
    // transition on again, so the space closes smoothly.
    const isEnough = this.pulled >= enough
    this.startY = undefined
    this.pulled = 0
    if (isEnough) void this.refresh()
  }

  private async refresh() {
    const works: Promise<unknown>[] = []
    this.refreshing = true
    this.failed = false
    tell(this, 'refresh', { until: work => works.push(work) })
    try {
      // Ends at once without any work, and at the first promise that fails.
      await Promise.all(works)
    } catch (error) {
      console.error(error)
      this.failed = true
    } finally {
      this.refreshing = false
    }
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
    p {
      margin: 0;
      padding: var(--space-3);
      color: var(--color-wrong-text);
      font-size: var(--text-s);
      text-align: center;
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-refresher': Refresher
  }
}
