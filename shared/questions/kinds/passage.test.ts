/*
 * Checks how a passage puts its questions in order, adds up their verdicts and decides when it is
 * finished. The passages are cards with child cards, and the responses list one entry for each
 * question in the order of the parts, not of the arguments.
 */
import { expect, test } from 'vitest'
import { card, deck } from '../../../src/games/testing/fixtures'
import { isPlayable } from '../parts/playable'
import { type PassageQuestion, passage } from './passage'

const game = { ...deck(), cards: [], waiting: [] }
const typed = (id: number, answer: string) => card(id, { backText: answer, orderIndex: id })
/**
 * Index 0 puts it before the typed questions even when it is passed last.
 */
const choice = card(9, { orderIndex: 0, multiChoices: ['x'] })

const make = (...childCards: ReturnType<typeof card>[]) =>
  passage.make(card(1, { hasChild: 1, childCards }), game)

/**
 * Looks up where the right choice ended up instead of relying on a fixed place.
 */
const rightChoice = ({ parts: [part] }: PassageQuestion) =>
  part?.kind === 'choice' ? [part.choices.findIndex(({ right }) => right)] : []

test('four of five right answers pass', () => {
  const question = make(...[1, 2, 3, 4, 5].map(id => typed(id, 'yes')))!
  const judge = (answers: string[]) =>
    passage.judge(question, { parts: answers.map(text => ({ text, isSent: true })) })
  // Four of five are 80 percent, which is just enough; three are 60.
  expect(judge(['yes', 'no', 'yes', 'yes', 'yes'])).toMatchObject({ right: true, points: 4 })
  expect(judge(['yes', 'no', 'yes', 'no', 'yes'])).toMatchObject({ right: false, points: 3 })
  // The fifth response is missing and the passage wasn't sent, so it stays open.
  expect(judge(['yes', 'no', 'yes', 'yes'])).toBeUndefined()
})

test('what was typed but not sent counts when the passage is sent', () => {
  const question = make(typed(2, 'Tom &amp; Ann'), typed(3, 'yes'), choice)!
  expect(question.parts.map(part => part.card.id)).toEqual(['9', '2', '3'])
  const response = { parts: [rightChoice(question), { text: 'tom & ann' }] }
  expect(passage.judge(question, response)).toBeUndefined()
  // finish sends the passage, and with it the typed text. The third question has no response and
  // counts as wrong, so two of three, 66 percent, fail the passage as well.
  const { results } = passage.judge(question, passage.finish!(response))!
  expect(results.map(({ card, right }) => [card.id, right])).toEqual([
    ['1', false],
    ['9', true],
    ['2', true],
    ['3', false],
  ])
})

test('a passage without questions is not asked', () => {
  expect(make()).toBeUndefined()
  expect(isPlayable(card(1, { hasChild: 1 }))).toBe(false)
  expect(isPlayable(card(1, { hasChild: 1, childCards: [choice] }))).toBe(true)
})
