import { css, html, nothing, type PropertyValues } from 'lit'
import { customElement } from 'lit/decorators.js'
import { classMap } from 'lit/directives/class-map.js'
import { currentUser } from '../../../core/session'
import { hearsWords } from '../../../core/settings'
import { player } from '../../../data/media/player'
import { isAdmin } from '../../../model/people/users'
import { text } from '../../../texts'
import { controls } from '../../../widgets/controls/controls'
import '../../../widgets/signs/icons'
import { asked, tight, tones } from '../../parts/card-look'
import { QuestionElement } from '../../parts/question-element'
import { heardOf } from '../../parts/side'
import type { Choice, ChoiceQuestion } from './choice'

/** Seconds to read the answers before the recording starts. */
const countdown = 5

/** A multiple-choice question: the question above its answers. */
@customElement('app-choice-question')
export class ChoiceQuestionView extends QuestionElement<ChoiceQuestion, readonly number[]> {
  protected override render() {
    const { front, choices } = this.question
    const rightCount = choices.filter(choice => choice.right).length
    const isShort = choices.every(({ text }) => text.length === 1)
    return html`<app-side class="front" part="front" zoom speaks .side=${front} ?answered=${this.answered} .countdown=${this.answered || front.isHeard ? 0 : countdown}></app-side>
      ${rightCount > 1 ? html`<p>${text('selectAnswersCount', rightCount)}</p>` : nothing}
      <div class=${classMap({ choices: true, several: rightCount > 1, short: isShort })} part="choices">${choices.map((choice, index) => this.choice(choice, index, isShort))}</div>
      ${
        isShort && choices.some(({ by }) => by)
          ? html`<div class="names">${choices.map(({ by, text }) => (by ? html`<small><b>${text}</b> ${by}</small>` : nothing))}</div>`
          : nothing
      }`
  }

  /** The feedback panel covers part of the screen, so the right answer is scrolled into view. */
  protected override updated(changed: PropertyValues<this>) {
    super.updated(changed)
    if (!this.answered || changed.get('answered') !== false) return
    const { choices, isTurned } = this.question
    const heard = isTurned && hearsWords() && heardOf(choices.find(({ right }) => right)!)
    if (heard) void player.play(heard)
    requestAnimationFrame(() =>
      this.renderRoot.querySelector('.right')?.scrollIntoView({ block: 'nearest' }),
    )
  }

  /** A one-letter answer is too narrow for names, so they stand below the row. */
  private choice(choice: Choice, index: number, isShort: boolean) {
    const picked = this.response ?? []
    const isPicked = picked.includes(index)
    const mark =
      isPicked || (this.answered && choice.right) ? (choice.right ? 'right' : 'wrong') : ''
    return html`<button
      data-answer
      class=${mark || (choice.right && isAdmin(currentUser()) ? 'known' : '')}
      ?disabled=${this.answered || isPicked}
      @click=${() => this.respond([...picked, index])}
    >
      <span class="sign"
        >${mark && html`<app-icon name=${mark}></app-icon><span class="said">${text(mark === 'right' ? 'correct' : 'incorrect')}</span>`}</span
      >
      <app-side .side=${choice} .picture=${`${text('picture')} ${index + 1}`}></app-side>
      ${choice.by && !isShort ? html`<small>${choice.by}</small>` : nothing}
    </button>`
  }

  static override styles = [
    controls,
    asked,
    tight,
    tones,
    css`
      /* The card takes the free height, so that the answers are near the thumb. */
      :host {
        display: grid;
        flex: none;
        grid-template-rows: 1fr;
        align-content: start;
        gap: var(--space-4);
        min-height: var(--question-height, 0);
      }
      .front {
        --picture-height: min(26dvh, 14rem);
        align-content: center;
        min-height: 16dvh;
        font-size: var(--question-size);
        font-weight: var(--weight-medium);
        line-height: 1.3;
        text-align: center;
        text-wrap: pretty;
      }
      p {
        margin: 0;
        color: var(--color-text-soft);
        text-align: center;
      }
      .choices {
        display: grid;
        gap: var(--space-3);
      }
      button {
        display: flex;
        align-items: center;
        gap: var(--space-3);
        min-height: 56px;
        padding: var(--space-2) var(--space-4);
        border: 2px solid var(--color-line);
        border-radius: var(--radius-m);
        background: var(--card-background, var(--color-surface));
        color: var(--card-color, var(--color-text));
        font-size: max(1rem, 0.8 * var(--question-size));
        line-height: 1.35;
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
      }
      .several .sign {
        border-radius: var(--radius-s, 4px);
      }
      /* On a phone in landscape, the answers are beside the question. */
      @media (max-height: 30rem) and (orientation: landscape) {
        :host {
          grid-template: auto / repeat(2, minmax(0, 1fr));
        }
        .choices {
          grid-area: 1 / 2 / span 2;
          gap: var(--space-2);
        }
        button {
          min-height: var(--touch);
          padding-block: var(--space-1);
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
      :host([tight]) {
        min-height: 0;
      }
      :host([tight]) .front {
        min-height: 0;
        padding-block: var(--space-2);
      }
      :host([tight]) .choices {
        gap: var(--space-2);
      }
      :host([tight]) button:not(.right, .wrong) {
        order: 1;
      }
      .right .sign,
      .wrong .sign {
        border: 0;
        color: var(--tone-text);
      }
    `,
  ]
}
