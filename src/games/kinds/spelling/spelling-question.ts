/*
 * Asks for a word or phrase, which is put together from tiles if the question has letters and
 * typed into a text field otherwise. Taps, typing and keys pressed outside the controls end up in
 * respond, and render draws everything from the response, so there is no second copy of the answer
 * to keep in step. With tiles, the response also lists which tile lies in which place, and it
 * counts as sent once no place is free. A typed text is passed on at every input and marked as
 * sent by the send button or Enter.
 */
import { css, html, nothing } from 'lit'
import { customElement, query } from 'lit/decorators.js'
import { classMap } from 'lit/directives/class-map.js'
import { isAdmin } from '../../../../shared/people/users'
import {
  languageOf,
  offeredLetters,
  type SpellingQuestion,
  spelling,
  type Written,
} from '../../../../shared/questions/kinds/spelling'
import { labelled, text } from '../../../../shared/texts'
import { tagOf } from '../../../../shared/texts/languages'
import { standsApart } from '../../../../shared/texts/letters'
import { currentUser } from '../../../core/session'
import { settings } from '../../../core/settings'
import { ui } from '../../../core/ui'
import { controls } from '../../../widgets/controls/controls'
import '../../../widgets/controls/icon-button'
import '../../../widgets/signs/icons'
import '../../../widgets/controls/text-field'
import type { TextField } from '../../../widgets/controls/text-field'
import { asked, fillsHeight, paper, tones } from '../../parts/card-look'
import { QuestionElement } from '../../parts/question-element'
import '../../parts/side'

/** The most letters that get a place each. */
const mostPlaces = 30

/** More tiles don't fit in a row on small phones. */
const mostTilesInRow = 5

/** The answer is typed or put together from letter tiles, and appears in a row of places. */
@customElement('app-spelling-question')
export class SpellingQuestionView extends QuestionElement<SpellingQuestion, Written> {
  protected override nextControl = '.tile'

  override get seenPart() {
    return this.lastMark
  }

  /**
   * Exists only while the input is rendered, so not for questions with tiles. The methods that
   * rely on it are called from that input.
   */
  @query('app-text-field') private field?: TextField

  private get writtenIn() {
    return tagOf(languageOf(this.question))
  }

  /**
   * Kept in a field, so that the same function is added to the window and removed again.
   */
  private readonly pressed = (event: KeyboardEvent) => this.press(event)

  override connectedCallback() {
    super.connectedCallback()
    window.addEventListener('keydown', this.pressed)
  }

  override disconnectedCallback() {
    super.disconnectedCallback()
    window.removeEventListener('keydown', this.pressed)
  }

  /**
   * Questions with tiles always have places. For typed answers there are places up to 30
   * characters, unless the answer contains " / " or its letters don't stand apart.
   */
  protected override render() {
    const { answered, question } = this
    const { answer, front, letters } = question
    // An exact comparison apart from outer spaces. It decides whether the right answer has to be
    // shown, not whether the response was right.
    const differs = answered && this.response?.text.trim() !== answer
    // For long answers, places for the letters are no help.
    const hasPlaces =
      letters !== undefined ||
      (answer.length <= mostPlaces && !answer.includes(' / ') && standsApart(answer))
    // The styles below divide the width by this number to get the size of the places. For "ice
    // cream" it is 5, as each word has its own row if needed.
    this.style.setProperty(
      '--longest',
      `${Math.max(...answer.split(' ').map(word => word.length))}`,
    )
    // All children of "ways" lie in the same grid cell, so hidden ones still reserve their room
    // and the page doesn't jump after the answer. That is why the controls stay as "later" if
    // wasOpen is set, why the solution for tiles is then rendered from the start, and why an
    // invisible copy of a typed answer is there before the real one. Without wasOpen, the controls
    // are dropped and the solution is added when it is needed.
    return html`<app-side class="front" part="front" zoom fills .about=${this.about} .side=${front} ?answered=${answered}></app-side>
      ${hasPlaces ? this.places(differs) : nothing}
      <div class="ways">
        ${
          answered && !this.wasOpen
            ? nothing
            : html`<div class=${answered ? 'later' : ''}>${letters ? this.tiles(letters) : this.input()}</div>`
        }
        ${letters ? nothing : html`<p class="given later" aria-hidden="true"><span lang=${this.writtenIn}>${answer}</span><app-icon name="right"></app-icon></p>`}
        ${letters && this.wasOpen ? html`<div class=${differs ? '' : 'later'}>${this.solution()}</div>` : nothing}
        ${answered ? (letters ? (differs && !this.wasOpen ? this.solution() : nothing) : this.given()) : nothing}
      </div>
      ${
        letters
          ? nothing
          : html`<p class=${classMap({ answer: true, later: !differs, spare: hasPlaces })}><b>${text('label', text('correctAnswer'))}</b> <bdi lang=${this.writtenIn}>${answer}</bdi></p>`
      }`
  }

