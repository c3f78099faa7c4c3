/*
 * Checks how a round of questions moves on, counts and scores, with no screen and nothing stored.
 * Fixture cards become a round through askCards and beginRound; answerQuestion then returns a new
 * round, and nextQuestion leads on from it or returns undefined at the end. No call changes the
 * round it is given, so each test must carry on with the returned one.
 */
import { expect, test } from 'vitest'
import { cardsOf } from '../../../shared/questions/parts/question'
import { CardProgress } from '../../../shared/records'
import { GameType } from '../../../shared/records/codes'
import { askCards } from '../asking/ask'
import { card, deck } from '../testing/fixtures'
import {
  answerQuestion,
  askedCount,
  beginRound,
  donePercent,
  dropQuestion,
  endsPass,
  firstResults,
  lastResults,
  nextQuestion,
  playedCards,
  type Round,
  totalPoints,
} from './round'

const roundOf = (count: number, history: number[] = []) => {
  const progress = CardProgress.create({ history })
  const cards = Array.from({ length: count }, (_, id) =>
    card(id, { multiChoices: ['x'], progress }),
  )
  return beginRound(askCards(cards, count, deck()))
}

/** Answers the current question. */
function answer(round: Round, right: boolean) {
  // The verdict is handed over ready-made, so the question kind's own judging plays no part here.
  const { card } = round.states[round.index]!.question
  return answerQuestion(round, { right, results: [{ card, right, skill: '-100' }] }, [0], 5)
}

test('wrong questions come again, after the others, until each was right', () => {
  let round: Round | undefined = roundOf(3)
  const asked: number[] = []
  const counts: number[] = []
  let last = round
  // After 0, 1 and 2 only question 1 is unfinished. nextQuestion tries as many steps as there are
  // questions, so its third step comes back to question 1 itself.
  for (const right of [true, false, true, false, true]) {
    asked.push(round!.index)
    counts.push(askedCount(round!))
    last = answer(round!, right)
    round = nextQuestion(last)
  }
  expect(asked).toEqual([0, 1, 2, 1, 1])
  expect(counts).toEqual([1, 2, 3, 3, 3])
  expect(round).toBeUndefined()
  expect(last.states.map(({ right }) => right)).toEqual([true, true, true])
  expect(last.answers.map(answer => answer.points)).toEqual([3, -1, 3, -1, 3])
  // A later answer replaces the points of its question, so both -1 entries stay in the answers but
  // not in this sum: 3 + 3 + 3.
  expect(totalPoints(last.states)).toBe(9)
  expect(firstResults(last.states)).toEqual([true, false, true])
})

test('a game is played again with each of its cards once, without ignored ones', () => {
  const cards = Array.from({ length: 5 }, (_, id) => card(id))
  // With five cards in pairs, the last question borrows one from the others.
  const questions = askCards(cards, 5, { ...deck(), gameTypes: [GameType.matching] })
  expect(questions.flatMap(cardsOf)).toHaveLength(6)
  expect(playedCards(beginRound(questions))).toEqual(cards)
  // Dropping the first question takes out cards 0 and 1, but the last question borrowed card 0,
  // which therefore stays and comes last.
  expect(playedCards(dropQuestion(beginRound(questions)))).toEqual([...cards.slice(2), cards[0]])
})

test('the result counts questions: several pairs are one, and a passage counts by its own', () => {
  const [a, b, text, c, d] = [1, 2, 3, 4, 5].map(id => card(id))
  const result = (card = a!, right = true) => ({ card, right, skill: '0' })
  const part = (card = a!, right = true) => ({ ...result(card, right), isPart: true as const })
  let round = roundOf(3)
  for (const [right, results] of [
    [true, [result(a), result(b)]],
    [false, [result(b), result(a, false)]],
    [false, [result(text, false), part(c), part(d, false)]],
  ] as const) {
    round = answerQuestion(round, { right, results }, undefined, 5)
    round = nextQuestion(round)!
  }
  // The passage gives the last two entries; its own false result has no isPart and is left out.
  expect(firstResults(round.states)).toEqual([true, false, true, false])
})

test('a pass ends with the last question, if more than half were shown since the one before', () => {
  const round = { ...roundOf(6), index: 5 }
  // For six questions the limit is trunc(7 / 2) = 3, and the count must be above it.
  expect([3, 4].map(count => endsPass(round, count))).toEqual([false, true])
  expect(endsPass({ ...round, index: 4 }, 6)).toBe(false)
  expect(
    endsPass(
      beginRound(
        round.states.map(each => each.question),
        true,
      ),
      6,
    ),
  ).toBe(false)
})

test('a question that the learner ignores does not come again', () => {
  const wrong = dropQuestion(answer(roundOf(2), false))
  const last = answer(nextQuestion(wrong)!, true)
  expect(nextQuestion(last)).toBeUndefined()
})

test('progress shows from the first learnt question on', () => {
  const round = roundOf(40)
  expect(donePercent(round)).toBe(0)
  // One of 40 is 2.5 percent, cut to 2 and then raised to the minimum of 3.
  expect(donePercent(answer(round, true))).toBe(3)
})

test('the dots are the last five results, this game included', () => {
  const round = answer(roundOf(1, [0, 1, 1, 1, 0]), true)
  expect(lastResults(round)).toEqual([true, true, true, false, true])
})
