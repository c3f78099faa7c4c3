import { Day } from '../basics/day'
import { groupBy } from '../basics/group'
import type { CardProgress, TopicHistory, UserSetting } from '../records'
import { CardType } from '../records/codes'
import type { Id } from '../records/fields'
import { reviewDays } from './settings'

/**
 * The day's work. All games of the big button follow one rule: all questions but one may be due, the most urgent
 * first, and new ones fill up the game.
 */
export const gamesPerDay = 3

/** A text or a part of a test is a game of its own. It comes after this many other games. */
const gamesBetweenTexts = 2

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
  /** Whether enough games have passed since the last text or test. */
  readonly isTimeForText: boolean
}

interface Counting {
  /** The usual number of questions in a game. */
  readonly size: number
  /** The folders of the tests, under which these are stored as played, with the number of questions in the shortest. */
  readonly testFolders: ReadonlyMap<Id, number>
  /** Answers and games before this time don't matter. */
  readonly since: number
  readonly midnight: number
}

type Answered = Pick<CardProgress, 'answerTimes' | 'cardType' | 'parentId'>

interface Answer {
  readonly card: Answered
  readonly time: number
}

const isOfText = ({ cardType }: Answered) => cardType === CardType.part

const countCards = (answers: readonly Answer[]) => new Set(answers.map(({ card }) => card)).size

/** The answers of the game that ended last. Reviews from the calendar may come before it, since they leave no end. */
function lastGame(
  newestFirst: readonly Answer[],
  { size, testFolders }: Counting,
  isTest: boolean,
): readonly Answer[] {
  const last = newestFirst[0]?.card
  // Only exams ask texts among other questions.
  const isAlone = isTest || (!testFolders.size && last && isOfText(last))
  const asked = new Set<Answered>()
  // The cards of a pair have the same time.
  const questions = new Set<number>()
  const isEarlier = ({ card, time }: Answer) => {
    if (isAlone && card.parentId !== last?.parentId) return true
    if (questions.size < size) return false
    // A longer test asks each question once, so it was reviewed before.
    if (isAlone) return asked.has(card)
    // What is new was no review.
    return !asked.has(card) && !questions.has(time) && card.answerTimes[0] !== time
  }
  for (const [at, answer] of newestFirst.entries()) {
    if (isEarlier(answer)) return newestFirst.slice(0, at)
    if (!asked.has(answer.card)) questions.add(answer.time)
    asked.add(answer.card)
  }
  return newestFirst
}

/**
 * Counts the games of today, and those since the last text or test, from the answers and the ends of the games. Reviews
 * from the calendar leave no end, so their number follows from how many questions were answered.
 */
export function countGames(
  cards: readonly Answered[],
  ends: readonly Pick<TopicHistory, 'lastUpdate' | 'parentId'>[],
  counting: Counting,
): GamesPlayed {
  const { midnight, since, size, testFolders } = counting
  const parents = groupBy(ends, ({ lastUpdate = 0 }) => lastUpdate)
  const times = [...new Set([...parents.keys(), midnight - 1, Number.POSITIVE_INFINITY])]
  times.sort((one, other) => one - other)
  const answers = cards
    .filter(({ cardType }) => cardType !== CardType.passage)
    .flatMap(card => card.answerTimes.filter(time => time >= since).map(time => ({ card, time })))
    .sort((one, other) => other.time - one.time)
  const answersUntil = groupBy(answers, ({ time }) => times.find(end => time <= end)!)
  let today = 0
  let between = gamesBetweenTexts
  for (const time of times) {
    const all = answersUntil.get(time) ?? []
    const hasEnd = parents.has(time)
    const test = parents.get(time)?.find(({ parentId }) => testFolders.has(parentId!))
    const own = hasEnd ? lastGame(all, counting, test !== undefined) : all
    const isText = !test && own.length > 0 && own.every(({ card }) => isOfText(card))
    // Texts and some tests are short, but whole games. A test may have been left after its first question.
    const whole = test ? Math.min(testFolders.get(test.parentId!)!, size) : size
    const share = Math.max(countCards(own) / whole, isText ? 1 : 0)
    const reviews = countCards(all.slice(own.length)) / size
    const played = reviews + (hasEnd ? Math.min(share, 1) : share)
    if (time >= midnight) today += played
    between = test || isText ? 0 : between + played
  }
  return { today, isTimeForText: Math.round(between) >= gamesBetweenTexts }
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