  /** One place per letter; there is a gap between words. After a typed answer, they show the right one. */
  private places(differs: boolean) {
    const { answer, letters } = this.question
    // From here on, an answered question without tiles has a response that equals the answer,
    // which is why place can mark every typed letter as right.
    if (!letters && differs) return this.solution()
    let position = 0
    const words = answer.split(' ').map(word => {
      const places = [...word].map((letter, index) => this.place(letter, position + index))
      // Typed text contains the spaces, so they count as positions; tiles have no place for them.
      // In "ice cream", the second word starts at position 4 when typed, and at 3 with tiles.
      position += places.length + (letters ? 0 : 1)
      return html`<span class="word" lang=${this.writtenIn}>${places}</span>`
    })
    // The places for tiles are buttons and need a name for their group. Those for typed text only
    // repeat what is in the text field, so they are hidden from screen readers.
    return letters
      ? html`<div class="places" role="group" aria-label=${text('yourAnswer')}>${words}</div>`
      : html`<div class="places" aria-hidden="true">${words}</div>`
  }

  /** The right answer, letter by letter. */
  private solution() {
    const { answer, letters } = this.question
    const look = letters ? 'place tall right' : 'place right'
    return html`<div class="places" role="img" aria-label=${labelled(text('correctAnswer'), answer)}>
      ${answer.split(' ').map(word => html`<span class="word" lang=${this.writtenIn}>${[...word].map(letter => html`<span class=${look}>${letter}</span>`)}</span>`)}
    </div>`
  }

  private place(wanted: string, position: number) {
    const { letters } = this.question
    if (!letters) {
      // NFC joins a letter and its accent where a single character exists, so that both take one
      // place. Spaces at the start are dropped, as they would shift all letters. Beyond the end of
      // the text the place stays empty.
      return html`<span class=${this.answered ? 'place right' : 'place'}>${this.response?.text.normalize('NFC').trimStart()[position]?.trim()}</span>`
    }
    // This is the number of a tile, and 0 is a valid one, so it has to be compared with undefined.
    const tile = this.placed[position]
    const letter = tile === undefined ? '' : letters[tile]!
    // Compares letters and not tiles, because two tiles may carry the same letter and either one
    // fits. Capitals make no difference.
    const isRight = letter.toLowerCase() === wanted.toLowerCase()
    // A filled place gives its tile back when it is tapped, as put is called without a tile. An
    // empty one has nothing to give and is disabled.
    return html`<button
      class="place tall ${this.answered && letter ? (isRight ? 'right' : 'wrong') : ''}"
      aria-label=${letter || text('gap')}
      ?disabled=${this.answered || !letter}
      @click=${() => this.put(position)}
    >${letter}</button>`
  }

  private tiles(letters: readonly string[]) {
    // Spreads the tiles evenly instead of filling the first row. Seven tiles need 2 rows, which
    // gives 4 in a row, so 4 and 3 rather than 5 and 2.
    const rows = Math.ceil(letters.length / mostTilesInRow)
    // A used tile keeps its spot and only becomes transparent, so that the others don't move.
    // Tapping it again empties its place.
    return html`<div class="tiles" lang=${this.writtenIn} style="--in-row: ${Math.ceil(letters.length / rows)}">
      ${letters.map((letter, tile) => {
        const place = this.placed.indexOf(tile)
        return html`<button
          class="tile paper"
          aria-pressed=${place >= 0}
          @click=${() => (place < 0 ? this.take(tile) : this.put(place))}
        >${letter}</button>`
      })}
    </div>`
  }

  private input() {
    // Administrators see the answer as the placeholder, others are told what to do. The value
    // comes from the response, so that a text survives a new rendering.
    return html`<div class="input">
      <app-text-field
        exact
        .value=${this.response?.text ?? ''}
        placeholder=${isAdmin(currentUser()) ? this.question.answer : text(this.question.front.isHeard ? 'listenAndRewrite' : 'enterYourAnswer')}
        @input=${this.write}
        @enter=${this.send}
      ></app-text-field>
      <app-icon-button icon="send" label=${text('send')} @click=${this.send}></app-icon-button>
    </div>
    ${this.letters()}`
  }

