import { languageTag } from '../../../shared/learning/own-cards'
import { isOwn, isRejected, isTask, isWaiting } from '../../../shared/learning/topics'
import { isAdmin } from '../../../shared/people/users'
import type { Topic } from '../../../shared/records'
import { Approval, TopicStatus } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { text } from '../../../shared/texts'
import { ensureAccount } from '../../core/panels'
import { goTo, type Place } from '../../core/places'
import { currentUser, perSession, userId } from '../../core/session'
import { attempt, ui, withLoading } from '../../core/ui'
import type { TaskDraft } from '../../data/content/tasks'
import { tipsPage } from '../../data/content/tips'
import { loadChildTopics, loadTopics } from '../../data/content/topics'
import { learner } from '../../data/learner/learner'
import { Activity } from '../../frame/activity'
import { fetched } from '../../frame/missing-part'
import { openTopic, practise } from '../../frame/open-topic'
import type { View } from '../../frame/view'
import type { Shelf, TopicList } from './topic-list'

/** The notebooks in which the learner has chosen to see only their own texts. */
export const foldersWithOwnOnly = perSession(() => new Set<Id>())

/** Loaded later, since the first screen shows no notebook. */
const tasks = () => import('../../data/content/tasks')

/** Base class for screens with lists of topics. Handles all events of the lists. */
export abstract class TopicListActivity<N extends 'home' | 'folder'> extends Activity<N> {
  abstract override readonly view: View & {
    readonly tells: TopicList['tells']
    shelves: readonly Shelf[]
    admin: boolean
  }

  /** The index of the visible shelf, which the learner's taps refer to. */
  protected selected = 0

  protected override bindEvents() {
    super.bindEvents()
    this.when('practice-topic', topic => this.open(topic))
    this.when('about-topic', topic => this.openDetail(topic))
    this.when('topic-tips', topic => this.openTips(topic))
    this.when('theory', topic => this.read(topic, topic.contents))
    this.when('only-mine', onlyMine => this.filter(onlyMine))
    this.when('create', folder => this.create(folder))
    this.when('import', () => goTo({ name: 'import', action: 'import', previous: this.here }))
    this.when('approve-topic', topic => this.approve(topic))
    this.when('reject-topic', topic => this.reject(topic))
  }

  /** The notebooks whose lists are kept up to date. */
  private readonly followed = new Set<Id>()
  private readonly approving = new Set<Id>()

  protected get shelf() {
    return this.view.shelves[this.selected]!
  }

  private get here() {
    return this.place as Place
  }

  /** Loads the topics of a shelf, unless they are given in `known`. The old ones stay visible meanwhile. */
  protected async fill({ folder, onlyMine, topics: before }: Shelf, known?: readonly Topic[]) {
    this.view.admin = isAdmin(currentUser())
    const change = (changes: Partial<Shelf>) => this.change(folder, onlyMine, changes)
    try {
      const topics =
        known ??
        (isTask(folder)
          ? await (await tasks()).loadTasks(folder, onlyMine)
          : await loadChildTopics(folder))
      const [tips, more] = await Promise.all([topicsWithTips(topics), this.more(folder, topics)])
      const shown = isTask(folder) ? await this.withWritten(folder, topics) : topics
      change({ topics: shown, failed: false, tips, ...more })
      if (isTask(folder)) change({ ratings: await this.follow(folder, topics) })
    } catch (error) {
      console.error(error)
      change({ failed: !before })
    }
  }

  /** Keeps a notebook's list up to date, and returns the ratings of its texts. */
  private async follow({ id }: Topic, topics: readonly Topic[]) {
    // The list stays without them.
    const part = await tasks().catch(console.warn)
    const ratings = part?.loadRatings(topics).catch(() => undefined)
    if (!part || this.followed.has(id!) || this.signal.aborted) return ratings
    this.followed.add(id!)
    const refill = () => {
      const shelf = this.view.shelves.find(({ folder }) => folder.id === id)
      if (shelf?.topics) void this.fill(shelf)
    }
    part.followTasks(id!, refill, this.signal)
    return ratings
  }

  /**
   * What the learner has written meanwhile stays in sight, although it isn't approved yet, and then tells what became of
   * it.
   */
  private async withWritten({ id }: Topic, topics: readonly Topic[]) {
    const known = new Set(topics.map(topic => topic.id))
    const written = () => {
      const shelf = this.view.shelves.find(({ folder }) => folder.id === id)
      const isHere = (topic: Topic) => topic.userId === userId() && !known.has(topic.id)
      const isOffered = (topic: Topic) => isWaiting(topic) || isRejected(topic)
      return shelf?.topics?.filter(topic => isHere(topic) && isOffered(topic)) ?? []
    }
    const ids = written().map(({ id }) => id!)
    const stored = new Map((await loadTopics(ids)).map(topic => [topic.id!, topic]))
    // The learner may have written another one since.
    const now = written().flatMap(topic =>
      ids.includes(topic.id!) ? (stored.get(topic.id!) ?? []) : topic,
    )
    return [...now, ...topics]
  }

