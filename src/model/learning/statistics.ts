import { formatDate } from '../basics/day'
import { CardDaily, CardUserStatistic, ScoreData, ScoreHistory } from '../records'
import type { Id } from '../records/fields'

export const newCardDaily = (userId: string, appId: Id, date: number) =>
  CardDaily.create({ id: [userId, appId, formatDate(date)].join('_'), userId, appId, date })

export const newCardUserStatistic = (userId: string, topicId: Id, appId: Id) =>
  CardUserStatistic.create({ id: [userId, topicId, appId].join('_'), userId, topicId, appId })

/** Adds one answer to the statistics; `kind` is the code of the card's database. */
export function withAnswer(
  statistic: CardUserStatistic,
  cardId: Id,
  kind: number,
  isRight: boolean,
) {
  const next = CardUserStatistic.copy(statistic)
  next.answerNum++
  if (isRight) next.correctNum++
  else next.incorrectNum++
  file(next, String(kind), [cardId], isRight)
  return next
}

/** Adds the counts of a game, or of another device, to the totals. */
export function withStatistic(total: CardUserStatistic, more: CardUserStatistic) {
  const next = CardUserStatistic.copy(total)
  next.answerNum += more.answerNum
  next.correctNum += more.correctNum
  next.incorrectNum += more.incorrectNum
  for (const [kind, cardIds] of more.correctIds) file(next, kind, cardIds, true)
  for (const [kind, cardIds] of more.incorrectIds) file(next, kind, cardIds, false)
  return next
}

/** Each card is listed only by its last answer; the latest cards are at the end. */
function file(statistic: CardUserStatistic, kind: string, cardIds: readonly Id[], right: boolean) {
  const { correctIds, incorrectIds } = statistic
  const moved = new Set(cardIds)
  for (const lists of [correctIds, incorrectIds]) {
    const list = lists.get(kind)
    if (list)
      lists.set(
        kind,
        list.filter(id => !moved.has(id)),
      )
  }
  const target = right ? correctIds : incorrectIds
  target.set(kind, [...(target.get(kind) ?? []), ...cardIds])
}

export const newScoreData = (userId: string, appId: Id) =>
  ScoreData.create({ id: [userId, appId].join('_'), userId, appId })

/** Adds or subtracts right answers. `most` is the number of questions in each part of the exam. */
export function withCorrectCounts(
  score: ScoreData,
  listening: number,
  reading: number,
  most = Number.POSITIVE_INFINITY,
) {
  const within = (count: number) => Math.min(Math.max(count, 0), most)
  return ScoreData.copy(score, {
    listeningCorrect: within(score.listeningCorrect + listening),
    readingCorrect: within(score.readingCorrect + reading),
  })
}

/** The number of right answers in a test and its number of questions. */
export function testScore(marks: readonly string[], questions: number) {
  const count = (wanted: AnswerMark) => marks.filter(mark => mark === wanted).length
  const right = count('01') || count('11')
  if (questions <= 0) return { right, total: marks.length }
  const given = Math.max(marks.length, questions)
  return { right: Math.trunc((right * questions) / given), total: questions }
}

export const newScoreHistory = (userId: string, topicId: Id, parentId: Id, appId: Id) =>
  ScoreHistory.create({
    id: [userId, topicId, appId].join('_'),
    userId,
    topicId,
    parentId,
    appId,
  })

export type AnswerMark = '11' | '10' | '01' | '00'

export const answerMark = (isListening: boolean, isRight: boolean): AnswerMark =>
  `${isListening ? 1 : 0}${isRight ? 1 : 0}`

/** Adds marks, keeps as many of the latest as the test has questions, and counts the right ones. */
export function withAnswerMarks(
  history: ScoreHistory,
  marks: readonly AnswerMark[],
  most: number,
  now = Date.now(),
) {
  const all = [...history.answerHistories, ...marks]
  const answerHistories = all.slice(Math.max(all.length - most, 0))
  const count = (mark: AnswerMark) => answerHistories.filter(entry => entry === mark).length
  return ScoreHistory.copy(history, {
    answerHistories,
    listeningCorrect: count('11'),
    readingCorrect: count('01'),
    lastUpdate: now,
  })
}
