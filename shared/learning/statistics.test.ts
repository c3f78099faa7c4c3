/*
 * Checks how single answers and whole games are added to statistics: the counts add up, while each
 * card stays in just one list, by its last answer.
 */
import { expect, test } from 'vitest'
import { newCardUserStatistic, withAnswer, withStatistics } from './statistics'

const none = newCardUserStatistic('u1', '7', '9')

test('a card is listed by its last answer alone, the latest one last', () => {
  const wrong = withAnswer(none, '12', 3, false)
  const right = withAnswer(withAnswer(wrong, '12', 3, true), '34', 3, true)
  const again = withAnswer(right, '12', 3, true)
  expect(again).toMatchObject({ id: 'u1_7_9', answerNum: 4, correctNum: 3, incorrectNum: 1 })
  // Card 12 was right before card 34, but its newer answer moves it to the end.
  expect(again.correctIds.get('3')).toEqual(['34', '12'])
  expect(again.incorrectIds.get('3')).toBeUndefined()
  expect(wrong.incorrectIds.get('3')).toEqual(['12'])
})

test('the counts of a game join the totals', () => {
  const total = withAnswer(withAnswer(none, '1', 2, true), '2', 2, true)
  const game = withAnswer(withAnswer(none, '2', 2, false), '3', 1, true)
  const sum = withStatistics(total, [game])
  expect(sum).toMatchObject({ answerNum: 4, correctNum: 3, incorrectNum: 1 })
  // Card 2 was right in the total and wrong in the game, so it changes lists.
  expect([...sum.correctIds]).toEqual([
    ['2', ['1']],
    ['1', ['3']],
  ])
  expect([...sum.incorrectIds]).toEqual([['2', ['2']]])
})
