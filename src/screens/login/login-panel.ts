/*
 * Holds the login form and the registration form in one dialog; `isNew` decides which is rendered.
 * Both write to the same `form` object, so typed values survive a switch between them. Sending
 * first looks for mistakes locally, then waits for the service, and closes the dialog with `true`
 * only on success. `busy` is shared by the form and the social login, so that neither starts its
 * request while the other's is running. Closing passes through `hide`, which may turn back to the
 * login form instead.
 */
import { css, html, nothing } from 'lit'
import { customElement, property, state } from 'lit/decorators.js'
import { EditionConfig } from '../../../shared/editions/config'
import { isPassword, longestTypedName } from '../../../shared/people/checks'
import { text } from '../../../shared/texts'
import { currentUser, isLoggedIn, session } from '../../core/session'
import { mistakesIn, type Registration, signUp } from '../../data/account/registration'
import { signIn } from '../../data/account/sign-in'
import { askSocialNetwork, signInSocially, socialPage } from '../../data/account/social'
import { breakable } from '../../widgets/layout/fit-words'
import '../../widgets/controls/button'
import { keepFocus } from '../../widgets/controls/keep-focus'
import { Dialog } from '../../widgets/dialogs/dialog'
import '../../widgets/signs/icons'
import { leadToMistake, type TextField } from '../../widgets/controls/text-field'

/**
 * Values, mistakes and the table of fields are all indexed by these same names.
 */
type FieldName = keyof Registration

/**
 * Gives each field a string to start from; what is known of the user is then spread over it.
 */
const empty: Registration = { account: '', password: '', confirmation: '', name: '', email: '' }

/**
 * The order of the keys is the order of the fields in the registration form, which is built from
 * `Object.keys`. The labels are functions, so their text is looked up at each rendering and not
 * once when the module loads.
 */
const fields: Record<
  FieldName,
  { type: TextField['type']; fillIn: AutoFill; label: () => string }
> = {
  account: { type: 'text', fillIn: 'username', label: () => text('account') },
  name: { type: 'text', fillIn: 'name', label: () => text('displayName') },
  email: { type: 'email', fillIn: 'email', label: () => text('emailRequired') },
  password: { type: 'password', fillIn: 'new-password', label: () => text('password') },
  confirmation: {
    type: 'password',
    fillIn: 'new-password',
    label: () => text('confirmPassword'),
  },
}

/**
 * A lost session also fills in the name and email, which the registration form asks for; otherwise
 * the account is enough for logging in. The password is left for the learner to type.
 */
function knownPart(): Partial<Registration> {
  const { account, email, name } = currentUser()
  return session().isLost ? { account, email, name } : { account }
}

/**
 * Logging in requires only that both values are there; their form isn't judged. An account of
 * three spaces counts as missing, but a password of three spaces doesn't, as it isn't trimmed. A
 * correct field gets no key at all, because `submit` counts the keys.
 */
function missingIn({ account, password }: Registration): Partial<Registration> {
  const missing: Partial<Registration> = {}
  if (!account.trim()) missing.account = text('accountMissing')
  if (!password) missing.password = text('passwordMissing')
  return missing
}

/** Signs in to an account or creates one. Returns `true` if this succeeded. */
@customElement('app-login')
export class LoginPanel extends Dialog<boolean> {
  /** Why the panel opened, if the learner didn't ask for it. */
  @property() reason = ''

  /**
   * Read once, when the panel is created: after a lost session it starts with the registration
   * form.
   */
  @state() private isNew = session().isLost
  /**
   * Names the request that is running, so that only the button belonging to it looks busy.
   * Undefined while nothing runs.
   */
  @state() private busy?: 'form' | 'social'
  /** The typed values, shared by both forms. After a session has ended, only the password is missing. */
  @state() private form = { ...empty, ...knownPart() }
  /**
   * Messages by field. A key may be present with the value undefined, which shows no message.
   */
  @state() private mistakes: Partial<Registration> = {}

