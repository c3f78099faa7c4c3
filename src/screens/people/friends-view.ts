/*
 * Draws a list of people that can be sorted by name, level or experience. The chosen key is a
 * state of the component and picks the comparator handed to the listing. It is also copied to a
 * module variable, so the next instance starts with it until the app is reloaded. The button among
 * the actions and the one in the empty list send the same message, which the activity handles.
 */
import { css, html, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import type { Profile } from '../../../shared/records'
import { text } from '../../../shared/texts'
import { pictureAddress } from '../../core/picture-address'
import type { Listing } from '../../data/sync/listing'
import { cardScreen, View } from '../../frame/view'
import '../../widgets/controls/icon-button'
import '../../widgets/layout/listing'
import '../../widgets/people/person'
import type { Person } from '../../widgets/people/person'
import '../../widgets/controls/segments'
import type { Segments } from '../../widgets/controls/segments'
import { tell } from '../../widgets/tell'
import { noFriends } from './no-friends'

/**
 * Comparators by key. Returning 0 puts nobody before anybody else, while the other two put the
 * higher number first: level 7 against level 3 gives 3 - 7 = -4, so 7 leads.
 */
const orders = {
  name: () => 0,
  level: (a: Profile, b: Profile) => b.level - a.level,
  experience: (a: Profile, b: Profile) => b.experience - a.experience,
}
type Order = keyof typeof orders

/** The last chosen order of the list. */
let lastOrder: Order = 'name'

/** The learner's friends, by name, level or experience. */
@customElement('app-friends')
export class FriendsView extends View {
  declare readonly tells: View['tells'] & Person['tells'] & { add: undefined }

  @property({ attribute: false }) friends!: Listing<Profile>

  @state() private order: Order = lastOrder

  protected override actions() {
    return html`<app-icon-button
      icon="addFriend"
      label=${text('addFriends').trim()}
      @click=${() => tell(this, 'add')}
    ></app-icon-button>`
  }

  protected override content() {
    // With one friend or none there is nothing to sort, so the segments are left out. The ranked
    // look goes with the two numeric orders only.
    return html`${this.friends.items.length > 1 ? this.orders() : nothing}
      <app-listing
        card
        ?ranked=${this.order !== 'name'}
        style="--crown: url(${pictureAddress('images/icon/crown.svg')})"
        .listing=${this.friends}
        .order=${orders[this.order]}
        .row=${(person: Profile) => html`<app-person .person=${person}></app-person>`}
      >
        ${noFriends(() => tell(this, 'add'))}
      </app-listing>`
  }

  private orders() {
    return html`<app-segments
      .options=${[
        ['name', text('friends')],
        ['level', text('level')],
        ['experience', text('experienceShort')],
      ]}
      .value=${this.order}
      label=${text('orderOfFriends')}
      @change=${this.reorder}
    ></app-segments>`
  }

  private reorder(event: Event) {
    this.order = lastOrder = (event.target as Segments<Order>).value!
  }

  static override styles = [
    View.styles,
    cardScreen,
    css`
      app-listing {
        --listing-columns: var(--card-columns);
        --part-display: contents;
      }
      app-segments {
        margin-bottom: var(--space-4);
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-friends': FriendsView
  }
}
