import { within } from '../../../shared/basics/within'
import { type Bucket, cardIdsIn, countBuckets } from '../../../shared/learning/buckets'
import { hasExamScore } from '../../../shared/learning/exam-scores'
import { isOwn, isRejected, isWaiting } from '../../../shared/learning/topics'
import { isJudged, isPlayable } from '../../../shared/questions/parts/playable'
import type { Card, MyCardData, Topic } from '../../../shared/records'
import { TopicType } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { text } from '../../../shared/texts'
import { appId } from '../../core/edition'
import { type GameOptions, goTo, type Place } from '../../core/places'
import { isLoggedIn, userId } from '../../core/session'
import { attempt, ui, withLoading } from '../../core/ui'
import { loadGameCards } from '../../data/content/cards'
import { isDeleted } from '../../data/content/own'
import { isOnlyHere } from '../../data/content/own-topics'
import { loadTopics } from '../../data/content/topics'
import { learner } from '../../data/learner/learner'
import { archivesOf, hasMedia } from '../../data/media/archives'
import { loadMarks } from '../../data/study/card-facts'
import { practice } from '../../data/study/practice'
import { mediaFiles } from '../../device/media-files'
import { network } from '../../device/network'
import { sounds } from '../../device/sounds'
import { Activity } from '../../frame/activity'
import { practise } from '../../frame/open-topic'
import { bringBack } from '../../games/feedback/card-tools'
import { dialogStack } from '../../widgets/dialogs/dialog-stack'
import { offerActions } from '../../widgets/dialogs/option-sheet'
import { fill } from '../../widgets/tell'
import { changeStudyOptions } from '../folder/study-options'
import { cardActions } from './card-actions'
import { MediaDownload } from './media-download'
import { firstPage } from './question-list'
import { showQuestion } from './show-question'
import { TopicEditor, type TopicScreen } from './topic-editor'
import { TopicView } from './topic-view'

/** Types of topics whose pages aren't theory. */
const withoutTheory: readonly number[] = [TopicType.cards, TopicType.vocabulary, TopicType.own]

/** How long a tap waits for what is being sent. */
const timeoutMs = 2000

/** Shows the learner's progress in a topic, and starts a practice of it or of one bucket. */
export class TopicActivity extends Activity<'topic'> implements TopicScreen {
  readonly view = new TopicView()

  /** Used only for the learner's own topics. */
  private readonly editor = new TopicEditor(this.topic, this)
  private readonly asked = new Set<Id>()
  private boxes: readonly MyCardData[] = []

  constructor(place: Place<'topic'>) {
    super(place)
    const { bucket = 'all', topic } = place
    this.view.heading = topic.name
    this.view.emblem = topic
    this.view.bucket = bucket
    this.view.isTest = topic.examCardNum > 0 && hasExamScore(appId())
    this.view.isMine = isOwn(topic) && topic.userId === userId()
  }

  private get topic() {
    return this.place.topic
  }

  protected override bindEvents() {
    super.bindEvents()
    this.when('bucket', bucket => this.choose(bucket))
    this.when('cards-wanted', ids => this.loadCards(ids).catch(console.error))
    this.when('question', card => this.show(card))
    this.when('question-menu', card => this.openMenu(card))
    this.when('start', () => attempt(() => this.play('practice')))
    this.when('study', () => attempt(() => this.play('study')))
    this.when('theory', () => this.read())
    this.when('options', () => changeStudyOptions({ isTest: this.view.isTest }))
    this.when('edit', () => this.changeTopic())
    this.when('add-card', () => this.editor.addCards())
    this.when('upload', () => this.upload())
    this.when('download', () => this.download())
    this.onOtherData()
    // Synchronises the learner's data after the next screen has opened.
    if (this.view.isMine) {
      this.signal.addEventListener('abort', () => setTimeout(() => learner().synchronise()))
    }
  }

  protected override async loadData() {
    // A card that is being written brings the topic back.
    if ((await isDeleted(this.topic)) && !dialogStack.size) return this.leave()
    await Promise.all([this.sort(), this.findTheory()])
    this.view.hasDownload =
      mediaFiles.areHere &&
      (await archivesOf(this.topic)).length > 0 &&
      !(await hasMedia(this.topic))
    const shown = [...this.view.cards.keys()]
    await this.loadCards(shown.length ? shown : firstPage(this.view.ids), true)
    if (this.view.isMine) await this.findOffered()
    void this.findWaiting()
    void this.fetchProgress()
  }

  /** On a new device, the first synchronisation may come to this topic last. */
  private async fetchProgress() {
    const ids = this.boxes.flatMap(({ allCardIds }) => allCardIds)
    try {
      if (await learner().progress.fetchOf(ids)) await this.sort()
    } catch (error) {
      console.warn('The boxes come later:', error)
    }
  }

  /** On a first visit the theory is part of the content, which loads after the topic. */
  private async findTheory() {
    const { topic, view } = this
    if (withoutTheory.includes(topic.type)) return
    if (!topic.contents.length) {
      const [stored] = await loadTopics([topic.id!])
      topic.contents = stored?.contents ?? []
    }
    view.hasTheory = topic.contents.length > 0
  }

