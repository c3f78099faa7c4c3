/*
 * Draws one finished challenge as a button, with the host on the left, the competitor on the
 * right, and the score and the time of the last update between them. Everything comes from
 * `couple`; clicks are left to whoever places the row.
 */
import { css, html, LitElement } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { outcomeOf } from '../../../shared/learning/challenges'
import { ChallengeCoupleInfo } from '../../../shared/records'
import { ago } from '../../widgets/ago'
import { controls } from '../../widgets/controls/controls'
import type { Player } from './versus'
import './versus'

/** A row for a finished challenge: the players and the winner. */
@customElement('app-ended-challenge')
export class EndedRow extends LitElement {
  /**
   * An empty couple to begin with, so that `render` has an object to read before a real one is
   * set.
   */
  @property({ attribute: false }) couple = ChallengeCoupleInfo.create()

  protected override render() {
    const { competitorId = '', competitorName = '', hostId = '', hostName = '' } = this.couple
    // The crown goes to one side or to neither. With scores of 7 for the host and 5 for the
    // competitor the middle reads "7 – 5"; without scores it is a single dash.
    const { crown, scores } = outcomeOf(this.couple)
    const left: Player = { people: [[hostId, hostName]], hasCrown: crown === 'host' }
    const right: Player = {
      people: [[competitorId, competitorName]],
      hasCrown: crown === 'competitor',
    }
    return html`<button>
      <app-versus .left=${left} .right=${right}>
        <strong>${scores ? `${scores.host} – ${scores.competitor}` : '–'}</strong>
        <small>${ago(this.couple.lastUpdate ?? 0)}</small>
      </app-versus>
    </button>`
  }

  static override styles = [
    controls,
    css`
      :host {
        display: block;
        background: var(--color-surface);
      }
      button {
        width: 100%;
        padding: var(--space-5) var(--space-3) var(--space-3);
      }
      strong {
        display: block;
        /* The same for all rows, so that the players are aligned. */
        min-width: 4.75rem;
        font-size: var(--text-xl);
        font-variant-numeric: tabular-nums;
      }
      small {
        color: var(--color-text-soft);
        font-size: var(--text-xs);
      }
    `,
  ]
}

/**
 * Gives `querySelector('app-ended-challenge')` the type of this class.
 */
declare global {
  interface HTMLElementTagNameMap {
    'app-ended-challenge': EndedRow
  }
}
