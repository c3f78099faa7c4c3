import { within } from '../../../shared/basics/within'
import { EditionConfig } from '../../../shared/editions/config'
import { isOwn, isTask } from '../../../shared/learning/topics'
import { Topic } from '../../../shared/records'
import { TopicType } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { text } from '../../../shared/texts'
import { appId, contentName, perEdition } from '../../core/edition'
import { ensureAccount, goToOwn } from '../../core/panels'
import { goTo, type Place } from '../../core/places'
import { isLoggedIn } from '../../core/session'
import { attempt, ui, withLoading } from '../../core/ui'
import { ownRootOf } from '../../data/content/own'
import { loadChildTopics, loadRootTopics } from '../../data/content/topics'
import { vocabularyId } from '../../data/content/vocabulary'
import { learner } from '../../data/learner/learner'
import { preferences, storedNumber } from '../../device/preferences'
import { sounds } from '../../device/sounds'
import { shareApp } from '../../device/store'
import { tellMissingPart } from '../../frame/missing-part'
import { isTutorialNew } from '../../frame/tutorial-hint'
import { gameOf } from '../../games/asking/next-game'
import { type Next, nextIn, nextTopic, pathOf } from '../../games/asking/next-topic'
import { loadToday, tellNothingToAsk } from '../../games/asking/today'
import type { Found } from '../../games/asking/topics-inside'
import { fill } from '../../widgets/tell'
import type { Shelf } from '../folder/topic-list'
import { TopicListActivity } from '../folder/topic-list-activity'
import type { HomeExtras } from './home-extras'
import { HomeView, hasExtras } from './home-view'
import { lastHome } from './last-home'

/** The shelves of the last visit, which are shown until the new data has loaded. */
const lastShelves = perEdition((): { shelves: readonly Shelf[]; selected: number } => ({
  shelves: [],
  selected: 0,
}))

/** How long a search waits for topics that aren't here yet. */
const timeoutMs = 8000

/** The last selected tab, for when the learner comes back to this place. */
const lastRoots = new WeakMap<Place, Id>()

/** The places whose tour or game has begun. It doesn't begin again when the learner comes back. */
const begun = new WeakSet<Place>()

/** The home screen: all topics, the next step and the due reviews. */
export class HomeActivity extends TopicListActivity<'home'> {
  readonly view = lastHome.take() ?? new HomeView()

  /** Read when the screen is created, so that it belongs to the same learner even after a log-out. */
  private readonly last = lastShelves()
  private words = ''
  private hasSearched = false
  private found: readonly Found[] = []
  private extras?: HomeExtras
  /** Loaded with the first search. */
  private find?: typeof import('../../games/asking/find-topics').findTopics
  /** The tabs whose topics have to be loaded again. */
  private outdated = new Set<Id>()

  constructor(place: Place<'home'>) {
    super(place)
    if (!this.view.shelves.length) fill(this.view, this.last)
    this.selected = this.view.selected
  }

  /** Marks the menu as long as the tutorial is new. */
  private async pointToTutorial() {
    if (!EditionConfig.hasTutorial) return
    this.view.menuHasNews = await isTutorialNew()
  }

  override async start() {
    await super.start()
    lastHome.release()
    void this.extras?.welcome()
    if (begun.has(this.place)) return
    begun.add(this.place)
    if (this.place.hasTour) await this.showTour()
    else if (this.place.goesOn) await attempt(() => this.goOn(this.view.nextOf(this.shelf)))
  }

  private async showTour() {
    const { showTour } = await import('../../frame/tour')
    await this.view.updateComplete
    if (this.signal.aborted) return
    await showTour('home', [
      { target: 'app-icon-button[icon="calendar"]', hint: 'hintCalendar' },
      { target: '[data-step]', hint: 'hintNextGame' },
      { target: 'app-topic-item', hint: 'tutorialOpenTopic' },
    ])
  }

  override stop() {
    lastHome.forget()
    const { selected } = this.view
    // A game may follow, after which the next topic is another one.
    const shelves = this.view.shelves.map(({ next: _, ...shelf }) => shelf)
    Object.assign(this.last, { shelves, selected })
    super.stop()
  }

