import { css, html, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import type { Listing } from '../../data/listing'
import { View } from '../../frame/view'
import type { Profile } from '../../model/records'
import { text } from '../../texts'
import '../../widgets/icon-button'
import '../../widgets/listing'
import '../../widgets/person'
import type { Person } from '../../widgets/person'
import { tell } from '../../widgets/tell'
import '../../widgets/text-field'

/** Finds learners by name, and proposes some while no name is given. */
@customElement('app-add-friends')
export class AddFriendsView extends View {
  declare readonly tells: View['tells'] & Person['tells'] & { find: string }

  @property({ attribute: false }) people?: Listing<Profile>
  @property({ type: Boolean }) hasSearched = false

  @state() private words = ''

  protected override content() {
    return html`<search>
        <app-text-field
          type="search"
          placeholder=${text('search')}
          .value=${this.words}
          @input=${(event: Event) => {
            this.words = (event.target as HTMLInputElement).value
          }}
          @enter=${this.find}
        ></app-text-field>
        <app-icon-button icon="search" label=${text('search')} @click=${this.find}></app-icon-button>
      </search>
      ${this.hasSearched || !this.people ? nothing : html`<h2>${text('recommendedUsers')}</h2>`}
      ${
        this.people
          ? html`<app-listing
              card
              .listing=${this.people}
              .row=${(person: Profile) => html`<app-person addable .person=${person}></app-person>`}
            >
              <app-empty icon="friends" text=${text('noDataFound')}></app-empty>
            </app-listing>`
          : nothing
      }`
  }

  private find() {
    tell(this, 'find', this.words.trim())
  }

  static override styles = [
    View.styles,
    css`
      search {
        display: flex;
        align-items: center;
        gap: var(--space-2);
        margin-bottom: var(--space-4);
      }
      app-text-field {
        flex: 1;
      }
      app-icon-button {
        color: var(--color-action);
      }
      h2 {
        margin: 0 auto var(--space-2);
        color: var(--color-text-soft);
        font-size: var(--text-s);
        font-weight: var(--weight-medium);
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-add-friends': AddFriendsView
  }
}
