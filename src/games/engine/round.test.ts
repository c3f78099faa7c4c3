/*
 * Plays short rounds through the pure functions of the round module and checks order, marks,
 * points, percent and dots. Each call returns a new round, so a test must pass on the latest one:
 * answer first, then move on.
 */
import { expect, test } from 'vitest'
import { CardProgress } from '../../model/records'
import { card, seeded } from './fixtures'
import { practiceQuestion } from './questions'
import {
  answerQuestion,
  beginRound,
  donePercent,
  dropQuestion,
  lastResults,
  nextQuestion,
  type Round,
  totalPoints,
} from './round'

/**
 * The choice of the card's own spares it from borrowing, so no lenders are passed.
 */
const roundOf = (count: number, history: number[] = []) =>
  beginRound(
    Array.from({ length: count }, (_, index) =>
      practiceQuestion(
        card(index, { multiChoices: ['x'], progress: CardProgress.create({ history }) }),
        [],
        1,
        seeded(),
      ),
    ),
  )

test('wrong questions come again, after the others, until each was right', () => {
  let round: Round | undefined = roundOf(3)
  const asked: number[] = []
  // Keeps the answered round, since the final move returns undefined.
  let last = round
  for (const right of [true, false, true, false, true]) {
    asked.push(round!.index)
    last = answerQuestion(round!, right, [0], 5)
    round = nextQuestion(last)
  }
  // After the second miss only question 1 is open, so the search wraps round to it.
  expect(asked).toEqual([0, 1, 2, 1, 1])
  expect(round).toBeUndefined()
  expect(last.marks.map(mark => mark.state)).toEqual([2, 2, 2])
  expect(last.answers.map(answer => answer.points)).toEqual([3, -1, 3, -1, 3])
  // A mark keeps only its latest points: 3 + 3 + 3, though the answers add up to 7.
  expect(totalPoints(last.marks)).toBe(9)
  expect(last.marks.map(mark => mark.first?.right)).toEqual([true, false, true])
})

test('a question that the learner ignores does not come again', () => {
  const wrong = dropQuestion(answerQuestion(roundOf(2), false, [], 1))
  const last = answerQuestion(nextQuestion(wrong)!, true, [], 2)
  expect(nextQuestion(last)).toBeUndefined()
})

test('progress shows from the first learnt question on', () => {
  const round = roundOf(40)
  expect(donePercent(round)).toBe(0)
  // 1 of 40 is 2.5, cut to 2, then raised to the minimum of 3.
  expect(donePercent(answerQuestion(round, true, [], 1))).toBe(3)
})

test('the dots are the last five results, this game included', () => {
  const round = answerQuestion(roundOf(1, [0, 1, 1, 1, 0]), true, [], 1)
  // Six results exist, so the oldest, a 0, drops out.
  expect(lastResults(round)).toEqual([true, true, true, false, true])
})
