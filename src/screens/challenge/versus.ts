import { css, html, LitElement, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { text } from '../../texts'
import { fitWords, longestWord } from '../../widgets/layout/fit-words'
import '../../widgets/signs/icons'
import '../../widgets/people/portrait'

export interface Player {
  /** Several people, if the challenge has several opponents. */
  readonly people: readonly (readonly [id: string, name: string])[]
  readonly note?: string
  readonly hasCrown?: boolean
}

/**
 * Two players side by side, with the slotted content between them. `font-size` sets the size of the
 * portraits.
 */
@customElement('app-versus')
export class Versus extends LitElement {
  @property({ attribute: false }) left!: Player
  @property({ attribute: false }) right!: Player

  protected override render() {
    return html`${this.player(this.left)}
      <div class="middle"><slot></slot></div>
      ${this.player(this.right)}`
  }

  private player({ hasCrown, note, people }: Player) {
    const shown = people.slice(0, 3)
    return html`<div class="player">
      <span class="faces ${shown.length > 1 ? 'several' : ''}">
        ${hasCrown ? html`<span class="crown" role="img" aria-label=${text('winner')}><app-icon name="crown" filled></app-icon></span>` : nothing}
        ${shown.map(([id, name]) => html`<app-portrait user-id=${id} name=${name}></app-portrait>`)}
      </span>
      <strong class="fits" style=${longestWord(people[0]?.[1])} title=${people.map(([, name]) => name).join(', ')}>${people[0]?.[1]}${people.length > 1 ? ` +${people.length - 1}` : nothing}</strong>
      ${note ? html`<small>${note}</small>` : nothing}
    </div>`
  }

  static override styles = [
    fitWords,
    css`
    :host {
      display: grid;
      grid-template-columns: minmax(0, 1fr) auto minmax(0, 1fr);
      align-items: start;
      gap: var(--space-2);
      /* Leaves enough space for both players with large text. */
      font-size: min(1.25rem, 6.25vw);
    }
    .player {
      container-type: inline-size;
      display: grid;
      justify-items: center;
      gap: var(--space-1);
      text-align: center;
    }
    .faces {
      position: relative;
      display: flex;
    }
    .several {
      align-items: center;
      /* As high as a single portrait, so that the names are aligned. */
      min-height: calc(2.5em / 0.6);
      font-size: 0.6em;
    }
    .several app-portrait {
      border-radius: 50%;
      box-shadow: 0 0 0 2px var(--color-surface);
    }
    app-portrait + app-portrait {
      margin-left: -0.7em;
    }
    /* The first one is in front, so that the green dots stay visible. */
    app-portrait:nth-of-type(1) {
      z-index: 2;
    }
    app-portrait:nth-of-type(2) {
      z-index: 1;
    }
    .crown {
      position: absolute;
      top: -0.8em;
      left: 50%;
      z-index: 3;
      line-height: 0;
      color: var(--color-star);
      transform: translateX(-50%) rotate(-8deg);
    }
    .crown app-icon {
      width: 1.3em;
      height: 1.3em;
    }
    strong {
      --largest: var(--text-s);
      --smallest: min(var(--text-xs), 0.8em);
      display: -webkit-box;
      max-width: 100%;
      overflow: hidden;
      font-weight: var(--weight-bold);
      line-height: var(--line-tight);
      overflow-wrap: anywhere;
      -webkit-box-orient: vertical;
      -webkit-line-clamp: 2;
    }
    small {
      color: var(--versus-soft, var(--color-text-soft));
      font-size: var(--text-xs);
      line-height: 1.4;
      white-space: pre-line;
    }
    .middle {
      align-self: center;
      text-align: center;
    }
  `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-versus': Versus
  }
}
