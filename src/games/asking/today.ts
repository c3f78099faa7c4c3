import { goTo, type Place } from '../../core/places'
import { settings } from '../../core/settings'
import { ui } from '../../core/ui'
import type { TodaysReviews } from '../../data/learner/days'
import { learner } from '../../data/learner/learner'
import { cardsToReview } from '../../data/study/reviews'
import { isFirstVisit } from '../../data/sync/databases'
import { network } from '../../device/network'
import { Day } from '../../model/basics/day'
import { newPerDay } from '../../model/learning/review-plan'
import { text } from '../../texts'
import { playableNow } from './playable'
import { questionCount } from './prepare'

/** The learner's progress today. */
export interface Today extends TodaysReviews {
  /** The number of different questions answered today, reviewed ones included. */
  practised: number
  /** How many questions besides reviews the day asks for. */
  goal: number
  /** Whether the day's work is done. */
  isDone: boolean
}

export async function loadToday(): Promise<Today> {
  if (isFirstVisit()) return countFirst()
  const { days } = learner()
  const start = Day.start(Date.now())
  const [reviews, practised] = await Promise.all([days.today(), days.practised(start, start)])
  return withGoal(reviews, practised.get(start))
}

function withGoal(reviews: TodaysReviews, practised = 0): Today {
  const goal = newPerDay(questionCount(settings()), reviews.late)
  const isDone = reviews.due === 0 && practised - reviews.reviewed >= goal
  return { ...reviews, practised, goal, isDone }
}

/** On a first visit, nothing is due yet. */
async function countFirst(): Promise<Today> {
  const { owner, progress } = learner()
  const records = await progress.load('appId = ?', [owner.appId])
  const practised = records.filter(
    ({ cardType, history }) => cardType !== 1 && history.length > 0,
  ).length
  const read = records.filter(({ cardType }) => cardType === -1).length
  return withGoal({ due: 0, waiting: 0, late: 0, reviewed: 0, read }, practised)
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
