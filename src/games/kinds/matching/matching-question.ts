/*
 * Shows the two sides of several cards as mixed tiles and lets the learner tap them in pairs. The
 * response is the list of tapped tile positions in order, and `play` works out from it which cards
 * are matched, which tile is selected, which are wrong and how many tries are left. No such result
 * is stored here, so a finished game can be drawn again from its response alone. The few state
 * fields cover what the list can't tell: the preview, the fading of wrong marks and sounds that
 * failed. One timer serves both the preview and the wrong marks.
 */
import { css, html, nothing, type PropertyValues } from 'lit'
import { customElement, state } from 'lit/decorators.js'
import { styleMap } from 'lit/directives/style-map.js'
import { isMath } from '../../../../shared/basics/is-math'
import { withoutTags } from '../../../../shared/basics/plain-text'
import type { MatchingQuestion } from '../../../../shared/questions/kinds/matching'
import { type Grid, play } from '../../../../shared/questions/kinds/matching-grid'
import { cardsOf } from '../../../../shared/questions/parts/question'
import { isShown } from '../../../../shared/questions/parts/sides'
import { GameType } from '../../../../shared/records/codes'
import { text } from '../../../../shared/texts'
import { hearsWords } from '../../../core/settings'
import { type Heard, player } from '../../../data/media/player'
import { controls } from '../../../widgets/controls/controls'
import { longestIn } from '../../../widgets/layout/fit-words'
import '../../../widgets/media/sound'
import { emblem, fillsHeight, paper, tones } from '../../parts/card-look'
import { QuestionElement } from '../../parts/question-element'
import { heardOf } from '../../parts/side'

/** Tiles with a text of so many letters may need a high row. */
const longTile = 60

/**
 * Finds formulas between dollar signs or between `\(` and `\)`. For `$\frac{12}{3}$`, `drawnText`
 * keeps the longer part, "12", so it counts as two letters. It unwraps exponents and indices
 * first, because the pattern for fractions allows no braces inside its parts. The `g` flag is fine
 * for `replace`, but `test` would remember its position between calls.
 */
const formulas = /\$[^$]*\$|\\\((?:[^\\]|\\[^()])*\\\)/g

/** The text without tags, and with formulas about as long as they are drawn. */
const shownText = (text: string) =>
  withoutTags(isMath(text) ? text.replace(formulas, drawnText) : text)

/** Each command draws a sign or a line. The longer part of a fraction counts. */
const drawnText = (formula: string) =>
  formula
    .replace(/[\^_]\{([^{}]*)\}/g, '$1')
    .replace(/\\[dt]?frac\{([^{}]*)\}\{([^{}]*)\}/g, (_, top: string, bottom: string) =>
      top.length > bottom.length ? top : bottom,
    )
    .replace(/\\[a-z]+/gi, '+')
    .replace(/[\s$^_{}\\-]/g, '')

/**
 * How long the memory tiles are shown at the start, in milliseconds.
 */
const lookMs = 1500
/**
 * How long a wrong pair stays marked, in milliseconds. In the memory game it also stays face up
 * for this time.
 */
const wrongMs = 1000

/**
 * With more than twelve pairs the colours start again: the pair with index 12 gets the first one.
 * The number on the tile still tells such pairs apart.
 */
const pairColors = [
  ...['#c4df9b', '#9dcdc8', '#fbafb6', '#bd8cbf', '#e0eef5', '#b9c5b8'],
  ...['#c2c2de', '#fde183', '#b3ffff', '#fbaf88', '#a39b82', '#64a76a'],
]

/** Questions whose tiles were already shown. When they are repeated, the tiles stay face down. */
const seen = new WeakSet<MatchingQuestion>()

/** A grid of tiles to be matched in pairs. In the memory game they are face down. */
@customElement('app-matching-question')
export class MatchingQuestionView extends QuestionElement<MatchingQuestion, readonly number[]> {
  /** In the memory game, all tiles are shown for a moment at the start. */
  @state() private isPreview = false
  /** Whether the marks of a wrong pair were removed. */
  @state() private isForgotten = false
  /** Set if the device can't play the words that are only heard, so that they have to be read. */
  @state() private isRead = false

  /**
   * Holds the preview's timeout or that of a wrong pair. Tiles are disabled during the preview, so
   * no tap can replace its timeout.
   */
  private timer = 0

  override connectedCallback() {
    super.connectedCallback()
    const { answered, isMemory, question } = this
    // An answered question is shown openly anyway, so it needs no preview.
    if (!isMemory || answered || seen.has(question)) return
    // Remembered by object identity, so an equal copy of the question would get its preview again.
    // The weak set doesn't keep old questions in memory.
    seen.add(question)
    this.isPreview = true
    this.wait(lookMs, () => {
      this.isPreview = false
    })
  }

