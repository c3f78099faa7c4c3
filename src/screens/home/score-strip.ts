/*
 * Shows a total score and its two parts, listening and reading, next to the learner's avatar, all
 * within one button. The values are worked out anew from the score in each render and nothing is
 * stored. The element has no click handler of its own: the click leaves the shadow root, and the
 * parent must listen for it. Which of the two forms is visible is left to the styles.
 */
import { css, html, LitElement } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { highestScore } from '../../../shared/learning/exam-scores'
import type { ScoreData } from '../../../shared/records'
import { text } from '../../../shared/texts'
import { partScoresOf } from '../../data/study/standing'
import { controls } from '../../widgets/controls/controls'
import '../../widgets/people/avatar'

/**
 * The learner's exam score. A tap opens the profile. It is a strip above the tabs, or, on a laptop, `cards` above the
 * topics of each.
 */
@customElement('app-score-strip')
export class ScoreStrip extends LitElement {
  /**
   * Must be set before the first render, which reads it without a check.
   */
  @property({ attribute: false }) score!: ScoreData
  @property({ attribute: 'user-id' }) userId = ''
  @property() name = ''
  @property() picture = ''
  /**
   * Reflected to the attribute because the styles choose the form with :host([cards]); a property
   * alone wouldn't match.
   */
  @property({ type: Boolean, reflect: true }) cards = false

  protected override render() {
    const { listening, reading } = partScoresOf(this.score)
    // Each pair is a label and its number. The total is the sum of the parts: listening 300 and
    // reading 250 give 550. A change in the number of pairs also concerns the narrow layout, where
    // the avatar spans three rows.
    const values = [
      [text('ofMost', highestScore), listening + reading],
      [text('listeningSkill'), listening],
      [text('readingSkill'), reading],
    ] as const
    return html`<button>
      <app-avatar user-id=${this.userId} .picture=${this.picture} .name=${this.name}></app-avatar>
      ${values.map(([label, value]) => html`<span><strong>${value}</strong>${label}</span>`)}
    </button>`
  }

  /**
   * The host isn't a container itself, so the queries measure one around it. Without such an
   * ancestor none of them applies: the strip stays visible and the cards stay hidden. From 62rem
   * on the two forms swap, so a page can hold both and show one at a time.
   */
  static override styles = [
    controls,
    css`
      :host {
        flex: none;
        display: block;
        background: var(--color-surface);
        box-shadow: var(--shadow-1);
      }
      button {
        display: flex;
        align-items: center;
        gap: var(--space-2);
        width: 100%;
        max-width: calc(var(--page-width) + 2 * var(--side));
        min-height: 64px;
        margin-inline: auto;
        padding: var(--space-2) var(--space-4);
      }
      app-avatar {
        flex: none;
        font-size: var(--text-l);
      }
      span {
        display: grid;
        flex: 1;
        justify-items: center;
        color: var(--color-text-soft);
        font-size: var(--text-s);
        line-height: var(--line-tight);
        text-align: center;
      }
      strong {
        color: var(--color-action);
        font-size: var(--text-xl);
        font-variant-numeric: tabular-nums;
      }
      :host([cards]) {
        display: none;
        background: none;
        box-shadow: none;
      }
      @container (min-width: 62rem) {
        :host {
          display: none;
        }
        :host([cards]) {
          display: block;
        }
        button {
          gap: var(--space-4);
          padding: 0;
        }
        app-avatar {
          display: none;
        }
        span {
          align-content: center;
          min-height: 5rem;
          border-radius: var(--radius-m);
          background: var(--color-surface);
          box-shadow: var(--shadow-1);
        }
        strong {
          color: var(--color-text);
          font-size: var(--text-2xl);
          line-height: 1.1;
        }
      }
      /* With large text, the scores stand one below the other. */
      @container (max-width: 17.5rem) {
        button {
          display: grid;
          grid-template-columns: auto minmax(0, 1fr);
          gap: 0 var(--space-4);
        }
        app-avatar {
          grid-row: span 3;
        }
        span {
          grid-template-columns: minmax(2.2em, auto) 1fr;
          align-items: baseline;
          justify-items: start;
          text-align: start;
        }
        strong {
          font-size: var(--text-m);
        }
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-score-strip': ScoreStrip
  }
}
