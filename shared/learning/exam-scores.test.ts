import { afterEach, beforeEach, expect, test } from 'vitest'
import { EditionConfig } from '../editions/config'
import { listening } from '../editions/listening'
import { scoreAfter, type TestAnswers } from './exam-scores'

const before = { ...EditionConfig }
beforeEach(() => void Object.assign(EditionConfig, listening))
afterEach(() => void Object.assign(EditionConfig, before))

/** A test of this part of the exam, with so many right answers, some of them from before. */
const taken = (folderId: string, right: number, more: Partial<TestAnswers> = {}): TestAnswers => ({
  folderId,
  right,
  isListening: true,
  questions: 50,
  examQuestions: 50,
  early: 0,
  ...more,
})

test.each([
  { what: 'each right answer counts once', tests: [taken('1', 40), taken('2', 30)], right: 70 },
  { what: 'another test that goes worse', tests: [taken('1', 40), taken('1', 10)], right: 40 },
  { what: 'another test that goes better', tests: [taken('1', 40), taken('1', 45)], right: 45 },
  { what: 'a short test', tests: [taken('1', 5, { questions: 10 })], right: 25 },
  { what: 'a test that has grown since', tests: [taken('1', 20, { early: 20 })], right: 30 },
  {
    what: 'more than there are',
    tests: [taken('1', 50, { early: 50 }), taken('2', 50, { early: 50 })],
    right: 100,
  },
])('the exam score follows from the first answers: $what', ({ tests, right }) => {
  expect(scoreAfter(tests, listening.appId)).toMatchObject({
    listeningCorrect: right,
    readingCorrect: 0,
    score: Math.min(10 + 5 * right, 495) + 5,
  })
})