  protected override bindEvents() {
    super.bindEvents()
    this.when('tab-selected', position => this.select(position))
    this.when('go-on', ({ next }) => attempt(() => this.goOn(next)))
    this.when('search', words => this.search(words))
    this.when('calendar', () => goTo({ name: 'calendar', previous: this.place }))
    this.when('challenge', () => goToOwn({ name: 'newChallenge', previous: this.place }))
    this.when('share', () => this.share())
    this.onOtherData()
  }

  protected override async loadData() {
    void this.pointToTutorial()
    const { place, view } = this
    const [found, stored] = await Promise.all([
      loadRootTopics(),
      storedNumber('maintopic-practice'),
      this.awaitOtherDevices(),
      this.countToday(),
    ])
    const extras = await this.loadExtras()
    if (!extras) view.heading = contentName()
    const roots = extras ? await extras.arrange(found) : found
    roots.push(ownRootOf(TopicType.own)!)
    const known = new Map(view.shelves.map(shelf => [shelf.folder.id, shelf]))
    view.shelves = roots.map(folder => ({ ...known.get(folder.id), folder }))
    this.outdated = new Set(roots.map(({ id }) => id!))
    if (!roots.length) return

    const rootId = lastRoots.get(place) ?? place.rootTopicId ?? stored
    const position = roots.findIndex(root => root.id === rootId && this.mayOpen(root))
    this.selected = view.selected = Math.max(position, 0)
    this.outdated.delete(this.shelf.folder.id!)
    await Promise.all([this.fill(this.shelf, topicsOf(this.shelf.folder)), extras?.loadScore()])
    // Lets the browser draw the screen first.
    setTimeout(() => this.fillOthers(), 100)
  }

  protected override onNetworkStatus() {
    super.onNetworkStatus()
    this.view.requestUpdate()
  }

  private async awaitOtherDevices() {
    this.view.isArriving = await this.hideOldProgress()
    this.view.hasDue = learner().hasDue
    // `LearnerDataChangedEvent` says when the data are here.
    if (this.view.isArriving) void learner().synchronise()
  }

  private async loadExtras() {
    if (!hasExtras) return undefined
    const { HomeExtras } = await import('./home-extras')
    this.extras ??= new HomeExtras({
      view: this.view,
      signal: this.signal,
      startAgain: () => {
        this.rememberTab(appId())
        return this.reload()
      },
      refresh: root => this.fill({ folder: root }),
    })
    return this.extras
  }

  private mayOpen(root: Topic) {
    return !isOwn(root) || isLoggedIn()
  }

  /**
   * Loads the other tabs, so that they are ready when the learner swipes. The vocabulary has its own
   * database and is only loaded for a search, or when everything else was asked.
   */
  private async fillOthers(alsoWords = false) {
    const { view } = this
    const isWords = ({ folder }: Shelf) => folder.type === TopicType.vocabulary
    await this.fillAll(view.shelves.filter(shelf => !isWords(shelf)))
    if (this.signal.aborted) return
    const isOver = !view.shelves.some(shelf => shelf.next && !isWords(shelf))
    if (!alsoWords) view.onward = isOver ? await this.extras?.nextPackage(view.today) : undefined
    if (alsoWords || (isOver && !view.onward)) await this.fillAll(view.shelves.filter(isWords))
    view.isFilled = true
    this.keepLook()
  }

  private async fillAll(shelves: readonly Shelf[]) {
    for (const shelf of shelves) {
      if (this.signal.aborted) return
      const { folder, topics } = shelf
      if (!this.mayOpen(folder) || (topics && !this.outdated.delete(folder.id!))) continue
      await this.fill(shelf, topicsOf(folder))
      if (this.words) this.showFound()
    }
  }

  /** The next start shows the edition's own topics again, whichever were chosen instead. */
  private keepLook() {
    if (this.signal.aborted || this.view.isArriving || appId() !== EditionConfig.appId) return
    lastHome.keep(this.view)
  }

