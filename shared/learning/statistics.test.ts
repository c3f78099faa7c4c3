import { expect, test } from 'vitest'
import { ScoreHistory } from '../records'
import {
  newCardUserStatistic,
  testScore,
  withAnswer,
  withAnswerMarks,
  withStatistics,
} from './statistics'

const none = newCardUserStatistic('u1', '7', '9')

test('a card is listed by its last answer alone, the latest one last', () => {
  const wrong = withAnswer(none, '12', 3, false)
  const right = withAnswer(withAnswer(wrong, '12', 3, true), '34', 3, true)
  const again = withAnswer(right, '12', 3, true)
  expect(again).toMatchObject({ id: 'u1_7_9', answerNum: 4, correctNum: 3, incorrectNum: 1 })
  expect(again.correctIds.get('3')).toEqual(['34', '12'])
  expect(again.incorrectIds.get('3')).toBeUndefined()
  expect(wrong.incorrectIds.get('3')).toEqual(['12'])
})

test('the counts of a game join the totals', () => {
  const total = withAnswer(withAnswer(none, '1', 2, true), '2', 2, true)
  const game = withAnswer(withAnswer(none, '2', 2, false), '3', 1, true)
  const sum = withStatistics(total, [game])
  expect(sum).toMatchObject({ answerNum: 4, correctNum: 3, incorrectNum: 1 })
  expect([...sum.correctIds]).toEqual([
    ['2', ['1']],
    ['1', ['3']],
  ])
  expect([...sum.incorrectIds]).toEqual([['2', ['2']]])
})

test('a test shows its right answers out of its questions, however often it was taken', () => {
  const marks = (right: number, all: number) =>
    Array.from({ length: all }, (_, index) => (index < right ? '01' : '00'))
  expect(testScore(marks(60, 200), 100)).toEqual({ right: 30, total: 100 })
  expect(testScore(marks(20, 50), 100)).toEqual({ right: 20, total: 100 })
  expect(testScore(['11', '10'], 0)).toEqual({ right: 1, total: 2 })
  expect(testScore([], 100)).toEqual({ right: 0, total: 100 })
})

test('a test remembers as many answers as it has questions', () => {
  const history = ScoreHistory.create({ answerHistories: ['11', '01', '10'] })
  const next = withAnswerMarks(history, ['11', '11'], 3, 5)
  expect(next).toMatchObject({
    answerHistories: ['10', '11', '11'],
    listeningCorrect: 2,
    readingCorrect: 0,
    lastUpdate: 5,
  })
  expect(withAnswerMarks(history, ['11'], 0).answerHistories).toEqual([])
})
