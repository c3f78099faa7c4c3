/*
 * Draws a course as a card with its cover, name, summary and a row of facts, and tells the course
 * when its name is pressed. The card fetches nothing: course and joined come from the list around
 * it, and a change of either property renders it again.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import type { Course } from '../../../shared/records'
import { amount, labelled, text } from '../../../shared/texts'
import { controls, wholeRow } from '../../widgets/controls/controls'
import { cutLines } from '../../widgets/layout/cut-lines'
import '../../widgets/signs/icons'
import '../../widgets/controls/stars'
import { tell } from '../../widgets/tell'
import './cover'

/** The card of a course in a list. */
@customElement('app-course-item')
export class CourseItem extends LitElement {
  declare readonly tells: { course: Course }

  @property({ attribute: false }) course!: Course
  /**
   * Set by the list, since the card doesn't check the learner's access itself.
   */
  @property({ type: Boolean }) joined = false

  /**
   * A member count that is 0 or missing hides the member figure. The stars depend on voteNum, not
   * on vote, so a course that nobody has rated shows no stars instead of a rating of zero.
   */
  protected override render() {
    const { course, joined } = this
    const { avatar, name, memberNum, shortDescription, vote, voteNum } = course
    return html`<app-cover .src=${avatar}></app-cover>
      <div class="texts">
        <button class="main" @click=${() => tell(this, 'course', course)}>${name}</button>
        <small class="cut summary">${shortDescription}</small>
        <div class="facts">
          ${
            memberNum
              ? html`<span aria-label=${labelled(text('member'), memberNum)}
                  ><app-icon name="friends"></app-icon>${amount(memberNum)}</span
                >`
              : nothing
          }
          ${voteNum ? html`<app-stars .value=${vote}></app-stars>` : nothing}
          ${
            joined
              ? html`<strong><app-icon name="check"></app-icon>${text('joined')}</strong>`
              : nothing
          }
        </div>
      </div>`
  }

  /**
   * The cover takes a quarter of the card's inner width, between 88px and 140px: of 300px a
   * quarter is 75px, so it gets 88px; of 480px it gets 120px; of 600px the 150px are capped at
   * 140px. The texts move below the cover if 9rem don't fit beside it.
   */
  static override styles = [
    controls,
    cutLines,
    wholeRow,
    css`
      :host {
        position: relative;
        display: flex;
        flex-wrap: wrap;
        gap: var(--space-3);
        padding: var(--space-3);
        border-radius: var(--radius-m);
        background: var(--color-surface);
        box-shadow: var(--shadow-1);
      }
      app-cover {
        flex: none;
        align-self: flex-start;
        width: max(25%, 88px);
        max-width: 140px;
        border-radius: var(--radius-s);
      }
      .texts {
        display: grid;
        flex: 1 1 9rem;
        align-content: start;
        gap: 2px;
        min-width: 0;
      }
      .summary {
        --lines: 2;
      }
      .main {
        font-weight: var(--weight-bold);
        line-height: 1.35;
      }
      .summary,
      .facts {
        color: var(--color-text-soft);
        font-size: var(--text-s);
        line-height: 1.4;
      }
      .facts,
      .facts > * {
        display: flex;
        flex-wrap: wrap;
        align-items: center;
        gap: var(--space-1);
      }
      .facts {
        gap: var(--space-1) var(--space-3);
      }
      .facts app-icon {
        width: 18px;
        height: 18px;
      }
      strong {
        color: var(--color-action);
        font-weight: var(--weight-medium);
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-course-item': CourseItem
  }
}
