/*
 * Creates the learner's statistic and score records, whose ids are joined from their keys, and
 * adds answers to them. A single answer is first turned into a small statistic of its own, so that
 * it takes the same path as the counts of a whole game. Counts are summed, but the lists of cards
 * are rebuilt from the last answer to each card.
 */
import { formatDate } from '../basics/day'
import { CardDaily, CardUserStatistic, ScoreData, ScoreHistory } from '../records'
import type { Id } from '../records/fields'

export const newCardDaily = (userId: string, appId: Id, date: number) =>
  CardDaily.create({ id: [userId, appId, formatDate(date)].join('_'), userId, appId, date })

export const newCardUserStatistic = (userId: string, topicId: Id, appId: Id) =>
  CardUserStatistic.create({ id: [userId, topicId, appId].join('_'), userId, topicId, appId })

/** Adds one answer to the statistics. */
export function withAnswer(
  statistic: CardUserStatistic,
  cardId: Id,
  database: number,
  isRight: boolean,
) {
  const ids = new Map([[String(database), [cardId]]])
  const counts = isRight
    ? { correctNum: 1, correctIds: ids }
    : { incorrectNum: 1, incorrectIds: ids }
  return withStatistics(statistic, [CardUserStatistic.create({ answerNum: 1, ...counts })])
}

/**
 * Adds the counts of games, or of other devices, to the totals. Each card is listed only by its last
 * answer; the latest cards are at the end.
 */
export function withStatistics(total: CardUserStatistic, counts: readonly CardUserStatistic[]) {
  const next = CardUserStatistic.copy(total)
  // By database, then by card: whether its last answer was right.
  const answers = new Map<string, Map<Id, boolean>>()
  const file = (lists: CardUserStatistic['correctIds'], isRight: boolean) => {
    for (const [database, cardIds] of lists) {
      const known = answers.get(database) ?? new Map<Id, boolean>()
      answers.set(database, known)
      for (const id of cardIds) {
        // Setting a known key again would keep its old place in the map. Deleting it first moves
        // the card to the end.
        known.delete(id)
        known.set(id, isRight)
      }
    }
  }
  // Later statistics override earlier ones, so the total comes first and `counts` must be in order
  // of time.
  for (const each of [total, ...counts]) {
    file(each.correctIds, true)
    // A card in both lists of one statistic counts as wrong, since this list is filed last.
    file(each.incorrectIds, false)
  }
  for (const each of counts) {
    next.answerNum += each.answerNum
    next.correctNum += each.correctNum
    next.incorrectNum += each.incorrectNum
  }
  const listed = (wanted: boolean) =>
    new Map(
      [...answers].flatMap(([database, known]): [string, Id[]][] => {
        const ids = [...known].flatMap(([id, isRight]) => (isRight === wanted ? id : []))
        // A database without cards in this list gets no entry at all.
        return ids.length ? [[database, ids]] : []
      }),
    )
  next.correctIds = listed(true)
  next.incorrectIds = listed(false)
  return next
}

export const newScoreData = (userId: string, appId: Id) =>
  ScoreData.create({ id: [userId, appId].join('_'), userId, appId })

export const newScoreHistory = (userId: string, topicId: Id, parentId: Id, appId: Id) =>
  ScoreHistory.create({
    id: [userId, topicId, appId].join('_'),
    userId,
    topicId,
    parentId,
    appId,
  })

/**
 * The first digit stands for listening, the second for a right answer: '10' is a wrong answer when
 * listening.
 */
export type AnswerMark = '11' | '10' | '01' | '00'

export const answerMark = (isListening: boolean, isRight: boolean): AnswerMark =>
  `${isListening ? 1 : 0}${isRight ? 1 : 0}`
