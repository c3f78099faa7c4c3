import { appId } from '../../core/edition'
import { type GameOptions, goTo, type Place, previousOf } from '../../core/places'
import { currentUser } from '../../core/session'
import { settings } from '../../core/settings'
import { attempt, ui, withLoading } from '../../core/ui'
import { player } from '../../data/media/player'
import { practice, type Recorded } from '../../data/study/practice'
import { network } from '../../device/network'
import { keepAwake } from '../../device/screen'
import { sounds } from '../../device/sounds'
import { keepStorage } from '../../device/storage'
import { Activity } from '../../frame/activity'
import { fetched } from '../../frame/missing-part'
import { isTest, prepareGame, questionCount } from '../../games/asking/prepare'
import { showNewCards } from '../../games/browsing/new-cards'
import { cardsOf } from '../../games/engine/question'
import { studyQuestion } from '../../games/kinds/flip/flip'
import { isJudged, kindOf, ownerOf, type Question } from '../../games/kinds/kinds'
import { loadViews } from '../../games/kinds/question-view'
import { logOf, recordLater, recordLostGame } from '../../games/playing/record'
import {
  answerQuestion,
  beginRound,
  currentMark,
  dropQuestion,
  firstResults,
  nextQuestion,
  playedCards,
  type Round,
} from '../../games/playing/round'
import { newUuid } from '../../model/basics/uuid'
import { reachedLevels } from '../../model/learning/levels'
import { type CardStatistic, Topic } from '../../model/records'
import type { Id } from '../../model/records/fields'
import { onLanguageChange, text } from '../../texts'
import { fill, when } from '../../widgets/tell'
import { GameView } from './game-view'

const levelOf = ({ totalCardNum, progress }: Topic) =>
  reachedLevels(totalCardNum, progress?.progress ?? 0)

/** A second tap within this time is ignored, since it was meant for the card before. */
const shortestLookMs = 1000

/** Runs a game and saves a practice when it ends. */
export class GameActivity extends Activity<'game'> {
  readonly view = new GameView()

  private statistics: ReadonlyMap<Id, CardStatistic> = new Map()
  private startTime = Date.now()
  private gameId = newUuid()
  private lastJudged = 0
  private isEnding = false
  private hasWarned = false
  private game: GameOptions

  constructor(place: Place<'game'>) {
    super(place)
    this.game = place
    const { topics, topic, mode } = place
    const only = topics?.length === 1 ? topics[0] : topic
    this.view.heading = only?.name || text(mode)
    this.view.settings = settings()
    this.view.hasSlides = mode === 'study'
  }

  private get isStudy() {
    return this.place.mode === 'study'
  }

  protected override bindEvents() {
    super.bindEvents()
    keepAwake(this.signal)
    this.when('respond', response => this.respond(response))
    this.when('next', () => this.next())
    this.when('options', () => this.changeSettings())
    this.when('slide-show', () => this.showSlides())
    onLanguageChange(() => this.view.round && this.nameGame(), this.signal)
    this.when('ignored', () => {
      this.view.round = dropQuestion(this.round)
    })
  }

  protected override async loadData() {
    await recordLostGame()
    const questions = await prepareGame(this.game, settings())
    if (this.signal.aborted) return
    this.gameId = newUuid()
    if (questions.length === 0) {
      this.view.round = undefined
      this.showTopic()
      return
    }
    await loadViews(questions)
    const isOnce = isTest(this.game)
    // Before a test, its answers aren't shown.
    const goesOn = this.isStudy || isOnce || (await showNewCards(questions))
    if (goesOn === false) super.onBack()
    if (!goesOn || this.signal.aborted) return
    sounds.play('SFX_StartGame.wav')
    this.startTime = Date.now()
    if (isOnce) void this.allowMoves()
    this.show(beginRound(questions, isOnce))
    if (!this.isStudy && !isJudged(this.card)) practice.noteTask(this.card).catch(console.warn)
    void this.loadStatistics(questions)
  }

  /** In a test the learner can move between the questions by tapping on a number or swiping. */
  private async allowMoves() {
    const moveTo = (index: number) => {
      const { length } = this.round.marks
      this.show({ ...this.round, index: (index + length) % length })
    }
    this.when('question', moveTo)
    const { followSwipes } = await import('../../games/playing/question-numbers')
    followSwipes(this.view, this.signal, step => moveTo(this.round.index + step))
  }

