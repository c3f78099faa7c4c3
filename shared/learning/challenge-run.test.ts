/*
 * Plays challenges of three questions against a made-up clock. Each call gets a run and a time and
 * returns a new run or a view of it, so a test can jump ahead as if the app had been closed. Runs
 * made by `received` also carry the opponent's answers, which can end a question early and decide
 * who gets the point.
 */
import { expect, test } from 'vitest'
import {
  answerQuiz,
  type ChallengeRun,
  couplesOf,
  isLeft,
  isPlayed,
  proceed,
  scoresOf,
  seenOpponentsAnswer,
  shownQuiz,
} from './challenge-run'

/**
 * Times are written as seconds after the first question appeared.
 */
const begin = 1_000_000
const at = (seconds: number) => begin + seconds * 1000

const run = (more: Partial<ChallengeRun> = {}): ChallengeRun => ({
  id: 'd',
  userId: 'bob',
  appId: '1',
  timePerQuestion: 20,
  rivals: {},
  turns: [],
  players: [
    ['ann', 'Ann'],
    ['bob', 'Bob'],
  ],
  quizzes: [7, 8, 9].map(id => ({
    id,
    parentId: 0,
    topicId: 0,
    topicName: '',
    questionText: '',
    hint: '',
    level: 0,
    questionImage: '',
    questionSound: '',
    answers: [],
    correctIndex: 0,
  })),
  since: begin,
  ...more,
})

const received = (rivals: ChallengeRun['rivals']) =>
  run({ received: { coupleId: 'c', gameId: '5' }, rivals })

test('the time goes on while the app is closed', () => {
  // The answer after 4 seconds puts the next question at 5. It ends at 25, and the third appears
  // at 26.
  const answered = answerQuiz(run(), { right: true, index: 0 }, at(4))
  // One second of pause, and twenty for the question that was skipped while the app was closed.
  const later = proceed(answered, at(26))
  expect(later.turns).toEqual([{ right: true, index: 0, time: 4000 }, null])
  expect(shownQuiz(later, at(26))).toEqual({ index: 2, isOpen: true })
  expect(isPlayed(proceed(later, at(60)))).toBe(true)
  // Without a limit the question stays open, however late it is.
  expect(proceed(run({ timePerQuestion: -1 }), at(1e6)).turns).toEqual([])
})

test('a new challenge whose time went on for several questions was left', () => {
  const answered = answerQuiz(run(), { right: true, index: 0 }, at(4))
  // The second question ends after 25 seconds, the third after 46.
  const asked = [at(24), at(30), at(60)]
  // At 30 one question has run out, which can happen to somebody who is playing. At 60 two have
  // run out at once.
  expect(asked.map(now => isLeft(answered, now, true))).toEqual([false, false, true])
  const last = proceed(answered, at(30))
  // Just the last question ran out here, so it depends on whether somebody is playing.
  expect([isLeft(last, at(50), true), isLeft(last, at(50))]).toEqual([false, true])
  expect(isLeft(received({}), at(300), true)).toBe(false)
  // Somebody was there, or the screen just stayed on.
  const [idle, played] = [
    [null, null, null],
    [null, { right: false, index: 1, time: 9 }, null],
  ]
  expect([idle, played].map(turns => isLeft(run({ turns }), at(1), true))).toEqual([true, false])
})

test('a clock that was set back gives no more than the whole time', () => {
  // The question starts again at the new time; otherwise it would stay open for an extra hour.
  expect(proceed(run(), at(-3600)).since).toBe(at(-3600))
})

test('whoever is right first gets the point', () => {
  const answer = (right: boolean, seconds: number) => ({ right, time: seconds * 1000, index: 1 })
  // The opponent is right after 4 seconds, wrong after 2, and right after 4.
  const start = received({ 7: answer(true, 4), 8: answer(false, 2), 9: answer(true, 4) })
  const first = proceed(start, at(5))
  expect([first.turns, scoresOf(first)]).toEqual([[null], { opponent: 1, own: 0 }])
  // The next question starts two seconds after the opponent's answer.
  const second = answerQuiz(first, { right: true, index: 0 }, at(9))
  // Bob took 3 seconds, from 6 to 9, so the opponent's answer after 2 came earlier and may be
  // seen.
  expect(seenOpponentsAnswer(second, 1, at(9))).toMatchObject({ right: false })
  const third = answerQuiz(second, { right: false, index: 0 }, at(12))
  // Bob's wrong answer after 1 second came first, but a right answer of the opponent is shown
  // after a wrong one.
  expect(seenOpponentsAnswer(third, 2, at(12))).toMatchObject({ right: true })
  expect(scoresOf(third)).toEqual({ opponent: 2, own: 1 })
  const [couple] = couplesOf(third)
  expect([couple?.status, couple?.scores.get('ann'), couple?.scores.get('bob')]).toEqual([1, 2, 1])
  // Giving up discards Bob's own answers, and with them his point.
  expect(couplesOf({ ...third, surrendered: true })[0]?.scores.get('bob')).toBe(0)
})