  private async select(position: number) {
    const before = this.mayOpen(this.shelf.folder) ? this.selected : 0
    this.selected = this.view.selected = position
    const { folder } = this.shelf
    // Signing in reloads this screen, which then opens this tab.
    this.rememberTab(folder.id!)
    if (this.mayOpen(folder)) {
      await this.fill(this.shelf, topicsOf(folder))
      this.keepLook()
    } else if (!(await ensureAccount()) && this.selected === position) await this.select(before)
  }

  /** With an id that no tab has, the first one opens. */
  private rememberTab(id: Id) {
    lastRoots.set(this.place, id)
    void preferences.set('maintopic-practice', id)
  }

  private async countToday() {
    try {
      this.view.today = await loadToday()
    } catch (error) {
      console.warn(error)
    }
  }

  /** If the list contains the vocabulary, that is opened when everything else was asked, in all packages. */
  protected override async more(folder: Topic, topics: readonly Topic[]) {
    const { today } = this.view
    const next = await (this.extras?.nextOfExam(folder, today) ?? nextIn(folder, topics, today))
    const words = topics.find(({ id }) => id === vocabularyId)
    if (next || !words || (await this.extras?.nextPackage(today))) return { next }
    try {
      const word = await nextTopic(words, await loadChildTopics(words), today)
      return { next: word && { ...word, folders: [words, ...word.folders] } }
    } catch (error) {
      // It may not be downloaded yet, and the list needs only its name.
      console.warn(error)
      return {}
    }
  }

  private async goOn(next?: Next) {
    const { isArriving, onward, shelves, today } = this.view
    if (!today) return
    sounds.play('SFX_Play.mp3')
    // When a tab has only a few new questions left, those of the others fill up the game.
    const others = isArriving ? [] : [...shelves.map(shelf => shelf.next), onward]
    const game = await withLoading(() => gameOf(this.shelf.folder, today, next, others))
    if (this.signal.aborted) return
    if (!game) return tellNothingToAsk()
    if (next && next === onward) this.rememberTab(this.extras!.openPackageOf(next))
    goTo({ name: 'game', ...game, previous: this.place })
  }

  private async search(typed: string) {
    const words = typed.trim()
    this.words = words
    this.hasSearched = false
    if (words) await this.loadSearch()
    if (words !== this.words) return
    this.showFound()
    if (!words) return
    const isWhole = await within(
      timeoutMs,
      this.fillOthers(true).then(() => true),
      false,
    )
    if (words !== this.words) return
    this.hasSearched = true
    this.showFound()
    if (!isWhole && !this.found.length) ui.toast(text('restComesLater'))
  }

  private async loadSearch() {
    try {
      this.find ??= (await import('../../games/asking/find-topics')).findTopics
    } catch (error) {
      await tellMissingPart(error)
    }
  }

  /** On a first visit, some topics may still be on their way. */
  private get isLooking() {
    const isMissing = ({ folder, topics, failed }: Shelf) =>
      !topics && !failed && this.mayOpen(folder)
    return !this.hasSearched && this.view.shelves.some(isMissing)
  }

  private showFound() {
    const { view, words } = this
    this.found = (words && this.find?.(view.shelves.flatMap(withTopics), words)) || []
    view.results = words
      ? {
          folder: Topic.create(),
          topics:
            this.found.length || !this.isLooking ? this.found.map(({ topic }) => topic) : undefined,
          paths: new Map(this.found.map(found => [found.topic.id!, pathOf(found)])),
        }
      : undefined
  }

  protected override parentOf(topic: Topic) {
    const found = this.found.find(result => result.topic === topic)
    return found?.folders.at(-1) ?? super.parentOf(topic)
  }

  private async share() {
    const name = EditionConfig.appName
    const answer = await ui.ask({
      title: text('shareTitle'),
      text: text('shareAppPrompt', name),
      buttons: [text('share')],
    })
    if (answer === 0) await shareApp()
  }
}

/** The topics inside a root if they are already loaded and complete. */
function topicsOf(root: Topic) {
  const isKnown = EditionConfig.hasFixedTopics || root.id === appId()
  const isWhole = isKnown && !isTask(root) && root.childTopics.length > 0
  return isWhole ? root.childTopics : undefined
}

const withTopics = ({ folder, topics = [] }: Shelf) =>
  Topic.copy(folder, { totalCardNum: 0, childTopics: [...topics] })
