import { reachedLevels } from '../../../shared/learning/levels'
import { studyQuestion } from '../../../shared/questions/kinds/flip'
import { kindOf, ownerOf, type Question } from '../../../shared/questions/kinds/kinds'
import { isJudged } from '../../../shared/questions/parts/playable'
import { cardsOf } from '../../../shared/questions/parts/question'
import { type CardStatistic, Topic } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { onLanguageChange, text } from '../../../shared/texts'
import { appId } from '../../core/edition'
import { type GameOptions, goTo, type Place, previousOf } from '../../core/places'
import { currentUser } from '../../core/session'
import { settings } from '../../core/settings'
import { attempt, ui } from '../../core/ui'
import { ads } from '../../data/ads/ads'
import { loadTopics } from '../../data/content/topics'
import { learner } from '../../data/learner/learner'
import { changesBetween } from '../../data/learner/settings'
import { player } from '../../data/media/player'
import { loadCardStatistics } from '../../data/study/card-facts'
import { leaveTask, noteTask } from '../../data/study/done-tasks'
import { network } from '../../device/network'
import { keepAwake } from '../../device/screen'
import { sounds } from '../../device/sounds'
import { keepStorage } from '../../device/storage'
import { Activity } from '../../frame/activity'
import { fetched } from '../../frame/missing-part'
import { isSameMix } from '../../games/asking/mix'
import { isTest, questionCount } from '../../games/asking/options'
import { prepareGame } from '../../games/asking/prepare'
import { showNewCards } from '../../games/browsing/new-cards'
import { loadViews } from '../../games/kinds/views'
import { recordLostGame } from '../../games/playing/record'
import {
  currentState,
  endsPass,
  firstResults,
  isLeftOpen,
  playedCards,
  type Round,
} from '../../games/playing/round'
import { type Ended, RunningGame } from '../../games/playing/running-game'
import { fill, when } from '../../widgets/tell'
import { GameView } from './game-view'

const levelOf = ({ totalCardNum, progress }: Topic) =>
  reachedLevels(totalCardNum, progress?.progress ?? 0)

/** Loaded while the learner studies, so that it is there even if the network isn't. */
const studyEnd = () => import('./study-end')

/** Shows a running game, and its result when it is over. */
export class GameActivity extends Activity<'game'> {
  readonly view = new GameView()

  private readonly game: RunningGame
  private options: GameOptions
  private statistics: ReadonlyMap<Id, CardStatistic> = new Map()
  /** The topics of the questions, which can come from several. */
  private topics: readonly Topic[] = []
  /** The number of questions that were shown after others since the last pass. */
  private shownCount = 0
  /** Whether no cards are left to study after these, so that the next study would begin again. */
  private isLastStudy = Promise.resolve(false)

  constructor(place: Place<'game'>) {
    super(place)
    this.options = place
    this.game = new RunningGame(place, this.signal)
    const { topics, topic, mode } = place
    const only = topics?.length === 1 ? topics[0] : topic
    this.view.heading = only?.name || text(mode)
    this.view.topic = only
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
    onLanguageChange(() => this.show(), this.signal)
    this.when('ignored', () => {
      this.game.drop()
      this.show()
    })
    if (isTest(this.place)) void this.allowMoves()
  }

  protected override async loadData() {
    const { game } = this
    const isOnce = isTest(this.options)
    const hasBegun = await game.startNew(signal => this.loadQuestions(signal), isOnce)
    if (this.signal.aborted) return
    this.show()
    if (!hasBegun) return
    sounds.play('SFX_StartGame.wav')
    if (this.isStudy) {
      studyEnd().catch(console.warn)
      this.isLastStudy = this.findWhetherLast()
    }
    void this.loadStatistics()
  }

  private async loadQuestions(signal: AbortSignal) {
    await recordLostGame()
    const questions = await prepareGame(this.options, settings())
    await Promise.all([loadViews(questions), this.loadTopicsOf(questions)])
    if (signal.aborted) return undefined
    if (questions.length === 0) this.showTopic()
    // Before a test, its answers aren't shown.
    if (this.isStudy || isTest(this.options)) return questions
    const goesOn = await showNewCards(questions, signal, this.view.topic)
    if (goesOn === false) super.onBack()
    return goesOn ? questions : undefined
  }

