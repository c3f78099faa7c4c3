/*
 * Draws the header from its properties alone: the share of the experience that the level needs is
 * worked out on each render and handed to the progress bar.
 */
import { css, html, LitElement } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { experienceForLevel } from '../../../shared/people/experience'
import { text } from '../../../shared/texts'
import './avatar'
import '../signs/progress-bar'

/** The learner's picture, name, level and progress to the next level, on a dark background. */
@customElement('app-profile')
export class Profile extends LitElement {
  @property({ attribute: 'user-id' }) userId = ''
  @property() name = ''
  @property() picture?: string
  /**
   * The conversion to a number matters for the sum below: the text 5 from an attribute would give
   * 51 as the next level instead of 6.
   */
  @property({ type: Number }) level = 1
  @property({ type: Number }) experience = 0

  protected override render() {
    // If the level needs 300 points, 299 of them give 99.67 and thus 99, so the bar isn't full too
    // early. More than 300 would give over 100, since nothing is capped here.
    const percent = Math.trunc((this.experience * 100) / experienceForLevel(this.level))
    // The avatar gets the bare name, so the substitute text for an empty name doesn't lend it a
    // letter.
    return html`<app-avatar user-id=${this.userId} .picture=${this.picture} .name=${this.name}></app-avatar>
      <div class="texts">
        <strong>${this.name || text('me')}</strong>
        <div class="level">
          <span>${text('level')} ${this.level}</span>
          <app-progress-bar .value=${percent}></app-progress-bar>
          <span aria-hidden="true">${this.level + 1}</span>
        </div>
        <small>${text('experienceAmount', this.experience)}</small>
      </div>`
  }

  /**
   * Custom properties are inherited into shadow roots, so the two set on the host also reach the
   * children.
   */
  static override styles = css`
    :host {
      display: flex;
      align-items: center;
      gap: var(--space-3);
      padding: var(--space-4);
      background: var(--color-dark);
      color: var(--color-on-dark);
      --color-sunken: var(--color-dark-raised);
      --progress-color: var(--color-star);
    }
    app-avatar {
      font-size: var(--text-xl);
    }
    .texts {
      flex: 1;
      min-width: 0;
    }
    strong {
      display: block;
      font-size: var(--text-l);
      line-height: var(--line-tight);
      overflow-wrap: anywhere;
    }
    .level {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: 0 var(--space-2);
      font-size: var(--text-s);
    }
    app-progress-bar {
      flex: 1 1 2.5rem;
    }
    small {
      color: var(--color-on-dark-soft);
      font-size: var(--text-xs);
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-profile': Profile
  }
}