  /** The sign-in page of the social network, if there is one. */
  @state() private page?: string

  protected override look = 'page' as const

  constructor() {
    super()
    keepFocus(this)
  }

  override show() {
    // Not awaited, so the panel opens without delay. `page` is reactive, so the social button
    // appears as soon as the answer arrives.
    void socialPage().then(page => {
      this.page = page
    })
    return super.show()
  }

  protected override willUpdate() {
    // Runs before each rendering, so the heading and the form's `aria-label`, which uses it,
    // follow every switch of `isNew`.
    this.heading = text(this.isNew ? 'register' : 'login')
  }

  protected override content() {
    // The browser's own submission would load a new page, so it is prevented. Sending starts from
    // the click on the button or the `enter` event of a field.
    return html`<form
      tabindex="-1"
      aria-label=${this.heading}
      @submit=${(event: Event) => event.preventDefault()}
    >
      ${this.reason ? html`<p class="reason"><app-icon name="user"></app-icon>${this.reason}</p>` : nothing}
      <h2>${EditionConfig.appName}</h2>
      ${this.isNew ? this.registration() : this.signingIn()}
    </form>`
  }

  /**
   * The social button and the word above it are drawn only once `page` is known.
   */
  private signingIn() {
    return html`<p>${breakable(text('accountBenefits'))}</p>
      <ul>
        <li><app-icon name="refresh"></app-icon>${text('accountKeepsProgress')}</li>
        <li><app-icon name="friends"></app-icon>${text('accountMeetsOthers')}</li>
      </ul>
      ${this.field('account')} ${this.field('password', 'current-password')}
      ${this.submission('login')}
      ${
        this.page
          ? html`<p class="or">${text('or')}</p>
            <app-button
              look="secondary"
              .state=${this.busy === 'social' ? 'busy' : 'idle'}
              @click=${this.submitSocially}
              >${text('loginWithFacebook')}</app-button
            >`
          : nothing
      }
      <app-button look="plain" @click=${this.change}>${text('register')}</app-button>`
  }

  private registration() {
    return html`${(Object.keys(fields) as FieldName[]).map(name => this.field(name))}
      ${this.submission('register')}
      <app-button look="plain" @click=${this.change}>${text('backToLogin')}</app-button>`
  }

  private submission(label: 'login' | 'register') {
    return html`<app-button .state=${this.busy === 'form' ? 'busy' : 'idle'} @click=${this.submit}
      >${text(label)}</app-button
    >`
  }

  /**
   * Serves both forms. The login form passes `current-password`, so that browsers offer the saved
   * password; the table's `new-password` would make them suggest a new one.
   */
  private field(name: FieldName, fillIn = fields[name].fillIn) {
    const { label, type } = fields[name]
    const { [name]: value } = this.form
    // Passwords suggested by the browser may contain characters that aren't allowed.
    const isWrong = this.isNew && name === 'password' && value !== '' && !isPassword(value)
    // Typing replaces `form` and `mistakes` with new objects, because Lit compares by identity and
    // wouldn't notice a change inside the old ones. Only the message of the edited field is
    // cleared.
    return html`<app-text-field
      label=${label()}
      type=${type}
      placeholder=${this.isNew && name === 'account' ? text('accountForm') : ''}
      fill-in=${fillIn}
      .longest=${name === 'name' ? longestTypedName : undefined}
      .value=${value}
      error=${isWrong ? text('passwordForm') : (this.mistakes[name] ?? '')}
      @input=${(event: Event) => {
        this.form = { ...this.form, [name]: (event.target as HTMLInputElement).value }
        this.mistakes = { ...this.mistakes, [name]: undefined }
      }}
      @enter=${this.submit}
    ></app-text-field>`
  }

  /**
   * The messages belong to the form being left, so they go; the typed values stay in `form`.
   */
  private change() {
    this.isNew = !this.isNew
    this.mistakes = {}
  }

