/*
 * Leads through a list of steps by darkening the page around one element at a time. `showTour`
 * opens the dialog, waits until it is closed and stores the tour as seen if the result is true.
 * Within the dialog, `next` picks the step and `place` turns the element's position into CSS
 * variables, from which the styles set the light, the arrow and the hint. Elements are searched
 * for afresh at each step, through open shadow roots too.
 */
import { css, html, nothing } from 'lit'
import { customElement, state } from 'lit/decorators.js'
import { type MessageKey, text } from '../../shared/texts'
import { preferences } from '../device/preferences'
import '../widgets/controls/button'
import { Dialog } from '../widgets/dialogs/dialog'

export interface TourStep {
  /** Selects the element to show, also inside of other elements. */
  readonly target: string
  readonly hint: MessageKey
}

/**
 * Part of the key in the preferences, so renaming a tour makes it count as not seen.
 */
export type TourName = 'home'

/** Whether the learner has taken a tour, or said that it isn't needed. */
export const isTourSeen = async (name: TourName) =>
  Boolean(await preferences.get(`show_tutorial_${name}`))

/**
 * Shows elements of the open screen, one after the other, each with a hint. Steps without a visible
 * element are left out. Going back ends the tour; then it may be offered again.
 */
export async function showTour(name: TourName, steps: readonly TourStep[]) {
  const isSeen = await new Tour(steps).show()
  // The value only has to be a text that isn't empty, since `isTourSeen` just tests whether there
  // is one.
  if (isSeen) await preferences.set(`show_tutorial_${name}`, name)
}

@customElement('app-tour')
class Tour extends Dialog<boolean> {
  protected override hasCloseButton = false
  protected override closesOnBackground = false

  @state() private hint?: MessageKey
  @state() private isLast = false
  private shown?: HTMLElement

  /**
   * The steps still to come; `next` shortens the list.
   */
  constructor(private rest: readonly TourStep[]) {
    super()
    this.heading = text('tutorial')
  }

  override show() {
    // The promise is taken before `next` runs, since `next` may hide the dialog at once if no step
    // has a visible element.
    const closed = super.show()
    addEventListener('resize', () => this.place(), { signal: this.signal })
    this.next()
    return closed
  }

  /**
   * With steps A, B and C, of which B is hidden, the first call shows A and keeps C. The second
   * shows C as the last, and the third finds nothing and ends with true. A step dropped here
   * doesn't come back if its element appears later.
   */
  private next() {
    const [found, ...rest] = this.rest.filter(({ target }) => findShown(target))
    if (!found) return this.hide(true)
    this.rest = rest
    this.isLast = rest.length === 0
    this.hint = found.hint
    this.shown = findShown(found.target)
    // Has to come before `place`, which measures against the window. `nearest` moves nothing if
    // the element is already in full view.
    this.shown?.scrollIntoView({ block: 'nearest' })
    this.place()
  }

  /**
   * Leaves the element light, and puts the hint on the side that has more room. On low screens, this covers a
   * part of the element.
   */
  private place() {
    if (!this.shown) return
    const { left, top, width, bottom } = this.shown.getBoundingClientRect()
    // True if the element's middle is below that of the window: with a height of 800, an element
    // from 600 to 700 gives 1300, so the hint goes above.
    const isAbove = top + bottom > innerHeight
    this.toggleAttribute('above', isAbove)
    // Six times the root font size, for example 96 pixels at 16, so the room kept for the hint
    // grows with the text.
    const room = 6 * Number.parseFloat(getComputedStyle(document.documentElement).fontSize)
    // In a window 800 high, an element from 40 to 790 has its hint above. The light then starts at
    // 96 instead of 40 and is 694 high, and `taken` is 704, which pushes the hint up into the 96
    // pixels left.
    const first = isAbove ? Math.max(top, room) : top
    const last = isAbove ? bottom : Math.min(bottom, innerHeight - room)
    const lengths = {
      left,
      top: first,
      width,
      height: last - first,
      middle: left + width / 2,
      taken: isAbove ? innerHeight - first : last,
    }
    // The keys become the names of the variables, so they must match those in the styles.
    for (const [name, length] of Object.entries(lengths)) {
      this.style.setProperty(`--${name}`, `${length}px`)
    }
  }

  /**
   * The arrow is drawn pointing up; the styles flip it when the hint is above the element.
   */
  protected override content() {
    return html`<div class="light"></div>
      <svg viewBox="0 0 24 40" aria-hidden="true">
        <path d="M12 38C4 28 5 14 12 3M5 11l7-8 8 7" />
      </svg>
      <p role="status">${this.hint && text(this.hint)}</p>`
  }

