/*
 * Shows a search field with either suggestions under a heading or search results without one. The
 * view loads nothing itself: `people` and `hasSearched` are set from outside, and each change
 * renders it again. What the learner does in the field or in a row is reported through the events
 * typed in `tells`.
 */
import { css, html, nothing } from 'lit'
import { customElement, property } from 'lit/decorators.js'
import type { Profile } from '../../../shared/records'
import { text } from '../../../shared/texts'
import type { Listing } from '../../data/sync/listing'
import { View } from '../../frame/view'
import '../../widgets/layout/listing'
import '../../widgets/people/person'
import type { Person } from '../../widgets/people/person'
import '../../widgets/controls/search'
import type { Search } from '../../widgets/controls/search'
import '../../widgets/layout/message'

/** Finds learners by name, and suggests some when the search field is empty. */
@customElement('app-add-friends')
export class AddFriendsView extends View {
  /**
   * `declare` changes only the type and creates no field, so the inherited value isn't
   * overwritten. The type joins the events of the rows and of the search field.
   */
  declare readonly tells: View['tells'] & Person['tells'] & Search['tells']

  /**
   * Undefined removes the list altogether, while a listing without people still comes with the
   * message that nobody was found.
   */
  @property({ attribute: false }) people?: Listing<Profile>
  @property({ type: Boolean }) hasSearched = false

  protected override content() {
    // The heading needs a list and no search, so a learner who gets no suggestions sees the search
    // field alone.
    return html`<app-search placeholder=${text('nameOrAccount')}></app-search>
      ${this.hasSearched || !this.people ? nothing : html`<h2>${text('recommendedUsers')}</h2>`}
      ${
        this.people
          ? html`<app-listing
              card
              .listing=${this.people}
              .row=${(person: Profile) => html`<app-person addable .person=${person}></app-person>`}
            >
              <app-empty icon="friends" text=${text('nobodyFound')}></app-empty>
            </app-listing>`
          : nothing
      }`
  }

  static override styles = [
    View.styles,
    css`
      app-search {
        margin-bottom: var(--space-4);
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

/**
 * Without this entry TypeScript would type an element found by this tag name as a plain `Element`.
 */
declare global {
  interface HTMLElementTagNameMap {
    'app-add-friends': AddFriendsView
  }
}
