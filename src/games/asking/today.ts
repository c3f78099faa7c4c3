import { Day } from '../../../shared/basics/day'
import { within } from '../../../shared/basics/within'
import {
  countQuestions,
  type DueReviews,
  leftOver,
  newPerDay,
  reviewsPerDay,
  turnOfReviews,
} from '../../../shared/learning/review-plan'
import { ownerOf } from '../../../shared/questions/kinds/kinds'
import type { Card } from '../../../shared/records'
import { CardType } from '../../../shared/records/codes'
import { text } from '../../../shared/texts'
import { goTo, type Place } from '../../core/places'
import { settings } from '../../core/settings'
import { ui } from '../../core/ui'
import { loadGameCards } from '../../data/content/cards'
import { learner } from '../../data/learner/learner'
import { cardsToReview } from '../../data/study/reviews'
import { isFirstVisit } from '../../data/sync/databases'
import { network } from '../../device/network'
import { playableNow } from './playable'
import { questionCount } from './prepare'

/** The learner's progress today. */
export interface Today extends Omit<DueReviews, 'passages'> {
  /** How many questions besides reviews the day asks for. */
  goal: number
  /** What the day asks for next. */
  step: 'review' | 'learn' | 'done'
  /** The due reviews that are too many for today. They wait in the calendar. */
  rest: number
  /** Whether so few reviews are due that the next game of new questions takes them along. */
  takesAlong: boolean
}

export async function loadToday(): Promise<Today> {
  if (isFirstVisit()) return countFirst()
  return planDay(await learner().days.today())
}

export function planDay(reviews: DueReviews): Today {
  const { due, passages, practised, reviewed } = reviews
  const usual = questionCount(settings())
  const short = due - countQuestions(passages)
  const left = leftOver(reviews, usual)
  const goal = newPerDay(usual - left, Math.max(short + reviewed - reviewsPerDay, 0))
  const turn = turnOfReviews(reviews, usual)
  const isLearnt = practised - reviewed >= goal
  const isReview = turn === 'first' || (turn === 'last' && isLearnt)
  const step = isReview ? 'review' : isLearnt ? 'done' : 'learn'
  const { passages: _, ...counts } = reviews
  const takesAlong = step === 'learn' && turn === 'last' && due > 0 && due <= left
  return { ...counts, goal, step, rest: turn === 'over' ? due : 0, takesAlong }
}

/** On a first visit, nothing is due yet. */
async function countFirst(): Promise<Today> {
  const { owner, progress } = learner()
  const records = await progress.load('appId = ?', [owner.appId])
  const practised = records.filter(
    ({ cardType, history }) => cardType !== CardType.passage && history.length > 0,
  ).length
  const read = records.filter(({ cardType }) => cardType === CardType.part).length
  return planDay({ due: 0, passages: [], reviewed: 0, read, practised, daysOfReviews: 0 })
}

/**
 * A game with the next due questions of a day, or with those that the big button offers today. Returns
 * nothing if none can be asked.
 */
export async function reviewOf(previous: Place, day?: number): Promise<Place<'game'> | undefined> {
  const date = day && Day.start(day)
  const cardIds = await cardsToReview(date, questionCount(settings()), playableNow)
  if (!cardIds.size) return undefined
  return { name: 'game', mode: 'practice', source: 'CALENDAR', cardIds, previous }
}

const patienceMs = 2000

/**
 * The short questions among the few reviews that a game of new questions takes along. It doesn't wait long for any
 * that are only at the service.
 */
export const reviewsToTakeAlong = async ({ takesAlong }: Today): Promise<Card[]> =>
  takesAlong ? within(patienceMs, shortReviews(), []) : []

async function shortReviews(): Promise<Card[]> {
  const cardIds = await cardsToReview(undefined, questionCount(settings()), playableNow)
  const game = { mode: 'practice', source: 'CALENDAR', cardIds } as const
  return (await loadGameCards(game, 0)).filter(card => !ownerOf(card))
}

/**
 * Starts that game, unless the screen was left meanwhile. Returns whether there was anything to review;
 * if not, the learner is told why.
 */
export async function review(previous: Place, signal: AbortSignal, day?: number): Promise<boolean> {
  const game = await reviewOf(previous, day)
  if (signal.aborted) return game !== undefined
  if (game) goTo(game)
  else ui.toast(text(network.isOnline ? 'noData' : 'offlineMode'))
  return game !== undefined
}
