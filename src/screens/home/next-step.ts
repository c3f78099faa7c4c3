import { css, html, LitElement, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { standingIn } from '../../model/topics'
import { text } from '../../texts'
import { controls } from '../../widgets/controls'
import '../../widgets/icons'
import '../../widgets/progress-bar'
import { tell } from '../../widgets/tell'
import { type Found, pathOf } from './next-topic'

/** The day at a glance: the topic to go on with, what is due, and what is done. */
@customElement('app-next-step')
export class NextStep extends LitElement {
  declare readonly tells: { 'go-on': Found; calendar: undefined }

  @property({ attribute: false }) next?: Found
  @property({ type: Number }) due = 0
  @property({ type: Number }) practised = 0

  protected override render() {
    const { next, due, practised } = this
    return html`${next ? this.topic(next) : nothing}
      ${
        due > 0
          ? html`<button class="due" @click=${() => tell(this, 'calendar')}>
              <app-icon name="calendar"></app-icon>
              <span>${text('questionsDueToday', due)}</span>
              <app-icon name="next"></app-icon>
            </button>`
          : nothing
      }
      ${
        practised > 0
          ? html`<p><app-icon name="right"></app-icon>${text('practicedToday', practised)}</p>`
          : nothing
      }`
  }

  private topic(next: Found) {
    const { topic } = next
    const { levels, reached, percent } = standingIn(topic)
    return html`<button class="topic" @click=${() => tell(this, 'go-on', next)}>
      <span class="texts">
        <small>${text(topic.progress ? 'continueButton' : 'startNow')}</small>
        <strong>${topic.name}</strong>
        <small>${pathOf(next)}</small>
      </span>
      <span class="play"><app-icon name="play" filled></app-icon></span>
      <app-progress-bar .value=${percent} .label=${`${reached}/${levels}`}></app-progress-bar>
    </button>`
  }

  static override styles = [
    controls,
    css`
      :host {
        display: grid;
        gap: var(--space-3);
      }
      button {
        width: 100%;
        border-radius: var(--radius-l);
        transition: transform var(--fast);
      }
      button:active {
        transform: scale(0.985);
      }
      .topic {
        display: grid;
        grid-template-columns: minmax(0, 1fr) auto;
        align-items: center;
        gap: var(--space-3) var(--space-4);
        padding: var(--space-4) var(--space-5);
        background: var(--color-dark);
        color: var(--color-on-dark);
        --color-sunken: var(--color-dark-raised);
        --color-text-soft: var(--color-on-dark-soft);
      }
      .texts {
        display: grid;
        gap: 2px;
      }
      strong {
        font-size: var(--text-xl);
        line-height: var(--line-tight);
        overflow-wrap: anywhere;
      }
      small {
        color: var(--color-on-dark-soft);
        font-size: var(--text-s);
      }
      small:empty {
        display: none;
      }
      .play {
        display: grid;
        place-items: center;
        width: 56px;
        height: 56px;
        border-radius: 50%;
        background: var(--color-theme);
        color: var(--color-dark);
      }
      .play app-icon {
        width: 24px;
        height: 24px;
      }
      app-progress-bar {
        grid-column: 1 / -1;
      }
      /* With large text on a small phone the words need the whole width. */
      @media (max-width: 14rem) {
        .topic {
          padding: var(--space-4);
        }
        .texts {
          grid-column: 1 / -1;
        }
        strong {
          font-size: var(--text-l);
        }
        .play {
          order: 1;
          width: var(--touch);
          height: var(--touch);
        }
        .topic app-progress-bar {
          grid-column: auto;
        }
      }
      .due {
        display: flex;
        align-items: center;
        gap: var(--space-3);
        min-height: 52px;
        padding: var(--space-2) var(--space-4);
        border-radius: var(--radius-m);
        background: var(--color-theme-soft);
        color: var(--color-action-pressed);
        font-weight: var(--weight-medium);
        line-height: var(--line-tight);
      }
      p {
        display: flex;
        align-items: center;
        gap: var(--space-2);
        margin: 0;
        padding-inline: var(--space-1);
        color: var(--color-right-text);
        font-size: var(--text-s);
        font-weight: var(--weight-medium);
      }
      .due span {
        flex: 1;
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-next-step': NextStep
  }
}
