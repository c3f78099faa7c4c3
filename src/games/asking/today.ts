import { Day } from '../../../shared/basics/day'
import { hasExamScore } from '../../../shared/learning/exam-scores'
import { countGames, type GameFacts, gamesPerDay } from '../../../shared/learning/review-plan'
import type { Topic } from '../../../shared/records'
import { CardType } from '../../../shared/records/codes'
import { text } from '../../../shared/texts'
import { appId } from '../../core/edition'
import { goTo, type Place } from '../../core/places'
import { settings } from '../../core/settings'
import { ui } from '../../core/ui'
import { packedTests } from '../../data/content/packed'
import { loadRootTopics } from '../../data/content/topics'
import type { DayStanding } from '../../data/learner/days'
import { learner } from '../../data/learner/learner'
import { cardsToReview } from '../../data/study/reviews'
import { isFirstVisit } from '../../data/sync/databases'
import { network } from '../../device/network'
import { questionCount } from './options'
import { playableNow } from './playable'
import { testsIn } from './topics-inside'

/** The learner's progress today. */
export interface Today extends DayStanding {
  /** How many of the due questions belong to passages that are games of their own. */
  readonly dueInPassages: number
  /** Whether the day's work is done. Learners can go on as long as they like. */
  readonly isDone: boolean
  /** Whether the next game may be a passage with its questions, or a part of a test. */
  readonly isTimeForPassage: boolean
}

/** The passages of an exam are short, so its reviews ask them among other questions. */
export const mixesPassages = () => hasExamScore(appId())

export async function loadToday(): Promise<Today> {
  const tests = hasExamScore(appId()) ? await loadTests() : []
  const longestFirst = tests.toSorted((one, other) => other.examCardNum - one.examCardNum)
  const facts: GameFacts = {
    size: questionCount(settings()),
    testFolders: new Map(longestFirst.map(test => [test.parentId!, test.examCardNum])),
  }
  const { days } = learner()
  const [standing, games] = isFirstVisit()
    ? await countFirst(facts)
    : await Promise.all([days.today(), days.games(facts)])
  return {
    ...standing,
    ...(mixesPassages() && { dueInPassages: 0 }),
    isDone: Math.round(games.today) >= gamesPerDay,
    isTimeForPassage: games.isTimeForPassage,
  }
}

/** On a first visit, the content may still be on its way, but its topics are here. */
const loadTests = async (): Promise<readonly Topic[]> =>
  isFirstVisit() ? testsIn(await loadRootTopics()).map(({ topic }) => topic) : packedTests()

/** On a first visit, nothing is due yet. */
async function countFirst(facts: GameFacts) {
  const { histories, owner, progress } = learner()
  const [cards, ends] = await Promise.all([
    progress.load('appId = ?', [owner.appId]),
    histories.load(),
  ])
  const practised = cards.filter(
    ({ cardType, history }) => cardType !== CardType.passage && history.length > 0,
  ).length
  const midnight = Day.start(Date.now())
  const standing: DayStanding = { due: 0, dueInPassages: 0, reviewed: 0, practised }
  return [standing, countGames(cards, ends, { ...facts, midnight, since: midnight })] as const
}

/**
 * Starts a game with the next due questions of a day, unless the screen was left meanwhile. Returns whether there was
 * anything to review; if not, the learner is told why.
 */
export async function review(previous: Place, signal: AbortSignal, day: number): Promise<boolean> {
  const cardIds = await cardsToReview(Day.start(day), questionCount(settings()), playableNow)
  const hasAny = cardIds.size > 0
  if (signal.aborted) return hasAny
  if (hasAny) goTo({ name: 'game', mode: 'practice', source: 'CALENDAR', cardIds, previous })
  else tellNothingToAsk()
  return hasAny
}

export const tellNothingToAsk = () => ui.toast(text(network.isOnline ? 'noData' : 'offlineMode'))
