/*
 * Draws one card as a row: its pictures, a main button with question and answer, and a line with
 * results, signs, the discussion and a menu. Taps on the main button and the menu are passed on as
 * events that carry the card, while the discussion is opened from here. Two values arrive after
 * the first drawing and cause another one: the number of comments, and the spoken form of a
 * question with formulas, which can only be asked of the markup once it has been rendered.
 */
import { css, html, LitElement, nothing, type PropertyValues } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { isMath } from '../../../shared/basics/is-math'
import { mediaAddress, withPictures } from '../../../shared/basics/media'
import { plainText } from '../../../shared/basics/plain-text'
import { discussedAs } from '../../../shared/learning/own-cards'
import { latestResults } from '../../../shared/learning/review'
import { studyQuestion } from '../../../shared/questions/kinds/flip'
import { isJudged } from '../../../shared/questions/parts/playable'
import type { Card } from '../../../shared/records'
import { TalkType } from '../../../shared/records/codes'
import { text } from '../../../shared/texts'
import { tagOf } from '../../../shared/texts/languages'
import { panels } from '../../core/panels'
import { watchCommentCount } from '../../data/people/comment-counts'
import { controls, wholeRow } from '../../widgets/controls/controls'
import '../../widgets/controls/icon-button'
import { whileConnected } from '../../widgets/while-connected'
import '../../widgets/signs/icons'
import '../../widgets/media/markup'
import '../../widgets/media/picture'
import { tell } from '../../widgets/tell'

/** So many words of a question tell screen readers which one a button belongs to. Formulas need twice as many. */
const wordsToName = 8

/** A question with its answer and the learner's last results. */
@customElement('app-question-row')
export class QuestionRow extends LitElement {
  /**
   * Exists for the type checker only: the row's events and what they carry. QuestionList adds
   * these to its own, so that listeners on the list can be typed for them too.
   */
  declare readonly tells: { question: Card; 'question-menu': Card }

  /**
   * Must be set before the row is first drawn, since `render` reads it at once. Lit compares by
   * identity, so a card that is changed in place neither redraws the row nor updates `inWords`.
   */
  @property({ attribute: false }) card!: Card
  @property({ type: Boolean }) bookmarked = false
  /** Hides the answer until the question was answered once, as in tests. */
  @property({ type: Boolean }) secret = false

  @state() private comments = 0
  /** The question as it is said if it has formulas, once these are drawn. */
  @state() private inWords = ''

  constructor() {
    super()
    // `card` is read inside the callback because an element that is being constructed has no card
    // yet. The signal goes on to the watcher, which ties the watching to the time the row is
    // connected.
    whileConnected(this, signal => {
      // Hides the imported `tell` inside this callback: here a count is stored, which redraws the
      // row, and no event is fired.
      const tell = (count: number) => {
        this.comments = count
      }
      watchCommentCount(discussedAs(this.card), tell, signal)
    })
  }

  protected override render() {
    const { front, back } = studyQuestion(this.card)
    // Decides about the answer and the results together: a card that isn't judged shows neither.
    const isAsked = isJudged(this.card)
    // Missing progress and an empty history both keep the answer hidden. A single entry in the
    // history reveals it, whether or not it was right.
    const isSecret = this.secret && !this.card.progress?.history.length
    const isHeard = this.card.frontSound !== ''
    // For writing tasks, the example is only shown when the task is open.
    const answer =
      isAsked && !isSecret && (back.text || [front.hint, back.hint].filter(Boolean).join('<br>'))
    // The first text that isn't empty wins: the question, or the listening label in its place
    // while a card with sound is secret, then the answer, then the general word for a question.
    // This one is only used to name the buttons; the markup below gets its own text.
    const shown = plainText(
      (isSecret && isHeard ? text('listeningSkill') : front.text) || answer || text('question'),
    )
    const { inWords } = this
    // The limit of `split` drops the remaining words instead of leaving them in the last piece. A
    // question of twelve words is cut to its first eight, while a spoken formula of twelve words
    // stays whole, as up to sixteen are allowed there.
    const about = inWords
      ? inWords.split(' ', 2 * wordsToName).join(' ')
      : shown.split(' ', wordsToName).join(' ')
    // The set shows a picture once if both sides have the same one, and `filter` drops sides
    // without a picture. The question's picture comes first.
    const images = new Set([front.image, back.image].filter(Boolean))
    // `nothing` removes an attribute altogether. So the main button is named by its content, and
    // gets a label only if there is neither a question text nor an answer, as with a mere picture.
    // An answer made of hints takes the language of the front, since `back.text` is empty then.
    return html`${
      images.size
        ? html`<div class="pictures">
            ${[...images].map(image => html`<app-picture quiet .src=${mediaAddress(image)} @gone=${hide}></app-picture>`)}
          </div>`
        : nothing
    }
      <div class="beside">
        <button
          class="main"
          aria-label=${front.text || answer ? nothing : text('question')}
          @click=${() => tell(this, 'question', this.card)}>
          <app-markup brief class="front" lang=${isSecret && isHeard ? nothing : tagOf(front.writtenIn)} .text=${isSecret && isHeard ? text('listeningSkill') : withPictures(front.text)}></app-markup>
          ${answer ? html`<app-markup brief class="answer" lang=${tagOf((back.text ? back : front).writtenIn)} .text=${withPictures(answer)}></app-markup>` : nothing}
        </button>
        <div class="line">
        ${isAsked ? this.results() : nothing}
        ${isHeard ? html`<app-icon name="sound"></app-icon>` : nothing}
        ${
          this.bookmarked
            ? html`<app-icon class="bookmark" name="bookmark" filled></app-icon>
              <span class="said">${text('bookmark')}</span>`
            : nothing
        }
        <app-icon-button
                icon="discussion"
                label=${text('discussion')}
                about=${about}
                .count=${this.comments}
                @click=${() => panels.discussion(discussedAs(this.card), TalkType.card)}
              ></app-icon-button>
        <button
          class="menu"
          aria-label=${`${text('showMore')}, ${about}`}
          @click=${() => tell(this, 'question-menu', this.card)}
        >
          <app-icon name="more"></app-icon>
        </button>
        </div>
      </div>`
  }

