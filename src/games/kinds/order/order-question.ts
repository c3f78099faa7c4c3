/*
 * Lets the learner build a sentence from word cards by tapping or dragging them. The response is a
 * list of indexes into the question's words, in the order of the line, so that two cards with the
 * same word stay distinct. Pointer events fill `drag` while a card is held, and on release `drop`
 * either inserts or removes the word, or leaves a short movement to the click that follows. After
 * the answer, `markOf` compares the line with the accepted sentences, place by place.
 */
import { css, html, nothing, type PropertyValues } from 'lit'
import { customElement, state } from 'lit/decorators.js'
import { styleMap } from 'lit/directives/style-map.js'
import type { OrderQuestion } from '../../../../shared/questions/kinds/order'
import { frontOf } from '../../../../shared/questions/parts/sides'
import { wordsOf } from '../../../../shared/questions/parts/typed'
import { text } from '../../../../shared/texts'
import { directionOf } from '../../../../shared/texts/direction'
import { tagOf } from '../../../../shared/texts/languages'
import { controls } from '../../../widgets/controls/controls'
import '../../../widgets/media/markup'
import '../../../widgets/signs/icons'
import { asked, fillsHeight, paper, tones } from '../../parts/card-look'
import { QuestionElement } from '../../parts/question-element'

/**
 * After a word was removed, the others move up. A second tap within this time would hit the wrong word
 * and is ignored.
 */
const doubleTapMs = 400

/** A movement of fewer pixels counts as a tap. */
const shortestDrag = 8

/**
 * With large text on a phone, one line is seen at a time, so that there is room for the words. After the answer, the
 * whole sentence stands below it.
 */
const oneLine = css`
  .front {
    flex: none;
    min-height: 0;
  }
  .front p,
  .line.later {
    display: none;
  }
  .sheet {
    flex: none;
    height: calc(1.25 * var(--pitch));
    overflow: auto;
  }
  .answer.given {
    display: flex;
    visibility: visible;
    border-color: var(--color-right);
    background: var(--color-right-soft);
    color: var(--color-text);
  }
`

/**
 * One pointer movement, in pixels of the viewport. The start stays fixed while `x` and `y` follow
 * the pointer.
 */
interface Drag {
  /**
   * Index into the question's words, not the place on the line.
   */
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
  /**
   * Placed words are disabled in the pool, so this matches words that are still to be placed.
   */
  protected override nextControl = '.pool button:enabled'

  override get seenPart() {
    const sentence = this.renderRoot.querySelector('.answer')!
    // The class alone can't tell: `given` is hidden in the usual layout but visible when only one
    // line is shown, so the computed style is asked.
    return getComputedStyle(sentence).visibility === 'visible' ? sentence : this.lastMark
  }

  @state() private drag?: Drag

  /**
   * Tells `tap` to ignore the click that a browser may send after a drag. The next press clears
   * it.
   */
  private wasDragged = false
  /**
   * Time of the last removal by tap. The start value lets the first removal through even at time
   * 0, since 0 + 400 isn't less than 400.
   */
  private takenBack = -doubleTapMs

  private get placed() {
    return this.response ?? []
  }

  constructor() {
    super()
    // `preventDefault` has no effect in a passive listener. The method needs no binding, since the
    // listener is called with this element as `this`.
    this.addEventListener('touchmove', this.keepStill, { passive: false })
  }

  /** An upward movement scrolls where there is more to see. Elsewhere it takes a word to the line. */
  private keepStill(event: TouchEvent) {
    const isScroll = event.touches.length > 1 || event.composedPath().some(canScroll)
    // Without this, the browser could take an upward movement for scrolling and cancel the
    // pointer, which ends the drag. A scroll that has already begun can't be cancelled.
    if (this.drag && !isScroll && event.cancelable) event.preventDefault()
  }

