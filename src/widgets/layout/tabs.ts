/*
 * Shows slotted pages in a row, with a strip of tabs that selects among them. A tap sets
 * `selected`, and `updated` then scrolls the pages there; a swipe goes the other way, from scroll
 * events to `selected`. So that the two don't answer each other, `heading` holds the target of a
 * smooth scroll, and scroll events select nothing until the target is reached, the learner touches
 * the pages or the time runs out.
 */
import { css, html, LitElement, nothing, type PropertyValues } from 'lit'
import { customElement, property, query } from 'lit/decorators.js'
import { controls } from '../controls/controls'
import { showFocused } from '../controls/show-focused'
import '../signs/icons'
import type { IconName } from '../signs/icons'
import { tell } from '../tell'
import { pageLook, pagerLook, scrollToPage, shownPage } from './pager'

export interface Tab {
  label: string
  /**
   * Drawn only if there is no `picture`; with neither, the tab is just its label.
   */
  icon?: IconName
  /** The address of a picture, instead of the icon. */
  picture?: string
}

/**
 * After this time, a smooth scroll that hasn't arrived is finished with a jump.
 */
const longestWayMs = 800

/**
 * Pages side by side, with tabs below them, or on the left of wide screens. A swipe or tap selects a page
 * and fires `tab-selected` with its index; a tap does so even if the page is already selected.
 */
@customElement('app-tabs')
export class Tabs extends LitElement {
  declare readonly tells: { 'tab-selected': number }

  /**
   * Compared by identity, so a change needs a new array to be drawn.
   */
  @property({ attribute: false }) tabs: Tab[] = []
  /**
   * Index into both `tabs` and the child elements, so the two must have the same order. If it is
   * set from outside, the pages scroll but no event is fired.
   */
  @property({ type: Number }) selected = 0

  @query('.pages') private pages!: HTMLElement

  /** The page to which a tap scrolls. The pages in between aren't selected. */
  private heading?: number
  private endTimer?: ReturnType<typeof setTimeout>
  /**
   * False until the slot first reports its content; before that, `updated` has nothing to scroll.
   */
  private hasPages = false

  protected override render() {
    return html`<div
        class="pages"
        @scroll=${this.scrolled}
        @pointerdown=${this.arrive}
        @touchstart=${{ handleEvent: () => this.arrive(), passive: true }}
      >
        <slot @slotchange=${this.pagesChanged}></slot>
      </div>
      ${this.tabs.length > 1 ? this.strip() : nothing}`
  }

  private strip() {
    return html`<div class="strip" role="tablist" @keydown=${this.walk}>
      ${this.tabs.map(
        ({ label, icon, picture }, position) => html`<button
          role="tab"
          aria-selected=${position === this.selected}
          @click=${() => this.select(position)}
          @focus=${showFocused}
        >
          ${
            picture
              ? html`<img alt="" src=${picture} />`
              : icon && html`<app-icon name=${icon}></app-icon>`
          }<span>${label}</span>
        </button>`,
      )}
    </div>`
  }

  protected override updated(changed: PropertyValues<this>) {
    // At first the pages are added after the tabs; `pagesChanged` scrolls then.
    if (!changed.has('selected') || !this.hasPages) return
    // Comes before scrolling, so the new page is already usable while it moves in.
    this.hideOthers()
    // Also corrects a scroll that is still in progress.
    if (this.heading !== undefined || shownPage(this.pages) !== this.selected) {
      // A swipe doesn't get here, as its page is already shown. The check of `heading` matters if
      // tab 1 is tapped while a scroll from 0 to 3 passes page 1: that page is shown, but the
      // pages would move on to 3.
      this.scrollToSelected('smooth')
    }
    this.showTab('smooth')
  }

  private pagesChanged() {
    // Needed even without scrolling, since pages that were just added have no `inert` yet.
    this.hideOthers()
    // The first page needs no scrolling, and measuring it would slow down the start.
    if (this.hasPages || this.selected > 0) {
      this.scrollToSelected('instant')
      this.showTab('instant')
    }
    // Set last, so that the check above can tell the first time from later ones. Later changes
    // always scroll again, because added or removed pages can move the selected one.
    this.hasPages = true
  }

  private showTab(behavior: ScrollBehavior) {
    // Relies on the attribute that `render` has just written. With fewer than two tabs there is no
    // strip, and nothing happens.
    this.renderRoot
      .querySelector('[aria-selected="true"]')
      ?.scrollIntoView({ behavior, block: 'nearest', inline: 'center' })
  }

  /** Makes the hidden pages inaccessible to the keyboard and screen readers. */
  private hideOthers() {
    for (const [position, page] of [...this.children].entries()) {
      page.toggleAttribute('inert', position !== this.selected)
    }
  }

  private scrollToSelected(behavior: ScrollBehavior) {
    // Set before scrolling, so that pages on the way aren't taken for a swipe: from 0 to 3, pages
    // 1 and 2 are ignored. A jump passes no pages and clears it.
    this.heading = behavior === 'smooth' ? this.selected : undefined
    scrollToPage(this.pages, this.selected, behavior)
    // Another tap during a scroll starts the time anew, so at most one timer is pending.
    clearTimeout(this.endTimer)
    // If a page changes its size while scrolling, the browser jumps back, so this makes sure that the
    // target is reached.
    if (behavior === 'smooth') this.endTimer = setTimeout(() => this.endLate(), longestWayMs)
  }

