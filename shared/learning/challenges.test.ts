/*
 * Checks how a challenge between two players is decided and how its questions and answers survive
 * as JSON text. The outcome cases send the host's answers through `writeAnswers`, `finishCouple`
 * and `outcomeOf` in turn, so writing, parsing and scoring are tested together.
 */
import { expect, test } from 'vitest'
import { ChallengeCoupleInfo } from '../records'
import {
  answersOf,
  type ChallengeAnswer,
  finishCouple,
  outcomeOf,
  PlayerState,
  type Quiz,
  readGame,
  writeAnswers,
  writeGame,
} from './challenges'

const { done, outOfTime, playing, surrendered } = PlayerState

/**
 * Creates answers from their times in seconds: positive for right, negative for wrong, and 0 for no
 * answer.
 */
const answers = (...seconds: number[]) =>
  new Map<string, ChallengeAnswer>(
    seconds.flatMap((second, card) =>
      second ? [[`${card}`, { right: second > 0, time: Math.abs(second) * 1000, index: 0 }]] : [],
    ),
  )

const couple = (...host: number[]) =>
  ChallengeCoupleInfo.create({
    id: 'c1',
    hostId: 'ann',
    competitorId: 'bob',
    hostsAnswers: writeAnswers(new Map([['ann', answers(...host)]])),
  })

// After the name come the host's times, the competitor's state and times, the code, winner and
// crown, then optionally scores and total seconds, host first. In the first row the host takes
// card 0 with 2 against 3 and card 1 unopposed, the competitor card 2: scores 2 and 1, times 4 and
// 1.
test.each([
  ['more points win', [2, 2, -1], done, [3, 0, 1], 1, 'host', 'host', [2, 1], [4, 1]],
  ['also for who was challenged', [5, -1], done, [2, 3], 2, 'competitor', 'competitor', [0, 2]],
  ['then the time decides', [2, 9], done, [0, 3], 0, 'host', 'host', [1, 1], [2, 3]],
  ['nobody wins with the same time', [2, 9], done, [0, 2], 0, undefined, undefined, [1, 1]],
  ['of equal answers the challenged one counts', [2], done, [2], 2, 'competitor', 'competitor'],
  ['giving up loses', [2], surrendered, [], 4, 'host', 'host', undefined],
  ['not playing too', [2], playing, [], 4, 'host', 'host', undefined],
  ['out of time is no win, and no crown', [2], outOfTime, [], 5, 'host', undefined, [1, 0]],
] as const)('%s', (_, host, state, competitor, code, winner, crown, ...rest) => {
  const outcome = outcomeOf(finishCouple(couple(...host), state, answers(...competitor)))
  expect(outcome).toMatchObject({ code })
  expect([outcome.winner, outcome.crown]).toEqual([winner, crown])
  const [scores, times] = rest as [number[]?, number[]?]
  // A row ending in `undefined` demands that scores are missing, while a shorter row leaves them
  // unchecked.
  if (rest.length) expect(outcome.scores && Object.values(outcome.scores)).toEqual(scores)
  if (times) expect(Object.values(outcome.times)).toEqual(times.map(second => second * 1000))
})

const quiz = (id: number): Quiz => ({
  id,
  parentId: 1,
  topicId: 2,
  topicName: 'Challenge',
  questionText: `question ${id}`,
  hint: '',
  level: 0,
  questionImage: '',
  questionSound: '',
  answers: [
    { a: 'yes', i: 0 },
    { a: 'no', i: 1 },
  ],
  correctIndex: 0,
})

test('a game comes back as it was sent, without the questions that are damaged', () => {
  // The largest safe integer; `toNumber` would turn a higher id into -1.
  const large = 2 ** 53 - 1
  const game = { quizzes: [quiz(0), quiz(large)], answers: answers(2.35) }
  const sent = writeGame(game)
  expect(Object.keys(JSON.parse(sent))).toEqual([
    'gameObjects',
    'answerResult',
    'answerTime',
    'answerIndex',
  ])
  // The unanswered question is written as -1, which `readGame` drops, so the answers come back
  // equal.
  expect(JSON.parse(sent).answerTime).toEqual({ 0: 2350, [large]: -1 })
  expect(readGame(sent)).toEqual(game)
  const damaged = { ...JSON.parse(sent), gameObjects: [null, {}, quiz(3)] }
  expect(readGame(JSON.stringify(damaged))?.quizzes).toEqual([quiz(3)])
  expect(['', 'null', '{"gameObjects":[]}'].map(readGame)).toEqual([
    undefined,
    undefined,
    undefined,
  ])
})

test('nobody gets answers by a name that objects have', () => {
  // Parsed objects inherit `constructor`, but `answersOf` looks up own keys only, and without a
  // time no answer is added.
  expect(answersOf(couple(1), 'constructor').size).toBe(0)
  expect(answersOf(couple(1), 'ann').size).toBe(1)
})
