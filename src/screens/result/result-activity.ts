/*
 * Presents a finished round: it works out score, level and boxes from the place it was opened
 * with, celebrates them once and starts what the learner chooses next. Loading settles the topic
 * first, because the exam score, the boxes and the buttons depend on it. The celebration comes
 * last, since it reads the topic result that counting the boxes has left in the view. The same
 * boxes later supply the cards for a practice of one bucket.
 */
import { EditionConfig } from '../../../shared/editions/config'
import { type Bucket, cardIdsIn, countBuckets } from '../../../shared/learning/buckets'
import { isPassage } from '../../../shared/learning/cards'
import { hasExamScore } from '../../../shared/learning/exam-scores'
import { levelCount, reachedLevels } from '../../../shared/learning/levels'
import type { MyCardData, Topic } from '../../../shared/records'
import { amount, outOf, text } from '../../../shared/texts'
import { ownAppId } from '../../core/edition'
import { type GameResult, goTo, type Place, previousOf } from '../../core/places'
import { settings } from '../../core/settings'
import { attempt, ui } from '../../core/ui'
import { ads } from '../../data/ads/ads'
import { isDeleted } from '../../data/content/own'
import { addProgress } from '../../data/content/topics'
import { examScore, partsNotTaken } from '../../data/study/exam'
import { practice } from '../../data/study/practice'
import { sounds } from '../../device/sounds'
import { Activity } from '../../frame/activity'
import { isTest, questionCount } from '../../games/asking/options'
import { loadToday } from '../../games/asking/today'
import { QuestionPreview } from '../../games/browsing/preview'
import { firstResults, statesOf, totalPoints } from '../../games/playing/round'
import { fill } from '../../widgets/tell'
import { LevelPopup } from './level-popup'
import { askForRating } from './rating'
import { ResultView, type TopicResult } from './result-view'

/** Results that were already celebrated; this isn't repeated when the learner comes back to them. */
const seen = new WeakSet<Place>()

/** The topic that most of the questions were about. */
function mainTopic({ cards, topic: folder, topics = [] }: GameResult) {
  // With two cards from topic A and three from B, B is chosen. The sort is stable, so at a tie the
  // earlier topic stays in front. Without topics, the folder is taken.
  const countOf = ({ id }: Topic) => cards.filter(({ topicId }) => topicId === id).length
  return topics.toSorted((one, other) => countOf(other) - countOf(one))[0] ?? folder
}

/** Shows the result of a practice, which is already saved. */
export class ResultActivity extends Activity<'result'> {
  readonly view = new ResultView()

  /**
   * Empty until the boxes of a single topic have been loaded.
   */
  private boxes: readonly MyCardData[] = []
  /** The played topic, unless it was deleted. Undefined if there were several: these have no common level and boxes. */
  private topic?: Topic

  private get states() {
    return statesOf(this.place)
  }

  protected override bindEvents() {
    super.bindEvents()
    this.when('review', () => this.review())
    this.when('replay', () => attempt(() => this.replay()))
    this.when('continue', () => attempt(() => this.goOn(this.view.bucket)))
    this.when('retry-wrong', () => attempt(() => this.goOn('wrong')))
    this.when('review-due', () => goTo({ name: 'home', goesOn: true }))
    this.when('home', () => goTo({ name: 'home' }))
    this.when('detail', () => this.openTopic())
    this.when('bucket', bucket => {
      this.view.bucket = bucket
    })
    this.onOtherData()
  }

  protected override async loadData() {
    const { states, place, view } = this
    const [played, ...others] = place.topics ?? []
    const isCommon = played !== undefined && !others.length
    this.topic = isCommon && !(await isDeleted(played)) ? played : undefined
    const { topic } = this
    await this.countToday()
    const results = firstResults(states)
    view.score = {
      total: results.length,
      isOfPassages: place.cards.some(isPassage),
      corrects: results.filter(Boolean).length,
      points: totalPoints(states),
      experience: place.experience,
      seconds: place.seconds,
    }
    // Only tests count towards the exam score.
    if (topic?.examCardNum && hasExamScore(ownAppId())) {
      view.exam = await examScore()
      view.partsNotTaken = await partsNotTaken()
      view.isRepeated = place.isRepeated
    }
    view.played = mainTopic(place)
    // A single right answer isn't called perfect, nor is a round that was quit.
    view.isPerfect = results.length > 1 && results.every(Boolean) && !place.isQuit
    view.hasDetail = topic !== undefined
    await this.countBoxes()
    // The set compares the place object itself, not its content. Coming back with the same object
    // still refreshes all figures above and skips only the celebration. As the set is weak, it
    // doesn't keep old places in memory.
    if (seen.has(place)) return
    seen.add(place)
    // Stays 'coming' while the question about rating and the popup are open, and turns to 'now'
    // after them.
    view.moment = 'coming'
    void this.celebrate()
  }

