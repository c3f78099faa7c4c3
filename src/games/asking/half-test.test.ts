import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { readFiles } from '../../../content/files/files'
import { packAll } from '../../../content/packing/app-files'
import { newUuid } from '../../../shared/basics/uuid'
import { listening } from '../../../shared/editions/listening'
import { cardsOf } from '../../../shared/questions/parts/question'
import type { Topic } from '../../../shared/records'
import type { GameOptions } from '../../core/places'
import { beginAsGuest } from '../../core/session'
import { settings, useSettings } from '../../core/settings'
import { loadRootTopics } from '../../data/content/topics'
import { practice } from '../../data/study/practice'
import { useDatabases } from '../../data/sync/databases'
import { useEdition } from '../../data/testing/edition'
import { network } from '../../device/network'
import { openMemoryDatabases } from '../../storage/memory'
import { logOf } from '../playing/record'
import { answerQuestion, beginRound, nextQuestion } from '../playing/round'
import { findTopics } from './find-topics'
import { gameOf } from './next-game'
import { nextOfExam } from './next-topic'
import { prepareGame } from './prepare'
import { loadToday } from './today'

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 9, 18) })
  vi.spyOn(network, 'isOnline', 'get').mockReturnValue(false)
  onTestFinished(useEdition(listening))
  useSettings()
  useDatabases(await openMemoryDatabases(packAll(readFiles(`content/${listening.contentFolder}`))))
  beginAsGuest('guest')
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/** Answers the first questions of a game, and leaves it. Returns the ids of all its questions, in order. */
async function answer(game: GameOptions, count: number) {
  const questions = await prepareGame(game, settings())
  let round = beginRound(questions, true)
  for (let answered = 0; answered < count; answered++) {
    vi.setSystemTime(Date.now() + 5000)
    const cards = cardsOf(round.states[round.index]!.question)
    const results = cards.map(card => ({ card, right: true, skill: '-100' }))
    round = answerQuestion(round, { right: true, results }, undefined, Date.now())
    round = nextQuestion(round) ?? round
  }
  await practice.record(logOf(newUuid(), game, round.answers))
  return questions.map(({ card }) => card.id!)
}

async function bigGame() {
  const roots = await loadRootTopics()
  const today = await loadToday()
  return (await gameOf(roots[0]!, today, await nextOfExam(roots, today)))!
}
const gameIn = (test: Topic): GameOptions => ({
  mode: 'practice',
  source: 'TOPIC',
  topic: test,
  topics: [test],
})

test('a test that was left goes on with its next question, and when it is done, begins anew', async () => {
  const tests = findTopics(await loadRootTopics(), '').filter(({ topic }) => topic.examCardNum > 0)
  const { topic } = tests.find(({ topic }) => topic.totalCardNum > 10)!
  const game = gameIn(topic)
  const all = await answer(game, 6)
  expect(all).toHaveLength(topic.totalCardNum)
  const chosen = { ...game, cardIds: new Map([[topic.database, all]]) }
  expect(await prepareGame(chosen, settings()), 'those of a box').toHaveLength(all.length)

  for (const round of ['the first time', 'again']) {
    const next = await bigGame()
    expect(next.topics![0]!.id, round).toBe(topic.id)
    expect(await answer(next, 2), round).toEqual(all.slice(6))
    expect(await answer(game, all.length - 8), round).toEqual(all.slice(8))
    expect((await bigGame()).topics?.[0]?.id, round).not.toBe(topic.id)
    expect(await answer(game, 6), round).toEqual(all)
  }
})
