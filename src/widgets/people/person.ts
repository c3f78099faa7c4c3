import { css, html, LitElement, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import { Profile } from '../../../shared/records'
import { text } from '../../../shared/texts'
import { friends, isFriend } from '../../data/people/friends'
import { noteChange } from '../controls/double-tap'
import { whileConnected } from '../while-connected'
import '../controls/icon-button'
import { keepFocus } from '../controls/keep-focus'
import '../signs/icons'
import '../layout/list-item'
import './portrait'
import { tell } from '../tell'
import { standingOf } from './standing'

/** A row for a person in a list. Slotted content (slot `end`) is shown last. */
@customElement('app-person')
export class Person extends LitElement {
  declare readonly tells: { person: Profile; 'add-friend': Profile }

  @property({ attribute: false }) person = Profile.create()
  /** Shown below the name instead of the level. */
  @property() text?: string
  /** Set in lists where people are selected by tapping on them. */
  @property({ type: Boolean }) chosen?: boolean
  /** Shows a button to add the person as a friend, or that they already are one. */
  @property({ type: Boolean }) addable = false

  constructor() {
    super()
    keepFocus(this)
    whileConnected(this, signal => friends().onChange(() => this.requestUpdate(), signal))
  }

  protected override render() {
    const { person, chosen } = this
    const { userId, userName } = person
    const name = userName || userId
    return html`<app-list-item
      heading=${name}
      text=${this.text ?? standingOf(person)}
      ?current=${chosen}
      ?more=${chosen === undefined && !this.addable}
      @click=${() => tell(this, 'person', person)}
    >
      <app-portrait slot="start" user-id=${userId} name=${name}></app-portrait>
      <slot name="end" slot="end"></slot>
      ${chosen ? html`<app-icon slot="end" name="check"></app-icon>` : nothing}
      ${this.addable ? this.friendship() : nothing}
    </app-list-item>`
  }

  private friendship() {
    const { person } = this
    return isFriend(person.userId)
      ? html`<span slot="end" role="img" tabindex="-1" aria-label=${text('friends')}
          ><app-icon name="check"></app-icon
        ></span>`
      : html`<app-icon-button
          slot="end"
          icon="addFriend"
          label=${text('addFriend')}
          @click=${this.add}
        ></app-icon-button>`
  }

  private add() {
    // The button disappears, and a second tap would open the person.
    noteChange()
    tell(this, 'add-friend', this.person)
  }

  static override styles = css`
    :host {
      display: block;
    }
    app-icon,
    app-icon-button {
      color: var(--color-action);
    }
    app-icon {
      margin: 0 10px;
    }
  `
}

declare global {
  interface HTMLElementTagNameMap {
    'app-person': Person
  }
}