  /** Updates the boxes. */
  private async sort() {
    this.boxes = await practice.loadBoxes(this.topic)
    this.view.counts = countBuckets(this.boxes)
    this.view.bookmarks = new Set(cardIdsIn('bookmarks', this.boxes))
    this.view.ids = cardIdsIn(this.view.bucket, this.boxes)
  }

  private async loadCards(ids: readonly Id[], again = false) {
    const wanted = again ? ids : ids.filter(id => !this.asked.has(id))
    if (!wanted.length) return
    for (const id of wanted) this.asked.add(id)
    try {
      const found = await loadGameCards(this.practiceOf(wanted), wanted.length)
      const byId = new Map(found.map(card => [card.id, card]))
      this.view.cards = new Map([
        ...this.view.cards,
        ...wanted.map(id => [id, byId.get(id)] as const),
      ])
    } catch (error) {
      for (const id of wanted) this.asked.delete(id)
      throw error
    }
  }

  private practiceOf(ids: readonly Id[]): GameOptions {
    const { topic } = this
    return {
      mode: 'practice',
      source: 'SELECTED_CARDS',
      topic: this.place.parent ?? topic,
      topics: [topic],
      cardIds: new Map([[topic.database, [...ids]]]),
    }
  }

  private async choose(bucket: Bucket) {
    const ids = cardIdsIn(bucket, this.boxes)
    // Loads the first cards before the list changes, to avoid flickering.
    await this.loadCards(firstPage(ids)).catch(console.error)
    fill(this.view, { bucket, ids })
    // Keeps the selected bucket for when the learner comes back to this place.
    Object.assign(this.place, { bucket })
  }

  private async play(mode: GameOptions['mode']) {
    const { boxes, place, topic, view } = this
    if (view.bucket === 'all') return practise([topic], place, place.parent ?? topic, mode)
    sounds.play('SFX_Play.mp3')
    // The study game continues through the whole bucket.
    const ids = mode === 'study' ? view.ids : await practice.chooseFromBucket(view.bucket, boxes)
    if (this.signal.aborted) return
    const game = this.practiceOf(ids)
    goTo({ name: 'game', previous: place, ...game, mode })
  }

  private async download() {
    if (!network.isOnline) return ui.toast(text('offlineMode'))
    const isDone = await fill(new MediaDownload(), { topic: this.topic }).show()
    if (isDone) this.view.hasDownload = false
  }

  private read() {
    const { place, topic } = this
    goTo({ name: 'theory', topic, pages: topic.contents, previous: place })
  }

  /** Speaking and writing tasks are started instead of being shown. */
  private show(card: Card) {
    if (!isPlayable(card) || isJudged(card)) return showQuestion(card, this.topic)
    return goTo({ name: 'game', ...this.practiceOf([card.id!]), previous: this.place })
  }

  private openMenu(card: Card) {
    const { bookmarks, bucket, isMine } = this.view
    const marks = { bookmarked: bookmarks.has(card.id!), ignored: bucket === 'ignored' }
    return offerActions(text('question'), [
      marks.ignored && {
        icon: 'show',
        label: text('bringBack'),
        run: () => this.bringBack(card),
      },
      ...cardActions(card, this.topic, marks, () => this.sort()),
      isMine && { icon: 'edit', label: text('edit'), run: () => this.editor.correctCard(card) },
      isMine && {
        icon: 'delete',
        label: text('delete'),
        danger: true,
        run: () => this.editor.deleteCard(card),
      },
    ])
  }

  private async bringBack(card: Card) {
    await bringBack(card, await loadMarks(card))
    await this.sort()
    if (!this.view.ids.length) await this.choose('all')
  }

  /** An administrator may have decided about the topic since it was opened. */
  private async findOffered() {
    const [stored] = await loadTopics([this.topic.id!])
    this.view.offered = stored && (isWaiting(stored) || isRejected(stored)) ? stored : undefined
  }

  /** Looks for changes that are still to be sent. They are sent in time, or when the learner taps the button. */
  private async findWaiting() {
    if (!this.view.isMine) return
    this.view.isLocal = isLoggedIn() && (await isOnlyHere(this.topic))
  }

  private async upload() {
    if (!network.isOnline) return ui.toast(text('offlineMode'))
    await attempt(async () => {
      await withLoading(() => within(10_000, learner().synchronise(), undefined))
      await this.findWaiting()
      ui.toast(text(this.view.isLocal ? 'errorOccurred' : 'dataSynchronized'))
    })
  }

  private async changeTopic() {
    // What the learner has just added may have been sent meanwhile. On a bad connection, that would take too long.
    await within(timeoutMs, this.findWaiting(), undefined)
    const { cards, counts, isLocal } = this.view
    const card = [...cards.values()].find(card => card !== undefined)
    return this.editor.changeTopic(card, !isLocal && Boolean(counts?.all))
  }

  async update(cardIds: readonly Id[]) {
    await this.loadCards(cardIds, true)
    await this.sort()
    await this.findOffered()
    void this.findWaiting()
  }

  /** Replaces the topic, also for screens that come back to this one. */
  reopen(topic: Topic) {
    if (!this.signal.aborted) goTo({ ...this.place, topic })
  }

  leave() {
    if (!this.signal.aborted) this.onBack()
  }
}
