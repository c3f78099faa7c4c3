import { goTo, type Place } from '../core/places'
import { settings } from '../core/settings'
import { learner } from '../data/learner/learner'
import { cardsToReview } from '../data/study/reviews'
import { Day } from '../model/basics/day'
import { playableNow } from './playable'
import { questionCount } from './prepare'

/** How the learner's day stands. */
export interface Today {
  /** Reviews that the day still asks for. */
  due: number
  /** More that are up for review, and wait for the next days. */
  waiting: number
  /** Questions that were answered today, each counted once. */
  practised: number
  /** Those of them that were due. */
  reviewed: number
  /** Nothing is asked for, and besides the reviews a game's worth of questions was practised. */
  isDone: boolean
}

export async function loadToday(): Promise<Today> {
  const { days, progress } = learner()
  const start = Day.start(Date.now())
  const [today, counts, all] = await Promise.all([
    days.today(),
    days.practised(start, start),
    progress.countDue(start, Day.add(start, 1)),
  ])
  const due = today?.cardNums ?? 0
  const waiting = (all.get(start) ?? 0) - due
  const practised = counts.get(start) ?? 0
  const reviewed = today?.cardNumsStudied ?? 0
  const isDone = due === 0 && practised - reviewed >= questionCount(settings())
  return { due, waiting, practised, reviewed, isDone }
}

/** The next questions that are due on a day, as a game; nothing when none of them can be asked. */
export async function reviewOf(day: number, previous: Place): Promise<Place<'game'> | undefined> {
  await learner().days.open(day)
  const cardIds = await cardsToReview(Day.start(day), questionCount(settings()), playableNow)
  if (!cardIds.size) return undefined
  return { name: 'game', mode: 'practice', source: 'CALENDAR', cardIds, previous }
}

/** Begins that game, unless the screen was left meanwhile. Returns whether there was anything to ask. */
export async function review(day: number, previous: Place, signal: AbortSignal): Promise<boolean> {
  const game = await reviewOf(day, previous)
  if (game && !signal.aborted) goTo(game)
  return game !== undefined
}
