import {
  answerQuiz,
  type ChallengeRun,
  couplesOf,
  gameOf,
  isLeft,
  isPlayed,
  proceed,
  scoresOf,
  seenOpponentsAnswer,
  shownQuiz,
} from '../../../shared/learning/challenge-run'
import { kindOf, type Question } from '../../../shared/questions/kinds/kinds'
import { readQuiz, withNames, writeResponse } from '../../../shared/questions/quizzes'
import { text } from '../../../shared/texts'
import { goTo } from '../../core/places'
import { attempt, ui } from '../../core/ui'
import { dropRun, keepRun, recordRun } from '../../data/challenges/challenges'
import { keepAwake } from '../../device/screen'
import { announceGame } from '../../device/windows'
import { Activity } from '../../frame/activity'
import { loadViews } from '../../games/kinds/views'
import { dialogStack } from '../../widgets/dialogs/dialog-stack'
import { fill } from '../../widgets/tell'
import { ChallengeGameView } from './game-view'
import { showResult } from './result-panel'

const tickMs = 200

/**
 * Plays a challenge. The run stores all times, so the challenge continues correctly even after the app
 * was closed.
 */
export class ChallengeGameActivity extends Activity<'challengeGame'> {
  readonly view = new ChallengeGameView()

  private run: ChallengeRun = this.place.run
  private questions: readonly (Question | undefined)[] = []
  private shown: { index: number; chosen?: number; question?: Question } = { index: -1 }
  private isEnding = false
  /** Set once the challenge is over and stored. The next screen may not load, so back tries it again. */
  private leave?: () => void
  private timer?: ReturnType<typeof setInterval>
  /** Time stands still while a question is being drawn, at most until the answer. */
  private stoppedAt?: number

  protected override bindEvents() {
    super.bindEvents()
    keepAwake(this.signal)
    announceGame(this.run.id, this.signal)
    this.when('respond', response => this.respond(response))
    this.signal.addEventListener('abort', () => clearInterval(this.timer))
  }

  protected override async loadData() {
    const { run, view } = this
    const [host, ...others] = run.players
    fill(view, {
      left: { people: [host!] },
      right: { people: others },
      isHost: !run.received,
      count: run.quizzes.length,
    })
    this.questions = run.quizzes.map(readQuiz)
    await loadViews(this.questions.filter(question => question !== undefined))
    if (this.signal.aborted) return
    // The clock starts when the first question is shown, and isn't reset when the app is opened again.
    this.change(run.since ? run : { ...run, since: Date.now() })
    this.timer = setInterval(() => this.tick(), tickMs)
    view.state = 'ready'
    this.tick()
  }

  private get now() {
    return this.stoppedAt ?? Date.now()
  }

  /** Formulas take a moment, and the first one even longer. Only then can the question be read. */
  private async draw() {
    const begun = Date.now()
    this.stoppedAt = begun
    await this.view.drawn().catch(console.warn)
    if (this.stoppedAt === begun) this.goOn()
  }

  private goOn() {
    const { run, stoppedAt } = this
    this.stoppedAt = undefined
    if (stoppedAt === undefined || this.isEnding || this.signal.aborted) return
    this.change({ ...run, since: run.since + Date.now() - stoppedAt })
  }

  private change(run: ChallengeRun) {
    this.run = run
    keepRun(run).catch(console.warn)
  }

  private tick() {
    const { now } = this
    // Some browsers go on while the learner takes a call, others stop the page. In both, the time has passed afterwards.
    if (document.hidden && !this.run.received) return
    if (isLeft(this.run, now, true)) return this.giveUp()
    const run = proceed(this.run, now)
    if (run !== this.run) this.change(run)
    if (isPlayed(run) && now >= run.since) void this.end()
    else this.show(now)
  }

