/*
 * Connects the import screen to the card set data. The view sends events; the methods here search,
 * preview, import or approve, and write the results back into the view's properties, which makes
 * it render again. Much of it waits for the network or for a dialog, so after a wait the code asks
 * a signal whether the screen or the session has ended before it goes on. A search leads to
 * results, from which sets are chosen and then imported, either by the button or straight from a
 * preview.
 */
import { html } from 'lit'
import { AppConstants } from '../../../shared/basics/constants'
import type { Topic } from '../../../shared/records'
import { SetAccess, SetSource } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { text } from '../../../shared/texts'
import { ensureAccount } from '../../core/panels'
import { goTo } from '../../core/places'
import { session } from '../../core/session'
import { attempt, ui } from '../../core/ui'
import {
  approveSet,
  findCardSets,
  importCardSets,
  importStep,
  loadOutsideSources,
  loadSetCards,
  loadWaitingSets,
  type OutsideSource,
  type SetSearch,
} from '../../data/content/card-sets'
import { loadWaitingCards, rejectTopic } from '../../data/content/waiting'
import { askElsewhere } from '../../device/elsewhere'
import { network } from '../../device/network'
import { Activity } from '../../frame/activity'
import { call } from '../../remote'
import { showAlert } from '../../widgets/dialogs/alert'
import { fill } from '../../widgets/tell'
import { ImportView } from './import-view'
import { SetPreview } from './set-preview'

/** Copies card sets to the learner's own topics. The search results are kept after a login. */
export class ImportActivity extends Activity<'import'> {
  readonly view = new ImportView()

  /** The authorisation code from the other service. */
  private code = ''

  /**
   * The view does no work itself; its events are tied to the methods here.
   */
  protected override bindEvents() {
    super.bindEvents()
    this.when('look-for', () => this.search())
    this.when('preview', set => this.preview(set))
    this.when('import', () => this.import())
    this.when('check', set => this.check(set))
    this.when('account-help', showAccountHelp)
    const follow = () => {
      this.view.running = importStep()
    }
    // Called once at once so that an import which is already under way shows when the screen
    // opens, and then again through onOtherData.
    follow()
    this.onOtherData(follow)
  }

  protected override async loadData() {
    this.view.heading = text('importLabel')
    this.view.outside = await loadOutsideSources()
    this.view.waitingSets = await loadWaitingSets()
  }

  /**
   * Results aren't a place of their own, so going back first returns to the search form. During an
   * import, or without results, the usual way back applies.
   */
  override onBack() {
    const { view } = this
    if (!view.results || view.running) return super.onBack()
    fill(view, { results: undefined, heading: text('importLabel') })
  }

  private async search() {
    const { view } = this
    // The Enter key and the button send the same event, so a second one can arrive while a search
    // runs.
    if (view.searching === 'busy') return
    // Works on a copy: the trimmed words are used for searching, while the text field keeps what
    // was typed.
    const search = { ...view.search, words: view.search.words.trim() }
    if (!search.words) return ui.toast(text('keywordEmpty'))
    view.searching = 'busy'
    try {
      const results = this.seeksPrivate
        ? await this.findPrivate(search)
        : await findCardSets(search)
      view.searching = 'idle'
      // Without results the learner has not given access, and authorise has shown any message that
      // was needed. An empty list is another matter and is reported below.
      if (!results || this.signal.aborted) return
      if (!results.length) {
        view.searching = 'failed'
        return ui.toast(text('noDataFound'))
      }
      // The choice and the failures belong to the former results and have to go with them.
      fill(view, { results, heading: search.words, chosen: new Set(), failed: new Set() })
    } catch (error) {
      console.warn(error)
      view.searching = 'failed'
      // When offline, the call has already shown a message.
      if (network.isOnline) ui.toast(text('errorOccurred'))
    }
  }

  private get seeksPrivate() {
    const { includePrivate, source } = this.view
    // The switch for private sets keeps its value when another source is selected. So the source
    // is checked too, or a source without a sign-in page would be asked for access.
    const hasSignIn = Boolean(source?.signInPage) && source?.code !== SetSource.courseHero
    return includePrivate && hasSignIn
  }

  /** Returns nothing if the learner didn't authorise the access. */
  private async findPrivate(search: SetSearch) {
    // Searches by account once access is given. If nothing is found but the earlier access is
    // still valid, it searches a second time; if the access isn't valid, the empty list is
    // returned. The caller has checked through seeksPrivate that a source is selected.
    const { words } = search
    if (!(await this.authorise(this.view.source!, words))) return undefined
    const own = { ...search, byAccount: true }
    const found = await findCardSets(own)
    return found.length || !(await this.enter(words, true)) ? found : findCardSets(own)
  }

