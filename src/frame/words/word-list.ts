/*
 * Lays a transparent listbox over the page, with one option for each word at the place its range
 * has on the screen. Keys move an index through the words, an update then puts the tab stop on
 * that option, and `updated` focuses it. Choosing a word, moving and closing are only reported as
 * events; the owner supplies the words and reacts.
 */
import { css, html, LitElement } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { text } from '../../../shared/texts'
import { controls } from '../../widgets/controls/controls'
import { tell } from '../../widgets/tell'
import { whileConnected } from '../../widgets/while-connected'
import type { Word } from './words'

/**
 * The 2 pixels let lines overlap slightly: if `b` ends at 120, `a` counts as below from 118 on.
 */
const isBelow = (a: DOMRect, b: DOMRect) => a.top >= b.bottom - 2

/**
 * Invisible elements on top of the words of a screen, which make each word accessible to keyboards and
 * screen readers. Taps go through them.
 */
@customElement('app-word-list')
export class WordList extends LitElement {
  /** `walk` is fired when the focus moves to another word. */
  declare readonly tells: { word: Word; walk: undefined; close: undefined }

  @property({ attribute: false }) words: readonly Word[] = []

  private current = 0
  private isWanted = false

  protected override render() {
    const { words } = this
    // With fewer words than before, the index moves to the last one: 9 becomes 3 when 4 words
    // remain, and 0 when none do.
    this.current = Math.min(this.current, Math.max(words.length - 1, 0))
    return html`<div role="listbox" aria-label=${text('dictionary')} @keydown=${this.pressed}>
      ${words.map((word, index) => {
        const { left, top, width, height } = word.range.getBoundingClientRect()
        return html`<div
          role="option"
          aria-label=${word.text}
          aria-selected="false"
          tabindex=${index === this.current ? 0 : -1}
          style="left: ${left}px; top: ${top}px; width: ${width}px; height: ${height}px"
          @click=${() => tell(this, 'word', word)}
        ></div>`
      })}
    </div>`
  }

  constructor() {
    super()
    whileConnected(this, signal => {
      // Ranges are measured relative to the window, so scrolling moves the words away from their
      // options until the next render. Scroll events of inner elements don't bubble; capturing
      // catches them.
      const follow = () => this.requestUpdate()
      addEventListener('scroll', follow, { signal, capture: true })
      addEventListener('resize', follow, { signal })
    })
  }

  private readonly pressed = (event: KeyboardEvent) => {
    const { current, words } = this
    const steps: Record<string, () => unknown> = {
      ArrowRight: () => this.walk(current + 1),
      ArrowLeft: () => this.walk(current - 1),
      ArrowDown: () => this.walk(this.besideLine(isBelow)),
      ArrowUp: () => this.walk(this.besideLine((a, b) => isBelow(b, a))),
      Home: () => this.walk(0),
      End: () => this.walk(words.length - 1),
      Enter: () => tell(this, 'word', words[current]!),
      ' ': () => tell(this, 'word', words[current]!),
      Escape: () => tell(this, 'close'),
    }
    const step = steps[event.key]
    // Keys without a step, such as Tab, keep their usual effect.
    if (!step) return
    event.preventDefault()
    // Questions have keyboard shortcuts of their own.
    event.stopPropagation()
    step()
  }

  /** The nearest word on the next or previous line. */
  private besideLine(isBeyond: (a: DOMRect, b: DOMRect) => boolean) {
    const places = this.words.map(({ range }) => range.getBoundingClientRect())
    const from = places[this.current]!
    // The vertical distance dominates: a word 30 pixels down and 200 across scores 30200, ahead of
    // one 60 down and 0 across with 60000.
    const farness = ({ left, top }: DOMRect) =>
      Math.abs(top - from.top) * 1000 + Math.abs(left - from.left)
    const beyond = places.filter(place => isBeyond(place, from))
    const [nearest] = beyond.sort((a, b) => farness(a) - farness(b))
    return nearest ? places.indexOf(nearest) : this.current
  }

  private walk(index: number) {
    const word = this.words[index]
    // Before the first and after the last word there is nothing, so the focus stays.
    if (!word) return
    this.current = index
    tell(this, 'walk')
    this.focusWord()
  }

  /** Focuses the current word, as soon as there are any words. */
  focusWord() {
    this.isWanted = true
    this.requestUpdate()
  }

  protected override updated() {
    const word = this.words[this.current]
    // The wish survives updates without words and is fulfilled once, so later renders don't pull
    // the focus back.
    if (!this.isWanted || !word) return
    this.isWanted = false
    word.range.startContainer.parentElement?.scrollIntoView({ block: 'nearest' })
    this.renderRoot.querySelector<HTMLElement>('[tabindex="0"]')?.focus({ preventScroll: true })
  }

  static override styles = [
    controls,
    css`
      :host {
        position: fixed;
        z-index: 1;
        inset: 0;
        overflow: clip;
        pointer-events: none;
      }
      [role='option'] {
        position: absolute;
        border-radius: 3px;
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-word-list': WordList
  }
}
