/*
 * Checks the rules of a pairing between ann and bob, and the blank data of a new challenge. The
 * functions for states, answers and pairings change the object they are given and return nothing,
 * so each test builds its own and then looks at that same object.
 */
import { expect, test } from 'vitest'
import {
  isOver,
  newGameData,
  opponentIdOf,
  putCouple,
  removeAnswers,
  setPlayerState,
} from './challenges'
import { ChallengeCoupleInfo, ChallengeGame, QuizGameObject } from './records'

const newCouple = (id = 'c1') =>
  ChallengeCoupleInfo.create({ id, hostId: 'ann', competitorId: 'bob' })

test('a pairing is over when both players have finished', () => {
  const couple = newCouple()
  setPlayerState(couple, 'ann', 1)
  // Bob has no state yet, which counts as unfinished, just as state 0 would.
  expect(isOver(couple)).toBe(false)
  setPlayerState(couple, 'bob', 2)
  expect(isOver(couple)).toBe(true)
  expect([opponentIdOf(couple, 'ann'), opponentIdOf(couple, 'bob')]).toEqual(['bob', 'ann'])
})

test('only the answers of the player are removed', () => {
  const couple = newCouple()
  couple.answerResult.set(
    '7',
    new Map([
      ['ann', true],
      ['bob', false],
    ]),
  )
  removeAnswers(couple, 'ann')
  // Only the inner entry goes; card 7 keeps its map, so the lookup still finds one.
  expect([...couple.answerResult.get('7')!.keys()]).toEqual(['bob'])
})

test('a pairing takes the place of its older self', () => {
  const game = ChallengeGame.create({ challengeCouples: [newCouple(), newCouple('c2')] })
  const fresh = newCouple()
  putCouple(game, fresh)
  // The old c1 is filtered out and the new one appended, so c2 moves to the front.
  expect(game.challengeCouples.map(({ id }) => id)).toEqual(['c2', 'c1'])
  expect(game.challengeCouples[1]).toBe(fresh)
})

test('a new challenge has no answers', () => {
  const data = newGameData([QuizGameObject.create({ cardId: '7' })])
  expect([data.answerResult.get('7'), data.answerIndex.get('7')]).toEqual([false, -1])
})
