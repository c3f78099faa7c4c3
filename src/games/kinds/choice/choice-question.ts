/*
 * Renders a question with a button for each answer, and marks the answers as they are picked. Each
 * click passes all picks so far to `respond()`, and the marks are worked out anew from `response`
 * and `answered` in each render, so none are stored here. If `spokenAnswers` returns sentences for
 * the question, the buttons hold these, hidden until the question is answered or the front side
 * reports that it can't be heard. After the change to answered, `updated` may play the right
 * answer.
 */
import { css, html, nothing, type PropertyValues } from 'lit'
import { customElement, state } from 'lit/decorators.js'
import { classMap } from 'lit/directives/class-map.js'
import { isAdmin } from '../../../../shared/people/users'
import type { Choice, ChoiceQuestion } from '../../../../shared/questions/kinds/choice'
import { text } from '../../../../shared/texts'
import { currentUser } from '../../../core/session'
import { hearsWords } from '../../../core/settings'
import { player } from '../../../data/media/player'
import { controls } from '../../../widgets/controls/controls'
import '../../../widgets/signs/icons'
import { asked, fillsHeight, fitted, longestWordOf, tones } from '../../parts/card-look'
import { QuestionElement } from '../../parts/question-element'
import { heardOf } from '../../parts/side'
import { spokenAnswers } from './spoken'

/** Seconds to read the answers before the recording starts. */
const countdown = 5

/** A multiple-choice question: the question above its answers. */
@customElement('app-choice-question')
export class ChoiceQuestionView extends QuestionElement<ChoiceQuestion, readonly number[]> {
  /** Set if the device can't read the question aloud, so that it has to be read. */
  @state() private isRead = false

  protected override render() {
    const { front, choices } = this.question
    // More than one right answer adds a line with their number and gives the signs the corners of
    // a checkbox instead of a circle.
    const rightCount = choices.filter(choice => choice.right).length
    // Its answers are matched to the choices by index, so both lists must have the same order.
    const spoken = spokenAnswers(this.question)
    // Answers such as "A", "B" and "C" share one row, but a single longer or empty text puts all
    // of them in rows of their own. Spoken answers are never short, as their buttons hold whole
    // sentences.
    const isShort = !spoken && choices.every(({ text }) => text.length === 1)
    // The countdown is 0 for an answered question or one whose front is heard, otherwise 5
    // seconds. The `unheard` event sets `isRead`, which reveals the hidden sentences, since the
    // learner couldn't answer without them. `--count` lets the styles divide the height of the
    // screen among the answers.
    return html`<app-side
        class="front"
        style=${longestWordOf([front.text])}
        part="front"
        zoom
        speaks
        fills
        .about=${this.about}
        .side=${front}
        .rest=${spoken?.question}
        ?answered=${this.answered}
        .countdown=${this.answered || front.isHeard ? 0 : countdown}
        @unheard=${() => {
          this.isRead = true
        }}
      ></app-side>
      ${rightCount > 1 ? html`<p>${text('selectAnswersCount', rightCount)}</p>` : nothing}
      <div class=${classMap({ choices: true, several: rightCount > 1, short: isShort })} style="--count: ${choices.length}; ${longestWordOf(choices.map(({ text }) => text))}">${choices.map((choice, index) => this.choice(choice, index, isShort, spoken?.answers[index]))}</div>
      ${
        isShort && choices.some(({ by }) => by)
          ? html`<div class="names">${choices.map(({ by, text }) => (by ? html`<small><b>${text}</b> ${by}</small>` : nothing))}</div>`
          : nothing
      }`
  }

  protected override updated(changed: PropertyValues<this>) {
    super.updated(changed)
    // The old value must be exactly false, so this goes on only in the update that turns the
    // question from open to answered. Other updates yield undefined here, so a later render
    // doesn't play the recording again.
    if (!this.answered || changed.get('answered') !== false) return
    const { choices, isTurned } = this.question
    // With several right answers, only the first one is considered.
    const heard = isTurned && hearsWords() && heardOf(choices.find(({ right }) => right)!)
    if (heard) void player.play(heard)
  }

  /** A one-letter answer is too narrow for names, so they stand below the row. */
  private choice(choice: Choice, index: number, isShort: boolean, spoken?: string) {
    // There is no response before the first click. Picks add up in the order of the clicks: after
    // answer 2, a click on answer 0 sends `[2, 0]`. A picked button is disabled, so a pick can't
    // be repeated or taken back.
    const picked = this.response ?? []
    const isPicked = picked.includes(index)
    // A picked answer is marked at once, even while others are still to be found. If the second of
    // three is right and the first is picked, the first becomes wrong immediately, the second
    // becomes right when the question is answered, and the third stays unmarked.
    const mark =
      isPicked || (this.answered && choice.right) ? (choice.right ? 'right' : 'wrong') : ''
    // For a spoken answer, the choice's own text moves into the sign, until a mark takes its
    // place, and the side gets a copy of the choice with the sentence as its text. The `known`
    // class is used only where there is no mark, so an administrator sees the usual colours once
    // an answer is marked.
    return html`<button
      data-answer
      class=${mark || (choice.right && isAdmin(currentUser()) ? 'known' : '')}
      ?disabled=${this.answered || isPicked}
      @click=${() => this.respond([...picked, index])}
    >
      <span class="sign"
        >${mark ? html`<app-icon name=${mark}></app-icon><span class="said">${text(mark === 'right' ? 'correct' : 'incorrect')}</span>` : spoken && choice.text}</span
      >
      <app-side
        class=${classMap({ spoken: spoken !== undefined, later: spoken !== undefined && !this.answered && !this.isRead })}
        .side=${spoken ? { ...choice, text: spoken } : choice}
        .picture=${`${text('picture')} ${index + 1}`}
      ></app-side>
      ${choice.by && !isShort ? html`<small>${choice.by}</small>` : nothing}
    </button>`
  }

