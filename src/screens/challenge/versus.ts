/*
 * Draws the two sides of a challenge next to each other, with portraits, an optional progress ring
 * and crown, a name and a note. Versus takes a Player for each side and passes both through the
 * same player() template, which copes with none, one or several people. The slots let the users of
 * the element put their own content in the middle and below each name. The board styles are
 * separate and set colour variables, some of which the element's styles read, such as --opponent
 * for the ring.
 */
import { css, html, LitElement, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { text } from '../../../shared/texts'
import { pictureAddress } from '../../core/picture-address'
import { userId } from '../../core/session'
import { cutLines } from '../../widgets/layout/cut-lines'
import { fitWords, longestWord } from '../../widgets/layout/fit-words'
import '../../widgets/people/avatar'
import '../../widgets/people/portrait'
import '../../widgets/signs/progress-ring'

export interface Player {
  /** Several people, if the challenge has several opponents; none while there is no opponent. */
  readonly people: readonly (readonly [id: string, name: string])[]
  /**
   * Line breaks in the text are kept, because the small element that shows it uses pre-line.
   */
  readonly note?: string
  readonly hasCrown?: boolean
  /** How far the ring around the portrait reaches, in percent. Without it there is no ring. */
  readonly percent?: number
}

/** The dark board on which the players of a challenge meet. */
export const board = css`
  .board {
    --color-surface: var(--color-dark);
    --color-sunken: var(--color-dark-raised);
    --versus-soft: var(--color-on-dark-soft);
    --opponent: #eabf69;
    border-radius: var(--radius-l);
    background: var(--color-dark);
    color: var(--color-on-dark);
  }
`

/**
 * Two players side by side, with the slotted content between them, and more below each name in the slots
 * `left` and `right`. `font-size` sets the size of the portraits.
 */
@customElement('app-versus')
export class Versus extends LitElement {
  /**
   * Both sides must be set before the first render, as player() destructures them without a
   * fallback.
   */
  @property({ attribute: false }) left!: Player
  @property({ attribute: false }) right!: Player

  protected override render() {
    return html`${this.player(this.left, 'left')}
      <div class="middle"><slot></slot></div>
      ${this.player(this.right, 'right')}`
  }

  /**
   * The first person stands for the side: the name, and whether the ring takes the learner's own
   * colour, depend on that entry alone. With five people there are three portraits, the first name
   * followed by "+4", and a title that lists all five names.
   */
  private player({ hasCrown, note, people, percent }: Player, side: 'left' | 'right') {
    const shown = people.slice(0, 3)
    // The empty default lets this work without people: id and name are then undefined, which
    // brings up the placeholder avatar and an empty text for longestWord.
    const [[id, name] = []] = people
    // Compares with undefined instead of testing for truth, so that 0 percent still draws a ring.
    const look = `${shown.length > 1 ? 'several' : ''} ${percent === undefined ? '' : 'ringed'}`
    return html`<div class="player">
      <span class="faces ${look} ${id === userId() ? 'own' : ''}">
        ${percent === undefined ? nothing : html`<app-progress-ring aria-hidden="true" .value=${percent}><i></i></app-progress-ring>`}
        ${shown.map(([id, name]) => html`<app-portrait user-id=${id} name=${name}></app-portrait>`)}
        ${id === undefined ? html`<app-avatar></app-avatar>` : nothing}
        ${hasCrown ? html`<img class="crown" alt=${text('winner')} src=${pictureAddress('images/icon/crown.svg')} />` : nothing}
      </span>
      <strong class="cut fits" style=${longestWord(name ?? '')} title=${people.map(([, name]) => name).join(', ')}>${name}${people.length > 1 ? ` +${people.length - 1}` : nothing}</strong>
      ${note ? html`<small>${note}</small>` : nothing}
      <slot name=${side}></slot>
    </div>`
  }

  /**
   * Sizes in em follow the host's font size, which shrinks with windows narrower than 320px at a
   * 16px root: 6.25vw of 320px is 20px, as is 1.25rem. Groups use 0.6em, hence the division in
   * their min-height: at 20px the group's font is 12px, and 2.5em / 0.6 gives 50px, the same as
   * 2.5em at full size.
   */
  static override styles = [
    cutLines,
    fitWords,
    css`
    :host {
      display: grid;
      grid-template-columns: minmax(0, 1fr) auto minmax(0, 1fr);
      gap: var(--space-2);
      /* Leaves enough space for both players with large text. */
      font-size: min(1.25rem, 6.25vw);
    }
    .player {
      container-type: inline-size;
      display: grid;
      /* What follows the names is aligned, also if one of them has two lines. */
      grid-template-rows: auto 1fr;
      place-items: start center;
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
    /* The ring surrounds the portrait at some distance, and so do the names below. */
    .ringed {
      margin: 0.55em;
    }
    app-progress-ring {
      --progress-color: var(--opponent);
      position: absolute;
      inset: -0.5em;
      width: auto;
      height: auto;
    }
    .own app-progress-ring {
      --progress-color: var(--color-theme);
    }
    .crown {
      position: absolute;
      top: -0.85em;
      right: -0.3em;
      z-index: 3;
      width: 1.5em;
      height: 1.3em;
      transform: rotate(14deg);
    }
    strong {
      --largest: var(--name-size, var(--text-s));
      --smallest: min(12px, 0.8em);
      --lines: 2;
      max-width: 100%;
      font-weight: var(--weight-bold);
      line-height: normal;
      --below: 0px;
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
