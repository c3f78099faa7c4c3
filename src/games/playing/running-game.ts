import { anyOf } from '../../../shared/basics/signals'
import { newUuid } from '../../../shared/basics/uuid'
import { kindOf, type Question } from '../../../shared/questions/kinds/kinds'
import { text } from '../../../shared/texts'
import type { GameOptions } from '../../core/places'
import { onSession, session } from '../../core/session'
import { ui } from '../../core/ui'
import { beginAgain } from '../../data/study/open-questions'
import { practice, type Recorded } from '../../data/study/practice'
import { announceGame } from '../../device/windows'
import { shortestLookMs } from '../parts/look-time'
import { logOf, recordNow } from './record'
import {
  beginRound,
  currentState,
  dropQuestion,
  finishRound,
  nextQuestion,
  type Round,
  respond,
  showQuestion,
} from './round'

/** A practice that is over and saved. */
export interface Ended {
  readonly round: Round
  readonly seconds: number
  readonly recorded: Recorded
}

/**
 * The game that a screen shows, without the screen: its questions, the responses so far, and whether it
 * is still open. Taps may come at any time, also while questions are being loaded or answers saved; they
 * only count while the game is open. Its answers are saved once.
 */
export class RunningGame {
  /** Undefined until the questions are loaded, and if there are none. */
  round?: Round

  private id = ''
  /** In the time of `performance.now()`, which goes on evenly when the device's clock is set. */
  private startTime = 0
  private lastJudged = Number.NEGATIVE_INFINITY
  /** The number of answers that are stored in case the app is closed. */
  private keptCount = 0
  private hasWarned = false
  private ending?: Promise<Ended | undefined>
  private loading?: AbortController
  private readonly person = session().person

  /** The signal is aborted when the screen is left. */
  constructor(
    private readonly options: GameOptions,
    private readonly signal: AbortSignal,
  ) {
    onSession(() => this.goOnWithAccount(), signal)
  }

  /** Whether the learner can answer. */
  get isOpen() {
    return this.round !== undefined && this.ending === undefined
  }

  /**
   * Saves the game so far and begins a new one with the questions that `load` returns. Returns whether
   * there is anything to ask. If the learner leaves meanwhile, or this is called again, the signal is
   * aborted and nothing begins.
   */
  async startNew(
    load: (signal: AbortSignal) => Promise<readonly Question[] | undefined>,
    isOnce = false,
  ): Promise<boolean> {
    this.loading?.abort()
    const loading = new AbortController()
    this.loading = loading
    const signal = anyOf(loading.signal, this.signal)
    await this.close()
    const questions = await load(signal)
    if (signal.aborted) return false
    this.id = newUuid()
    this.startTime = performance.now()
    this.keptCount = 0
    this.ending = undefined
    this.round = questions?.length ? beginRound(questions, isOnce) : undefined
    announceGame(this.id, this.signal)
    return this.isOpen
  }

  /** Takes the response so far. Returns whether it is right as soon as it can be judged. */
  respond(response: unknown): boolean | undefined {
    const before = this.round
    if (!before || !this.isOpen) return undefined
    const { goesOn } = kindOf(currentState(before).question)
    const now = performance.now()
    if (goesOn && now - this.lastJudged < shortestLookMs) return undefined
    const round = respond(before, response, Date.now())
    if (round === before) return undefined
    this.round = round
    if (this.options.mode === 'practice') this.keepAnswers(before.answers.length)
    const { answered, right } = currentState(round)
    if (!answered) return undefined
    if (goesOn) this.lastJudged = now
    return right
  }

  /** Moves on after an answer. Returns whether the game is over instead. */
  next(): boolean {
    if (!this.round || !this.isOpen || !currentState(this.round).answered) return false
    const next = nextQuestion(this.round)
    this.round = next ?? this.round
    return next === undefined
  }

  /** In a test, the learner moves freely between the questions, in a circle. */
  moveBy(step: number) {
    if (!this.round || !this.isOpen) return
    const { index, states } = this.round
    const next = (index + step + states.length) % states.length
    if (next !== index) this.round = showQuestion(this.round, next)
  }

  /** Shows the question anew after a change of settings, unless the learner has begun to answer it. */
  showAnew() {
    if (!this.round || !this.isOpen || currentState(this.round).response !== undefined) return
    this.round = showQuestion(this.round, this.round.index)
  }

  /** The learner doesn't want to see the current question again. */
  drop() {
    if (this.round && this.isOpen) this.round = dropQuestion(this.round)
  }

  /** Ends a practice and saves it. Returns nothing if nothing was answered, or if it can't be saved now. */
  end(): Promise<Ended | undefined> {
    this.loading?.abort()
    return this.close()
  }

  private close() {
    this.ending ??= this.save()
    return this.ending
  }

  private async save(): Promise<Ended | undefined> {
    if (!this.round || this.options.mode === 'study') return undefined
    const round = finishRound(this.round)
    if (!round.answers.length) return undefined
    const seconds = Math.trunc((performance.now() - this.startTime) / 1000)
    const recorded = await recordNow(this.logOf(round))
    return recorded && { round, seconds, recorded }
  }

  /** A guest who signs in during a game takes its answers along. */
  private goOnWithAccount() {
    if (this.keptCount && this.isOpen && session().person === this.person) this.keepAnswers(0)
  }

  /** Stores the answers from this position on, with those to questions that aren't finished. */
  private keepAnswers(from: number) {
    const round = finishRound(this.round!)
    const { length } = round.answers
    const before = this.keptCount
    if (length === from && before <= from) return
    this.keptCount = length
    if (!before) this.beginTest(round)
    practice.keepAnswers(this.logOf(round), from, before).catch(error => {
      console.warn(error)
      if (!this.hasWarned) ui.toast(text('notSavedYet'))
      this.hasWarned = true
    })
  }

  /** A whole test that was finished before begins again with its first answer, not when it is only looked at. */
  private beginTest({ answers, states }: Round) {
    const { cards, topics: [test, ...others] = [] } = this.options
    if (!states[0]!.isOnce || cards || !test || others.length) return
    beginAgain(test, answers[0]!.time).catch(console.warn)
  }

  private logOf({ answers }: Round) {
    return logOf(this.id, this.options, answers)
  }
}