  /**
   * Runs after rendering because `sayFormulas` looks for the rendered markup. The check for `card`
   * keeps the updates that `inWords` and `comments` cause from starting it again.
   */
  protected override updated(changed: PropertyValues<this>) {
    if (changed.has('card')) void this.sayFormulas()
  }

  private async sayFormulas() {
    // `text` is the property of the markup element here, not the imported function. If the
    // question is empty, the answer's markup is the first with text and is used instead, in the
    // same order as in `render`.
    const first = [...this.renderRoot.querySelectorAll('app-markup')].find(({ text }) => text)
    // Without formulas, this is reset to an empty string, so that `render` goes back to the plain
    // words and the previous card's formula isn't kept.
    this.inWords = first && isMath(first.text) ? await first.said() : ''
  }

  /** The results differ in shape as well as colour. */
  private results() {
    const results = latestResults(this.card.progress)
    // Undefined marks a place without a result: it gets a dot but isn't read out. Right, wrong and
    // undefined give three dots and a label with two words. Without any result, role and label are
    // both left off.
    const said = results.filter(result => result !== undefined)
    return html`<span
      class="results"
      role=${said.length ? 'img' : nothing}
      aria-label=${said.map(result => text(result ? 'correct' : 'incorrect')).join(', ') || nothing}
      >${results.map(result => html`<i class=${result === undefined ? '' : result ? 'right' : 'wrong'}></i>`)}</span
    >`
  }

  /**
   * `content-visibility` lets the browser skip the content of rows that are off screen; 96px, or
   * 60px on a wide screen, stands in for their height until they have been drawn once. The
   * placeholder pages in QuestionList build on the same two heights, so change them together.
   */
  static override styles = [
    controls,
    wholeRow,
    css`
      :host {
        position: relative;
        display: flex;
        align-items: flex-start;
        gap: var(--space-4);
        padding: var(--space-3) var(--space-2) 0 var(--space-4);
        background: var(--color-surface);
        content-visibility: auto;
        contain-intrinsic-size: auto 96px;
      }
      .beside {
        flex: 1;
        min-width: 0;
      }
      /* Short texts stay together, also those from right to left. */
      .main {
        display: grid;
        justify-items: start;
        gap: 2px;
        width: 100%;
        padding-right: var(--space-2);
      }
      .front {
        font-weight: var(--weight-medium);
      }
      .answer {
        color: var(--color-text-soft);
        font-size: var(--text-s);
      }
      .pictures {
        display: grid;
        flex: none;
        gap: var(--space-2);
        margin: 2px 0 var(--space-3);
      }
      app-picture {
        --picture-height: 56px;
        width: 56px;
        height: 56px;
        border-radius: var(--radius-s);
      }
      [hidden] {
        display: none;
      }
      .line {
        display: flex;
        align-items: center;
        gap: var(--space-2);
        height: 44px;
        margin-top: -2px;
        color: var(--color-text-soft);
      }
      .line app-icon {
        width: 18px;
        height: 18px;
      }
      .results {
        display: flex;
        align-items: center;
        gap: 5px;
      }
      i {
        width: 6px;
        height: 6px;
        margin: 2px;
        border-radius: 50%;
        background: var(--color-line);
      }
      .right,
      .wrong {
        width: 10px;
        height: 10px;
        margin: 0;
      }
      .right {
        background: var(--color-right);
      }
      .wrong {
        border: 2.5px solid var(--color-wrong);
        background: none;
      }
      .line app-icon-button {
        position: relative;
        z-index: 1;
        margin-left: auto;
      }
      app-icon-button + .menu {
        margin-left: 0;
      }
      .line .bookmark {
        color: var(--color-action);
      }
      .menu {
        position: relative;
        z-index: 1;
        display: grid;
        place-items: center;
        width: var(--touch);
        height: var(--touch);
        margin-left: auto;
        border-radius: 50%;
      }
      .menu:active {
        background: var(--color-sunken);
      }
      .menu app-icon {
        width: 22px;
        height: 22px;
      }
      /* On a wide screen, all stands in one line. */
      @container (min-width: 62rem) {
        :host {
          align-items: center;
          padding-top: 0;
          contain-intrinsic-size: auto 60px;
        }
        .pictures {
          display: flex;
          margin-block: var(--space-2);
        }
        .beside {
          display: grid;
          grid-template-columns: minmax(0, 1fr) 14rem;
          align-items: center;
          min-height: 60px;
        }
        .main {
          grid-template-columns: 3fr 2fr;
          gap: var(--space-4);
          align-items: center;
          padding-block: var(--space-2);
        }
        .main > :only-child {
          grid-column: 1 / -1;
        }
        .answer {
          font-size: inherit;
        }
        .line {
          margin: 0;
        }
      }
    `,
  ]
}

/**
 * Takes just the picture that fired `gone` out of the layout, by way of the `[hidden]` rule in the
 * styles; the other picture stays.
 */
function hide(event: Event) {
  ;(event.target as HTMLElement).hidden = true
}

declare global {
  interface HTMLElementTagNameMap {
    'app-question-row': QuestionRow
  }
}