  /** Sends the form. If the service refuses, a message says why, and the typed values stay. */
  private async submit() {
    // Enter in a field also leads here, so a second press during a request has to be ignored.
    if (this.busy) return
    // Taken before waiting. Typing replaces `this.form` and a switch changes `this.isNew`, but
    // this request keeps the values it was started with.
    const { form, isNew, signal } = this
    // Starts from a new object, since the input handler leaves keys with undefined values behind,
    // and the count below would take those for mistakes.
    this.mistakes = isNew ? mistakesIn(form) : missingIn(form)
    if (Object.keys(this.mistakes).length) return leadToMistake(this)
    this.busy = 'form'
    // Lets the sign-in functions put a refusal next to the field it concerns. It replaces all
    // earlier messages with this one and leads the learner there.
    const mark = (field: FieldName, message: string) => {
      this.mistakes = { [field]: message }
      void leadToMistake(this)
    }
    const isDone = await (isNew ? signUp(form, mark) : signIn(form.account, form.password, mark))
    // Released whatever the answer, so that the form can be sent again after a refusal.
    this.busy = undefined
    // If the signal was aborted during the wait, the late success doesn't call `hide`.
    if (isDone && !signal.aborted) this.hide(true)
  }

  /**
   * The learner first answers on the social network's page, and `busy` is set only after that.
   */
  private async submitSocially() {
    const { page, signal } = this
    const token = page && (await askSocialNetwork(page, signal))
    // `busy` is checked after the wait because the form may have been sent in the meantime; the
    // token is then dropped. Without a page or a token nothing happens either.
    if (!token || this.busy || signal.aborted) return
    this.busy = 'social'
    const isDone = await signInSocially(token)
    this.busy = undefined
    if (isDone && !signal.aborted) this.hide(true)
  }

  /** Back leads from the registration form to the login form first. */
  override hide(isDone?: boolean) {
    // For a guest who switched to registration, the first call without a result only shows the
    // login form, and the second closes the dialog. `hide(true)` closes at once, as does any call
    // when the learner is logged in.
    if (this.isNew && !isDone && !isLoggedIn()) this.change()
    else super.hide(isDone)
  }

  /**
   * The grid column may shrink to 0 instead of keeping the width of its content, and long words
   * may break anywhere, so neither widens the form on a narrow screen.
   */
  static override styles = [
    Dialog.styles,
    css`
      .page .content > form {
        display: grid;
        grid-template-columns: minmax(0, 1fr);
        gap: var(--space-4);
        max-width: 26rem;
        overflow-wrap: anywhere;
        outline: 0;
      }
      form h2 {
        padding: 0;
        color: var(--color-action);
        font-size: var(--text-3xl);
        line-height: var(--line-tight);
        text-align: center;
      }
      p {
        margin: 0;
        font-weight: var(--weight-medium);
      }
      .or {
        display: flex;
        align-items: center;
        gap: var(--space-3);
        color: var(--color-text-soft);
        font-weight: normal;
      }
      .or::before,
      .or::after {
        flex: 1;
        border-top: 1px solid var(--color-line);
        content: '';
      }
      .reason {
        display: flex;
        align-items: center;
        gap: var(--space-3);
        padding: var(--space-3) var(--space-4);
        border-radius: var(--radius-m);
        background: var(--color-theme-soft);
      }
      .reason app-icon {
        flex: none;
        color: var(--color-action);
      }
      ul {
        display: grid;
        gap: var(--space-3);
        margin: 0 0 var(--space-2);
        padding: 0;
        color: var(--color-text-soft);
        list-style: none;
      }
      li {
        display: flex;
        align-items: center;
        gap: var(--space-3);
      }
      li app-icon {
        color: var(--color-action);
      }
    `,
  ]
}

declare global {
  interface HTMLElementTagNameMap {
    'app-login': LoginPanel
  }
}
