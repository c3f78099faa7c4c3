/*
 * Draws a checkbox for each kind of game in the mix and turns taps into a new list of chosen
 * types. Both drawing and toggling start from `playedTypes`, so they agree on which games count as
 * chosen. A tap updates the element's own list and also fires an event with it.
 */
import { css, html, LitElement } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { mixedKinds } from '../../../shared/questions/kinds/kinds'
import { markupText, text } from '../../../shared/texts'
import '../../widgets/controls/checkbox'
import '../../widgets/media/markup'
import { playedTypes } from '../../games/asking/mix'
import '../../widgets/signs/icons'
import { tell } from '../../widgets/tell'

/** Lets the learner choose which games to play; at least one must stay selected. */
@customElement('app-game-types')
export class GameTypes extends LitElement {
  declare readonly tells: { 'game-types': number[] }

  @property({ attribute: false }) chosen: readonly (number | undefined)[] = []

  protected override render() {
    const played = playedTypes({ gameTypes: this.chosen })
    // Counts only kinds that have a checkbox here. When one is left, its checkbox is disabled, and
    // that alone keeps the selection from becoming empty.
    const chosen = mixedKinds.filter(({ gameType }) => played.includes(gameType))
    return html`<app-markup id="label" role="heading" aria-level="2" .text=${markupText('preferredGames')}></app-markup>
      <div role="group" aria-labelledby="label">
        ${mixedKinds.map(kind => {
          const isChosen = chosen.includes(kind)
          return html`<app-checkbox
            ?checked=${isChosen}
            ?disabled=${isChosen && chosen.length === 1}
            @change=${() => this.toggle(kind.gameType)}
            ><app-icon .name=${kind.mix?.icon}></app-icon>${kind.label && text(kind.label)}</app-checkbox
          >`
        })}
      </div>`
  }

  /**
   * Removes the type if it was there and appends it otherwise, judging by the length. From 1, 2,
   * 3, toggling 2 leaves 1, 3, which is shorter and is kept. Toggling 4 removes nothing, so the
   * result is 1, 2, 3, 4.
   */
  private toggle(type: number) {
    const played = playedTypes({ gameTypes: this.chosen })
    const others = played.filter(other => other !== type)
    const chosen = others.length < played.length ? others : [...others, type]
    this.chosen = chosen
    // Sends the complete list, not just the toggled type, so a listener can store it as it is.
    tell(this, 'game-types', chosen)
  }

  static override styles = css`
    :host {
      display: block;
    }
    div {
      display: grid;
      grid-template-columns: repeat(auto-fill, minmax(min(11rem, 100%), 1fr));
    }
    app-icon {
      width: 20px;
      height: 20px;
      margin-inline: calc(-1 * var(--space-1));
      color: var(--color-text-soft);
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-game-types': GameTypes
  }
}
