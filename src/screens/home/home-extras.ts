import { EditionConfig } from '../../../shared/editions/config'
import { hasExamScore } from '../../../shared/learning/exam-scores'
import { speaking } from '../../../shared/learning/settings'
import { byPriority, isOwn } from '../../../shared/learning/topics'
import { type ScoreData, Topic } from '../../../shared/records'
import { TopicType } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { language, messagesOf, text } from '../../../shared/texts'
import { appId, contentName } from '../../core/edition'
import { on } from '../../core/events'
import { goTo } from '../../core/places'
import { currentUser, displayName } from '../../core/session'
import { settings } from '../../core/settings'
import { attempt, withLoading } from '../../core/ui'
import { downloadTopic } from '../../data/content/download'
import { nativeLanguages } from '../../data/content/languages'
import { choosePackage, chosenPackage, packagesOf } from '../../data/content/packages'
import { tipsPage } from '../../data/content/tips'
import { vocabularyRoot } from '../../data/content/vocabulary'
import { learner } from '../../data/learner/learner'
import { examScore } from '../../data/study/exam'
import { storedNumber } from '../../device/preferences'
import { nextOfExam, nextTest } from '../../games/asking/next-test'
import { type Next, nextInFolders } from '../../games/asking/next-topic'
import type { Today } from '../../games/asking/today'
import { testsIn } from '../../games/asking/topics-inside'
import { LanguagePicker } from '../../widgets/dialogs/language-picker'
import { startJob } from '../../widgets/dialogs/loading'
import { chooseOption } from '../../widgets/dialogs/option-sheet'
import { type ExtrasLook, extrasOf } from './home-parts'
import type { HomeView } from './home-view'

/** The home screen, as far as the extras need it. */
interface Home {
  readonly view: HomeView
  readonly signal: AbortSignal
  /** Reloads the screen with its first tab. */
  startAgain(): Promise<void>
  /** Reloads the topics of a tab. */
  refresh(root: Topic): Promise<void>
}

/** Parts of the home screen that only some editions have, such as the exam score. */
export class HomeExtras {
  private packages: readonly Topic[] = []
  private chosen?: Topic
  private hasChosen = false
  private score?: ScoreData
  private next?: Promise<Next | undefined>
  private readonly tips = new Map<Id, string>()
  /** The tabs for which the service has newer topics. */
  private readonly outdated = new Set<Id>()

  constructor(private readonly home: Home) {
    on(
      'OnUpdateTopicsEvent',
      ({ parentId, topics }) => {
        const roots = parentId === appId() ? topics.map(({ id }) => id!) : [parentId]
        for (const id of roots) this.outdated.add(id)
        this.show()
      },
      home.signal,
    )
  }

  /** The tabs of the home screen. If the roots contain cards themselves, they are shown in a single list. */
  async arrange(all: readonly Topic[]): Promise<Topic[]> {
    this.next = undefined
    const shown = await this.choosePackage(all)
    const roots = EditionConfig.appMode === 'language' ? [...shown, vocabularyRoot()] : [...shown]
    await this.loadTips(roots)
    const name = this.chosen?.name ?? contentName()
    this.home.view.heading = name
    this.show()
    if (!roots.some(({ totalCardNum }) => totalCardNum > 0)) return roots
    return [Topic.create({ id: appId(), name, type: TopicType.cards, childTopics: roots })]
  }

  private async choosePackage(all: readonly Topic[]): Promise<readonly Topic[]> {
    this.packages = packagesOf(all)
    if (!this.packages.length) return all
    const chosen = await chosenPackage(all)
    this.hasChosen = chosen !== undefined
    this.chosen = chosen ?? this.packages[0]!
    const { childTopics } = this.chosen
    const isWhole = !childTopics.length || childTopics.some(child => child.totalCardNum > 0)
    return isWhole ? [this.chosen] : childTopics.toSorted(byPriority)
  }

  private async loadTips(roots: readonly Topic[]) {
    for (const { id } of roots) {
      const page = await tipsPage(id)
      if (page) this.tips.set(id!, page)
    }
  }