  private async loadTopicsOf(questions: readonly Question[]) {
    const { topics = [] } = this.options
    const ids = questions.map(({ card }) => card.topicId!)
    const isKnown = ids.every(id => topics.some(topic => topic.id === id))
    this.topics = isKnown ? topics : await loadTopics(ids)
  }

  /** In a test the learner can move between the questions by tapping on a number or swiping. */
  private async allowMoves() {
    const moveBy = (step: number) => {
      this.game.moveBy(step)
      this.show()
    }
    this.when('question', index => moveBy(index - this.round.index))
    const { followSwipes } = await import('../../games/playing/question-numbers')
    followSwipes(this.view, this.signal, moveBy)
  }

  /**
   * If there is nothing to ask, opens the topic's screen instead. There, all cards can be read, and
   * added to the learner's own topics.
   */
  private showTopic() {
    const { cards, cardIds, topic, topics = [] } = this.options
    const shown = topics.length === 1 ? topics[0] : topic
    const previous = previousOf(this.place)
    if (!network.isOnline) ui.toast(text('offlineMode'))
    if (cards || cardIds || !shown || previous.name === 'topic') {
      return
    }
    if (network.isOnline) ui.toast(text('noData'))
    goTo({ name: 'topic', topic: shown, parent: topic, previous })
  }

  /** Loads how other learners answered. The game doesn't wait for this. */
  private async loadStatistics() {
    try {
      const questions = this.round.states.map(({ question }) => question)
      this.statistics = await loadCardStatistics(questions.flatMap(cardsOf))
      this.view.statistic = this.statistics.get(this.card.id!)
    } catch (error) {
      console.warn(error)
    }
  }

  private get round(): Round {
    return this.game.round!
  }

  private get card() {
    return currentState(this.round).question.card
  }

  /** Shows the game as it is now. */
  private show() {
    const { view } = this
    const { round } = this.game
    view.round = round
    if (!round) return
    const { again = false, answered = false, question, response } = currentState(round)
    const { card } = question
    const heading = card.topicName || view.heading
    const { goesOn, label } = kindOf(question)
    const game = label && text(label)
    fill(view, {
      topic: this.topics.find(({ id }) => id === card.topicId) ?? view.topic,
      response,
      answered: answered && !goesOn,
      again: again && !this.isStudy,
      turn: round.turn,
      heading,
      subheading: game === heading ? '' : game,
      statistic: this.statistics.get(card.id!),
    })
  }

  private respond(response: unknown) {
    const isRight = this.game.respond(response)
    if (isRight !== undefined && kindOf(currentState(this.round).question).goesOn)
      return this.next()
    this.show()
    if (isRight === undefined) return
    player.stop()
    sounds.play(isRight ? 'SFX_Correct.mp3' : 'SFX_Incorrect.mp3')
    if (this.round.index < this.round.states.length - 1) return
    if (endsPass(this.round, this.shownCount)) void this.askBetweenPasses()
    this.shownCount = 0
  }

  /** Phones with advertisements sometimes ask for a rating here, or else show one. */
  private async askBetweenPasses() {
    if (!(await ads.areOn())) return
    if (!network.isOnline) return ui.toast(text('offlineMode'))
    const { askForRating } = await import('../result/rating')
    if (!(await askForRating()) && !this.signal.aborted) await ads.showFull().catch(console.warn)
  }

  /** The task that is shown, unless it is only studied. */
  private get task() {
    return this.isStudy || !this.game.round || isJudged(this.card) ? undefined : this.card
  }

  private next() {
    const { task } = this
    if (task) noteTask(task).catch(console.warn)
    const isOver = this.game.next()
    this.shownCount++
    // The game may have ended before, when the result screen couldn't be loaded.
    if (!isOver && this.game.isOpen) this.show()
    else if (this.isStudy) void this.endStudy()
    else void this.endPractice()
  }

  override async onBack() {
    if (this.game.isOpen) {
      const answer = await ui.ask({
        title: text('confirmQuitGame'),
        text: '',
        buttons: [text('ok'), text('cancel')],
      })
      if (answer !== 0 || this.signal.aborted) return
    }
    await this.endPractice()
  }

