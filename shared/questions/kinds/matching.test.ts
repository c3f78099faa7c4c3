/*
 * Checks the grid game in two ways. The first tests give play and matching.judge fixed taps on a
 * grid whose layout is known; the later ones send whole decks through askCards to see whether a
 * grid is made at all and which cards get into it. Taps are positions in the tiles, so the first
 * group depends on gridOf, which undoes the shuffling.
 */
import { expect, test } from 'vitest'
import { askCards } from '../../../src/games/asking/ask'
import { card, deck } from '../../../src/games/testing/fixtures'
import type { Card } from '../../records'
import { matching, matchingQuestion } from './matching'
import { play } from './matching-grid'

/** A grid in which tiles 0 and 1 are a pair, 2 and 3, and so on. */
function gridOf(pairs: number, gameType = 6) {
  const question = matchingQuestion(
    Array.from({ length: pairs }, (_, id) => card(id)),
    gameType,
  )
  // The tiles come shuffled, and sorting by card puts partners side by side again. The ids are
  // compared as text, so this layout holds for up to ten pairs: "10" would come before "2".
  const tiles = [...question.tiles].sort((a, b) => a.cardId.localeCompare(b.cardId))
  return { ...question, tiles }
}

// Two pairs are four tiles and give 4 + 2 = 6 tries. Two taps on the same tile cost one try, which
// leaves 5; the six taps of the last rows use up all of them.
test.each<[string, number, number[], object]>([
  ['as many taps as tiles find all', 2, [0, 1, 3, 2], { triesLeft: 2, isOver: true }],
  ['a tap that takes back is free', 2, [0, 0], { triesLeft: 5, selected: undefined }],
  ['a wrong pair leaves nothing selected', 2, [0, 2], { triesLeft: 4, wrong: [0, 2] }],
  ['its tiles can be the next', 2, [0, 2, 2], { triesLeft: 3, wrong: [], selected: 2 }],
  ['the last try doesn’t end it', 2, [0, 2, 0, 2, 0, 2], { triesLeft: 0, isOver: false }],
  ['the next tap does', 2, [0, 2, 0, 2, 0, 2, 0], { isOver: true }],
])('%s', (_, pairs, taps, expected) => {
  expect(play(gridOf(pairs), taps)).toMatchObject(expected)
})

// Four pairs give 8 + 2 tries, and this game type adds 4.
test('the memory game gives a try more for each pair', () => {
  expect(play(gridOf(4, 16), []).triesLeft).toBe(14)
})

/** Eight tiles give ten tries. Tiles 0 and 1 belong to card 0. */
test.each<[string, number[], Record<string, boolean>]>([
  ['what was never tapped', [0, 1, 2, 4, 2, 4, 2, 4, 2, 4, 2], { 0: true, 1: false, 2: false }],
  ['the first tile of a wrong pair', [0, 2, 0, 2, 0, 2, 0, 2, 0, 2, 2], { 1: false }],
  ['a pair that is found later', [0, 2, 3, 2, 0, 1, 0, 4, 0, 4, 4], { 0: true, 1: true, 2: false }],
])('%s counts as it should in a grid that is lost', (_, taps, expected) => {
  // The eleventh tap finds no try left and marks its card as wrong, so judge has a verdict. Cards
  // that only opened a wrong pair are missing from the results.
  const { right, results } = matching.judge(gridOf(4), taps)!
  expect(right).toBe(false)
  expect(Object.fromEntries(results.map(({ card, right }) => [card.id, right]))).toEqual(expected)
})

const ask = (cards: Card[], more = {}) =>
  askCards(cards, 10, { ...deck(cards), gameTypes: [6], ...more })

// Cards 2 and 3 repeat "Answer 1", one on the back and one in capitals on the front. At 80 percent
// four pairs are wanted, and exactly four cards remain.
test('tiles that say the same never lie in one grid', () => {
  const cards = [1, 2, 3, 4, 5, 6].map(id => card(id))
  cards[1]!.backText = 'Answer 1'
  cards[2]!.frontText = 'ANSWER 1'
  const [question] = ask(cards, { percent: 80 })
  const ids = question?.kind === 'matching' && question.tiles.map(({ cardId }) => cardId).sort()
  expect(ids).toEqual(['1', '1', '4', '4', '5', '5', '6', '6'])
})

test('cards that are only heard make a grid, and no choices', () => {
  const heard = [1, 2, 3, 4, 5].map(id =>
    card(id, { frontText: '', frontSound: `${id}.mp3`, backText: '', backSound: `${id}b.mp3` }),
  )
  // Four tiles are two pairs, the smallest grid that make allows.
  expect(ask(heard)[0]).toMatchObject({ kind: 'matching', tiles: { length: 4 } })
  expect(ask(heard, { gameTypes: [3, 17] })[0]?.kind).toBe('flip')
})

test('a few cards, or cards from anywhere, make no grid', () => {
  const cards = [1, 2, 3, 4, 5].map(id => card(id))
  const kinds = (questions: { kind: string }[]) => new Set(questions.map(({ kind }) => kind))
  expect(kinds(ask(cards))).toContain('matching')
  // Four cards are one fewer than make needs.
  expect(kinds(ask(cards.slice(1)))).toEqual(new Set(['choice']))
  // Each card gets a list of its own, so in a mixed practice the asked card finds no partner.
  const others = cards.map((card, parentId) => ({ ...card, parentId: String(parentId) }))
  expect(kinds(ask(others, { isMixed: true }))).toEqual(new Set(['choice']))
})

test('answers that only fit among their choices make no grid, those of pairs do', () => {
  // The cards of both runs differ in their type alone, so the type decides whether their wrong
  // choices rule out a grid.
  const asked = (type: number) => {
    const cards = [1, 2, 3, 4, 5].map(id => card(id, { multiChoices: ['Wrong'], type }))
    return ask(cards)[0]?.kind
  }
  expect([0, 2].map(asked)).toEqual(['choice', 'matching'])
})
