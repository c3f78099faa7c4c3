/*
 * Checks that shareScore spreads 100 over the topics of an exam, separately for each half, by
 * reading the examCardNum that it writes into the given topics.
 */
import { expect, test } from 'vitest'
import { Topic } from '../../shared/records'
import type { Question } from '../questions/question'
import { shareScore } from './exam-shares'

/** A topic with so many questions. */
const testOf = (parentId: string, count: number, isHeard = true) => ({
  topic: Topic.create({ parentId, totalCardNum: count }),
  questions: Array.from({ length: count }, () => ({ isHeard, parts: [] }) as unknown as Question),
})

// In the short exam, 4 of 10 questions get round(4 * 100 / 10) = 40. In the halves, each topic is
// alone in its half and gets 100.
test.each([
  { what: 'one exam', tests: [testOf('1', 40), testOf('2', 60)], shares: [40, 60] },
  {
    what: 'another one, which changes nothing',
    tests: [testOf('1', 40), testOf('1', 40), testOf('2', 60), testOf('2', 60)],
    shares: [40, 40, 60, 60],
  },
  { what: 'a short one', tests: [testOf('1', 4), testOf('2', 6)], shares: [40, 60] },
  { what: 'the halves', tests: [testOf('1', 50), testOf('2', 50, false)], shares: [100, 100] },
])('topics stand for the questions of an exam, whatever others there are: $what', given => {
  shareScore(given.tests)
  expect(given.tests.map(({ topic }) => topic.examCardNum)).toEqual(given.shares)
})
