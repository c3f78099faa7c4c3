/*
 * Draws the learner's challenges as three tabs over one listing, with an entry above them for a
 * run that was left unfinished. The activity owns the data: it sets `lists`, `tab` and `running`,
 * and clicks go back to it through `tell`, so a new tab shows once the activity has set it. The
 * tab picks both the list and the kind of row, a person for open challenges and the score of both
 * players for ended ones.
 */
import { css, html, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import type { ChallengeRun } from '../../../shared/learning/challenge-run'
import { opponentOf } from '../../../shared/learning/challenges'
import { type ChallengeCoupleInfo, Profile } from '../../../shared/records'
import { capital, text } from '../../../shared/texts'
import { userId } from '../../core/session'
import { timeAgoLong } from '../../core/time-ago'
import type { Listing } from '../../data/sync/listing'
import { View } from '../../frame/view'
import { ago } from '../../widgets/ago'
import '../../widgets/controls/button'
import '../../widgets/layout/list-item'
import '../../widgets/layout/listing'
import '../../widgets/layout/message'
import '../../widgets/people/person'
import { joined, levelOf } from '../../widgets/people/standing'
import '../../widgets/controls/segments'
import type { Segments } from '../../widgets/controls/segments'
import { tell } from '../../widgets/tell'
import { needsAccount } from '../people/needs-account'
import './ended-row'

/** The learner's challenges: to be played, waiting for others, and finished. */
@customElement('app-challenges')
export class ChallengeView extends View {
  /**
   * The events of this view with the value each one carries, `undefined` where there is none.
   * `declare` makes this a type without a field at run time.
   */
  declare readonly tells: View['tells'] & {
    'open-challenge': ChallengeCoupleInfo
    'show-list': number
    'new-challenge': undefined
    'go-on': undefined
  }

  /** Empty if nobody is logged in. */
  @property({ attribute: false }) lists: readonly Listing<ChallengeCoupleInfo>[] = []
  /**
   * The index into `lists` and into the tab names: 0 for the learner's turn, 1 for the other
   * player's turn, 2 for finished challenges. Other places pass these numbers too, so the order
   * must stay the same.
   */
  @property({ type: Number }) tab = 0
  /** The learner's unfinished challenge. */
  @property({ attribute: false }) running?: ChallengeRun

  protected override content() {
    // Undefined when `lists` is empty, whatever the tab is, and that leads to the request for an
    // account.
    const list = this.lists[this.tab]
    if (!list) return needsAccount('challenge')
    const names = [text('yourTurn'), text('theirTurn'), text('completeState')]
    return html`${
      this.running
        ? html`<app-list-item
            class="running"
            icon="clock"
            more
            heading=${text('runningChallenge')}
            text=${text('continueButton')}
            @click=${() => tell(this, 'go-on')}
          ></app-list-item>`
        : nothing
    }
      <app-segments
        label=${text('challenge')}
        .options=${names.map((name, tab) => [tab, capital(name)])}
        .value=${this.tab}
        @change=${(event: Event) => tell(this, 'show-list', (event.target as Segments<number>).value!)}
      ></app-segments>
      <app-listing card .listing=${list} .row=${this.tab === 2 ? this.ended : this.open}>
        <app-empty icon="challenge" text=${text('noChallenges')}></app-empty>
      </app-listing>`
  }

  protected override footer() {
    // The same condition as in `content`: without lists there is no account that could create a
    // challenge.
    if (!this.lists.length) return nothing
    return html`<app-button icon="add" @click=${() => tell(this, 'new-challenge')}>${text('createNewChallenge')}</app-button>`
  }

  /**
   * An arrow function in a field, as `ended` is, so `this` still works when the listing calls it,
   * and each render hands over the same function.
   */
  private readonly open = (couple: ChallengeCoupleInfo) => {
    const { id, name } = opponentOf(couple, userId())
    const { lastUpdate, opponentProfile } = couple
    // The order matters, as later entries win. A stored profile with level 4 replaces the 1, a
    // missing profile leaves it, and the id and name of the couple replace those in the profile.
    const person = Profile.create({ level: 1, ...opponentProfile, userId: id, userName: name })
    return html`<app-person
      .person=${person}
      text=${ago(lastUpdate ?? 0, time => joined(levelOf(person), timeAgoLong(time)))}
      @click=${() => tell(this, 'open-challenge', couple)}
    ></app-person>`
  }

  private readonly ended = (couple: ChallengeCoupleInfo) => {
    // The other player's account was deleted.
    if (!opponentOf(couple, userId()).id) return nothing
    return html`<app-ended-challenge
      .couple=${couple}
      @click=${() => tell(this, 'open-challenge', couple)}
    ></app-ended-challenge>`
  }

  static override styles = [
    View.styles,
    css`
      footer app-button {
        display: block;
        max-width: var(--page-width);
        margin-inline: auto;
      }
      .running {
        margin-bottom: var(--space-4);
        overflow: hidden;
        border-radius: var(--radius-m);
        box-shadow: var(--shadow-1);
      }
      app-segments {
        margin-bottom: var(--space-4);
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-challenges': ChallengeView
  }
}
