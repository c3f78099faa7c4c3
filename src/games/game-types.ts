/*
 * Renders a checkbox for each offered game whose kind has a label, and reports the whole new
 * choice with a `game-types` event after a change. The parent sets `chosen`, but `toggle` also
 * replaces it here, so the boxes are right without waiting for the parent.
 */
import { css, html, LitElement } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { offeredGames } from '../model/learning/settings'
import { markupText, text } from '../texts'
import '../widgets/controls/checkbox'
import '../widgets/media/markup'
import { tell } from '../widgets/tell'
import { kindOfType } from './kinds'

/** The games that the learner likes to play, at least one. */
@customElement('app-game-types')
export class GameTypes extends LitElement {
  declare readonly tells: { 'game-types': (number | undefined)[] }

  @property({ attribute: false }) chosen: (number | undefined)[] = []

  protected override render() {
    // Leaves out undefined and games not on offer, so that they don't count when the last checked
    // box is disabled. With `[3, undefined]` and 3 on offer, one is left and its box is locked.
    const chosen: number[] = offeredGames.filter(type => this.chosen.includes(type))
    return html`<app-markup id="label" .text=${markupText('preferredGames')}></app-markup>
      <div role="group" aria-labelledby="label">
        ${offeredGames.map(type => {
          const kind = kindOfType(type)
          if (!kind?.label) return ''
          const isChosen = chosen.includes(type)
          return html`<app-checkbox
            ?checked=${isChosen}
            ?disabled=${isChosen && chosen.length === 1}
            @change=${() => this.toggle(type)}
            >${text(kind.label)}</app-checkbox
          >`
        })}
      </div>`
  }

  private toggle(type: number) {
    const others = this.chosen.filter(other => other !== type)
    // If filtering made the list shorter, the type was chosen and is now removed, duplicates
    // included. Otherwise it is added at the end. Entries that have no checkbox are carried along.
    // It has to be a new array, because Lit compares by identity and wouldn't notice a change in
    // place.
    this.chosen = others.length < this.chosen.length ? others : [...others, type]
    tell(this, 'game-types', this.chosen)
  }

  static override styles = css`
    :host {
      display: block;
    }
    div {
      display: grid;
      grid-template-columns: repeat(auto-fill, minmax(9rem, 1fr));
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-game-types': GameTypes
  }
}