  /**
   * If there is nothing to ask, opens the topic's screen instead. There, all cards can be read, and
   * added to the learner's own topics.
   */
  private showTopic() {
    const { cards, cardIds, topic, topics = [] } = this.game
    const shown = topics.length === 1 ? topics[0] : topic
    const previous = previousOf(this.place)
    if (!network.isOnline) ui.toast(text('offlineMode'))
    if (cards || cardIds || !shown || previous.name === 'aboutTopic') {
      return
    }
    if (network.isOnline) ui.toast(text('noData'))
    goTo({ name: 'aboutTopic', topic: shown, parent: topic, previous })
  }

  /** Loads how other learners answered. The game doesn't wait for this. */
  private async loadStatistics(questions: readonly Question[]) {
    try {
      this.statistics = await practice.loadStatistics(questions.flatMap(cardsOf))
      this.view.statistic = this.statistics.get(this.card.id!)
    } catch (error) {
      console.warn(error)
    }
  }

  private get round(): Round {
    return this.view.round!
  }

  private get card() {
    return currentMark(this.round).question.card
  }

  private show(round: Round) {
    const { view } = this
    const { first, isOnce, question, state } = currentMark(round)
    fill(view, {
      round,
      response: isOnce ? first?.response : undefined,
      answered: isOnce === true && first !== undefined,
      turn: view.turn + 1,
    })
    view.again = !this.isStudy && !isOnce && state === 1
    view.heading = question.card.topicName || view.heading
    this.nameGame()
    view.statistic = this.statistics.get(this.card.id!)
  }

  private nameGame() {
    const { view } = this
    const { label } = kindOf(currentMark(this.round).question)
    const game = label && text(label)
    view.subheading = game === view.heading ? '' : game
  }

  private respond(response: unknown) {
    const { view } = this
    const { question } = currentMark(this.round)
    const { goesOn, judge } = kindOf(question)
    if (view.answered || (goesOn && this.isTooSoon())) return
    view.response = response
    const verdict = judge(question, response)
    if (!verdict) return this.keepUnfinished(response)
    const now = Date.now()
    if (goesOn) this.lastJudged = now
    const known = this.round.answers.length
    view.round = answerQuestion(this.round, verdict, response, now)
    if (!this.isStudy) this.keepAnswers(this.round, known)
    if (goesOn) return this.next()
    view.answered = true
    player.stop()
    sounds.play(verdict.right ? 'SFX_Correct.mp3' : 'SFX_Incorrect.mp3')
  }

  /** Stores an incomplete response, so that the finished parts count even if the app is closed. */
  private keepUnfinished(response: unknown) {
    const { question } = currentMark(this.round)
    const { finish, judge } = kindOf(question)
    const verdict = finish && judge(question, finish(response))
    if (!verdict) return
    const round = answerQuestion(this.round, verdict, response, Date.now())
    this.keepAnswers(round, this.round.answers.length)
  }

  private keepAnswers({ answers }: Round, known: number) {
    practice.keepAnswers(logOf(this.gameId, this.place, answers), known).catch(error => {
      console.warn(error)
      if (!this.hasWarned) ui.toast(text('notSavedYet'))
      this.hasWarned = true
    })
  }

  private isTooSoon() {
    return Date.now() - this.lastJudged < shortestLookMs
  }

  private log() {
    return logOf(this.gameId, this.place, this.round.answers)
  }

  private next() {
    const round = nextQuestion(this.round)
    if (round) this.show(round)
    else if (this.isStudy) void this.endStudy()
    else void this.endPractice()
  }

  override async onBack() {
    if (!this.view.round || this.view.state !== 'ready') return super.onBack()
    const answer = await ui.ask({
      title: text('confirmQuitGame'),
      text: '',
      buttons: [text('ok'), text('cancel')],
    })
    if (answer !== 0 || this.signal.aborted) return
    if (this.isStudy) super.onBack()
    else await this.endPractice()
  }

  /** Starts a slide show with the current card. The game continues afterwards. */
  private async showSlides() {
    const part = await fetched(() => import('../../games/browsing/slide-show'))
    if (!part || this.signal.aborted) return
    const { index, marks } = this.round
    const slides = marks.map(({ question }) => studyQuestion(question.card))
    void fill(new part.SlideShow(), { slides, index }).show()
  }

