import { Day } from '../basics/day'
import { groupBy } from '../basics/group'
import {
  Card,
  CardProgress,
  type CardUserStatistic,
  MyCardData,
  type Topic,
  type TopicHistory,
  type TopicProgress,
  type UserSetting,
} from '../records'
import { CardType } from '../records/codes'
import type { Id } from '../records/fields'
import { putInBox } from './boxes'
import { type Learnt, learntPercent } from './learnt'
import { answered, boxTopicId, joined, newCardProgress, timeAfter } from './review'
import { newCardUserStatistic, withAnswer } from './statistics'
import { afterVisit, countCards, newTopicHistory } from './topics'

/** One recorded answer. It must contain everything needed to save it later, without the game. */
export interface Answer {
  readonly cardId: Id
  readonly database: number
  readonly topicId: Id
  readonly parentId: Id
  readonly right: boolean
  readonly gameType: number
  readonly skill: Id
  /** Missing for further cards of the same question, which gets points only once. */
  readonly points?: number
  /** Set for a question of a passage: the passage is its parent, and it has no box of its own. */
  readonly isPart?: true
  /** The time of the answer. */
  readonly time: number
}

/** The answers of one practice as plain data. All changes after a game are computed from it. */
export interface GameLog {
  /** The game's id, so that the game is saved only once. */
  readonly id: string
  readonly userId: Id
  readonly appId: Id
  readonly topicIds: readonly Id[]
  /** The topic for the result. Missing if cards were chosen individually. */
  readonly topicId?: Id
  readonly answers: readonly Answer[]
}

/** The learner's data that a practice can change. */
export interface Learner {
  readonly userName: string
  readonly settings: UserSetting
  /** The answered cards' progress, by card id. */
  readonly progress: ReadonlyMap<Id, CardProgress>
  /** What is learnt of all cards in the topics. */
  readonly learnt: ReadonlyMap<Id, Learnt>
  /** The topics of the log, each with the parent ids of its cards, if the lists of these are on the device. */
  readonly topics: readonly { topic: Topic; parentIds: readonly Id[] }[]
  /** The boxes of all these parents. */
  readonly boxes: readonly MyCardData[]
}

/** The changes after a practice. */
export interface GameChanges {
  readonly gameId: string
  readonly progress: readonly CardProgress[]
  readonly boxes: readonly MyCardData[]
  readonly topics: readonly TopicProgress[]
  readonly histories: readonly TopicHistory[]
  /** The number of answers to add to the statistics. */
  readonly counted: readonly CardUserStatistic[]
  /** The experience points gained. */
  readonly points: number
  /** The time of the last answer. */
  readonly time: number
}

/**
 * Computes all changes after a practice. They depend only on the log and the learner's data, so an
 * interrupted game can be saved later with the same result. Only after the clock was set back, answers get other times.
 */
export function changesAfter(given: GameLog, learner: Learner): GameChanges {
  const { answers, end: time } = afterFuture(given.answers, learner.progress)
  const log = { ...given, answers }
  const progress = progressAfter(log, learner)
  const boxes = movedBoxes(progress, learner.boxes, time)
  const learnt = new Map([...learner.learnt, ...progress.map(one => [one.cardId!, one] as const)])
  const points = pointsOf(log)
  return {
    gameId: log.id,
    progress,
    boxes: boxes.filter(each => !learner.boxes.includes(each)),
    topics: learner.topics.map(({ topic, parentIds }) => {
      const own = boxes.filter(({ topicId }) => parentIds.includes(topicId!))
      const cardIds = own.flatMap(({ allCardIds }) => allCardIds)
      const ignored = new Set(own.flatMap(({ cardIgnores }) => cardIgnores))
      // The learner may have learnt cards on another device.
      const isKnown = own.length > 0
      const percent = isKnown
        ? learntPercent(countCards(topic), cardIds, ignored, learnt)
        : undefined
      const { userId, appId } = log
      return afterVisit(topic, { id: userId, name: learner.userName }, appId, percent, time)
    }),
    histories: historiesOf(log, points, time),
    counted: countAnswers(log),
    points,
    time,
  }
}

