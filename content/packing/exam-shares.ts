import type { Topic } from '../../shared/records'
import type { Question } from '../questions/question'

/** A topic with questions of the exam. */
export interface Test {
  topic: Topic
  questions: readonly Question[]
}

/** The maximum number of right answers in each half of the exam's score table. */
const mostRight = 100

/** Sets how many questions of each test count for the exam score, in proportion to their number. */
export function shareScore(tests: readonly Test[]) {
  const partsOf = ({ questions }: Test) =>
    questions.reduce((sum, { parts }) => sum + (parts.length || 1), 0)
  for (const heard of [true, false]) {
    const same = tests.filter(({ questions }) => isListening(questions[0]!) === heard)
    const total = same.reduce((sum, test) => sum + partsOf(test), 0)
    let before = 0
    for (const test of same) {
      const { topic } = test
      const after = before + partsOf(test)
      const upTo = (count: number) => Math.round((count * mostRight) / total)
      topic.examCardNum = upTo(after) - upTo(before)
      topic.allCardNum = partsOf(test)
      topic.questionPracticeNum = topic.totalCardNum
      before = after
    }
  }
}

const isListening = ({ hearsAnswers, isHeard }: Question) => Boolean(hearsAnswers || isHeard)