  /** Starts a slide show with the current card. The game continues afterwards. */
  private async showSlides() {
    const part = await fetched(() => import('../../games/browsing/slide-show'))
    if (!part || this.signal.aborted) return
    const { index, states } = this.round
    const slides = states.map(({ question }) => studyQuestion(question.card))
    void fill(new part.SlideShow(), { slides, index, topic: this.view.topic }).show()
  }

  /** A reminder that the learner taps, for instance, leads away in the middle of a game. */
  override stop() {
    super.stop()
    recordLostGame().catch(console.warn)
    const { task } = this
    if (task) leaveTask(task).catch(console.warn)
  }

  /** Shows the result when the practice is saved. Without any answers, leads back. */
  private async endPractice() {
    const ended = await this.game.end()
    if (this.signal.aborted) return
    if (!ended) return super.onBack()
    // Asks the browser to keep the data permanently, now that there is some.
    void keepStorage()
    this.showResult(ended)
  }

  private showResult({ round, seconds, recorded: { before, changes } }: Ended) {
    const { topic, topics = [], source } = this.place
    const own = before.topics.filter(played => topics.some(({ id }) => id === played.topic.id))
    // Reviews of other topics that came along don't change what the game was about.
    const about = own.length ? own : before.topics
    const [first, ...others] = about
    goTo({
      name: 'result',
      previous: previousOf(this.place),
      topic,
      topics: about.map(played =>
        Topic.copy(played.topic, {
          progress: changes.topics.find(({ topicId }) => topicId === played.topic.id),
        }),
      ),
      results: round.states.filter(({ first }) => first),
      cards: playedCards(round),
      source,
      isQuit: isLeftOpen(round),
      levelBefore: first && !others.length ? levelOf(first.topic) : 0,
      experience: currentUser().profiles.get(appId())?.experience ?? 0,
      isRepeated: round.answers.some(({ cardId }) => before.progress.get(cardId)?.history.length),
      seconds,
    })
  }

  /** The cards that the learner has studied by the end of this game. */
  private get studied(): readonly Id[] {
    const now = this.round.states.map(({ question }) => question.card.id!)
    return [...(this.place.studied ?? []), ...now]
  }

  /** The next study begins with cards that weren't studied yet. */
  private async findWhetherLast() {
    const { place, studied } = this
    try {
      const [next] = await prepareGame({ ...place, studied }, settings())
      return next !== undefined && studied.includes(next.card.id!)
    } catch (error) {
      console.warn(error)
      return false
    }
  }

  private async endStudy() {
    const { place, studied } = this
    const { states } = this.round
    const [part, isLast] = await Promise.all([fetched(studyEnd), this.isLastStudy])
    if (this.signal.aborted) return
    const end = part && new part.StudyEnd()
    const next = await (end &&
      fill(end, {
        topic: this.view.topic,
        known: firstResults(states).filter(Boolean).length,
        total: states.length,
        hasPractice: place.source === 'TOPIC',
        isLast,
      }).show())
    if (this.signal.aborted) return
    const previous = previousOf(place)
    if (next === 'study') goTo({ ...place, previous, studied })
    else if (next === 'practice') {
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
    await attempt(() => learner().settings.change(changesBetween(before, after)))
    const most = questionCount(after)
    const isOtherCount = most !== questionCount(before)
    const isOtherSound = after.gameWithSound !== before.gameWithSound
    const isOtherGame = isOtherSound || isOtherCount || (!this.isStudy && !isSameMix(before, after))
    if (this.signal.aborted) return
    if (isOtherCount) this.options = { ...this.options, most }
    if (isOtherGame && !this.isFixed) await this.restart()
    else if (isOtherSound) {
      this.game.showAnew()
      this.show()
    }
  }

  /** Passages, tasks and tests don't depend on the chosen games, so they aren't restarted. */
  private get isFixed() {
    const { round } = this.game
    return (
      !this.isStudy &&
      round !== undefined &&
      Boolean(ownerOf(this.card) || currentState(round).isOnce)
    )
  }

  private async restart() {
    // If the game came with chosen cards, new ones are now loaded from the topics.
    if (this.place.topics?.length) this.options = { ...this.options, cards: undefined }
    this.view.state = 'loading'
    await this.reload()
  }
}