  protected override render() {
    const { answered, placed, question } = this
    const { sentences, words } = question
    const language = tagOf(frontOf(question.card).writtenIn)
    const direction = directionOf(sentences[0], language)
    // With nothing placed, the first sentence itself stands on the line, marked as right. These
    // are spans and not cards, so they can't be tapped.
    const line =
      answered && !placed.length
        ? sentences[0]
            .split(' ')
            .map(
              word =>
                html`<span class="paper right"><app-markup .text=${word}></app-markup></span>`,
            )
        : placed.map((word, place) => this.card(word, this.markOf(word, place)))
    const isWrong = placed.some((word, place) => this.markOf(word, place) === 'wrong')
    // With the words "is", "red", "it" and the response 2, 0, 1, this gives "it is red". If no
    // word is wrong, the learner's own order is shown, which may differ from the first sentence.
    const given = placed.map(word => words[word]).join(' ') || sentences[0]
    // The pool and the answer share one grid cell, and hidden parts keep their room, so nothing
    // jumps when the answer appears. Placed words also stay in the pool as disabled, empty cards.
    return html`<div class="front">
        <p class=${answered ? 'later' : ''}>${text('orderWords')}</p>
        <div class="sheet" lang=${language} dir=${direction}>
          <div class="line" role="group" aria-label=${text('yourAnswer')}>${line}</div>
          ${
            // Keeps a place for all words, since nothing should move when they are tapped.
            this.wasOpen
              ? html`<div class="line later" aria-hidden="true">${words.map(word => html`<span><app-markup .text=${word}></app-markup></span>`)}</div>`
              : nothing
          }
        </div>
      </div>
      <div class="ways" lang=${language} dir=${direction}>
        ${
          this.wasOpen
            ? html`<div class=${answered ? 'pool later' : 'pool'}>
                ${words.map((_, word) => this.card(word, placed.includes(word) ? 'used' : ''))}
              </div>`
            : nothing
        }
        <p class=${`answer ${answered ? (isWrong ? 'right' : 'given') : 'later'}`}>
          <app-icon name="right"></app-icon><span class="said">${text('correctAnswer')}</span>
          <app-markup .text=${answered && !isWrong ? given : sentences[0]}></app-markup>
        </p>
      </div>`
  }

  /** The word that was placed last stays in sight. */
  protected override updated(changed: PropertyValues<this>) {
    super.updated(changed)
    // The height is measured after the update is complete, when the new card is part of the line.
    if (changed.has('response')) void this.updateComplete.then(() => this.showLast())
  }

  private showLast() {
    const sheet = this.renderRoot.querySelector('.sheet')!
    // Has an effect only where the style sheet lets the sheet scroll, which is in the layout with
    // one line.
    if (sheet.scrollHeight > sheet.clientHeight) sheet.scrollTop = sheet.scrollHeight
  }

  private markOf(word: number, place: number) {
    if (!this.answered) return ''
    const { sentences, words } = this.question
    const given = wordsOf(this.placed.map(word => words[word]).join(' '))
    // If the whole line equals one of the accepted sentences, it is compared with that one, so all
    // its words are right. Otherwise the first sentence counts.
    const sentence = sentences.find(other => wordsOf(other) === given) ?? sentences[0]
    // Compares texts and not indexes, so two cards with the same word can stand for each other.
    // For "it is red", the line "it red is" gives right, wrong, wrong. A place after the end of
    // the sentence is compared with an empty text.
    return wordsOf(sentence.split(' ')[place] ?? '') === wordsOf(words[word]!) ? 'right' : 'wrong'
  }

  private card(word: number, mark: string) {
    const { drag } = this
    // A placed word is drawn twice, on the line and as a used card in the pool. Only the one on
    // the line may follow the pointer.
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
    // A click made with the keyboard has a detail of 0. It must pass the checks below, since no
    // press comes before it to clear `wasDragged`.
    const isKey = event.detail === 0
    if (this.wasDragged && !isKey) return
    const { placed } = this
    const isPlaced = placed.includes(word)
    if (isPlaced && !isKey) {
      // After a removal at 1000 ms, a tap on a placed word at 1300 is ignored and one at 1400
      // counts. An ignored tap doesn't prolong the time. Adding words isn't held up.
      if (event.timeStamp - this.takenBack < doubleTapMs) return
      this.takenBack = event.timeStamp
    }
    this.respond(isPlaced ? placed.filter(other => other !== word) : [...placed, word])
  }

