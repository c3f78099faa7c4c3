import { Day } from '../basics/day'
import { groupBy } from '../basics/group'
import type { CardProgress, TopicHistory, UserSetting } from '../records'
import { CardType } from '../records/codes'
import type { Id } from '../records/fields'
import { reviewDays } from './settings'
import { endOfGame } from './topics'

/**
 * The day's work. All games of the big button follow one rule: all questions but one may be due, the most urgent
 * first, and new ones fill up the game.
 */
export const gamesPerDay = 3

/** A passage or a part of a test is a game of its own. It comes after this many other games. */
const gamesBetweenPassages = 2

interface Passage {
  /** The number of its questions. */
  readonly questions: number
}

export const countQuestions = (passages: readonly Passage[]) =>
  passages.reduce((sum, { questions }) => sum + questions, 0)

/** How far the learner has come with the games of the day. */
export interface GamesPlayed {
  /** The number of games today. One that was left early counts in part. */
  readonly today: number
  /** Whether enough games have passed since the last passage or test. */
  readonly isTimeForPassage: boolean
}

/** What tells one game from another. */
export interface GameFacts {
  /** The usual number of questions in a game. */
  readonly size: number
  /** The folders of the tests, under which these are stored as played, with the number of questions in the shortest. */
  readonly testFolders: ReadonlyMap<Id, number>
}

interface Counting extends GameFacts {
  /** Answers and games before this time don't matter. */
  readonly since: number
  readonly midnight: number
}

/** Counts the games of today, and those since the last passage or test, from the answers and the ends of the games. */
export function countGames(
  cards: readonly Pick<CardProgress, 'answerTimes' | 'cardId' | 'cardType'>[],
  ends: readonly Pick<TopicHistory, 'id' | 'lastUpdate' | 'parentId'>[],
  { midnight, since, size, testFolders }: Counting,
): GamesPlayed {
  const parents = groupBy(ends, endOfGame)
  // What has no end of its own counts for the next one.
  const times = new Set([...parents.keys(), midnight - 1, Number.POSITIVE_INFINITY])
  const games = [...times]
    .sort((one, other) => one - other)
    .map(time => ({ time, short: new Set<Id>(), inPassages: new Set<Id>() }))
  for (const { answerTimes, cardId, cardType } of cards) {
    if (cardType === CardType.passage) continue
    for (const time of answerTimes) {
      if (time < since) continue
      const { inPassages, short } = games.find(game => time <= game.time)!
      const asked = cardType === CardType.part ? inPassages : short
      asked.add(cardId!)
    }
  }
  let today = 0
  let between = gamesBetweenPassages
  for (const { inPassages, short, time } of games) {
    const test = parents.get(time)?.find(({ parentId }) => testFolders.has(parentId!))
    const isPassage = !test && inPassages.size > 0 && !short.size
    // Passages and some tests are short, but whole games. A test may have been left after its first question.
    const whole = test ? Math.min(testFolders.get(test.parentId!)!, size) : size
    const share = isPassage ? 1 : Math.min((short.size + inPassages.size) / whole, 1)
    if (time >= midnight) today += share
    between = test || isPassage ? 0 : between + share
  }
  return { today, isTimeForPassage: Math.round(between) >= gamesBetweenPassages }
}

/**
 * Sorts by how late a card is in relation to its interval. Five days late is urgent after an interval
 * of one day, but not after several weeks.
 */
export function byUrgency(due: readonly CardProgress[], settings: UserSetting, day: number) {
  const lateness = ({ boxNum, reviewDate }: CardProgress) =>
    Day.between(reviewDate, day) / reviewDays(settings, boxNum)
  return due
    .map(progress => ({ progress, lateness: lateness(progress) }))
    .sort((a, b) => b.lateness - a.lateness || a.progress.boxNum - b.progress.boxNum)
    .map(({ progress }) => progress)
}