  /** Opens the other service's page, where the learner allows access to their private sets. */
  private async authorise({ signInPage }: OutsideSource, words: string) {
    // The authorisation belongs to the session, which changes at login.
    if (!(await ensureAccount())) return false
    // Leaving the screen ends the wait through the signal. Without a code, this counts as access
    // not given, and no message follows.
    const code = (await askElsewhere(signInPage, this.signal))?.get('code')
    if (!code) return false
    // Stored before enter, which reads it from the field, and kept for the later check in
    // findPrivate.
    this.code = code
    if (await this.enter(words)) return true
    ui.toast(text('errorOccurred'))
    return false
  }

  /**
   * Sends the authorisation code to the service. With `again`, only checks whether the access is still
   * valid.
   */
  private async enter(search: string, again = false) {
    const { source } = this.view.search
    const { code } = this
    const kind = again ? SetAccess.earlier : SetAccess.new
    // A result of undefined counts as failure; any other answer means that access is given.
    return (await call('importAuthentification', { search, code, source, kind })) !== undefined
  }

  private async preview(set: Topic) {
    const { search } = this.view
    // The view marks this set in the list, also after the preview is closed.
    this.view.opened = set
    await attempt(async () => {
      set.cards = await loadSetCards(set, search.source)
      if (this.signal.aborted) return
      const action = text(this.place.action === 'import' ? 'importLabel' : 'download')
      const isWanted = await fill(new SetPreview(), { heading: set.name, set, action }).show()
      // An import may have begun while the dialog was open.
      if (!isWanted || this.view.running) return
      // Adds to the choice instead of replacing it: with A ticked, accepting the preview of B
      // imports both. The new set object makes the view notice the change.
      this.view.chosen = new Set([...this.view.chosen, set.importedId!])
      await this.import()
    })
  }

  /** Lets an administrator preview a set, and approve it for all learners or leave it to its author. */
  private async check(set: Topic) {
    await attempt(async () => {
      set.cards = await loadWaitingCards(set)
      if (this.signal.aborted) return
      const actions = { action: text('accept'), icon: 'check', refusal: text('reject') } as const
      const isWanted = await fill(new SetPreview(), { heading: set.name, set, ...actions }).show()
      // The dialog has three outcomes: true approves, false rejects, and undefined means that it
      // was closed without a decision, so the set goes on waiting.
      if (isWanted === undefined) return
      if (isWanted) ui.toast(text((await approveSet(set)) ? 'successfullyDone' : 'topicConflict'))
      else await rejectTopic(set)
      this.view.waitingSets = await loadWaitingSets()
    })
  }

  private async import() {
    const { view } = this
    // The login can take a while, so the signal is asked after it.
    if (view.running || !(await ensureAccount()) || this.signal.aborted) return
    if (!network.isOnline) return ui.toast(text('offlineMode'))
    const wanted = view.results!.filter(({ importedId }) => view.chosen.has(importedId!))
    // Taken after the login, which changes the session, and before the import, so that afterwards
    // it tells whether this same session has ended. In that case neither a message nor a change of
    // screen follows.
    const { signal } = session()
    const failed = await importCardSets(wanted, view.search)
    if (signal.aborted) return
    // The learner may be on another screen by now.
    if (failed.length) ui.toast(text('setsNotImported', failed.map(({ name }) => name).join(', ')))
    else ui.toast(text('successfullyDone'))
    // This is the screen's own signal, not the session's: the message above is shown on any
    // screen, but only a learner who is still here is taken to their topics.
    if (this.signal.aborted) return
    if (!failed.length) return goTo({ name: 'home', rootTopicId: AppConstants.myDataRootId })
    // Only the sets that failed stay selected.
    const ids = new Set<Id>(failed.map(({ importedId }) => importedId!))
    // With both sets equal, the view offers to try again. The sets that were imported are no
    // longer ticked, so a second attempt leaves them out.
    fill(view, { chosen: ids, failed: ids })
  }
}

/**
 * Needs nothing from the activity, so it stands outside the class as a plain handler.
 */
const showAccountHelp = () =>
  showAlert({
    title: text('courseHeroHelp'),
    text: html`<p>${text('courseHeroHelpIntro')}</p>
      <p>${text('courseHeroHelpStep1')}</p>
      <p>${text('courseHeroHelpStep2')}</p>
      <p>${text('courseHeroHelpStep3')}</p>
      <img src="/images/course-hero.svg" alt="" style="width: 100%" />`,
  })