  private take(event: PointerEvent, word: number) {
    // Cleared before the early return, so that an old drag can't swallow the tap that starts here.
    this.wasDragged = false
    // A second finger doesn't start another drag. The pointer is then captured, so that its
    // movements still arrive when it leaves the card.
    if (this.answered || !event.isPrimary) return
    const { clientX: x, clientY: y } = event
    ;(event.currentTarget as HTMLElement).setPointerCapture(event.pointerId)
    this.drag = { word, startX: x, startY: y, x, y }
  }

  private move(event: PointerEvent) {
    // A new object for each movement, since Lit would not notice a change inside the old one.
    if (this.drag) this.drag = { ...this.drag, x: event.clientX, y: event.clientY }
  }

  /**
   * Called when the browser takes the pointer over, for example to scroll. The response stays as
   * it was.
   */
  private letGo() {
    this.drag = undefined
  }

  private drop() {
    const { drag, placed } = this
    this.drag = undefined
    // A short movement is a tap, and the click does the work.
    if (!drag || !isFar(drag)) return
    this.wasDragged = true
    // The word is taken out first, so a card dragged along the line is moved and not doubled. If
    // it isn't dropped on the line, it stays out and is free in the pool again.
    const others = placed.filter(word => word !== drag.word)
    const sheet = this.renderRoot.querySelector('.sheet')!
    // There is no upper limit: a card dropped above the sheet counts as well, and so does one up
    // to 16 pixels below it.
    const isOnLine = drag.y < sheet.getBoundingClientRect().bottom + 16
    // `placeAt` also leaves the dragged word out, so its result fits this list. With 3, 0, 2 on
    // the line, dragging 0 past the centre of 2 gives place 2 and the order 3, 2, 0.
    if (isOnLine) others.splice(this.placeAt(drag), 0, drag.word)
    this.respond(others)
  }

  /** The position on the line at which a dragged word would be inserted. */
  private placeAt({ word, x, y }: Drag) {
    // The hidden line that keeps the room has spans and no buttons, so just the placed cards are
    // found, in the order of `placed`.
    const cards = [...this.renderRoot.querySelectorAll('.line button')]
    const others = cards.filter((_, place) => this.placed[place] !== word)
    const isFromRight =
      getComputedStyle(this.renderRoot.querySelector('.line')!).direction === 'rtl'
    // Finds the first card that should come after the dragged one. Cards in rows above the pointer
    // are skipped by their lower edge; in the others, the pointer must be before the centre in
    // reading direction.
    const after = others.findIndex(card => {
      const { bottom, left, right } = card.getBoundingClientRect()
      const centre = (left + right) / 2
      return y < bottom && (isFromRight ? x > centre : x < centre)
    })
    // No such card, or an empty line, means the end.
    return after < 0 ? others.length : after
  }