  override disconnectedCallback() {
    super.disconnectedCallback()
    // Otherwise the callback would still change the state of an element that has left the page.
    clearTimeout(this.timer)
  }

  private get isMemory() {
    return this.question.gameType === GameType.memory
  }

  private wait(time: number, next: () => void) {
    // Starting a new wait drops the one before, so a second wrong pair gets its full time and
    // isn't cut short by the first.
    clearTimeout(this.timer)
    this.timer = window.setTimeout(next, time)
  }

  /**
   * Runs before the render, so `isForgotten` can be reset here without causing a second update.
   */
  protected override willUpdate(changed: PropertyValues<this>) {
    super.willUpdate(changed)
    // The timeout below causes an update as well. Without this check, that update would reset the
    // flag and start the wait again, and the marks would never go away.
    if (!changed.has('response')) return
    this.isForgotten = false
    // If the new response has no wrong pair, an older timeout may still run out. That changes
    // nothing to be seen, since `isForgotten` only matters for tiles in `wrong`.
    if (play(this.question, this.response ?? []).wrong.length) {
      this.wait(wrongMs, () => {
        this.isForgotten = true
      })
    }
  }

  protected override render() {
    const grid = play(this.question, this.response ?? [])
    const { tiles } = this.question
    // One tile with 60 letters or more is enough to lift the limit on the height of the rows. The
    // text counts even if the tile is only heard.
    const isShort = tiles.every(({ side }) => shownText(side.text).length < longTile)
    return html`<div class="rest">
        <div>
          <div class="emblem"><div></div></div>
          <p role="status" class=${this.answered ? 'later' : ''}>
            <span class="said">${this.verdict(grid)}&nbsp;</span>${text('timesLeft', grid.triesLeft)}
          </p>
        </div>
      </div>
      <div
        class=${isShort ? 'tiles short' : 'tiles'}
        style=${styleMap({ '--longest': String(this.longestWord()), '--count': String(tiles.length) })}
      >${tiles.map((_, position) => this.tile(position, grid))}</div>`
  }

  /** Whether the last tap completed a pair, for those who don't see its colour. */
  private verdict({ matched, wrong }: Grid) {
    // Comes from the response and not from the marks, so it still stands here after the marks of a
    // wrong pair are gone.
    if (wrong.length) return text('incorrect')
    const last = this.response?.at(-1)
    // Compared with undefined, since 0 is a valid position. `matched` holds card ids and not
    // positions, so the tile has to be looked up first. After the first tile of a pair, nothing is
    // said.
    const isFound = last !== undefined && matched.has(this.question.tiles[last]!.cardId)
    return isFound ? text('correct') : nothing
  }

  /** The length of the longest word, to choose a text size at which no word is broken. */
  private longestWord() {
    const texts = this.question.tiles.map(({ side }) => shownText(side.text))
    // Words of up to eight letters all get the same text size. A longest word of twelve letters
    // gives `--longest: 12`, and the style sheet divides the room by 0.6 times that, 7.2.
    return Math.max(8, longestIn(texts))
  }

  private tile(position: number, { matched, selected, wrong }: Grid) {
    const { answered, isForgotten, isMemory, isPreview, isRead, question } = this
    const { cardId, side } = question.tiles[position]!
    const isMatched = matched.has(cardId)
    const isSelected = position === selected
    // After the answer, tiles that weren't matched are marked as revealed instead.
    const isWrong = !answered && !isForgotten && wrong.includes(position)
    // Any one of these reasons keeps a memory tile face up. When `isForgotten` is set, `isWrong`
    // becomes false and the wrong pair turns face down again.
    const isDown = isMemory && !(answered || isPreview || isMatched || isSelected || isWrong)
    // The place of the card within the question, not the order in which pairs were found. Both
    // tiles of a card thus get the same number and colour.
    const pair = cardsOf(question).findIndex(({ id }) => id === cardId)
    const isRevealed = answered && !isMatched
    // The first match wins. Once the question is answered every tile is `found`, and those that
    // weren't matched also get `revealed`, whose rules change the look again.
    const name = answered || isMatched ? 'found' : isWrong ? 'wrong' : isSelected ? 'selected' : ''
    // The words stay hidden until the tile is found or the question is answered, unless playing
    // has failed or there is nothing to play.
    const isHidden = side.isHeard && !isRead && name !== 'found' && heardOf(side) !== undefined
    // A copy, so the question itself isn't changed. The language is removed because the label
    // comes from the app's texts and not from the card.
    const shown =
      isHidden || !isShown(side)
        ? { ...side, text: this.soundName(position), writtenIn: undefined }
        : side
    // A face-down tile gets no sound button. Words that are read aloud only because of the
    // learner's setting don't get one either; they are played by tapping the tile.
    const heard = isDown || !(side.sound || isHidden) ? undefined : heardOf(side)
    // The content of a face-down tile is merely transparent and still in the page. The label with
    // the tile's number replaces it for screen readers, which would otherwise read out the hidden
    // text.
    return html`<div class="tile ${heard ? 'heard' : ''}">
      <button
        data-answer
        class="${name} ${isDown ? 'down' : ''} ${isRevealed ? 'revealed' : ''}"
        style=${styleMap({ '--pair': pairColors[pair % pairColors.length]! })}
        aria-pressed=${isSelected}
        aria-label=${isDown ? text('tile', position + 1) : nothing}
        ?disabled=${answered || isMatched || isPreview}
        @click=${() => this.tap(position)}
      >
        <span class="face paper">
          <app-side answered .side=${shown} .picture=${`${text('picture')} ${position + 1}`}></app-side>
          ${name === 'found' ? html`<span class="pair">${pair + 1}</span>` : ''}
        </span>
      </button>
      ${heard ? html`<app-sound brief .heard=${heard}></app-sound>` : nothing}
    </div>`
  }