  private endLate() {
    // An undefined `heading` means that the pages have arrived or the learner has taken over; a
    // jump would then pull them away.
    if (this.heading !== undefined && this.isConnected) this.scrollToSelected('instant')
  }

  private select(position: number) {
    // Only requests an update; the scrolling follows in `updated`. If the position is the same,
    // there is no update, but the event below is still fired.
    this.selected = position
    tell(this, 'tab-selected', position)
  }

  /** Arrow keys move between the tabs, and Enter selects one. */
  private walk({ key, target }: KeyboardEvent) {
    // The listener is on the strip, so the target is the tab that has the focus.
    const tab = target as HTMLElement
    const { nextElementSibling: after, previousElementSibling: before } = tab
    const next = { ArrowLeft: before, ArrowUp: before, ArrowRight: after, ArrowDown: after }[key]
    // At either end the sibling is null, and for other keys the lookup gives undefined, so the
    // focus stays.
    if (next instanceof HTMLElement) next.focus()
  }

  private scrolled() {
    const page = shownPage(this.pages)
    // Must come before the next check, which selects pages again once `heading` is cleared.
    if (page === this.heading) this.arrive()
    if (this.heading === undefined && page !== this.selected) this.select(page)
  }

  private arrive() {
    // Also runs when a finger or pointer goes down on the pages: from then on, scrolling counts as
    // a swipe, and `endLate` does nothing.
    this.heading = undefined
  }

  /**
   * The shared styles come first, so that the rules here win where both are equally specific.
   */
  static override styles = [
    controls,
    css`
      :host {
        display: flex;
        flex-direction: column;
        height: 100%;
        min-height: 0;
      }
      .pages {
        flex: 1;
        min-height: 0;
        ${pagerLook}
      }
      .pages::-webkit-scrollbar,
      .strip::-webkit-scrollbar {
        display: none;
      }
      ::slotted(*) {
        ${pageLook}
      }
      .strip {
        --more: rgb(255 255 255 / 55%);
        display: flex;
        flex: none;
        padding-bottom: var(--safe-bottom);
        overflow: auto hidden;
        /* The edges shine where there are more tabs: the first two layers move with the tabs. */
        background:
          linear-gradient(90deg, var(--color-dark) 50%, transparent) left / 64px 100% no-repeat local,
          linear-gradient(-90deg, var(--color-dark) 50%, transparent) right / 64px 100% no-repeat local,
          linear-gradient(90deg, var(--more), transparent) left / 32px 100% no-repeat,
          linear-gradient(-90deg, var(--more), transparent) right / 32px 100% no-repeat,
          var(--color-dark);
        color: var(--color-on-dark-soft);
        font-size: var(--text-xs);
        scrollbar-width: none;
      }
      button {
        position: relative;
        display: grid;
        flex: 1 0 auto;
        justify-items: center;
        align-content: center;
        gap: 2px;
        min-width: var(--touch);
        max-width: 14rem;
        min-height: 54px;
        padding: var(--space-1) 0.1875rem;
        transition: color var(--fast);
      }
      /* In the middle where all tabs have their full width. */
      button:first-child {
        margin-left: auto;
      }
      button:last-child {
        margin-right: auto;
      }
      button::before {
        content: '';
        position: absolute;
        top: 0;
        width: 36px;
        height: 3px;
        border-radius: 0 0 3px 3px;
        background: var(--color-theme);
        opacity: 0;
        transform: scaleX(0);
        transition: opacity var(--calm), transform var(--calm) var(--ease);
      }
      [aria-selected='true'] {
        color: #fff;
      }
      [aria-selected='true']::before {
        opacity: 1;
        transform: none;
      }
      button:focus-visible {
        outline-offset: -4px;
      }
      span {
        max-width: 100%;
        overflow: hidden;
        font-size: var(--text-s);
        font-weight: var(--weight-medium);
        line-height: var(--line-tight);
        text-overflow: ellipsis;
        white-space: nowrap;
      }
      :is(app-icon, img) + span {
        font-size: var(--text-xs);
      }
      app-icon,
      img {
        width: 22px;
        height: 22px;
      }
      /* Dark pictures would vanish on the dark ground. */
      img {
        filter: drop-shadow(0 0 1px rgb(255 255 255 / 80%));
      }
      @container (min-width: 62rem) {
        :host {
          flex-direction: row-reverse;
        }
        .pages {
          min-width: 0;
        }
        .strip {
          flex-direction: column;
          width: max(6rem, 12ch);
          padding-block: var(--space-2) var(--safe-bottom);
          overflow: hidden auto;
          background: var(--color-dark);
        }
        button {
          flex: none;
          min-height: 4.5rem;
          padding-inline: var(--space-2);
        }
        button:first-child,
        button:last-child {
          margin: 0;
        }
        button::before {
          top: auto;
          left: 0;
          width: 3px;
          height: 36px;
          border-radius: 0 3px 3px 0;
          transform: scaleY(0);
        }
        span {
          white-space: normal;
          overflow-wrap: anywhere;
          text-align: center;
        }
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-tabs': Tabs
  }
}
