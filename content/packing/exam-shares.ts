import { groupBy } from '../../shared/basics/group'
import type { Topic } from '../../shared/records'
import type { Question } from '../questions/question'

/** A topic with questions of the exam. */
export interface Test {
  topic: Topic
  questions: readonly Question[]
}

/** The maximum number of right answers in each half of the exam's score table. */
const mostRight = 100

/**
 * Sets for how many of the exam's questions those of each topic stand. The first topics of all folders make up one exam,
 * the second ones another, and so on. So no answer counts less because there are more exams, and in a complete one each
 * question counts as one.
 */
export function shareScore(tests: readonly Test[]) {
  for (const heard of [true, false]) {
    const half = tests.filter(({ questions }) => isListening(questions[0]!) === heard)
    const folders = [...groupBy(half, ({ topic }) => topic.parentId).values()]
    const exams = groupBy(
      folders.flatMap(folder => folder.map((test, position) => ({ position, test }))),
      ({ position }) => position,
    )
    for (const exam of exams.values()) shareExam(exam.map(({ test }) => test))
  }
}

function shareExam(exam: readonly Test[]) {
  const total = exam.reduce((sum, test) => sum + countQuestions(test), 0)
  const upTo = (count: number) => Math.round((count * mostRight) / total)
  let before = 0
  for (const test of exam) {
    const { topic } = test
    const after = before + countQuestions(test)
    topic.examCardNum = upTo(after) - upTo(before)
    topic.allCardNum = countQuestions(test)
    topic.questionPracticeNum = topic.totalCardNum
    before = after
  }
}

const countQuestions = ({ questions }: Test) =>
  questions.reduce((sum, { parts }) => sum + (parts.length || 1), 0)

const isListening = ({ hearsAnswers, isHeard }: Question) => Boolean(hearsAnswers || isHeard)