  /** Sounds are numbered, so that there is something to see and tap on. */
  private soundName(position: number) {
    // Counts the tiles up to and including this one that need such a name. If the tiles at
    // positions 1 and 3 are heard, the latter is "2". The number depends on the position alone, so
    // it stays the same while pairs are found.
    const tiles = this.question.tiles.slice(0, position + 1)
    return `${text('sound')} ${tiles.filter(({ side }) => side.isHeard || !isShown(side)).length}`
  }

  private tap(position: number) {
    // Stops the sound of the tile before, so that two don't overlap.
    player.stop()
    const { side } = this.question.tiles[position]!
    const heard = (side.isHeard || side.sound || hearsWords()) && heardOf(side)
    // Not awaited: the tap counts at once, however long the sound takes.
    if (heard) void this.play(heard)
    // A new array, since Lit notices a change by identity. A second tap on the selected tile is
    // added as well, and `play` decides what it means.
    this.respond([...(this.response ?? []), position])
  }

  /**
   * Plays a sound; the imported `play`, called without `this`, computes the grid instead.
   */
  private async play(heard: Heard) {
    // One failure is enough to show the words on all tiles, and nothing here sets it back.
    if ((await player.play(heard)) === 'failed') this.isRead = true
  }

  /**
   * `--longest` and `--count` come from `render`, `--pair` from `tile`. `--room` is the width left
   * for text in one column: on a screen 400px wide with two columns, 400 / 2 - 42 = 158px. With a
   * longest word of 12 letters, the text size is 158 / 7.2, about 22px, before it is clamped. From
   * 62rem there are two rows, so 12 tiles take 6 columns.
   */
  static override styles = [
    controls,
    emblem,
    fillsHeight,
    paper,
    tones,
    css`
      :host {
        --pictured: var(--has-topic-picture, 0);
        gap: var(--space-2);
      }
      /* What the rows leave. With less room, and without a picture, only the text remains. */
      .rest {
        flex: 1 1 1.5rem;
        container-type: size;
        max-height: calc(1.5rem + 24.5rem * var(--pictured));
      }
      .rest > div {
        display: flex;
        flex-direction: column;
        gap: var(--space-3);
        height: 100%;
        justify-content: end;
      }
      .rest .emblem {
        display: none;
      }
      @container (min-height: 88px) {
        .rest > div {
          justify-content: center;
          padding: var(--space-3);
          border-radius: var(--radius-l);
          background: var(--subject-soft);
        }
        .rest .emblem {
          display: var(--topic-picture-display, none);
        }
      }
      p {
        min-height: 1.5em;
        margin: 0;
        color: var(--color-text-soft);
        font-size: var(--text-s);
        font-variant-numeric: tabular-nums;
        text-align: center;
      }
      .later {
        visibility: hidden;
      }
      .tiles {
        --room: calc(min(100vw, var(--page-width)) / 2 - 42px);
        --columns: 2;
        display: grid;
        flex: 1000 0 auto;
        grid-template-columns: repeat(var(--columns), minmax(0, 1fr));
        grid-auto-rows: 1fr;
        gap: var(--space-3);
      }
      .short {
        max-height: calc(var(--count) / var(--columns) * (14rem - 5rem * var(--pictured) + var(--space-3)));
      }
      @media (orientation: landscape) and (max-height: 35rem) and (min-width: 34rem) {
        .tiles {
          --columns: 4;
          --room: calc(min(100vw, var(--page-width)) / 4 - 42px);
        }
      }
      /* Larger screens have room for larger tiles, below a band with the topic's picture. */
      @media (min-width: 44rem) and (min-height: 40rem), (min-width: 62rem) {
        :host {
          gap: var(--space-4);
        }
        .tiles {
          gap: var(--space-4);
        }
        .short {
          max-height: calc(var(--count) / var(--columns) * (14rem + var(--space-4)));
        }
        .rest {
          flex: 0 0 calc(1.5rem + 4rem * var(--pictured));
          order: -1;
        }
        .rest > div {
          display: grid;
          grid-template: 100% / calc((50% - 2.5rem - var(--space-3)) * var(--pictured)) calc(5rem * var(--pictured)) 1fr;
          column-gap: calc(var(--space-3) * var(--pictured));
          align-items: center;
        }
        .rest .emblem {
          grid-column: 2;
          height: 100%;
          margin: 0;
        }
        /* The picture stays in the middle, whatever the text says. */
        p {
          grid-column: 3;
          text-align: start;
        }
        .rest .emblem > * {
          height: 100%;
        }
      }
      /* Two rows, which fill up column by column. */
      @media (min-width: 62rem) {
        .tiles {
          --columns: calc(var(--count) / 2);
          --room: calc(min(100vw, var(--page-width)) / var(--columns) - 42px);
          grid-template: repeat(2, 1fr) / none;
          grid-auto-columns: minmax(0, 1fr);
          grid-auto-flow: column;
        }
      }
      .tile {
        position: relative;
        display: grid;
      }
      /* Next to the tile's button rather than inside it, since nested buttons don't work. */
      app-sound {
        position: absolute;
        bottom: 0;
        left: 50%;
        transform: translateX(-50%);
      }
      button:not(.selected, .wrong, .found) + app-sound {
        color: var(--card-color, var(--color-action));
      }
      .heard .face {
        padding-bottom: var(--touch);
      }
      /* A column, since the grid of a button doesn't grow with it in older versions of Chromium. */
      button {
        display: flex;
        flex-direction: column;
        align-items: stretch;
        min-height: 60px;
        border-radius: var(--radius-m);
        perspective: 600px;
      }
      .face {
        position: relative;
        display: grid;
        flex: 1 0 auto;
        place-items: center;
        min-width: 0;
        padding: var(--space-1) var(--space-2);
        border: 2px solid var(--color-line);
        border-radius: inherit;
        font-size: clamp(
          min(0.8rem, 18px),
          var(--room) / (0.6 * var(--longest)),
          max(0.85rem, 0.75 * var(--question-size))
        );
        line-height: var(--line-tight);
        text-align: center;
        transition: transform var(--calm) var(--ease), opacity var(--calm), background var(--fast),
          border-color var(--fast);
      }
      /* Text uses the full width, also below a picture. */
      app-side {
        --picture-height: min(12dvh, 6rem);
        flex-direction: column;
        justify-content: center;
        max-width: 100%;
        transition: opacity 0s calc(var(--calm) / 2);
      }
      .selected .face {
        border-color: var(--color-action);
        box-shadow: inset 0 0 0 1px var(--color-action), var(--shadow-2);
      }
      .wrong .face {
        border-color: var(--tone);
        background: var(--tone-soft);
        color: var(--color-text);
        animation: shake var(--calm);
      }
      /* A found pair lies flat, with the same number and colour on both corners. */
      .found .face {
        border-color: transparent;
        background: var(--subject-soft);
        box-shadow: none;
        color: var(--color-text);
      }
      /* Pairs that the learner didn't find. */
      .revealed .face {
        border: 2px dashed var(--color-wrong);
        background: var(--color-wrong-soft);
      }
      .revealed .pair {
        background: var(--color-wrong-text);
        color: var(--color-surface);
      }
      :host(:not([answered])) .found .face {
        color: var(--color-text-soft);
      }
      .down .face {
        border-color: var(--color-dark);
        background: var(--color-dark);
        transform: rotateY(180deg);
      }
      .down app-side {
        opacity: 0;
      }
      .pair {
        position: absolute;
        top: -6px;
        right: -6px;
        min-width: 1.6em;
        border-radius: var(--radius-full);
        background: var(--pair);
        color: var(--color-text);
        /* On the corner, also with large text. */
        font-size: min(var(--text-xs), 14px);
        font-weight: var(--weight-bold);
        line-height: 1.6;
      }
      @keyframes shake {
        25% {
          transform: translateX(-5px);
        }
        75% {
          transform: translateX(5px);
        }
      }
    `,
  ]
}