  /**
   * Offers buttons for letters of the answer's language. A device whose main pointer is not a
   * finger is taken to have a keyboard. Combining marks are shown on a dotted circle, as they are
   * hard to see alone, but the bare mark is inserted.
   */
  private letters() {
    const letters = offeredLetters(this.question, {
      again: this.again,
      hasKeys: !matchMedia('(pointer: coarse)').matches,
      language: settings().nativeLangId,
    })
    // An answer of digits alone needs no letters.
    if (!letters.length || /^\d+$/.test(this.question.answer)) return nothing
    // The text field keeps the focus, so that the on-screen keyboard stays open.
    return html`<div class="letters" lang=${this.writtenIn} @pointerdown=${(event: Event) => event.preventDefault()}>
      ${letters.map(letter => html`<button class="paper" @click=${() => this.insert(letter)}>${/\p{M}/u.test(letter) ? `◌${letter}` : letter}</button>`)}
    </div>`
  }

  private insert(letter: string) {
    this.field!.insert(letter)
    // Brings the response up to date with the field, so that the places show the new letter too.
    this.write()
  }

  /** The typed answer, where it was typed. */
  private given() {
    const given = this.response?.text.trim()
    if (!given) return nothing
    // The colour and the icon follow the judge and not the exact comparison in render. If there is
    // no verdict, the answer is shown as wrong.
    const isRight = spelling.judge(this.question, { text: given, isSent: true })?.right
    const mark = isRight ? 'right' : 'wrong'
    return html`<p class="given ${mark}">
      <span class="said">${text('yourAnswer')}</span><bdi lang=${this.writtenIn}>${given}</bdi><app-icon name=${mark}></app-icon>
    </p>`
  }

  /**
   * Lists the number of the tile in each place, or undefined for a free one. Before the first
   * response, there are as many free places as tiles. They are real undefined values and not
   * holes, which indexOf would skip. Needs a question with letters.
   */
  private get placed(): readonly (number | undefined)[] {
    return this.response?.tiles ?? this.question.letters!.map(() => undefined)
  }

  /** Puts a tile into the first free place. */
  private take(tile: number) {
    // If all places are taken, the result is -1 and the tile stays where it is.
    const place = this.placed.indexOf(undefined)
    if (place >= 0) this.put(place, tile)
  }

  /** Puts a tile into a place, or empties the place if there is no tile. */
  private put(place: number, tile?: number) {
    // Makes a copy, so that the list in the current response is not changed.
    const tiles = this.placed.with(place, tile)
    const letters = tiles.map(tile => (tile === undefined ? '_' : this.question.letters![tile]))
    // Takes the letters of one word after another off the front of the list, so the words have to
    // be handled in order. For "ice cream" with three tiles placed, i, _, e, c, _, _, _, _ becomes
    // "i_e" and "c____", joined with a space.
    const words = this.question.answer.split(' ').map(word => letters.splice(0, [...word].length))
    const text = words.map(word => word.join('')).join(' ')
    // The last free place sends the answer; there is no button for it. Until then the text keeps
    // its gaps.
    this.respond({ text, tiles, isSent: !tiles.includes(undefined) })
  }

  private write() {
    // Without isSent this is a draft, from which the places are filled during typing.
    this.respond({ text: this.field!.value })
  }

  private send() {
    const { value } = this.field!
    // The text is passed on as typed, including outer spaces, which are trimmed where it is
    // compared or shown. Spaces alone are not sent, but lead to a message.
    if (value.trim()) this.respond({ text: value, isSent: true })
    else ui.toast(text('enterYourAnswer'))
  }

  /** Lets learners type on a keyboard without selecting the text field first. */
  private press(event: KeyboardEvent) {
    const { altKey, ctrlKey, key, metaKey } = event
    const around = this.closest('app-question')?.parentElement
    // Keys pressed inside a field or on a button have another innermost target and are ignored
    // here, so nothing is entered twice.
    if (this.answered || altKey || ctrlKey || metaKey || event.composedPath()[0] !== around) return
    const { letters } = this.question
    if (!letters) {
      // The focus moves before the browser enters the character, so the first letter already lands
      // in the field. Keys such as Enter or Tab have longer names and are left alone.
      if (key.length === 1) this.field?.focus()
    } else if (key === 'Backspace') {
      // Empties the filled place furthest to the right, even if there are gaps before it.
      const last = this.placed.findLastIndex(tile => tile !== undefined)
      if (last >= 0) this.put(last)
    } else {
      // Finds the first unused tile with this letter, whatever the case. With the tiles n, a, n,
      // the second press of "n" passes over tile 0 and takes tile 2. A key without such a tile
      // does nothing.
      const tile = letters.findIndex(
        (letter, tile) => letter.toLowerCase() === key.toLowerCase() && !this.placed.includes(tile),
      )
      if (tile >= 0) this.take(tile)
    }
  }