  /**
   * `--pitch` is the height of a card plus the gap of 0.5em between rows. The ruled background
   * repeats at the same distance, so each row of words stands on its line; a change to one of them
   * needs the other. `oneLine` is inserted twice because a container query and a media query can't
   * share one rule.
   */
  static override styles = [
    controls,
    asked,
    fillsHeight,
    paper,
    tones,
    css`
      :host {
        --row: max(var(--touch), 1.3em + 22px);
        --pitch: calc(var(--row) + 0.5em);
        gap: var(--space-4);
        font-size: max(1rem, 0.85 * var(--question-size));
        line-height: 1.3;
      }
      .front {
        display: flex;
        flex-direction: column;
        gap: var(--space-2);
        padding: var(--space-3);
        font-size: inherit;
        font-weight: inherit;
      }
      p {
        margin: 0;
        color: var(--card-color, var(--color-text-soft));
        font-size: var(--text-s);
        text-align: center;
      }
      /* Ruled like a page, with a line below each row of words. */
      .sheet {
        display: grid;
        flex: 1;
        align-content: start;
        background: repeating-linear-gradient(
          transparent 0 calc(var(--row) + 3px),
          var(--subject-deep) 0 calc(var(--row) + 5px),
          transparent 0 var(--pitch)
        );
      }
      /* Larger screens have room for larger words, and for the topic's picture above them or beside them. */
      @media (min-width: 44rem) and (min-height: 40rem), (min-width: 62rem) {
        :host {
          gap: var(--column-gap);
          font-size: max(1rem, 1.05 * var(--question-size));
        }
        .front {
          flex: none;
          padding: var(--space-5) var(--space-6);
        }
        .front::before {
          display: var(--topic-picture-display, none);
          flex: none;
          width: 12rem;
          height: min(12rem, 24dvh);
          margin-inline: auto;
          background: var(--topic-picture) center / contain no-repeat;
          content: "";
        }
        .sheet {
          min-height: calc(2 * var(--pitch));
        }
      }
      @media (min-width: 62rem) {
        .front {
          display: grid;
          grid-template: auto 1fr / auto minmax(0, 1fr);
          gap: var(--space-2) var(--space-6);
        }
        .front::before {
          grid-area: 1 / 1 / span 2;
        }
        .front > * {
          grid-column: 2;
        }
        .front p {
          text-align: start;
        }
      }
      .line,
      .pool {
        display: flex;
        flex-wrap: wrap;
        gap: var(--space-2);
      }
      .line {
        grid-area: 1 / 1;
        align-content: flex-start;
        row-gap: 0.5em;
        min-height: var(--pitch);
      }
      /* Narrower, since other orders may need more lines. */
      .line.later {
        padding-inline-end: 3rem;
      }
      .later,
      .given {
        visibility: hidden;
      }
      .ways {
        display: grid;
        align-items: start;
      }
      .ways > * {
        grid-area: 1 / 1;
      }
      .pool {
        justify-content: center;
      }
      .answer {
        display: flex;
        align-items: center;
        justify-content: center;
        gap: var(--space-2);
        box-sizing: border-box;
        min-height: 48px;
        padding: var(--space-2) var(--space-3);
        border: 2px solid;
        border-radius: var(--radius-m);
        font-size: max(1rem, 0.65 * var(--question-size));
      }
      .answer app-icon {
        flex: none;
        color: var(--color-right-text);
      }
      button,
      .line > span {
        box-sizing: border-box;
        min-width: var(--touch);
        min-height: var(--row);
        padding: 9px 0.6em;
        border: 2px solid var(--color-line);
        border-radius: var(--radius-m);
        text-align: center;
        touch-action: pan-y pinch-zoom;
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
      /* In a review, no place has to be kept for it. */
      .given:only-child {
        display: none;
      }
      @container (max-width: 14rem) {
        ${oneLine}
      }
      @media (max-height: 14rem) {
        ${oneLine}
      }
    `,
  ]
}

/**
 * Measured in a straight line: 6 pixels across and 6 down are about 8.5 and count as a drag, 5 and
 * 5 are about 7.1 and count as a tap.
 */
const isFar = ({ startX, startY, x, y }: Drag) => Math.hypot(x - startX, y - startY) > shortestDrag

/**
 * The path of an event also holds the document and the window, which have no such sizes. One pixel
 * of difference is tolerated, since these heights are rounded.
 */
const canScroll = (part: EventTarget) =>
  part instanceof Element &&
  part.scrollHeight > part.clientHeight + 1 &&
  /auto|scroll/.test(getComputedStyle(part).overflowY)