  /** Hides the progress of topics as long as that on other devices isn't here. Returns whether it did. */
  protected async hideOldProgress() {
    const isIncomplete = await learner().isIncomplete()
    this.view.style.setProperty('--standing', isIncomplete ? 'hidden' : '')
    return isIncomplete
  }

  /** Loads additional data for a shelf. */
  protected async more(_folder: Topic, _topics: readonly Topic[]): Promise<Partial<Shelf>> {
    return {}
  }

  /** Ignores a late result if the learner has changed the filter meanwhile. */
  private change(folder: Topic, onlyMine: boolean | undefined, changes: Partial<Shelf>) {
    if (this.signal.aborted) return
    this.view.shelves = this.view.shelves.map(shelf =>
      shelf.folder.id === folder.id && shelf.onlyMine === onlyMine
        ? { ...shelf, ...changes }
        : shelf,
    )
  }

  private filter(onlyMine: boolean) {
    const { folder } = this.shelf
    if (onlyMine) foldersWithOwnOnly().add(folder.id!)
    else foldersWithOwnOnly().delete(folder.id!)
    this.view.shelves = this.view.shelves.map(shelf =>
      shelf.folder === folder ? { folder, onlyMine } : shelf,
    )
    return this.fill(this.shelf)
  }

  private open(topic: Topic) {
    if (isTask(topic) && topic.status === TopicStatus.waiting && topic.userId !== userId()) {
      return this.check(topic)
    }
    // An empty topic of the learner is opened directly, so that cards can be added.
    if (isOwn(topic) && !topic.totalCardNum && !topic.childTopics.length) {
      this.openDetail(topic)
    } else openTopic(topic, this.here, this.parentOf(topic))
  }

  /** Lets an administrator see a text as learners will, although its card isn't on the device yet. */
  private check(topic: Topic) {
    return attempt(async () => {
      const { loadWaitingCards } = await import('../../data/content/waiting')
      const cards = await loadWaitingCards(topic)
      if (this.signal.aborted) return
      for (const card of cards) Object.assign(card, { topicId: topic.id, topicName: topic.name })
      practise([topic], this.here, topic, 'practice', cards)
    })
  }

  /** The folder that the topic lies in. */
  protected parentOf(_topic: Topic) {
    return this.shelf.folder
  }

  private openDetail(topic: Topic) {
    const previous = this.here
    if (isOwn(topic) || topic.childIds.length) {
      goTo({ name: 'topic', topic, parent: this.parentOf(topic), previous })
    } else goTo({ name: 'folder', topic, previous })
  }

  private async openTips(topic: Topic) {
    const page = await tipsPage(topic.id)
    if (page) this.read(topic, [page])
  }

  private read(topic: Topic, pages: string[]) {
    goTo({ name: 'theory', topic, pages, previous: this.here })
  }

  private async create(folder: Topic) {
    if (!(await ensureAccount())) return
    const part = await fetched(() => import('./new-topic'))
    if (!part || this.signal.aborted) return
    if (!isOwn(folder)) return part.writeTask(folder, task => this.saveTask(folder, task))
    const named = await part.nameTopic()
    if (!named) return
    const tag = languageTag(named.languages)
    await attempt(async () => {
      const topic = await withLoading(() => part.createOwnTopic(named.name, folder.id!, { tag }))
      if (this.signal.aborted) return
      await this.fill(this.shelf)
      this.openDetail(topic)
    })
  }

  private saveTask(folder: Topic, task: TaskDraft) {
    return attempt(async () => {
      const topic = await (await tasks()).sendTask(folder, task)
      // A load in the meantime may have brought it already.
      this.change(folder, this.shelf.onlyMine, { topics: [topic, ...this.othersThan(topic)] })
    })
  }

  private async reject(topic: Topic) {
    const waiting = () => import('../../data/content/waiting')
    if (!(await attempt(async () => (await waiting()).rejectTopic(topic)))) return
    // An administrator's own text would otherwise stay as one that waits.
    this.change(this.shelf.folder, this.shelf.onlyMine, { topics: this.othersThan(topic) })
    await this.fill(this.shelf)
  }

  private othersThan({ id }: Topic) {
    return this.shelf.topics?.filter(topic => topic.id !== id) ?? []
  }

  /** The second tap of a double tap would find that the text doesn't wait any more. */
  private async approve(topic: Topic) {
    const id = topic.id!
    if (this.approving.has(id)) return
    this.approving.add(id)
    await this.publish(topic).finally(() => this.approving.delete(id))
  }

  private async publish(topic: Topic) {
    const { folder } = this.shelf
    const answer = await tasks()
      .then(part => part.approveTask(folder, topic))
      .catch(console.error)
    if (answer === Approval.notPermitted) return ui.toast(text('notPermitted'))
    if (answer === Approval.notWaiting) return ui.toast(text('topicConflict'))
    if (!answer || answer < 0) return ui.toast(text('errorOccurred'))
    ui.toast(text('successfullyDone'))
    await this.fill(this.shelf)
  }
}

async function topicsWithTips(topics: readonly Topic[]) {
  const pages = await Promise.all(topics.map(({ id }) => tipsPage(id)))
  return new Set(topics.flatMap(({ id }, index) => (pages[index] && id ? id : [])))
}