  protected override footer() {
    // Lit calls the listener with this element as `this`, so `next` needs no binding.
    return html`<app-button @click=${this.next}
        >${text(this.isLast ? 'ok' : 'continueButton')}</app-button
      >
      ${
        this.isLast
          ? nothing
          : html`<app-button look="plain" @click=${() => this.hide(true)}
              >${text('gotItThanks')}</app-button
            >`
      }`
  }

  /**
   * The darkness is the huge shadow of `.light`, which leaves the element itself uncovered. The
   * arrow follows `--middle`, clamped so that it stays within the content.
   */
  static override styles = [
    Dialog.styles,
    css`
      dialog {
        width: 100%;
        height: 100dvh;
        max-height: none;
        inset: 0;
        margin: 0;
        border-radius: 0;
        background: none;
        box-shadow: none;
        color: var(--color-on-dark);
        transform: none;
      }
      dialog[open] {
        padding-top: var(--taken);
      }
      :host([above]) dialog[open] {
        justify-content: flex-end;
        padding-block: 0 var(--taken);
      }
      dialog::backdrop,
      header {
        display: none;
      }
      .light {
        position: fixed;
        z-index: -1;
        top: var(--top);
        left: var(--left);
        width: var(--width);
        height: var(--height);
        border-radius: var(--radius-l);
        box-shadow: 0 0 0 200vmax rgb(0 0 0 / 85%);
        transition: all var(--calm) var(--ease);
      }
      .content {
        display: flex;
        flex: 0 1 auto;
        flex-direction: column;
        gap: var(--space-3);
        padding: var(--space-3) var(--space-5) var(--space-4);
      }
      svg {
        flex: none;
        height: 40px;
        width: 24px;
        margin-left: clamp(0px, var(--middle) - var(--space-5) - 12px, 100% - 24px);
        fill: none;
        stroke: currentColor;
        stroke-linecap: round;
        stroke-linejoin: round;
        stroke-width: 2.5;
      }
      p {
        max-width: 26rem;
        margin: 0 auto;
        font-size: var(--text-l);
        line-height: 1.4;
        text-align: center;
        text-wrap: balance;
      }
      /* With large text on a phone. */
      @container (max-width: 14rem) {
        p {
          font-size: var(--text-m);
          line-height: 1.25;
        }
      }
      footer {
        justify-content: center;
      }
      footer > * {
        max-width: 12rem;
      }
      [look='plain'] {
        --color-action: var(--color-on-dark);
      }
      :host([above]) .content {
        order: 1;
        flex-direction: column-reverse;
      }
      :host([above]) svg {
        transform: scaleY(-1);
      }
      /* On phones held sideways, the buttons stand beside the hint, since there is little room below it. */
      @media (max-height: 30rem) and (orientation: landscape) {
        dialog[open] {
          flex-direction: row;
          align-items: flex-start;
          justify-content: center;
        }
        :host([above]) dialog[open] {
          align-items: flex-end;
          justify-content: center;
        }
        .content {
          flex: none;
          max-width: 45%;
          max-height: 100%;
        }
        p {
          display: grid;
          align-items: center;
          min-height: var(--touch);
        }
        :host([above]) .content {
          order: 0;
        }
        svg {
          display: none;
        }
        footer {
          flex: 0 1 auto;
          padding: var(--space-3) var(--space-4);
        }
        footer > * {
          flex: none;
        }
      }
    `,
  ]
}

/** The first element that the learner can see, also in shadow roots. */
function findShown(selector: string, root: ParentNode = document): HTMLElement | undefined {
  for (const element of root.querySelectorAll<HTMLElement>('*')) {
    // Skips the tour's own element, so that its contents can't be taken for a target.
    if (element instanceof Tour) continue
    if (element.matches(selector) && isShown(element)) return element
    // Goes into a shadow root before moving on to the following elements, and so keeps to document
    // order with the host first.
    const inside = element.shadowRoot && findShown(selector, element.shadowRoot)
    if (inside) return inside
  }
  return undefined
}

function isShown(element: HTMLElement) {
  const { left, right, height } = element.getBoundingClientRect()
  // An element that isn't displayed has a height of 0. Being above or below the window is no
  // obstacle, since `next` scrolls to it, but one wholly off to the side doesn't count.
  return height > 0 && left < innerWidth && right > 0
}

declare global {
  interface HTMLElementTagNameMap {
    'app-tour': Tour
  }
}
