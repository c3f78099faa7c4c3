/*
 * Checks which questions a game gets from the loaded cards: how many, of what kind and in what
 * order. The loading functions of practice are replaced by mocks that return fixture cards, so
 * nothing is fetched, and tests that need other cards replace loadCards again before they prepare
 * a game. Seeded random numbers keep the shuffling repeatable.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { practice } from '../data/study/practice'
import { newUserSetting } from '../model/learning/settings'
import { card, seeded } from './engine/fixtures'
import { prepareGame, prepareShared } from './prepare'

const passage = card(50, { hasChild: 1, childCards: [card(51)] })
/**
 * The passage comes first, then cards 0 to 11. The odd ones pass 1 as third argument and the even
 * ones undefined, since 0 || undefined is undefined.
 */
const cards = [
  passage,
  ...Array.from({ length: 12 }, (_, index) => card(index, {}, index % 2 || undefined)),
]

beforeEach(() => {
  // Without the passage, which would otherwise take up a practice alone. The mock returns all
  // twelve cards whatever number is requested.
  vi.spyOn(practice, 'loadCards').mockResolvedValue(cards.slice(1))
  vi.spyOn(practice, 'loadLenders').mockResolvedValue(new Map([['10', cards]]))
})

const prepare = (mode: 'practice' | 'study', numberQuestion: number) =>
  prepareGame(
    { mode, source: 'TOPIC' },
    { ...newUserSetting('u', false), numberQuestion, gameTypes: [3] },
    seeded(),
  )

test('a practice has as many questions as the learner wants, new ones first', async () => {
  const questions = await prepare('practice', 5)
  expect(questions.map(question => question.kind)).toEqual(Array(5).fill('choice'))
  expect(questions.every(question => !question.card.progress)).toBe(true)
  // A setting of 0 falls back to 10 questions, and 25 can give no more than the twelve cards there
  // are.
  expect(await prepare('practice', 0)).toHaveLength(10)
  const all = (await prepare('practice', 25)).map(question => question.card.id)
  expect(new Set(all).size).toBe(12)
})

test('a passage is a practice of its own, and one card among others to study', async () => {
  vi.spyOn(practice, 'loadCards').mockResolvedValue(cards)
  expect(await prepare('practice', 5)).toMatchObject([{ kind: 'passage' }])
  const questions = await prepare('study', 5)
  expect(questions[0]).toMatchObject({ kind: 'flip', card: { id: '50' } })
})

test('studying goes on with the cards that were not studied yet, then with the first ones', async () => {
  const pile = new Map([[2, Array.from({ length: 12 }, (_, id) => String(id))]])
  vi.spyOn(practice, 'loadCards').mockImplementation(async ({ cardIds }) =>
    cards.filter(({ id }) => cardIds?.get(2)?.includes(id!)),
  )
  const studied: string[] = []
  for (let game = 0; game < 3; game++) {
    // The same studied array is passed each time and grows after every game.
    const questions = await prepareGame(
      { mode: 'study', source: 'SELECTED_CARDS', cardIds: pile, studied },
      { ...newUserSetting('u', false), numberQuestion: 5 },
      seeded(),
    )
    studied.push(...questions.map(({ card }) => card.id!))
  }
  expect(new Set(studied.slice(0, 12)).size).toBe(12)
  // Three games of five need 15 cards from a pile of 12, so the last three must be the first three
  // again.
  expect(studied.slice(12)).toEqual(studied.slice(0, 3))
})

test.each([
  ['matching', 6, [0, 1, 2], { kind: 'matching', gameType: 6, tiles: { length: 6 } }],
  ['memory', 16, [0, 1], { kind: 'matching', gameType: 16, tiles: { length: 4 } }],
  ['a single card in place of a grid', 6, [1], { kind: 'choice' }],
  ['a passage, which is no pair', 16, [50, 2], { kind: 'passage' }],
])('a link opens %s', async (_, gameType, ids, expected) => {
  // The cards keep the order of the ids. In a grid each card takes two tiles, so three cards give
  // six and two give four.
  const linked = ids.map(id => cards.find(card => card.id === String(id))!)
  vi.spyOn(practice, 'loadCards').mockResolvedValue(linked)
  expect(await prepareShared(new Map(), gameType)).toMatchObject(expected)
})
