/*
 * Draws the panel from its properties alone. Each part goes through `skill`, which turns points
 * into a percentage for the bar, and the total is added up while rendering, so it can't differ
 * from the parts shown.
 */
import { css, html, LitElement } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { highestScore } from '../../../shared/learning/exam-scores'
import { text } from '../../../shared/texts'
import './avatar'
import '../signs/progress-bar'

/**
 * The most points in one part, as both parts count equally towards `highestScore`.
 */
const highest = highestScore / 2

/** A learner's exam score: two parts of 495 points and their sum. */
@customElement('app-score-panel')
export class ScorePanel extends LitElement {
  @property({ attribute: 'user-id' }) userId = ''
  @property() name = ''
  @property() picture?: string
  /**
   * Both scores must be numbers, since the total adds them: 300 and 250 give 550, but as texts
   * they would be joined to 300250.
   */
  @property({ type: Number }) listening = 0
  @property({ type: Number }) reading = 0

  protected override render() {
    return html`<div class="user">
        <app-avatar user-id=${this.userId} .picture=${this.picture} .name=${this.name}></app-avatar>
        <span>${this.name}</span>
      </div>
      <div class="parts">
        ${this.skill(text('listeningSkill'), this.listening)}
        ${this.skill(text('readingSkill'), this.reading)}
      </div>
      <div class="total">
        <strong>${this.listening + this.reading}</strong>
        <span>${text('ofMost', highestScore)}</span>
        <span>${text('totalScore')}</span>
      </div>`
  }

  /**
   * Shows the points as they are and fills the bar by their share of one part, not of the total.
   * With 495 points at most, 396 give 39600 / 495 = 80 percent. The result is neither rounded nor
   * capped.
   */
  private skill(label: string, score: number) {
    return html`<div>
      <div class="label"><span>${label}</span><b>${score}</b></div>
      <app-progress-bar .value=${(score * 100) / highest}></app-progress-bar>
    </div>`
  }

  /**
   * The parts take the free width and ask for 8rem; if that doesn't fit, the columns wrap. Long
   * names break anywhere, to stay within 5.5rem.
   */
  static override styles = css`
    :host {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: var(--space-3);
      padding: var(--space-4);
      border-radius: var(--radius-m);
      background: var(--color-surface);
      box-shadow: var(--shadow-1);
    }
    .user,
    .total {
      max-width: 5.5rem;
      display: grid;
      justify-items: center;
      gap: var(--space-1);
      color: var(--color-text-soft);
      font-size: var(--text-xs);
      line-height: var(--line-tight);
      text-align: center;
      overflow-wrap: anywhere;
    }
    .user {
      color: var(--color-text);
      font-size: var(--text-s);
      font-weight: var(--weight-medium);
    }
    app-avatar {
      font-size: var(--text-l);
    }
    strong {
      white-space: nowrap;
      color: var(--color-action);
      font-size: var(--text-2xl);
      font-variant-numeric: tabular-nums;
      line-height: 1;
    }
    .parts {
      display: grid;
      flex: 1 1 8rem;
      gap: var(--space-3);
    }
    .label {
      display: flex;
      justify-content: space-between;
      font-size: var(--text-s);
      font-variant-numeric: tabular-nums;
    }
  `
}

/**
 * Lets TypeScript infer the class from the tag name, for example in `querySelector`.
 */
declare global {
  interface HTMLElementTagNameMap {
    'app-score-panel': ScorePanel
  }
}
