/*
 * Draws the learner's profile with a form and reports saving, logging in and linking to the
 * activity, which sets the properties. Typed values are kept apart from the stored user and laid
 * over it, so untouched fields follow the user when it is loaded again. These changes also decide
 * whether the save button is there: it comes with the first input and goes when they are reset.
 * The activity sets the mistakes, and typing clears them here, field by field.
 */
import { css, html, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import type { Profile, UserInfo } from '../../../shared/records'
import { text } from '../../../shared/texts'
import type { ExamScores } from '../../data/study/exam'
import { partScoresOf } from '../../data/study/standing'
import { View } from '../../frame/view'
import { breakable } from '../../widgets/layout/fit-words'
import '../../widgets/controls/button'
import type { Button } from '../../widgets/controls/button'
import { list } from '../../widgets/layout/list'
import '../../widgets/layout/list-item'
import '../../widgets/people/profile'
import '../../widgets/people/score-panel'
import { tell } from '../../widgets/tell'
import '../../widgets/controls/text-field'
import type { TextField } from '../../widgets/controls/text-field'

export interface ProfileForm {
  name: string
  account: string
  password: string
  confirmation: string
}
type FieldName = keyof ProfileForm

/** The error message for each field. */
export type Mistakes = Partial<Record<FieldName, string>>

/** The learner's level and account data. */
@customElement('app-own-profile')
export class ProfileView extends View {
  declare readonly tells: View['tells'] & {
    /**
     * Carries the whole form, not only the changed fields, so that they can be checked together.
     */
    save: ProfileForm
    login: undefined
    connect: undefined
  }

  /**
   * The content reads fields of both the user and the profile without a check, so they must be set
   * before it is drawn.
   */
  @property({ attribute: false }) user!: UserInfo
  @property({ attribute: false }) profile!: Profile
  /** Guests have only a name, which is stored on the device. */
  @property({ type: Boolean }) loggedIn = false
  /** Whether the account can be linked with a social network. */
  @property({ type: Boolean }) connectable = false
  /** Only set in editions with an exam score. */
  @property({ attribute: false }) exam?: ExamScores
  /**
   * An entry that is undefined means the same as a missing one: the field shows no error.
   */
  @property({ attribute: false }) mistakes: Mistakes = {}
  /**
   * While this is 'busy', further attempts to save are ignored.
   */
  @property() saving: Button['state'] = 'idle'

  /** Changes that aren't saved yet. */
  @state() private changes: Partial<ProfileForm> = {}

  /** Discards the changes. */
  reset() {
    this.changes = {}
    this.mistakes = {}
  }

  private get form(): ProfileForm {
    const { account, name } = this.user
    // The changes come last, so a typed value wins even if it is empty: with the stored name 'Ann'
    // and the changes { name: '' }, the form has ''. Both password fields start empty, since the
    // user supplies no value for them.
    return { name, account, password: '', confirmation: '', ...this.changes }
  }

  protected override content() {
    // The browser's own submit would load a page, so it is stopped; saving goes through the button
    // in the footer and the fields' enter event. Guests get only the field for the name. The
    // account name can't be edited once the user has one, and the password has to be repeated only
    // after something was typed for it.
    const { form, profile, user } = this
    return html`<app-profile
        user-id=${user.id}
        .name=${user.name || user.account}
        .picture=${user.avatar || user.facebookId}
        .level=${profile.level}
        .experience=${profile.experience}
      ></app-profile>
      ${this.exam ? this.scores(this.exam) : nothing}
      <form @submit=${(event: Event) => event.preventDefault()}>
        ${this.field('name', text('displayNameProfile'), 'text', 'name')}
        ${
          this.loggedIn
            ? html`${this.field('account', text('account'), 'text', 'username', user.account !== '')}
              ${this.field('password', text('password'), 'password', 'new-password')}
              ${
                form.password
                  ? this.field('confirmation', text('retypePassword'), 'password', 'new-password')
                  : nothing
              }`
            : nothing
        }
      </form>
      ${
        this.loggedIn
          ? nothing
          : html`<p>${breakable(text('accountBenefits'))} ${text('accountKeepsProgress')}</p>
            <app-button look="secondary" icon="login" @click=${() => tell(this, 'login')}
              >${text('login')}</app-button
            >`
      }
      ${
        this.connectable
          ? html`<app-button look="secondary" @click=${() => tell(this, 'connect')}
              >${text('connectFacebook')}</app-button
            >`
          : nothing
      }`
  }

  private scores({ notTaken, score, tests }: ExamScores) {
    // The total is split into its two parts for the panel. Parts that weren't taken are named in
    // one line, and without tests a single row says that there is no data.
    const { listening, reading } = partScoresOf(score)
    return html`<app-score-panel
        user-id=${this.user.id}
        name=${this.user.name || this.user.account}
        .picture=${this.user.avatar || this.user.facebookId}
        .listening=${listening}
        .reading=${reading}
      ></app-score-panel>
      ${notTaken.length ? html`<p>${text('partsNotTaken', notTaken.join(', '))}</p>` : nothing}
      <div class="list" role="list">
        ${tests.length ? nothing : html`<app-list-item still text=${text('noData')}></app-list-item>`}
        ${tests.map(
          ({ name, right, total }) => html`<app-list-item still heading=${name}>
            <span slot="end"><b>${right}</b>/${total}</span>
          </app-list-item>`,
        )}
      </div>`
  }

  private field(
    name: FieldName,
    label: string,
    type: TextField['type'],
    fillIn: AutoFill,
    isFixed = false,
  ) {
    // Value and error are both looked up by the field's name. Each input replaces the two objects
    // instead of altering them, because Lit compares by identity and would miss a change inside
    // the old one. Only the mistake of this field is cleared; the others stay. The stars are a
    // mere placeholder for users with an account name and never become part of the form.
    return html`<app-text-field
      label=${label}
      type=${type}
      fill-in=${fillIn}
      placeholder=${name === 'password' && this.user.account ? '*****' : ''}
      .value=${this.form[name]}
      .error=${this.mistakes[name] ?? ''}
      ?disabled=${isFixed}
      @input=${(event: Event) => {
        this.changes = { ...this.changes, [name]: (event.target as TextField).value }
        this.mistakes = { ...this.mistakes, [name]: undefined }
      }}
      @enter=${this.save}
    ></app-text-field>`
  }

  protected override footer() {
    // Counts the touched fields, not the differences, so the button stays even when a text was
    // typed back to what is stored.
    return Object.keys(this.changes).length
      ? html`<app-button .state=${this.saving} @click=${this.save}>${text('save')}</app-button>`
      : nothing
  }

  private save() {
    // The enter event of a field leads here as well, without passing the button, so a running save
    // has to be checked for here.
    if (this.saving !== 'busy') tell(this, 'save', this.form)
  }

  static override styles = [
    View.styles,
    list,
    css`
      app-score-panel,
      .list {
        margin-top: var(--space-4);
      }
      b {
        color: var(--color-right-text);
      }
      app-profile {
        border-radius: var(--radius-m);
      }
      form {
        display: grid;
        gap: var(--space-4);
        margin-block: var(--space-5);
      }
      p {
        color: var(--color-text-soft);
        font-size: var(--text-s);
      }
      app-button {
        display: block;
        max-width: var(--page-width);
        margin-inline: auto;
      }
      main app-button {
        margin-top: var(--space-3);
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-own-profile': ProfileView
  }
}
