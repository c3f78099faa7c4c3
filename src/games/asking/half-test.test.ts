/*
 * Checks how tests that were left, finished, reviewed or partly ignored decide what the big button
 * offers next. The tests run offline on the real listening content in memory, with a clock that
 * they set themselves. `answer` plays some questions through `RunningGame`, whose stored answers
 * are then read by `loadToday`, `nextOfExam` or `nextTest`. The order of calls matters, as each
 * choice depends on all that was answered before it.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { readFiles } from '../../../content/files/files'
import { packAll } from '../../../content/packing/app-files'
import { toFirstContent } from '../../../content/packing/first-content'
import { toRecords } from '../../../content/packing/topic-records'
import { readContent } from '../../../content/reading/content'
import { newUuid } from '../../../shared/basics/uuid'
import { listening } from '../../../shared/editions/listening'
import type { Question } from '../../../shared/questions/kinds/kinds'
import type { Topic } from '../../../shared/records'
import type { GameOptions } from '../../core/places'
import { beginAsGuest } from '../../core/session'
import { settings, useSettings } from '../../core/settings'
import { useFirstContent } from '../../data/content/first'
import { cardParentIds, loadRootTopics, loadTopics } from '../../data/content/topics'
import { learner } from '../../data/learner/learner'
import { practice } from '../../data/study/practice'
import { useDatabases } from '../../data/sync/databases'
import { useEdition } from '../../data/testing/edition'
import { network } from '../../device/network'
import { openMemoryDatabases } from '../../storage/memory'
import { openEarly } from '../../storage/testing/early'
import { logOf } from '../playing/record'
import { beginRound, currentState, finishRound, respond } from '../playing/round'
import { RunningGame } from '../playing/running-game'
import { findTopics } from './find-topics'
import { gameOf } from './next-game'
import { nextOfExam, nextTest } from './next-test'
import { isTest } from './options'
import { prepareGame } from './prepare'
import { loadToday } from './today'
import { testsIn } from './topics-inside'

beforeEach(async () => {
  // Only `Date` is faked. Real timers and promises go on, so awaited database work isn't held up.
  // Months count from 0, so this is the evening of 9 March.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 9, 18) })
  vi.spyOn(network, 'isOnline', 'get').mockReturnValue(false)
  // `useEdition` returns its own undo, which runs when the test is over. The edition is set before
  // the settings, the databases and the guest are.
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
  const screen = new AbortController()
  const running = new RunningGame(game, screen.signal)
  await running.startNew(() => prepareGame(game, settings()), isTest(game))
  for (let answered = 0; answered < count; answered++) {
    // Five seconds pass before each answer, so no two answers of a game have the same time.
    vi.setSystemTime(Date.now() + 5000)
    const { question } = currentState(running.round!)
    // A passage takes one list of choices for each of its parts, any other question a single list.
    running.respond(
      question.kind === 'passage' ? { parts: question.parts.map(pick) } : pick(question),
    )
    running.next()
  }
  // With a count of 0 the loop is skipped, and the game is opened and ended without an answer. The
  // end is awaited, since callers read what was stored right afterwards.
  await running.end()
  screen.abort()
  // The states include the questions that were not reached, so the result is as long as the game
  // and not as `count`.
  return running.round!.states.map(({ question }) => question.card.id!)
}

/** The right choices. */
const pick = (question: Question) =>
  question.kind === 'choice' ? question.choices.flatMap(({ right }, at) => (right ? at : [])) : []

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
  // Empty search words leave nothing to match, which every topic fulfils, so this lists them all
  // before the filter.
  const tests = findTopics(await loadRootTopics(), '').filter(({ topic }) => topic.examCardNum > 0)
  // The steps below answer 6 questions, then 2, then the rest, so the test needs more than 8.
  const { topic } = tests.find(({ topic }) => topic.totalCardNum > 10)!
  const game = gameIn(topic)
  const all = await answer(game, 6)
  expect(all).toHaveLength(topic.totalCardNum)
  // Cards that are named explicitly are all asked, although six of them have just been answered in
  // this test.
  const chosen = { ...game, cardIds: new Map([[topic.database, all]]) }
  expect(await prepareGame(chosen, settings()), 'those of a box').toHaveLength(all.length)

  // After 6 answers the game has the questions from index 6 on. Two more leave those from index 8
  // on, and answering these ends the test, so the button offers another one.
  for (const round of ['the first time', 'again']) {
    const next = await bigGame()
    expect(next.topics![0]!.id, round).toBe(topic.id)
    expect(await answer(next, 2), round).toEqual(all.slice(6))
    expect(await answer(game, all.length - 8), round).toEqual(all.slice(8))
    expect((await bigGame()).topics?.[0]?.id, round).not.toBe(topic.id)
    // The finished test starts from its first question. These six answers bring back the state
    // before the loop, so the second round can check the same steps.
    expect(await answer(game, 6), round).toEqual(all)
  }
})

