import { html } from 'lit'
import { ensureAccount } from '../../core/panels'
import { goTo } from '../../core/places'
import { userId } from '../../core/session'
import { attempt, ui } from '../../core/ui'
import {
  approveSet,
  findCardSets,
  importCardSet,
  loadOutsideSources,
  loadSetCards,
  loadWaitingCards,
  loadWaitingSets,
  type OutsideSource,
  type SetSearch,
} from '../../data/content/card-sets'
import { askElsewhere } from '../../device/elsewhere'
import { network } from '../../device/network'
import { Activity } from '../../frame/activity'
import { AppConstants } from '../../model/edition'
import { Topic } from '../../model/records'
import { SetSource } from '../../model/records/codes'
import type { Id } from '../../model/records/fields'
import { call } from '../../remote'
import { text } from '../../texts'
import { showAlert } from '../../widgets/dialogs/alert'
import { fill } from '../../widgets/tell'
import { ImportView } from './import-view'
import { SetPreview } from './set-preview'

/** Copies card sets of others into the learner's own topics. What was found outlives a login. */
export class ImportActivity extends Activity<'import'> {
  readonly view = new ImportView()

  /** What the other service's page gave, by which it lets the study service in. */
  private code = ''

  protected override bindEvents() {
    super.bindEvents()
    this.when('look-for', () => this.search())
    this.when('preview', set => this.preview(set))
    this.when('import', () => this.import())
    this.when('check', set => this.check(set))
    this.when('account-help', showAccountHelp)
  }

  protected override async loadData() {
    this.view.heading = text('importLabel')
    this.view.outside = await loadOutsideSources()
    this.view.waitingSets = await loadWaitingSets()
  }

  override onBack() {
    const { view } = this
    if (!view.results || view.running) return super.onBack()
    fill(view, { results: undefined, heading: text('importLabel') })
  }

  private async search() {
    const { view } = this
    if (view.searching === 'busy') return
    const search = { ...view.search, words: view.search.words.trim() }
    if (!search.words) return ui.toast(text('keywordEmpty'))
    view.searching = 'busy'
    try {
      const results = this.seeksPrivate
        ? await this.findPrivate(search)
        : await findCardSets(search)
      view.searching = 'idle'
      if (!results || this.signal.aborted) return
      if (!results.length) {
        view.searching = 'failed'
        return ui.toast(text('noDataFound'))
      }
      fill(view, { results, heading: search.words, chosen: new Set(), failed: new Set() })
    } catch (error) {
      console.warn(error)
      view.searching = 'failed'
      // Without a network the call has said so.
      if (network.isOnline) ui.toast(text('errorOccurred'))
    }
  }

  private get seeksPrivate() {
    const { includePrivate, source } = this.view
    const hasSignIn = Boolean(source?.signInPage) && source?.code !== SetSource.courseHero
    return includePrivate && hasSignIn
  }

  /** Nothing when the learner didn't let the study service in. */
  private async findPrivate(search: SetSearch) {
    const { words } = search
    if (!(await this.authorise(this.view.source!, words))) return undefined
    const own = { ...search, byAccount: true }
    const found = await findCardSets(own)
    return found.length || !(await this.enter(words, true)) ? found : findCardSets(own)
  }

  /** The learner lets the study service see the private sets, on the other service's own page. */
  private async authorise({ signInPage }: OutsideSource, words: string) {
    // The permission belongs to the session, and a login begins another one.
    if (!(await ensureAccount())) return false
    const code = (await askElsewhere(signInPage, this.signal))?.get('code')
    if (!code) return false
    this.code = code
    if (await this.enter(words)) return true
    ui.toast(text('errorOccurred'))
    return false
  }

  /** With the same code `again`, it only makes sure that the service is still let in. */
  private async enter(search: string, again = false) {
    const { source } = this.view.search
    const { code } = this
    const kind = again ? 1 : 0
    return (await call('importAuthentification', { search, code, source, kind })) !== undefined
  }

  private async preview(set: Topic) {
    const { search } = this.view
    await attempt(async () => {
      set.cards = await loadSetCards(set, search.source)
      if (this.signal.aborted) return
      const action = text(this.place.action === 'import' ? 'importLabel' : 'download')
      const isWanted = await fill(new SetPreview(), { heading: set.name, set, action }).show()
      if (!isWanted || this.view.running) return
      this.view.chosen = new Set([...this.view.chosen, set.importedId!])
      await this.import()
    })
  }

  /** An administrator decides whether all learners find a set. */
  private async check(set: Topic) {
    await attempt(async () => {
      set.cards = await loadWaitingCards(set)
      if (this.signal.aborted) return
      const action = text('accept')
      if (!(await fill(new SetPreview(), { heading: set.name, set, action, icon: 'check' }).show()))
        return
      ui.toast(text((await approveSet(set)) ? 'successfullyDone' : 'topicConflict'))
      this.view.waitingSets = await loadWaitingSets()
    })
  }

  private async import() {
    const { view } = this
    if (view.running || !(await ensureAccount()) || this.signal.aborted) return
    if (!network.isOnline) return ui.toast(text('offlineMode'))
    const wanted = view.results!.filter(({ importedId }) => view.chosen.has(importedId!))
    view.running = { set: wanted[0]!, position: 1, count: wanted.length }
    const failed = await this.copy(wanted)
    view.running = undefined
    if (this.signal.aborted) return
    if (!failed.length) {
      ui.toast(text('successfullyDone'))
      return goTo({ name: 'home', rootTopicId: AppConstants.myDataRootId })
    }
    // What came well isn't asked for again.
    const ids = new Set<Id>(failed.map(({ importedId }) => importedId!))
    fill(view, { chosen: ids, failed: ids })
    ui.toast(text('setsNotImported', failed.map(({ name }) => name).join(', ')))
  }

  /** Copies one set after the other. Returns those that didn't come. */
  private async copy(wanted: readonly Topic[]): Promise<readonly Topic[]> {
    const { source, words } = this.view.search
    const failed: Topic[] = []
    try {
      const plain = wanted.map(set => Topic.copy(set, { cards: [] }))
      const asked = { userId: userId(), sets: plain, source }
      const sets = await call('importCardSets', asked, { loading: false })
      for (const [index, set] of sets.entries()) {
        if (this.signal.aborted) break
        this.view.running = { set, position: index + 1, count: sets.length }
        await importCardSet(set, source, words).catch(error => {
          console.warn(error)
          failed.push(set)
        })
      }
      return failed
    } catch (error) {
      console.warn(error)
      return wanted
    }
  }
}

const showAccountHelp = () =>
  showAlert({
    title: text('courseHeroHelp'),
    text: html`<p>${text('courseHeroHelpIntro')}</p>
      <p>${text('courseHeroHelpStep1')}</p>
      <p>${text('courseHeroHelpStep2')}</p>
      <p>${text('courseHeroHelpStep3')}</p>
      <img src="/images/course-hero.svg" alt="" style="width: 100%" />`,
  })
