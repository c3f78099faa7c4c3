/*
 * Runs a challenge from the first question to the stored result. After the views are loaded, a
 * timer calls `tick`, which lets the model bring the duel up to the present time and then either
 * shows the current question or ends the game. An answer takes the same way: `respond` puts it
 * into the duel and ticks at once. The duel is replaced by a new object when it changes, and
 * `change` keeps it on the device. Leaving and finishing share `isEnding`, so that the closing
 * steps don't run twice at the same time.
 */
import { goTo } from '../../core/places'
import { attempt, ui } from '../../core/ui'
import { dropDuel, keepDuel, recordDuel } from '../../data/challenges/challenges'
import { keepAwake } from '../../device/screen'
import { Activity } from '../../frame/activity'
import { positionOf, readQuiz, withNames } from '../../games/duel'
import { kindOf, type Question } from '../../games/kinds'
import { loadViews } from '../../games/question'
import {
  answerQuiz,
  couplesOf,
  type Duel,
  gameOf,
  isPlayed,
  proceed,
  scoresOf,
  seenRival,
  shownQuiz,
} from '../../model/learning/duel'
import { text } from '../../texts'
import { fill } from '../../widgets/tell'
import { DuelView } from './duel-view'
import { showResult } from './result-panel'

/**
 * Five ticks a second. The time is read from `Date.now()` on each tick, so a late or missed tick
 * doesn't make the clock wrong.
 */
const tickMs = 200

/** Plays a challenge. All that follows from time is in the duel itself, so it goes on when the app was closed. */
export class DuelActivity extends Activity<'challengeGame'> {
  readonly view = new DuelView()

  private duel: Duel = this.place.duel
  private questions: readonly (Question | undefined)[] = []
  /**
   * The question as last handed to the view. The index -1 matches no question, so the first call
   * of `questionAt` fills it.
   */
  private shown: { index: number; chosen?: number; question?: Question } = { index: -1 }
  private isEnding = false
  private timer?: ReturnType<typeof setInterval>

  protected override bindEvents() {
    super.bindEvents()
    keepAwake(this.signal)
    this.when('respond', response => this.respond(response))
    this.signal.addEventListener('abort', () => clearInterval(this.timer))
  }

  protected override async loadData() {
    const { duel, view } = this
    const [host, ...others] = duel.players
    // The host comes first in `players`. If the duel was received, the host is the rival and the
    // learner is among the others; otherwise it's the other way round.
    fill(view, {
      rival: { people: duel.received ? [host!] : others },
      own: { people: duel.received ? others : [host!] },
      count: duel.quizzes.length,
    })
    this.questions = duel.quizzes.map(readQuiz)
    await loadViews(this.questions.filter(question => question !== undefined))
    // Leaving while the views load has already run the abort listener. A timer started after that
    // would never be cleared.
    if (this.signal.aborted) return
    // The clock begins with the first question that shows, and not again when the app was closed.
    this.change(duel.since ? duel : { ...duel, since: Date.now() })
    this.timer = setInterval(() => this.tick(), tickMs)
    this.tick()
  }

  private change(duel: Duel) {
    this.duel = duel
    keepDuel(duel).catch(console.warn)
  }

  private tick() {
    const now = Date.now()
    const duel = proceed(this.duel, now)
    // Compared by identity: when `proceed` returns the same object, nothing has changed and
    // nothing is written.
    if (duel !== this.duel) this.change(duel)
    // `since` can lie in the future. Even with all questions played, the last one stays on the
    // screen until that moment has come.
    if (isPlayed(duel) && now >= duel.since) void this.end()
    else this.show(now)
  }

  private show(now: number) {
    const { duel, view } = this
    const { index, isOpen } = shownQuiz(duel, now)
    // Must come before `fill` sets the new index, or the old response would stay on the next
    // question.
    if (index !== view.index) view.response = undefined
    const { own, rival } = scoresOf(duel)
    const seen = seenRival(duel, index, now)
    fill(view, {
      heading: `${index + 1}/${duel.quizzes.length}`,
      index,
      question: this.questionAt(index, seen?.index),
      scores: duel.received ? { own, rival } : { own },
    })
    if (isOpen) {
      const limit = duel.timePerQuestion
      // With a limit of 20 seconds and 12.3 gone, 7.7 are left: the clock shows 8 and the share is
      // 0.385. Rounding up means that 0 appears when the time is really over. Without a limit,
      // neither value is set.
      const left = Math.max(limit - (now - duel.since) / 1000, 0)
      const clock = limit > 0 ? { seconds: Math.ceil(left), share: left / limit } : {}
      fill(view, { ending: undefined, ...clock })
    } else if (!view.ending) {
      const answer = duel.turns[index] ?? undefined
      view.ending = { answer, quicker: seen?.right ? duel.players[0]?.[1] : undefined }
    }
  }

  /** The same object as long as nothing more is to be seen, so that it isn't drawn again and again. */
  private questionAt(index: number, chosen?: number) {
    const [name = ''] = this.duel.players.map(([, name]) => name)
    const { shown } = this
    if (shown.index !== index || shown.chosen !== chosen) {
      const question = this.questions[index]!
      const named = chosen === undefined ? question : withNames(question, [[chosen, name]])
      this.shown = { index, chosen, question: named }
    }
    return this.shown.question
  }

  private respond(response: unknown) {
    const { duel, view } = this
    const now = Date.now()
    // The last tick may be a moment old, so the duel is first brought up to now. An answer after
    // the time limit, or for a question that has just been replaced, is then ignored.
    const { index, isOpen } = shownQuiz(proceed(duel, now), now)
    if (!isOpen || index !== view.index) return
    view.response = response
    const question = this.questions[index]!
    const verdict = kindOf(question).judge(question, response)
    // Without a verdict the response is shown, but the question stays open and the duel is
    // unchanged.
    if (!verdict) return
    this.change(answerQuiz(duel, verdict.right, positionOf(response), now))
    this.tick()
  }

  override async onBack() {
    if (this.isEnding) return
    if (this.view.state !== 'ready') return super.onBack()
    const lost = `${text('confirmQuitGame')} ${text('quitChallengeWarning')}`
    if (!this.isSecondPress(`${lost}. ${text('tapBackToQuit')}`)) return
    clearInterval(this.timer)
    // Giving up a received duel is recorded as a result through `end`, while the learner's own is
    // dropped without one.
    if (this.duel.received) {
      this.duel = { ...this.duel, surrendered: true }
      return this.end()
    }
    this.isEnding = true
    await attempt(() => dropDuel(this.duel))
    super.onBack()
  }

  /** The result is kept first; the service hears of it when it can. */
  private async end() {
    if (this.isEnding) return
    this.isEnding = true
    clearInterval(this.timer)
    const { duel } = this
    // If recording fails, `isEnding` is released first, as `end` would otherwise return at once
    // when `askAgain` calls it.
    if (!(await attempt(() => recordDuel(duel)))) {
      this.isEnding = false
      return this.askAgain()
    }
    if (this.signal.aborted) return
    // Tab 2 holds the finished challenges. A duel the learner has started goes to tab 1, where it
    // waits for the other player.
    goTo({ name: 'challenge', tab: duel.received ? 2 : 1 })
    showResult(couplesOf(duel), gameOf(duel))
  }

  /** The device couldn't write it down. */
  private async askAgain() {
    const buttons = [text('tryAgain')]
    await ui.ask({ title: text('errorOccurred'), text: '', buttons })
    if (!this.signal.aborted) await this.end()
  }
}
