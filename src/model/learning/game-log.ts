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
import type { Id } from '../records/fields'
import { putInBox } from './boxes'
import { cardIdsIn } from './buckets'
import { scoreTable } from './exam-scores'
import { afterAnswer, boxTopicId, newCardProgress, scheduleReview } from './review'
import { type AnswerMark, answerMark, newCardUserStatistic, withAnswer } from './statistics'
import { afterVisit, countCards, newTopicHistory } from './topics'

/** Listening counts apart from the rest in the learner's statistics. */
export const listeningSkill: Id = '-200'

/** One answer as it is kept and recorded; it has to make sense without the game around it. */
export interface Answer {
  readonly cardId: Id
  readonly database: number
  readonly topicId: Id
  readonly parentId: Id
  readonly right: boolean
  readonly gameType: number
  readonly skill: Id
  /** Missing for the partners in a question: it scores once, however many cards it asks. */
  readonly points?: number
  /** It belongs to a passage, which is its parent, and has no box of its own. */
  readonly isPart?: true
  /** When it was given. */
  readonly time: number
}

/** The answers of one practice, as JSON can hold them; all that follows from a game follows from its log. */
export interface GameLog {
  /** Names the game, so that it is recorded once. */
  readonly id: string
  readonly userId: Id
  readonly appId: Id
  /** The topics that were played. */
  readonly topicIds: readonly Id[]
  /** The topic under which the result is filed; games over single cards have none. */
  readonly topicId?: Id
  readonly answers: readonly Answer[]
}

/** What the learner has of all that a practice changes. */
export interface Learner {
  readonly userName: string
  readonly settings: UserSetting
  /** Of the answered cards, and after a passage of all beside it, by card id. */
  readonly progress: ReadonlyMap<Id, CardProgress>
  /** Those of the log, each with the parents under which its cards lie. */
  readonly topics: readonly { topic: Topic; parentIds: readonly Id[] }[]
  /** Of every parent named here or by an answer. */
  readonly boxes: readonly MyCardData[]
}

/** What follows from a practice. */
export interface GameChanges {
  readonly gameId: string
  readonly progress: readonly CardProgress[]
  readonly boxes: readonly MyCardData[]
  /** The day on which each reviewed card was due. */
  readonly reviewed: readonly number[]
  readonly topics: readonly TopicProgress[]
  readonly histories: readonly TopicHistory[]
  /** What the practice adds to the totals. */
  readonly counted: readonly CardUserStatistic[]
  /** What was answered for the first time in a test that counts for the exam score. */
  readonly test?: { readonly topic: Topic; readonly marks: readonly AnswerMark[] }
  /** What it adds to the learner's experience. */
  readonly points: number
  /** When its last answer was given. */
  readonly time: number
}

/**
 * Everything that a practice changes, from its log alone: a game that ended without a word is
 * recorded later exactly as it would have been then.
 */
export function changesAfter(log: GameLog, learner: Learner): GameChanges {
  const time = endOf(log)
  const progress = progressAfter(log, learner)
  const boxes = movedBoxes(progress, learner.boxes, time)
  const known = new Map([...learner.progress, ...progress.map(one => [one.cardId!, one] as const)])
  const points = pointsOf(log)
  return {
    gameId: log.id,
    progress,
    boxes: boxes.filter(box => !learner.boxes.includes(box)),
    reviewed: reviewedDays(progress, learner),
    topics: learner.topics.map(({ topic, parentIds }) =>
      afterVisit(
        topic,
        { id: log.userId, name: learner.userName },
        log.appId,
        learntPercent(
          countCards(topic),
          boxes.filter(box => parentIds.includes(box.topicId!)),
          known,
        ),
        time,
      ),
    ),
    histories: historiesOf(log, points),
    counted: countAnswers(log),
    test: testOf(log, learner),
    points,
    time,
  }
}

const endOf = (log: GameLog) => log.answers.at(-1)!.time