/** The answers join those that are known, which may be later ones if the game was left open. */
const progressAfter = (log: GameLog, learner: Learner): CardProgress[] =>
  [...groupBy(log.answers, answer => answer.cardId)].map(([id, answers]) => {
    const known = learner.progress.get(id)
    const last = answers.at(-1)!
    const { topicId, parentId, database } = last
    const card =
      known ?? newCardProgress(Card.create({ id, topicId, parentId }), log.userId, log.appId)
    const played = CardProgress.copy(answered(card, answers, learner.settings), {
      dataType: database,
      realParentId: parentId,
      ...(last.isPart ? { cardType: CardType.part, reviewDate: -1 } : partsOf(log, id)),
    })
    return known ? joined(played, known, learner.settings) : played
  })

/**
 * If known answers are from the future, the clock was set back since, such as by an empty battery, or another device's is
 * ahead. What the learner answers now still comes after them, and after the earlier answers of the game.
 */
function afterFuture(answers: readonly Answer[], known: Learner['progress']) {
  const latest = [...known].map(([id, { answerTimes }]) => [id, answerTimes.at(-1) ?? 0] as const)
  const lastOf = new Map(latest.filter(([, time]) => time > Date.now()))
  const laterMs = delayAfter(Math.max(0, ...lastOf.values()), answers)
  const moved = answers.map(answer => {
    const time = timeAfter(lastOf.get(answer.cardId) ?? 0, answer.time + laterMs)
    lastOf.set(answer.cardId, time)
    return { ...answer, time }
  })
  // What the learner had only begun in a test comes last, with its earlier time.
  return { answers: moved, end: Math.max(...answers.map(({ time }) => time)) + laterMs }
}

/**
 * By how much the whole game moves to come after a time, so that its answers don't mix with those of another one. Answers
 * stay on their date, by which cards are due, so a clock that was days ahead moves only the cards that it concerns.
 */
function delayAfter(latest: number, answers: readonly Answer[]) {
  const first = Math.min(...answers.map(({ time }) => time))
  const laterMs = timeAfter(latest, first) - first
  return answers.every(({ time }) => Day.start(time + laterMs) === Day.start(time)) ? laterMs : 0
}

/** The progress of a passage is the percentage of its questions that were last answered right. */
function partsOf(log: GameLog, passageId: Id) {
  const parts = log.answers.filter(({ isPart, parentId }) => isPart && parentId === passageId)
  const lastOf = new Map(parts.map(({ cardId, right }) => [cardId, right]))
  if (lastOf.size === 0) return { cardType: CardType.single }
  const rightCount = [...lastOf.values()].filter(Boolean).length
  return { cardType: CardType.passage, progress: Math.trunc((rightCount * 100) / lastOf.size) }
}

function movedBoxes(progress: readonly CardProgress[], boxes: readonly MyCardData[], time: number) {
  const next = new Map(boxes.map(each => [each.topicId, each]))
  for (const one of progress) {
    if (one.cardType === CardType.part) continue
    const topicId = boxTopicId(one)
    const own = next.get(topicId)
    if (own)
      next.set(
        topicId,
        MyCardData.copy(putInBox(own, one.cardId!, one.boxNum), { lastUpdate: time }),
      )
  }
  return [...next.values()]
}

/** Each answer is counted for its topic and for its skill. A passage counts as one question. */
function countAnswers(log: GameLog) {
  const counts = new Map<Id, ReturnType<typeof newCardUserStatistic>>()
  for (const { topicId, skill, cardId, database, right, isPart } of log.answers) {
    if (isPart) continue
    for (const key of [topicId, skill]) {
      const count = counts.get(key) ?? newCardUserStatistic(log.userId, key, log.appId)
      counts.set(key, withAnswer(count, cardId, database, right))
    }
  }
  return [...counts.values()]
}

/** The last answer to each question determines its points. */
const pointsOf = (log: GameLog) =>
  [
    ...new Map(
      log.answers.flatMap(({ cardId, points }) =>
        points === undefined ? [] : [[cardId, points] as const],
      ),
    ).values(),
  ].reduce((sum, points) => sum + points, 0)

/**
 * The score is stored for the topic and, if all cards have the same parent, for that one too. Reviews from the calendar
 * have no topic, but they are games of the day as well, so the edition stands in for it.
 */
function historiesOf(log: GameLog, points: number, end: number) {
  if (!log.topicId) return [newTopicHistory(log.userId, log.appId, points, end)]
  const parents = new Set(log.answers.flatMap(answer => (answer.isPart ? [] : answer.parentId)))
  const topicIds = new Set([log.topicId, ...(parents.size === 1 && points >= 0 ? parents : [])])
  return [...topicIds].map(topicId => newTopicHistory(log.userId, topicId, points, end))
}
