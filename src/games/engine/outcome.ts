import { putInBox } from '../../model/boxes'
import { Day } from '../../model/day'
import type { Id } from '../../model/fields'
import { Card, CardDaily, CardProgress, MyCardData } from '../../model/records'
import { afterAnswer, boxTopicId, newCardProgress, scheduleReview } from '../../model/review'
import { newCardDaily, newCardUserStatistic, withAnswer } from '../../model/statistics'
import { afterVisit, countCards, newTopicHistory } from '../../model/topics'
import { withExperience } from '../../model/users'
import type { GameChanges, GameLog, Learner } from '../data'
import { groupBy } from './group'
import type { Answer } from './round'

/**
 * Everything that a practice changes, from its log alone: a game that ended without a word is
 * recorded later exactly as it would have been then. `days` holds the counts of the `reviewDaysOf`.
 */
export function outcomeOf(
  log: GameLog,
  learner: Learner,
  progress: CardProgress[],
  days: readonly CardDaily[],
): GameChanges {
  const time = endOf(log)
  const boxes = movedBoxes(progress, learner.boxes, time)
  const points = pointsOf(log)
  return {
    progress,
    boxes: boxes.filter(box => !learner.boxes.includes(box)),
    days: movedDays(log, reviewMoves(progress, learner), days),
    topics: learner.topics.map(({ topic, parentIds }) =>
      afterVisit(
        topic,
        { id: log.userId, name: learner.userName },
        log.appId,
        learntPercent(
          countCards(topic),
          boxes.filter(box => parentIds.includes(box.topicId!)),
        ),
        time,
      ),
    ),
    histories: historiesOf(log, points),
    counted: countAnswers(log),
    profile: withExperience(learner.profile, points, time),
    points,
    time,
  }
}

const endOf = (log: GameLog) => log.answers.at(-1)!.time

/** Whether the log was recorded, and only the note of it outlived the end of the app. */
export function isRecorded(log: GameLog, learner: Learner) {
  const last = log.answers.at(-1)!
  return learner.progress.get(last.cardId)?.lastUpdate === last.time
}

/** Each answer moves its card; the next review is set once, from the day of the last answer. */
export const progressAfter = (log: GameLog, learner: Learner): CardProgress[] =>
  [...groupBy(log.answers, answer => answer.cardId).values()].map(answers => {
    const last = answers.at(-1)!
    const { cardId: id, topicId, parentId, database } = last
    const before =
      learner.progress.get(id) ??
      newCardProgress(Card.create({ id, topicId, parentId }), log.userId, log.appId)
    const after = answers.reduce(
      (progress, { right, gameType, time }) =>
        afterAnswer(progress, { result: right ? 1 : 0, gameType }, time),
      before,
    )
    const scheduled = scheduleReview(after, learner.settings, Day.start(last.time))
    return CardProgress.copy(scheduled, {
      lastResult: last.right ? 1 : 0,
      dataType: database,
      cardType: 0,
      realParentId: parentId,
    })
  })

function movedBoxes(progress: readonly CardProgress[], boxes: readonly MyCardData[], time: number) {
  const next = new Map(boxes.map(box => [box.topicId, box]))
  for (const one of progress) {
    const topicId = boxTopicId(one)
    const box = next.get(topicId)
    if (box)
      next.set(
        topicId,
        MyCardData.copy(putInBox(box, one.cardId!, one.boxNum), { lastUpdate: time }),
      )
  }
  return [...next.values()]
}

interface Move {
  from?: number
  to: number
}

const reviewMoves = (progress: readonly CardProgress[], learner: Learner): Move[] =>
  progress
    .map(({ cardId, reviewDate }) => {
      const before = learner.progress.get(cardId!)?.reviewDate ?? -1
      return { from: before > 0 ? Day.start(before) : undefined, to: Day.start(reviewDate) }
    })
    .filter(({ from, to }) => from !== to)

/** The days that reviews leave or join. */
export const reviewDaysOf = (progress: readonly CardProgress[], learner: Learner): number[] => [
  ...new Set(
    reviewMoves(progress, learner).flatMap(({ from, to }) =>
      from === undefined ? [to] : [from, to],
    ),
  ),
]

function movedDays(log: GameLog, moves: readonly Move[], days: readonly CardDaily[]) {
  const next = new Map(days.map(day => [Day.start(day.date), CardDaily.copy(day)]))
  for (const { from, to } of moves) {
    const left = from === undefined ? undefined : next.get(from)
    if (left) {
      left.cardNums = Math.max(left.cardNums - 1, 0)
      left.cardNumsStudied++
    }
    const joined = next.get(to) ?? newCardDaily(log.userId, log.appId, to)
    joined.cardNums++
    next.set(to, joined)
  }
  return [...next.values()]
}

/** A card answered right once counts two thirds, from the second time on it counts in full. */
function learntPercent(cardCount: number, boxes: readonly MyCardData[]) {
  if (cardCount === 0) return 0
  const learnt = boxes.reduce(
    (sum, box) =>
      sum +
      0.67 * box.cardBox2.length +
      box.cardBox3.length +
      box.cardBox4.length +
      box.cardBoxn.length +
      box.cardBoxm.length,
    0,
  )
  return learnt > 0 ? Math.max(Math.trunc((learnt / cardCount) * 100), 1) : 0
}

/** Each answer counts for its topic and for the skill that it needed. */
function countAnswers(log: GameLog) {
  const counts = new Map<Id, ReturnType<typeof newCardUserStatistic>>()
  for (const { topicId, skill, cardId, database, right } of log.answers) {
    for (const key of [topicId, skill]) {
      const count = counts.get(key) ?? newCardUserStatistic(log.userId, key, log.appId)
      counts.set(key, withAnswer(count, cardId, database, right))
    }
  }
  return [...counts.values()]
}

/** Each question scores by its last answer. */
const pointsOf = (log: GameLog) =>
  [...new Map(log.answers.map((answer): [Id, Answer] => [answer.cardId, answer])).values()].reduce(
    (sum, answer) => sum + answer.points,
    0,
  )

/** The score is filed under the topic, and under the parent of the cards when they share one. */
function historiesOf(log: GameLog, points: number) {
  if (!log.topicId) return []
  const parents = new Set(log.answers.map(answer => answer.parentId))
  const topicIds = new Set([log.topicId, ...(parents.size === 1 && points >= 0 ? parents : [])])
  return [...topicIds].map(topicId => newTopicHistory(log.userId, topicId, points, endOf(log)))
}