  private async countBoxes() {
    const { place, topic, view } = this
    view.canReplay = (await practice.stillAsked(place.cards)).length > 0
    if (!topic) {
      view.topicResult = undefined
      return
    }
    this.boxes = await practice.loadBoxes(topic)
    const counts = countBuckets(this.boxes)
    const result = this.topicResult(topic)
    // With one card or none, the result is shown without the counts of the buckets and without a
    // hint.
    if (counts.all <= 1) {
      view.topicResult = result
      return
    }
    // Passages count by their own questions, as the last answers to these were.
    const isOpen = result.percent < 100 && !place.cards.some(isPassage)
    const hint = isOpen ? text('levelCompletionNote') : undefined
    view.topicResult = { ...result, counts, hint }
  }

  /** The learner may ignore or bookmark some of the questions. */
  private async review() {
    const { place, states } = this
    await fill(new QuestionPreview(), { states, topics: place.topics, own: true }).show()
    const { topic } = this
    // The progress has to be refreshed before the boxes are counted, because that step works out
    // level and percentage from it.
    if (topic) await addProgress([topic])
    await Promise.all([this.countBoxes(), this.countToday()])
  }

  private async countToday() {
    this.view.today = await loadToday()
  }

  private topicResult(topic: Topic): TopicResult {
    const { totalCardNum, progress, name } = topic
    if (!progress) return { name, title: '', percent: 0 }
    // Missing progress counts as 0, and more than 100 is cut to 100.
    const percent = Math.min(progress.progress ?? 0, 100)
    if (!EditionConfig.showsLevels) return { name, title: '', percent }
    const level = reachedLevels(totalCardNum, percent)
    const levels = levelCount(totalCardNum)
    const { levelBefore } = this.place
    // Compares with the level before the round. From 3 to 3 there is no mood, from 3 to 2 it is
    // 'worry', and from 3 to 4 the code goes on below to 'funny', the mood that opens the popup.
    if (levelBefore >= level) {
      const mood = levelBefore > level ? 'worry' : undefined
      return { name, title: `${text('level')} ${outOf(level, levels)}`, mood, percent }
    }
    const title =
      percent === 100 ? text('exercisePassed') : `${text('levelReached', level)}/${amount(levels)}`
    return { name, title, mood: 'funny', percent }
  }

  private async celebrate() {
    // Only a round with as many questions as the settings ask for may lead to the question about
    // rating.
    const isWhole = this.states.length === questionCount(settings())
    const wasAsked = isWhole && (await askForRating())
    const { topicResult } = this.view
    // The learner may have left while that question was open; then no popup may appear over
    // another screen.
    if (this.signal.aborted) return
    if (topicResult?.mood === 'funny') {
      const passed = topicResult.percent === 100
      await fill(new LevelPopup(), { passed, success: topicResult.title, topic: this.topic }).show()
    }
    this.view.moment = 'now'
    // A learner who was just asked to rate gets no full ad in addition. If the ad fails, this is
    // only logged.
    if (!wasAsked && !this.signal.aborted) await ads.showFull().catch(console.warn)
  }

  private async replay() {
    const { topic, topics, source } = this.place
    // Cards may have dropped out since the round, for instance in the review, so the selection is
    // made anew.
    const cards = await practice.stillAsked(this.place.cards)
    if (this.signal.aborted) return
    if (cards.length === 0) return ui.toast(text('noData'))
    const previous = previousOf(this.place)
    const game = { mode: 'practice', source, topic, topics, cards } as const
    // A review whose questions all came from tests would become one.
    const isReview = isTest(game) && !this.states.some(({ isOnce }) => isOnce)
    // `topics` follows the spread and therefore replaces the value from `game`. It is left out if
    // the game would count as a test although none of the played questions was marked `isOnce`.
    goTo({ name: 'game', previous, ...game, topics: isReview ? undefined : topics })
  }

  /** Starts a practice of the chosen bucket. */
  private async goOn(bucket: Bucket) {
    const { topic, place, boxes } = this
    if (!topic) return
    // Tells two empty cases apart: here the topic has no cards at all, while further below only
    // the chosen bucket has none to offer.
    if (cardIdsIn('all', boxes).length === 0) return ui.toast(text('topicHasNoCards'))
    const ids = await practice.chooseFromBucket(bucket, boxes)
    if (this.signal.aborted) return
    if (ids.length === 0) return ui.toast(text('noData'))
    sounds.play('SFX_Play.mp3')
    const game = {
      name: 'game' as const,
      previous: previousOf(place),
      mode: 'practice' as const,
      topic: place.topic,
      topics: [topic],
    }
    // The whole topic is started without a list of cards. Another bucket passes the chosen ids,
    // under the database of their topic, and keeps the source of the finished round.
    if (bucket === 'all') goTo({ ...game, source: 'TOPIC' })
    else goTo({ ...game, source: place.source, cardIds: new Map([[topic.database, ids]]) })
  }

  private openTopic() {
    if (this.topic)
      goTo({
        name: 'topic',
        previous: this.place,
        topic: this.topic,
        parent: this.place.topic,
      })
  }
}
