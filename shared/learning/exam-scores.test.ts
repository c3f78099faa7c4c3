/*
 * Checks that `scoreAfter` takes the best test of each folder, adds these up and caps the sum
 * before reading the score table.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { EditionConfig } from '../editions/config'
import { listening } from '../editions/listening'
import { scoreAfter, type TestAnswers } from './exam-scores'

/**
 * A copy, because the hooks overwrite the shared `EditionConfig` in place, and `scoreTable` reads
 * it at each call.
 */
const before = { ...EditionConfig }
beforeEach(() => void Object.assign(EditionConfig, listening))
afterEach(() => void Object.assign(EditionConfig, before))

/** A test of this part of the exam, with so many right answers. */
const taken = (folderId: string, right: number, isListening = true): TestAnswers => ({
  folderId,
  right,
  isListening,
})

test.each([
  { what: 'each right answer counts once', tests: [taken('1', 40), taken('2', 30)], right: 70 },
  { what: 'another test that goes worse', tests: [taken('1', 40), taken('1', 10)], right: 40 },
  { what: 'another test that goes better', tests: [taken('1', 40), taken('1', 45)], right: 45 },
  { what: 'more than the exam has', tests: [taken('1', 60), taken('2', 60)], right: 100 },
])('the exam score follows from the first answers: $what', ({ tests, right }) => {
  // The 45 is the reading score for 10 right answers, 5 * (10 - 1). With 40 right in listening,
  // the total is 210 + 45 = 255.
  expect(scoreAfter([...tests, taken('3', 10, false)], listening.appId)).toMatchObject({
    listeningCorrect: right,
    readingCorrect: 10,
    score: Math.min(10 + 5 * right, 495) + 45,
  })
})
