/*
 * Shows two sides of a card one above the other, or side by side on wide or low screens, and asks
 * whether they belong together. The learner's choice is a boolean that a button passes to
 * `respond`, and everything else follows from comparing it with `isTrue`. After the answer, the
 * sign between the parts, the lines with the truth and the buttons change their look. The room for
 * the truth is reserved from the first render, so the parts don't move.
 */
import { css, html, nothing } from 'lit'
import { customElement } from 'lit/decorators.js'
import { borrowsAnswers } from '../../../../shared/questions/kinds/choice'
import type { StatementQuestion } from '../../../../shared/questions/kinds/statement'
import type { Side } from '../../../../shared/questions/parts/sides'
import { text } from '../../../../shared/texts'
import { controls } from '../../../widgets/controls/controls'
import '../../../widgets/signs/icons'
import { fillsHeight, fitted, longestWordOf, paper, tones } from '../../parts/card-look'
import { QuestionElement } from '../../parts/question-element'
import '../../parts/side'

/**
 * A question with an answer that is either right or wrong, and two buttons. Afterwards it shows the
 * right answer.
 */
@customElement('app-statement-question')
export class StatementQuestionView extends QuestionElement<StatementQuestion, boolean> {
  /**
   * A false statement reveals `answer` below the front. The second part can have such a line too,
   * for cards that borrow answers: it shows `other`, the side that belongs to what was shown. If
   * `other` is missing, the front takes up the room instead and stays hidden.
   */
  protected override render() {
    const { answered, question, response } = this
    const { answer, front, isTrue, other, shown } = question
    // Also false while there is no response, so the sign has to check for `undefined` first.
    // Saying "false" to a false statement compares false with false and is right. A question that
    // ends without a response keeps the `help` sign.
    const isRight = response === isTrue
    // Says whether the learner was right, not whether the statement is.
    const sign = answered && response !== undefined ? (isRight ? 'right' : 'wrong') : 'help'
    return html`<div class="statement" style=${longestWordOf([front.text, shown.text])}>
        <div class="part paper">
          <app-side zoom speaks fills .about=${this.about} .side=${front} ?answered=${answered}></app-side>
          ${this.truth(answer, !isTrue)}
        </div>
        <app-icon class=${sign} name=${sign}></app-icon>
        <div class="part paper">
          <app-side class="shown" .side=${shown}></app-side>
          ${borrowsAnswers(question.card) ? this.truth(other ?? front, other !== undefined) : nothing}
        </div>
      </div>
      <div class="buttons">${[false, true].map(says => this.button(says))}</div>`
  }

  /**
   * The side that really belongs to the one above, after the answer. There is always a place for it, so
   * that its height doesn't give the answer away.
   */
  private truth(side: Side, isShown: boolean) {
    // `later` uses `visibility: hidden`, which keeps the room and also keeps screen readers from
    // reading the side aloud. With `display: none`, the part would change its layout when the
    // truth appears.
    return html`<div class=${this.answered && isShown ? 'truth' : 'truth later'}>
      <app-icon name="right"></app-icon><app-side .side=${side}></app-side>
    </div>`
  }

  /**
   * Draws the button for one of the two possible responses. Before the answer, both look alike and
   * carry a check or a cross; a mark then replaces that icon.
   */
  private button(says: boolean) {
    const { answered, question, response } = this
    const isRight = says === question.isTrue
    // The right button is marked in any case, the other one only if it was chosen. With `isTrue`
    // true and the response false, "true" gets `right` and "false" gets `wrong`. With the response
    // true, "false" gets no mark and is only dimmed. Without a response, just the right button is
    // marked.
    const isMarked = answered && (isRight || says === response)
    const mark = isMarked ? (isRight ? 'right' : 'wrong') : ''
    // The `said` text puts the mark into words, so that it doesn't depend on color and icon alone.
    return html`<button
      class=${mark}
      ?disabled=${answered}
      @click=${() => this.respond(says)}
    >
      <app-icon name=${mark || (says ? 'check' : 'close')}></app-icon>
      ${text(says ? 'trueLabel' : 'falseLabel')}
      ${mark ? html`<span class="said">${text(isRight ? 'correct' : 'incorrect')}</span>` : nothing}
    </button>`
  }

