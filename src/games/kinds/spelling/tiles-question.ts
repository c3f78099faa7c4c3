/*
 * Draws a spelling question as a line of places with letter tiles below. The only state is
 * `response.tiles`, a list with one tile index or `undefined` for each place, and both the places
 * and the tiles are drawn from it. Clicks and keys end in `put`, which makes a new list and hands
 * it to `respond`. The response counts as sent once no entry is `undefined`, so filling the last
 * gap finishes the question without a send button.
 */
import { css, html, nothing } from 'lit'
import { customElement } from 'lit/decorators.js'
import { text } from '../../../../shared/texts'
import { SpelledQuestion } from './spelled-question'

/** More tiles don't fit in a row on small phones. */
const mostTilesInRow = 5

/** The answer is put together from letter tiles. */
@customElement('app-tiles-question')
export class TilesQuestionView extends SpelledQuestion {
  protected override nextControl = '.tile'

  /**
   * The `!` holds because `viewOf` picks this element only for a question that has `letters`.
   * There must be as many letters as the answer has characters apart from spaces, since `placed`
   * takes its length from here.
   */
  private get letters() {
    return this.question.letters!
  }

  protected override render() {
    // With `wasOpen`, both the tiles and the solution are rendered, and `later` marks the one
    // whose turn it isn't. Without it, the tiles are dropped after the answer, and the solution is
    // added only if `differs`.
    const { answered, differs, wasOpen } = this
    const solution = () => this.solution('place tall right')
    return html`${this.front()}
      ${this.places()}
      <div class="ways">
        ${answered && !wasOpen ? nothing : html`<div class=${answered ? 'later' : ''}>${this.tiles()}</div>`}
        ${wasOpen ? html`<div class=${differs ? '' : 'later'}>${solution()}</div>` : nothing}
        ${differs && !wasOpen ? solution() : nothing}
      </div>`
  }

  private places() {
    // Runs on across the words and doesn't count spaces, so that it matches the indexes in
    // `placed`: in "to be", the "b" has position 2.
    let position = 0
    return html`<div class="places" role="group" aria-label=${text('yourAnswer')}>
      ${this.question.answer.split(' ').map(word => html`<span class="word" lang=${this.writtenIn}>${[...word].map(letter => this.place(letter, position++))}</span>`)}
    </div>`
  }

  private place(wanted: string, position: number) {
    const tile = this.placed[position]
    const letter = tile === undefined ? '' : this.letters[tile]!
    // Compares letters, not tile indexes, so two tiles with the same letter can be swapped.
    // Capitals don't matter.
    const isRight = letter.toLowerCase() === wanted.toLowerCase()
    return html`<button
      class="place tall ${this.answered && letter ? (isRight ? 'right' : 'wrong') : ''}"
      aria-label=${letter || text('gap')}
      ?disabled=${this.answered || !letter}
      @click=${() => this.put(position)}
    >${letter}</button>`
  }

  private tiles() {
    const { letters } = this
    const rows = Math.ceil(letters.length / mostTilesInRow)
    // Spreads the tiles evenly: 7 letters need ceil(7 / 5) = 2 rows, so there are ceil(7 / 2) = 4
    // in a row, which gives 4 and 3 instead of 5 and 2.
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

  /**
   * Tile 0 is a real tile, so a gap has to be tested with `undefined`, not by truthiness.
   */
  private get placed(): readonly (number | undefined)[] {
    return this.response?.tiles ?? this.letters.map(() => undefined)
  }

  /** Puts a tile into the first free place. */
  private take(tile: number) {
    // Gives -1 when all places are filled, and then the tile is ignored.
    const place = this.placed.indexOf(undefined)
    if (place >= 0) this.put(place, tile)
  }

  /** Puts a tile into a place, or empties the place if there is no tile. */
  private put(place: number, tile?: number) {
    // `with` copies the list, so the one in the current response stays as it was.
    const tiles = this.placed.with(place, tile)
    const letters = tiles.map(tile => (tile === undefined ? '_' : this.letters[tile]))
    // Each `splice` takes the letters of one word off the front, so the words must be handled in
    // order. For "to be" with the third place empty, this gives "to" and "_e", joined to "to _e".
    const words = this.question.answer.split(' ').map(word => letters.splice(0, [...word].length))
    const text = words.map(word => word.join('')).join(' ')
    this.respond({ text, tiles, isSent: !tiles.includes(undefined) })
  }

  protected override press(key: string) {
    if (key === 'Backspace') {
      // Clears the last filled place, even if there are gaps before it.
      const last = this.placed.findLastIndex(tile => tile !== undefined)
      if (last >= 0) this.put(last)
    } else {
      // Skips tiles that are already placed, so typing "l" twice takes two different tiles.
      const tile = this.letters.findIndex(
        (letter, tile) => letter.toLowerCase() === key.toLowerCase() && !this.placed.includes(tile),
      )
      if (tile >= 0) this.take(tile)
    }
  }

  static override styles = [
    ...SpelledQuestion.styles,
    css`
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
    `,
  ]
}
