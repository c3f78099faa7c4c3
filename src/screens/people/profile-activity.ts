/*
 * Runs the learner's own profile screen: it fills the view with user, profile and scores, and
 * handles saving, logging in and linking a social network. A save tidies the typed values, checks
 * them and sends them, in that order. Only after a successful save are the typed values discarded
 * and the data loaded again.
 */
import { isPassword, isUserName, longestTypedName, tidyName } from '../../../shared/people/checks'
import { text } from '../../../shared/texts'
import { panels } from '../../core/panels'
import { currentUser, isLoggedIn } from '../../core/session'
import { ui } from '../../core/ui'
import { updateAccount } from '../../data/account/changes'
import { askSocialNetwork, connectSocially, socialPage } from '../../data/account/social'
import { ownProfile } from '../../data/people/people'
import { examScores } from '../../data/study/exam'
import { Activity } from '../../frame/activity'
import { leadToMistake } from '../../widgets/controls/text-field'
import { type Mistakes, type ProfileForm, ProfileView } from './profile-view'

export class ProfileActivity extends Activity<'profile'> {
  readonly view = new ProfileView()

  /**
   * Kept after the first successful request, so later loads don't ask again.
   */
  private page?: string

  protected override bindEvents() {
    super.bindEvents()
    this.when('save', form => this.save(form))
    this.when('login', () => panels.login({}))
    this.when('connect', () => this.connect())
    this.onOtherData()
  }

  protected override async loadData() {
    const { view } = this
    view.heading = text('profile')
    // A copy is a new object each time, so the view notices a change even if the session's user
    // was altered in place.
    view.user = { ...currentUser() }
    view.profile = ownProfile()
    view.loggedIn = isLoggedIn()
    void this.offerConnection()
    // The profile is shown before the scores have loaded.
    view.state = 'ready'
    // Comes last because it waits; all that the form needs is set before.
    view.exam = await examScores()
  }

  private async offerConnection() {
    const canConnect = isLoggedIn() && !currentUser().facebookId
    if (canConnect) this.page ??= await socialPage()
    this.view.connectable = canConnect && this.page !== undefined
  }

  private async connect() {
    const token = this.page && (await askSocialNetwork(this.page, this.signal))
    // Stops without a message if there is no token, the screen was left in the meantime or linking
    // failed.
    if (!token || this.signal.aborted || !(await connectSocially(token))) return
    await this.reload()
    ui.toast(text('profileUpdated'))
  }

  private async save(typed: ProfileForm) {
    const { view } = this
    const form = {
      name: tidyName(typed.name),
      account: typed.account.trim().toLowerCase(),
      password: typed.password.trim(),
      confirmation: typed.confirmation.trim(),
    }
    // The tidied values are checked, not the typed ones: ' Ann1 ' as the account is judged as
    // 'ann1'.
    view.mistakes = mistakesIn(form)
    if (Object.keys(view.mistakes).length) return leadToMistake(view)
    const { name, account, password } = form
    view.saving = 'busy'
    // An account name is sent only by users who have none yet; for everyone else it stays
    // undefined.
    const isNew = isLoggedIn() && !currentUser().account
    const isSaved = await updateAccount({ name, password, account: isNew ? account : undefined })
    view.saving = 'idle'
    if (!isSaved || this.signal.aborted) return
    view.reset()
    await this.reload()
    ui.toast(text('profileUpdated'))
  }
}

function mistakesIn({ name, account, password, confirmation }: ProfileForm): Mistakes {
  const mistakes: Mistakes = {}
  if (!name) mistakes.name = text('nameMissing')
  if (name.length > longestTypedName) mistakes.name = text('nameTooLong', longestTypedName)
  if (!isLoggedIn()) return mistakes
  // Who came by a social network chooses both, or goes on without them.
  if (!currentUser().account && !account && !password) return mistakes
  if (!isUserName(account)) mistakes.account = text('isInvalid', text('account'))
  // Choosing a first account name requires a password. Who already has an account may leave it
  // empty, and then neither its form nor its repetition is checked.
  const isNeeded = !currentUser().account
  if ((isNeeded || password) && !isPassword(password)) mistakes.password = text('invalidPassword')
  // Without a password, the field for its repetition is hidden, whatever was typed there.
  else if (password && password !== confirmation) mistakes.confirmation = text('passwordMismatch')
  return mistakes
}