  /**
   * The next part of the exam's tests or, between them, new words. Nothing if the tab or the chosen package isn't part of
   * the exam.
   */
  nextOfExam(tab: Topic, today?: Today): Promise<Next | undefined> | undefined {
    const { chosen } = this
    const isOther = isOwn(tab) || tab.type === TopicType.vocabulary
    if (!chosen || isOther || !testsIn([chosen]).length) return undefined
    // The tabs of a package have the same next step. Where several are as good, it is one of the chosen package.
    this.next ??= nextOfExam([chosen, ...this.others], today)
    return this.next
  }

  /** The packages that follow the chosen one, and then those before it. */
  private get others() {
    const position = this.packages.findIndex(({ id }) => id === this.chosen?.id)
    return [...this.packages.slice(position + 1), ...this.packages.slice(0, position)]
  }

  /** The next new questions outside of the chosen package. */
  async nextPackage(today?: Today): Promise<Next | undefined> {
    const { others } = this
    try {
      return (await nextInFolders(others, today)) ?? (await nextTest(others, today))
    } catch (error) {
      console.warn(error)
      return undefined
    }
  }

  /** Chooses the package of this topic. Returns the id of the topic's tab. */
  openPackageOf({ topic, folders }: Next): Id {
    const [chosen, tab = topic] = [...folders, topic]
    void choosePackage(chosen!.id!)
    return tab.id!
  }

  /**
   * Asks new learners for their language and content, once. Closing the question is an answer too, unless a game that was
   * already being loaded closes it.
   */
  async welcome() {
    const asksLanguage =
      EditionConfig.appMode === 'language' && !(await storedNumber('nativeLanguage'))
    if (asksLanguage && !this.home.signal.aborted) await this.askLanguage()
    // The learner may have begun a game meanwhile.
    if (this.packages.length && !this.hasChosen && !this.home.signal.aborted) await this.choose()
  }

  private async askLanguage() {
    const picker = new LanguagePicker()
    picker.question = nativeLanguages()
    this.home.signal.addEventListener('abort', () => picker.hide())
    const chosen = await picker.show()
    if (this.home.signal.aborted) return
    const languageId = chosen?.languageId ?? settings().nativeLangId
    const before = language()
    await attempt(() => learner().settings.change(speaking(languageId)))
    if (messagesOf(languageId) !== before) location.reload()
  }

  private async choose() {
    const packages = this.packages.toSorted((a, b) => a.name.localeCompare(b.name, language()))
    const position = await chooseOption({
      title: text('selectContent'),
      options: packages.map(({ name }) => name),
      selected: this.chosen && packages.indexOf(this.chosen),
      signal: this.home.signal,
    })
    if (position === undefined) {
      if (this.chosen && !this.home.signal.aborted) await choosePackage(this.chosen.id!)
      return
    }
    await choosePackage(packages[position]!.id!)
    // On the first visit, the databases may still be opening.
    await withLoading(() => this.home.startAgain())
  }

  async loadScore() {
    if (hasExamScore(appId())) this.score = await examScore()
    this.show()
  }

  /** Shows what is known by now. */
  private show() {
    const { home, outdated, packages, score, tips } = this
    const { view } = home
    const user = currentUser()
    // A package without folders is shown in the edition's list.
    const list = this.chosen && outdated.has(this.chosen.id!) ? [appId()] : []
    const look: ExtrasLook = {
      // The copy of the last visit has one already.
      score: score
        ? { data: score, name: displayName(), picture: user.avatar }
        : view.extras?.look.score,
      advised: [...tips.keys()],
      outdated: [...outdated, ...list],
      hasChoice: packages.length > 1,
    }
    view.extras = extrasOf(look, (action, folder) => {
      const page = tips.get(folder?.id ?? '')
      if (action === 'profile') goTo({ name: 'profile', user, previous: { name: 'home' } })
      else if (action === 'choice') void this.choose()
      else if (action === 'update') void this.update(folder!)
      else if (page) this.read(folder!, page)
    })
  }

  private read(topic: Topic, page: string) {
    goTo({ name: 'theory', topic, pages: [page], previous: { name: 'home' } })
  }

  private async update(folder: Topic) {
    const isList = folder.id === appId()
    const root = isList ? this.chosen! : folder
    const job = startJob(text('updatingNewData'))
    const done = await attempt(() =>
      downloadTopic(root, percent =>
        job.say(`${text('updatingContent')} ${text('percent', percent)}`),
      ),
    )
    job.end()
    if (!done) return
    this.outdated.delete(root.id!)
    this.show()
    await (isList ? this.home.startAgain() : this.home.refresh(root))
  }
}