  /**
   * The 36px of a tall place are a wish: ten of them with gaps need 10 × 36 + 9 × 4 = 396px, and
   * in a narrower row they shrink, because they don't wrap and have no minimum width there. The
   * given answer has no height of its own but fills the reserved room, so a long one scrolls
   * inside it. The line with the right answer is hidden next to places unless --answer-display is
   * set from outside.
   */
  static override styles = [
    controls,
    asked,
    fillsHeight,
    paper,
    tones,
    css`
      :host {
        align-items: center;
        gap: var(--space-4);
      }
      .front {
        width: 100%;
      }
      .places {
        display: var(--places-display, flex);
        max-width: 100%;
        flex-wrap: wrap;
        justify-content: center;
        gap: var(--space-2) var(--space-5);
      }
      .word {
        display: flex;
        flex-wrap: wrap;
        gap: 4px;
      }
      .place {
        display: grid;
        place-items: center;
        min-width: 1.1em;
        min-height: 1.6em;
        border-bottom: 3px solid var(--color-control);
        /* Small enough for the longest word in one row. */
        font-size: clamp(0.9rem, (min(100vw, var(--page-width)) - 48px) / (1.3 * var(--longest)), 1.25rem);
        font-weight: var(--weight-medium);
        line-height: 1.3;
        text-align: center;
      }
      .tall {
        /* Narrower for long words, but not narrower than a letter. */
        min-width: clamp(0.8em, (min(100vw, var(--page-width)) - 48px) / var(--longest) - 4px, 36px);
        /* As high as with a letter, also where the text is large. */
        min-height: max(var(--touch), 1.3em + 3px);
      }
      /* Makes the places narrower, so that ten letters fit in a row, unless the text is large. */
      @media (min-width: 20rem) {
        .word:has(.tall) {
          flex-wrap: nowrap;
          max-width: 100%;
        }
        .tall {
          width: 36px;
          min-width: 0;
        }
      }
      /* What follows the answer takes the place of the controls. */
      .ways {
        display: grid;
        grid-template-columns: minmax(0, 1fr);
        justify-items: center;
        width: 100%;
      }
      .ways > * {
        grid-area: 1 / 1;
        align-self: start;
        max-width: 100%;
      }
      .later {
        visibility: hidden;
      }
      .tiles {
        --tile: clamp(var(--touch), 15vw, 56px);
        display: flex;
        flex-wrap: wrap;
        justify-content: center;
        gap: var(--space-2);
      }
      @media (min-height: 30rem) {
        .tiles {
          max-width: calc(var(--in-row) * (var(--tile) + var(--space-2)));
        }
      }
      .tile {
        min-width: var(--tile);
        min-height: var(--tile);
        border: 2px solid var(--color-line);
        border-radius: var(--radius-m);
        font-size: 1.25rem;
        text-align: center;
      }
      .tile[aria-pressed='true'] {
        border-color: transparent;
        background: var(--color-sunken);
        box-shadow: none;
        color: transparent;
      }
      .letters {
        display: flex;
        flex-wrap: wrap;
        justify-content: center;
        gap: var(--space-2);
        margin-top: var(--space-2);
      }
      .letters button {
        min-width: var(--touch);
        min-height: var(--touch);
        border-radius: var(--radius-m);
        font-size: 1.125rem;
        text-align: center;
      }
      .ways > :has(.input),
      .given {
        width: min(100%, 28rem);
      }
      .input {
        display: flex;
        align-items: center;
        gap: var(--space-1);
      }
      app-text-field {
        flex: 1;
        min-width: 0;
        font-size: 1.125rem;
      }
      app-icon-button {
        display: var(--send-display, inline-flex);
        color: var(--color-action);
      }
      p {
        margin: 0;
        font-size: max(1rem, 0.75 * var(--question-size));
        line-height: 1.35;
        text-align: center;
        overflow-wrap: anywhere;
      }
      .answer.later {
        display: var(--later-display, block);
      }
      .spare {
        display: var(--answer-display, none);
      }
      .spare.later {
        display: none;
      }
      /* The text stays where it was typed. There is a place for one that is as long as the answer. */
      .given {
        display: flex;
        align-items: safe center;
        gap: var(--space-2);
        box-sizing: border-box;
        min-height: 48px;
        padding: 0 15px;
        border: 2px solid;
        border-radius: var(--radius-m);
        font-size: 1.125rem;
        line-height: var(--line-tight);
        text-align: start;
      }
      .given:not(.later) {
        height: 0;
        min-height: 100%;
        overflow: auto;
      }
      .given app-icon {
        flex: none;
        margin-inline-start: auto;
      }
      .right,
      .wrong {
        border-color: var(--tone);
        background: var(--tone-soft);
        color: var(--tone-text);
      }
      @media (max-height: 30rem) {
        :host {
          gap: var(--space-3);
        }
        .front {
          padding-block: var(--space-2);
        }
      }
    `,
  ]
}
