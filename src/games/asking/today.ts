import { goTo, type Place } from '../../core/places'
import { settings } from '../../core/settings'
import { ui } from '../../core/ui'
import { learner } from '../../data/learner/learner'
import { cardsToReview } from '../../data/study/reviews'
import { isFirstVisit } from '../../data/sync/databases'
import { network } from '../../device/network'
import { Day } from '../../model/basics/day'
import { countQuestions, planTexts } from '../../model/learning/review-plan'
import { text } from '../../texts'
import { playableNow } from './playable'
import { questionCount } from './prepare'

/** The learner's progress today. */
export interface Today {
  /** Questions that are left to review today. A text counts by its questions. */
  due: number
  /** Further due reviews that were moved to the next days. */
  waiting: number
  /** The number of different questions answered today. */
  practised: number
  /** How many of them were due. */
  reviewed: number
  /** The number of texts that were read today or are left to review. */
  texts: number
  /** Whether no reviews are left and at least one game's worth of other questions was answered. */
  isDone: boolean
}

export async function loadToday(): Promise<Today> {
  if (isFirstVisit()) return countFirst()
  const { days, progress } = learner()
  const start = Day.start(Date.now())
  const tomorrow = Day.add(start, 1)
  const [today, counts, short, dueTexts, read] = await Promise.all([
    days.today(),
    days.practised(start, start),
    progress.countDue(start, tomorrow),
    progress.dueTexts(tomorrow),
    progress.countRead(start, tomorrow),
  ])
  const due = today?.cardNums ?? 0
  const waiting = (short.get(start) ?? 0) + countQuestions(dueTexts) - due
  const texts = read + (planTexts(dueTexts, start, read).get(start)?.length ?? 0)
  const practised = counts.get(start) ?? 0
  const reviewed = today?.cardNumsStudied ?? 0
  const isDone = due === 0 && practised - reviewed >= questionCount(settings())
  return { due, waiting, practised, reviewed, texts, isDone }
}

/** On a first visit, nothing is due yet. */
async function countFirst(): Promise<Today> {
  const { owner, progress } = learner()
  const records = await progress.load('appId = ?', [owner.appId])
  const practised = records.filter(
    ({ cardType, history }) => cardType !== 1 && history.length > 0,
  ).length
  const texts = records.filter(({ cardType }) => cardType === 1).length
  const isDone = practised >= questionCount(settings())
  return { due: 0, waiting: 0, practised, reviewed: 0, texts, isDone }
}

/** A game with the next due questions of a day. Returns nothing if none can be asked. */
export async function reviewOf(day: number, previous: Place): Promise<Place<'game'> | undefined> {
  await learner().days.open(day)
  const cardIds = await cardsToReview(Day.start(day), questionCount(settings()), playableNow)
  if (!cardIds.size) return undefined
  return { name: 'game', mode: 'practice', source: 'CALENDAR', cardIds, previous }
}

/**
 * Starts that game, unless the screen was left meanwhile. Returns whether there was anything to review;
 * if not, the learner is told why.
 */
export async function review(day: number, previous: Place, signal: AbortSignal): Promise<boolean> {
  const game = await reviewOf(day, previous)
  if (signal.aborted) return game !== undefined
  if (game) goTo(game)
  else ui.toast(text(network.isOnline ? 'noData' : 'offlineMode'))
  return game !== undefined
}