  private show(now: number) {
    const { run, view } = this
    const { index, isOpen } = shownQuiz(run, now)
    const isNew = index !== this.shown.index
    if (index !== view.index) view.response = undefined
    const { own, opponent } = scoresOf(run)
    const seen = seenOpponentsAnswer(run, index, now)
    fill(view, {
      heading: `${index + 1}/${run.quizzes.length}`,
      index,
      question: this.questionAt(index, seen?.index),
      scores: run.received ? { own, opponent } : { own },
      results: run.quizzes.map((_, at) => run.turns[at]?.right),
    })
    if (isOpen) {
      fill(view, { ending: undefined, ...this.clockAt(now - run.since) })
    } else if (!view.ending) {
      const answer = run.turns[index] ?? undefined
      const quicker = !answer && seen?.right ? run.players[0]?.[1] : undefined
      const ended = answer?.time ?? (quicker ? seen?.time : undefined)
      fill(view, { ending: { answer, quicker }, ...this.clockAt(ended) })
    }
    if (isNew) void this.draw()
  }

  /** Returns the clock after `ms` milliseconds, or at the end of the time. */
  private clockAt(ms = Number.POSITIVE_INFINITY) {
    const limit = this.run.timePerQuestion
    const left = Math.max(limit - ms / 1000, 0)
    return limit > 0 ? { seconds: Math.ceil(left), share: left / limit } : {}
  }

  /** Returns the same object while nothing has changed, to avoid rendering the question again. */
  private questionAt(index: number, chosen?: number) {
    const [name = ''] = this.run.players.map(([, name]) => name)
    const { shown } = this
    if (shown.index !== index || shown.chosen !== chosen) {
      const question = this.questions[index]!
      const named = chosen === undefined ? question : withNames(question, [[chosen, name]])
      this.shown = { index, chosen, question: named }
    }
    return this.shown.question
  }

  private respond(response: unknown) {
    const { now, run, view } = this
    const { index, isOpen } = shownQuiz(proceed(run, now), now)
    if (!isOpen || index !== view.index) return
    view.response = response
    const question = this.questions[index]!
    const verdict = kindOf(question).judge(question, response)
    if (!verdict) return
    // Whoever answers before the question is drawn has had the time since it was shown.
    this.stoppedAt = undefined
    const answer = { right: verdict.right, ...writeResponse(question, response) }
    this.change(answerQuiz(run, answer, Date.now()))
    this.tick()
  }

  override async onBack() {
    if (this.leave) return this.leave()
    if (this.isEnding) return
    if (this.view.state !== 'ready') return super.onBack()
    const answer = await ui.ask({
      title: text('confirmQuitGame'),
      text: text(this.run.received ? 'loseChallengeWarning' : 'quitChallengeWarning'),
      buttons: [text('ok'), text('cancel')],
    })
    // The clock runs on, so the game may have ended meanwhile.
    if (answer !== 0 || this.isEnding || this.signal.aborted) return
    clearInterval(this.timer)
    if (this.run.received) {
      this.run = { ...this.run, surrendered: true }
      return this.end()
    }
    await this.drop()
    this.leave = () => super.onBack()
    this.leave()
  }

  private async giveUp() {
    clearInterval(this.timer)
    await this.drop()
    if (this.signal.aborted) return
    dialogStack.closeAll()
    ui.toast(text('challengeLeft'))
    this.leave = () => goTo({ name: 'challenge' })
    this.leave()
  }

  private async drop() {
    this.isEnding = true
    await attempt(() => dropRun(this.run))
  }

  /** Saves the result on the device first. It is sent to the service when possible. */
  private async end() {
    if (this.isEnding) return
    this.isEnding = true
    clearInterval(this.timer)
    const { run } = this
    if (!(await attempt(() => recordRun(run)))) {
      this.isEnding = false
      return this.askAgain()
    }
    if (this.signal.aborted) return
    // The question whether to leave, for instance.
    dialogStack.closeAll()
    this.leave = () => goTo({ name: 'challenge', tab: run.received ? 2 : 1 })
    this.leave()
    showResult(couplesOf(run), gameOf(run))
  }

  /** The result couldn't be saved on the device. */
  private async askAgain() {
    const buttons = [text('tryAgain')]
    await ui.ask({ title: text('errorOccurred'), text: '', buttons })
    if (!this.signal.aborted) await this.end()
  }
}