/** Each answer moves its card; the next review is set once, from the day of the last answer. */
const progressAfter = (log: GameLog, learner: Learner): CardProgress[] =>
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
    const known = { lastResult: last.right ? 1 : 0, dataType: database, realParentId: parentId }
    if (last.isPart) return CardProgress.copy(after, { ...known, cardType: -1, reviewDate: -1 })
    const scheduled = scheduleReview(after, learner.settings, Day.start(last.time))
    return CardProgress.copy(scheduled, { ...known, ...partsOf(log, id) })
  })

/** A passage is learnt as far as its questions were last answered right. */
function partsOf(log: GameLog, passageId: Id) {
  const parts = log.answers.filter(({ isPart, parentId }) => isPart && parentId === passageId)
  const lastOf = new Map(parts.map(({ cardId, right }) => [cardId, right]))
  if (lastOf.size === 0) return { cardType: 0 }
  const rightCount = [...lastOf.values()].filter(Boolean).length
  return { cardType: 1, progress: Math.trunc((rightCount * 100) / lastOf.size) }
}

function movedBoxes(progress: readonly CardProgress[], boxes: readonly MyCardData[], time: number) {
  const next = new Map(boxes.map(box => [box.topicId, box]))
  for (const one of progress) {
    if (one.cardType < 0) continue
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

/** The days on which the cards were due that are due on another one now. */
const reviewedDays = (progress: readonly CardProgress[], learner: Learner): number[] =>
  progress.flatMap(({ cardId, reviewDate }) => {
    const before = learner.progress.get(cardId!)?.reviewDate ?? -1
    return before > 0 && !Day.isSame(before, reviewDate) ? Day.start(before) : []
  })

/**
 * A card answered right once counts two thirds, from the second time on it counts in full. Passages
 * count as far as their questions were answered right.
 */
function learntPercent(
  cardCount: number,
  boxes: readonly MyCardData[],
  known: ReadonlyMap<Id, CardProgress>,
) {
  if (cardCount === 0) return 0
  const cards = cardIdsIn('all', boxes).flatMap(id => known.get(id) ?? [])
  if (cards.length > 0 && cards.every(({ cardType }) => cardType === 1)) {
    return Math.trunc(cards.reduce((sum, { progress }) => sum + progress, 0) / cardCount)
  }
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
  for (const { topicId, skill, cardId, database, right, isPart } of log.answers) {
    if (isPart) continue
    for (const key of [topicId, skill]) {
      const count = counts.get(key) ?? newCardUserStatistic(log.userId, key, log.appId)
      counts.set(key, withAnswer(count, cardId, database, right))
    }
  }
  return [...counts.values()]
}

/** Each question scores by its last answer. */
const pointsOf = (log: GameLog) =>
  [
    ...new Map(
      log.answers.flatMap(({ cardId, points }) =>
        points === undefined ? [] : [[cardId, points] as const],
      ),
    ).values(),
  ].reduce((sum, points) => sum + points, 0)

/** The score is filed under the topic, and under the parent of the cards when they share one. */
function historiesOf(log: GameLog, points: number) {
  if (!log.topicId) return []
  const parents = new Set(log.answers.flatMap(answer => (answer.isPart ? [] : answer.parentId)))
  const topicIds = new Set([log.topicId, ...(parents.size === 1 && points >= 0 ? parents : [])])
  return [...topicIds].map(topicId => newTopicHistory(log.userId, topicId, points, endOf(log)))
}

/** Editions with an exam score count how questions of a test were answered for the first time. */
function testOf({ answers, appId }: GameLog, { progress, topics }: Learner): GameChanges['test'] {
  const [{ topic } = {}, ...others] = topics
  if (!scoreTable(appId).size || !topic?.examCardNum || others.length) return undefined
  const first = new Map(
    [...groupBy(answers, ({ cardId }) => cardId)].map(([id, [answer]]) => [id, answer!]),
  )
  const passages = new Set(answers.flatMap(({ isPart, parentId }) => (isPart ? parentId : [])))
  const marks = [...first.values()].flatMap(({ cardId, isPart, parentId, right }) => {
    const asked = isPart ? parentId : cardId
    // Of a passage its questions are marked, and not the passage itself.
    if (passages.has(cardId) || progress.get(asked)?.history.length) return []
    return answerMark(first.get(asked)?.skill === listeningSkill, right)
  })
  return marks.length ? { topic, marks } : undefined
}