  /**
   * The shared styles come first, so that the rules here win over them at equal weight. The sign
   * is at least 44px high in a track of 24px, so it reaches 10px or more into both parts, and
   * `z-index` keeps it above them. In the second part, the empty `::before` grows as much as the
   * truth below, which holds the text in the middle; a part without a truth gets an `::after` for
   * the same purpose. A new child that grows would upset this balance.
   */
  static override styles = [
    controls,
    fillsHeight,
    paper,
    tones,
    css`
      :host {
        gap: var(--space-4);
      }
      /* The sign lies on the edges of both parts. */
      .statement {
        display: grid;
        flex: 1;
        grid-template-rows: 1fr 24px 1fr;
        place-items: center;
      }
      /* The text is in the middle, unless the truth below it needs the room. */
      .part {
        display: flex;
        flex-direction: column;
        box-sizing: border-box;
        align-self: stretch;
        width: 100%;
        min-height: var(--least-card, 0);
        padding: var(--space-3) var(--space-4);
        border-radius: var(--radius-l);
        font-size: ${fitted('var(--question-size)')};
        line-height: 1.35;
        text-align: center;
        text-wrap: pretty;
      }
      .part:last-child::before,
      .part:not(:has(.truth))::after {
        flex: 1 1 0;
        content: "";
      }
      .part:first-child {
        background: var(--card-background, var(--subject-soft));
        box-shadow: none;
      }
      app-side[fills] {
        flex: 1 0 auto;
      }
      app-side[fills] + .truth {
        flex: none;
      }
      .shown {
        --picture-height: min(16dvh, 10rem);
        --picture-width: 100%;
        flex-direction: column;
      }
      app-side:not([zoom]) {
        justify-content: center;
      }
      .statement > app-icon {
        z-index: 1;
        width: 44px;
        height: 44px;
        padding: 9px;
        border: 3px solid var(--color-page);
        border-radius: 50%;
        background: var(--color-dark);
        color: var(--color-on-dark);
      }
      .statement > .right,
      .statement > .wrong {
        background: var(--tone-text);
      }
      /* With large text on a phone, there is no room for equal heights. */
      @container (max-width: 14rem) {
        .statement {
          grid-template-rows: auto 24px auto;
        }
      }
      /* On a phone in landscape, the answer is beside the question. */
      @media (max-height: 30rem) and (orientation: landscape) {
        .statement {
          --column: calc(min(100vw, var(--page-width)) / 2 + var(--space-1));
          grid-template: 1fr / minmax(0, 1fr) 24px minmax(0, 1fr);
        }
      }
      /* On a laptop, both parts stand side by side above the buttons. */
      @media (min-width: 62rem) {
        :host {
          gap: var(--column-gap);
        }
        .statement {
          /* Leaves room for the buttons on a low screen. */
          flex: 0 1 min(24rem, var(--question-height, 100dvh) - 8rem);
          grid-template: 1fr / minmax(0, 1fr) 24px minmax(0, 1fr);
        }
        .buttons {
          gap: var(--column-gap);
        }
      }
      .truth {
        display: grid;
        flex: 1 0 0;
        grid-template-columns: auto minmax(0, max-content);
        align-content: end;
        align-items: center;
        justify-content: center;
        gap: var(--space-2);
        padding-top: var(--space-1);
        color: var(--card-color, var(--color-right-text));
        font-size: max(0.875rem, 0.65 * var(--question-size));
        line-height: var(--line-tight);
        animation: appear var(--calm) var(--ease);
      }
      .truth app-side {
        --picture-height: 56px;
      }
      .truth app-icon {
        width: 1.25em;
        height: 1.25em;
      }
      .later {
        visibility: hidden;
      }
      @keyframes appear {
        from {
          opacity: 0;
        }
      }
      .buttons {
        display: grid;
        grid-template-columns: repeat(auto-fit, minmax(min(5rem, 100%), 1fr));
        gap: var(--space-3);
      }
      button {
        display: flex;
        align-items: center;
        justify-content: center;
        gap: var(--space-2);
        min-height: 60px;
        padding: var(--space-2);
        border: 2px solid var(--color-line);
        border-radius: var(--radius-m);
        background: var(--color-surface);
        font-size: var(--text-l);
        font-weight: var(--weight-bold);
        transition: opacity var(--fast);
      }
      button app-icon {
        flex: none;
        width: min(1.5rem, 28px);
        height: min(1.5rem, 28px);
      }
      button:not(.right, .wrong) app-icon {
        color: var(--color-text-soft);
      }
      button:active:not(:disabled) {
        background: var(--color-sunken);
      }
      button:disabled:not(.right, .wrong) {
        opacity: 0.45;
      }
      button.right,
      button.wrong {
        border-color: var(--tone);
        color: var(--tone-text);
        background: var(--tone-soft);
      }
    `,
  ]
}