test('a test goes on, of which only a question of the first text was answered', async () => {
  const tests = testsIn(await loadRootTopics())
  // More exam questions than cards means that at least one card holds several questions, as a text
  // does.
  const { topic } = tests.findLast(({ topic }) => topic.examCardNum > topic.totalCardNum)!
  const game = gameIn(topic)
  const questions = await prepareGame(game, settings())
  // Answers just one question of the first text and ends the round there. `answer` can't do this,
  // as it fills in all parts of a passage, so the log is recorded by hand.
  const left = finishRound(respond(beginRound(questions, true), { parts: [[0]] }, Date.now()))
  expect(left.answers).toHaveLength(1)
  await practice.record(logOf(newUuid(), game, left.answers))
  const next = await bigGame()
  expect(next.topics![0]!.name).toBe(topic.name)
  // The text that was answered in part counts as still open: the game is as long as one that was
  // never begun.
  expect(await prepareGame(next, settings())).toHaveLength(questions.length)
})

test('on a first visit, tests begin and go on before SQLite is here', async () => {
  const files = readFiles(`content/${listening.contentFolder}`)
  useFirstContent(toFirstContent(toRecords(readContent(files), files)))
  onTestFinished(() => useFirstContent())
  // The promise for the real databases never settles, so a step that waits for them would hang
  // until the test times out.
  useDatabases(openEarly(), new Promise(() => {}))
  const [one, other] = testsIn(await loadRootTopics())
  await answer(gameIn(one!.topic), 2)
  expect(await prepareGame(gameIn(other!.topic), settings())).toHaveLength(6)
  // Two of the first test's questions are answered, which leaves four. The other test was only
  // prepared, and doesn't count as begun.
  expect((await bigGame()).cards).toHaveLength(4)
})

test('three whole tests are the work of a day, also short ones', async () => {
  const tests = testsIn(await loadRootTopics())
  const short = tests.filter(({ topic }) => topic.totalCardNum === 6)
  // The first short test is played once more to make up the number. As the day is checked before
  // each test, it must turn to done with the last one and not earlier.
  for (const { folders, topic } of [...short, short[0]!]) {
    expect((await loadToday()).isDone).toBe(false)
    // The game is opened from the folder around the test, while `topics` still names the test
    // itself.
    await answer({ ...gameIn(topic), topic: folders.at(-1) }, topic.totalCardNum)
  }
  expect((await loadToday()).isDone).toBe(true)
})

/** The ids of two parts of tests, and what answers one of them whole on a day of March. */
async function twoTests() {
  const [one, other] = findTopics(await loadRootTopics(), '').flatMap(({ topic }) =>
    topic.examCardNum > 0 && topic.totalCardNum > 10 ? topic : [],
  )
  const answerWhole = (test: Topic, day: number) => {
    vi.setSystemTime(new Date(2026, 2, day, 18))
    return answer(gameIn(test), test.totalCardNum)
  }
  return { one: one!, other: other!, answerWhole }
}

test('reviews are no test, also if most of them are about the one that comes next', async () => {
  const { one, answerWhole } = await twoTests()
  await answerWhole(one, 9)
  vi.setSystemTime(new Date(2026, 3, 9, 18))
  // The month that has passed is not enough to rely on, so the two values that call for reviews
  // are set by hand.
  const today = { ...(await loadToday()), due: 31, isTimeForPassage: false }
  const next = await nextTest(await loadTopics([one.id!]), today)
  expect(next).toMatchObject({ topic: { id: one.id }, isAlone: true })
  const game = (await gameOf(one, today, next))!
  expect(game.cards).toHaveLength(10)
  expect(isTest(game)).toBe(false)
})

test('a finished test that was only opened stays finished, also when its questions are reviewed', async () => {
  const { one, other, answerWhole } = await twoTests()
  const [id] = await answerWhole(one, 9)
  vi.setSystemTime(new Date(2026, 2, 10, 18))
  // Opens the test without an answer. Together with the single review from the calendar below,
  // this must not make it look like a test that was begun again.
  await answer(gameIn(one), 0)
  const cardIds = new Map([[one.database, [id!]]])
  await answer({ mode: 'practice', source: 'CALENDAR', cardIds }, 1)
  const next = await nextTest(await loadTopics([one.id!, other.id!]))
  expect(next).toMatchObject({ topic: { id: other.id } })
})

test('a test is not asked again and again because one of its questions is ignored', async () => {
  const { one, other, answerWhole } = await twoTests()
  const nextId = async () => (await nextTest(await loadTopics([one.id!, other.id!])))?.topic.id
  const [first] = await answerWhole(one, 9)
  await learner().boxes.toggle('ignored', first!, cardParentIds(one)[0]!, one.database)
  await answerWhole(other, 12)
  // The first test was answered on the 9th and the other on the 12th, so the older one is next.
  // Once it is repeated on the 15th, the turn passes to the other, although the ignored question
  // is still ignored.
  expect(await nextId()).toBe(one.id)
  await answerWhole(one, 15)
  expect(await nextId()).toBe(other.id)
})