  /** Counts the finished parts of an incomplete response. */
  private finishQuestion() {
    const { answered, response } = this.view
    const { finish } = kindOf(currentMark(this.round).question)
    if (finish && !answered && response !== undefined) this.respond(finish(response))
  }

  /** Saves the practice before the result is shown. */
  private async endPractice() {
    if (this.isEnding) return
    this.finishQuestion()
    // If only tasks that can't be checked were done, there is nothing to save.
    if (this.round.answers.length === 0) return super.onBack()
    this.isEnding = true
    const seconds = Math.trunc((Date.now() - this.startTime) / 1000)
    const recorded = await this.save()
    this.isEnding = false
    if (!recorded) recordLater(this.log())
    if (this.signal.aborted) return
    if (!recorded) return super.onBack()
    // Asks the browser to keep the data permanently, now that there is some.
    void keepStorage()
    this.showResult(recorded, seconds)
  }

  /** Returns nothing if saving failed and the learner chose not to try again. */
  private async save(): Promise<Recorded | undefined> {
    for (;;) {
      try {
        return await withLoading(() => practice.record(this.log()))
      } catch (error) {
        console.error(error)
      }
      const answer = await ui.ask({
        title: text('errorOccurred'),
        text: text('notSavedYet'),
        buttons: [text('tryAgain'), text('back')],
      })
      if (answer !== 0) return undefined
    }
  }

  private showResult({ before, changes }: Recorded, seconds: number) {
    const { topic, source } = this.place
    const [first, ...others] = before.topics
    goTo({
      name: 'endGame',
      previous: previousOf(this.place),
      topic,
      topics: before.topics.map(played =>
        Topic.copy(played.topic, {
          progress: changes.topics.find(({ topicId }) => topicId === played.topic.id),
        }),
      ),
      results: this.round.marks.filter(mark => mark.state > 0),
      cards: playedCards(this.round),
      source,
      levelBefore: first && !others.length ? levelOf(first.topic) : 0,
      experience: currentUser().profiles.get(appId())?.experience ?? 0,
      seconds,
    })
  }

  private async endStudy() {
    const { place } = this
    const buttons = [text('continueButton'), text('back')]
    if (place.source === 'TOPIC') buttons.splice(1, 0, text('practice'))
    const { marks } = this.round
    const known = text('knownOf', firstResults(marks).filter(Boolean).length, marks.length)
    const answer = await ui.ask({ title: text('studyFinished'), text: known, buttons })
    if (this.signal.aborted) return
    const previous = previousOf(place)
    const studied = [...(place.studied ?? []), ...marks.map(({ question }) => question.card.id!)]
    if (answer === 0) goTo({ ...place, previous, studied })
    else if (answer === 1 && buttons.length > 2) {
      goTo({ ...place, previous, mode: 'practice', cards: playedCards(this.round) })
    } else goTo(previous)
  }

  /** Applies new colours and text size immediately. Other changes start a new game. */
  private async changeSettings() {
    const part = await fetched(() => import('./game-settings'))
    if (!part || this.signal.aborted) return
    const before = settings()
    const dialog = fill(new part.GameSettings(), {
      setting: before,
      hasGames: !this.isStudy && !this.isFixed,
    })
    when(
      dialog,
      'setting',
      setting => {
        this.view.settings = setting
      },
      this.signal,
    )
    await dialog.show()
    const after = dialog.setting
    if (after === before) return
    await attempt(() => practice.saveSettings(after))
    const isOtherSound = after.gameWithSound !== before.gameWithSound
    const isOtherGame =
      isOtherSound ||
      questionCount(after) !== questionCount(before) ||
      (!this.isStudy && String(after.gameTypes) !== String(before.gameTypes))
    const { response, round } = this.view
    if (this.signal.aborted) return
    if (isOtherGame && !this.isFixed) await this.restart()
    else if (isOtherSound && round && response === undefined) this.show(round)
  }

  /** Passages, tasks and tests don't depend on the chosen games, so they aren't restarted. */
  private get isFixed() {
    const { round } = this.view
    return (
      !this.isStudy &&
      round !== undefined &&
      Boolean(ownerOf(this.card) || currentMark(round).isOnce)
    )
  }

  private async restart() {
    if (!this.isStudy && this.view.round?.answers.length && !(await this.save())) return
    // If the game came with chosen cards, new ones are now loaded from the topics.
    if (this.place.topics?.length) this.game = { ...this.place, cards: undefined }
    this.view.state = 'loading'
    await this.reload()
  }
}