  /**
   * Row heights follow the text size and, on larger screens, the number of answers. At a scale of
   * 2, `--question-size` is 1.7rem, or 27.2px with a root size of 16px, and 2.1 times that is
   * 57.1px, which the clamp cuts to 56px. On a tablet 800px high, six answers get 352px / 6, about
   * 59px each, while four would get 88px and are held at 4.75rem, 76px. The rule for laptops has
   * to come after the one for tablets, because both match there and the later one wins.
   */
  static override styles = [
    controls,
    asked,
    fillsHeight,
    tones,
    css`
      :host {
        gap: var(--space-4);
      }
      p {
        margin: 0;
        color: var(--color-text-soft);
        text-align: center;
      }
      /* Where there is little room, rows and gaps become smaller with the text. */
      .choices {
        display: grid;
        gap: clamp(var(--space-2), 0.45 * var(--question-size), var(--space-3));
      }
      button {
        display: flex;
        align-items: center;
        gap: var(--space-3);
        min-height: clamp(var(--touch), 2.1 * var(--question-size), 56px);
        padding: var(--space-2) var(--space-4);
        border: 2px solid var(--color-line);
        border-radius: var(--radius-m);
        background: var(--card-background, var(--color-surface));
        color: var(--card-color, var(--color-text));
        font-size: ${fitted('max(1rem, 0.8 * var(--question-size))', '80px + 1.5rem')};
        line-height: 1.35;
      }
      .spoken {
        font-size: max(0.875rem, 0.55 * var(--question-size));
      }
      /* The sentence of an answer that is only heard. Its place is kept free until the answer. */
      .later {
        visibility: hidden;
      }
      .short {
        grid-auto-columns: minmax(0, 1fr);
        grid-auto-flow: column;
      }
      .short button {
        justify-content: center;
        gap: var(--space-1);
        padding-inline: var(--space-1);
      }
      .short app-side {
        flex: none;
      }
      button:active:not(:disabled) {
        border-color: var(--color-theme);
        background: var(--color-theme-soft);
      }
      app-side {
        --picture-height: min(72px, 9dvh);
        flex: 1;
      }
      small {
        flex: 0 1 auto;
        max-width: 40%;
        padding: 2px var(--space-2);
        border-radius: var(--radius-m);
        background: var(--color-dark);
        color: var(--color-on-dark);
        font-size: var(--text-xs);
        overflow-wrap: anywhere;
      }
      .names {
        display: flex;
        flex-wrap: wrap;
        justify-content: center;
        gap: var(--space-2);
      }
      .names small {
        max-width: 100%;
      }
      .sign {
        display: grid;
        flex: none;
        width: 1.5rem;
        height: 1.5rem;
        border: 2px solid var(--color-control);
        border-radius: 50%;
        font-size: 1rem;
        font-weight: var(--weight-bold);
        line-height: 1.25rem;
        text-align: center;
      }
      .several .sign {
        border-radius: var(--radius-s, 4px);
      }
      /* On a phone in landscape, the answers are beside the question. */
      @media (max-height: 30rem) and (orientation: landscape) {
        :host {
          --column: calc(min(100vw, var(--page-width)) / 2 + var(--space-2));
          display: grid;
          grid-template: 1fr / repeat(2, minmax(0, 1fr));
        }
        .choices {
          grid-area: 1 / 2 / span 2;
          align-content: start;
          gap: var(--space-2);
        }
        button {
          min-height: var(--touch);
          padding-block: var(--space-1);
        }
      }
      /* On a tablet, the rows are higher. On a laptop, they are beside the question, and as high as it. */
      @media (min-width: 44rem) and (min-height: 40rem), (min-width: 62rem) {
        button {
          min-height: var(--row-height, min(4.75rem, 44dvh / var(--count)));
          padding-inline: var(--space-5);
        }
      }
      @media (min-width: 62rem) {
        :host {
          display: grid;
          grid-template-columns: repeat(2, minmax(0, 1fr));
          align-content: center;
          gap: var(--space-3) var(--column-gap);
        }
        .front {
          max-height: none;
        }
        .choices {
          grid-area: 1 / 2;
          align-content: center;
        }
        button {
          min-height: var(--row-height, min(6rem, 48dvh / var(--count)));
        }
      }
      .right,
      .wrong {
        border-color: var(--tone);
        background: var(--tone-soft);
        color: var(--color-text);
      }
      /* Marks the right answer for administrators, who check the questions. */
      .known {
        border-color: #09ae84;
      }
      .right .sign,
      .wrong .sign {
        border: 0;
        color: var(--tone-text);
      }
    `,
  ]
}
