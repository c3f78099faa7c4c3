import { css, html, nothing } from 'lit'
import { customElement, state } from 'lit/decorators.js'
import { styleMap } from 'lit/directives/style-map.js'
import { text } from '../../../texts'
import { controls } from '../../../widgets/controls/controls'
import '../../../widgets/media/markup'
import { wordsOf } from '../../engine/typed'
import { paper, tight, tones } from '../../parts/card-look'
import { QuestionElement } from '../../parts/question-element'
import type { OrderQuestion } from './order'

/**
 * After a word was removed, the others move up. A second tap within this time would hit the wrong word
 * and is ignored.
 */
const doubleTapMs = 400

/** A movement of fewer pixels counts as a tap. */
const shortestDrag = 8

interface Drag {
  word: number
  startX: number
  startY: number
  x: number
  y: number
}

/**
 * Word cards to be put in order on a line. A tap adds a word to the end of the line or removes it;
 * words can also be dragged.
 */
@customElement('app-order-question')
export class OrderQuestionView extends QuestionElement<OrderQuestion, readonly number[]> {
  protected override nextControl = '.pool button:enabled'

  @state() private drag?: Drag

  private wasDragged = false
  private takenBack = -doubleTapMs

  private get placed() {
    return this.response ?? []
  }

  protected override render() {
    const { answered, placed, question } = this
    const { sentences, words } = question
    const line =
      answered && !placed.length
        ? sentences[0]
            .split(' ')
            .map(
              word =>
                html`<span class="paper right"><app-markup .text=${word}></app-markup></span>`,
            )
        : placed.map((word, place) => this.card(word, this.markOf(word, place)))
    return html`<p ?hidden=${answered}>${text('orderWords')}</p>
      <div class="line" role="group" aria-label=${text('yourAnswer')}>${line}</div>
      <div class="pool" ?hidden=${answered}>
        ${words.map((_, word) => this.card(word, placed.includes(word) ? 'used' : ''))}
      </div>
      ${
        answered && placed.some((word, place) => this.markOf(word, place) === 'wrong')
          ? html`<p class="answer"><b>${text('label', text('correctAnswer'))}</b> <app-markup .text=${sentences[0]}></app-markup></p>`
          : nothing
      }`
  }

  private markOf(word: number, place: number) {
    if (!this.answered) return ''
    const { sentences, words } = this.question
    const given = wordsOf(this.placed.map(word => words[word]).join(' '))
    const sentence = sentences.find(other => wordsOf(other) === given) ?? sentences[0]
    return wordsOf(sentence.split(' ')[place] ?? '') === wordsOf(words[word]!) ? 'right' : 'wrong'
  }

  private card(word: number, mark: string) {
    const { drag } = this
    const isDragged = drag?.word === word && mark !== 'used' && isFar(drag)
    const move = isDragged && `translate(${drag.x - drag.startX}px, ${drag.y - drag.startY}px)`
    return html`<button
      data-answer
      class="paper ${mark} ${isDragged ? 'dragged' : ''}"
      style=${styleMap({ transform: move || null })}
      ?disabled=${this.answered || mark === 'used'}
      @click=${(event: MouseEvent) => this.tap(event, word)}
      @pointerdown=${(event: PointerEvent) => this.take(event, word)}
      @pointermove=${this.move}
      @pointerup=${this.drop}
      @pointercancel=${this.letGo}
    ><app-markup .text=${this.question.words[word]!}></app-markup></button>`
  }

  private tap(event: MouseEvent, word: number) {
    const isKey = event.detail === 0
    if (this.wasDragged && !isKey) return
    const { placed } = this
    const isPlaced = placed.includes(word)
    if (isPlaced && !isKey) {
      if (event.timeStamp - this.takenBack < doubleTapMs) return
      this.takenBack = event.timeStamp
    }
    this.respond(isPlaced ? placed.filter(other => other !== word) : [...placed, word])
  }

  private take(event: PointerEvent, word: number) {
    this.wasDragged = false
    if (this.answered || !event.isPrimary) return
    const { clientX: x, clientY: y } = event
    ;(event.currentTarget as HTMLElement).setPointerCapture(event.pointerId)
    this.drag = { word, startX: x, startY: y, x, y }
  }

  private move(event: PointerEvent) {
    if (this.drag) this.drag = { ...this.drag, x: event.clientX, y: event.clientY }
  }

  private letGo() {
    this.drag = undefined
  }

  private drop() {
    const { drag, placed } = this
    this.drag = undefined
    if (!drag || !isFar(drag)) return
    this.wasDragged = true
    const others = placed.filter(word => word !== drag.word)
    const line = this.renderRoot.querySelector('.line')!
    const isOnLine = drag.y < line.getBoundingClientRect().bottom + 16
    if (isOnLine) others.splice(this.placeAt(drag), 0, drag.word)
    this.respond(others)
  }

  /** The position on the line at which a dragged word would be inserted. */
  private placeAt({ word, x, y }: Drag) {
    const cards = [...this.renderRoot.querySelectorAll('.line button')]
    const others = cards.filter((_, place) => this.placed[place] !== word)
    const after = others.findIndex(card => {
      const { bottom, left, right } = card.getBoundingClientRect()
      return y < bottom && x < (left + right) / 2
    })
    return after < 0 ? others.length : after
  }

  static override styles = [
    controls,
    paper,
    tight,
    tones,
    css`
      :host {
        display: grid;
        align-content: start;
        gap: var(--space-4);
        font-size: max(1rem, 0.85 * var(--question-size));
        line-height: 1.3;
      }
      p {
        margin: var(--space-3) 0 0;
        color: var(--color-text-soft);
        font-size: 1rem;
        text-align: center;
      }
      .answer {
        margin: 0;
        color: inherit;
      }
      .answer app-markup {
        display: inline-block;
      }
      /* There is nothing to tap any more, and the right order has to be seen beside it. */
      :host([answered]) {
        gap: var(--space-3);
      }
      :host([answered]) .line {
        min-height: 0;
        padding: var(--space-2);
      }
      :host([answered]) .line > * {
        min-height: 40px;
        padding-block: 5px;
      }
      .line,
      .pool {
        display: flex;
        flex-wrap: wrap;
        gap: var(--space-2);
      }
      .line {
        align-content: flex-start;
        min-height: calc(2 * 48px + 3 * var(--space-3));
        padding: var(--space-3);
        border: 2px dashed var(--color-control);
        border-radius: var(--radius-m);
      }
      .pool {
        justify-content: center;
      }
      button,
      span {
        min-width: 48px;
        min-height: 48px;
        padding: 10px 14px;
        border: 2px solid var(--color-line);
        border-radius: var(--radius-m);
        text-align: center;
        touch-action: none;
        user-select: none;
      }
      .line button {
        animation: place var(--fast) var(--ease);
      }
      @keyframes place {
        from {
          opacity: 0;
          transform: translateY(8px);
        }
      }
      .used {
        border-color: transparent;
        background: var(--color-sunken);
        box-shadow: none;
        color: transparent;
      }
      .dragged {
        z-index: 1;
        border-color: var(--color-theme);
        box-shadow: var(--shadow-2);
      }
      .right,
      .wrong {
        border-color: var(--tone);
        background: var(--tone-soft);
        color: var(--color-text);
      }
    `,
  ]
}

const isFar = ({ startX, startY, x, y }: Drag) => Math.hypot(x - startX, y - startY) > shortestDrag
