import { createHash } from 'node:crypto'
import type { Question } from './question'

const letters = ['A', 'B', 'C', 'D', 'E']

/**
 * For questions whose answers are read aloud: moves the answers into the text, and makes their letters
 * the choices.
 */
export function withLetters(question: Question): Question {
  const { key, text, answers, wrong } = question
  // A stable order that can't be guessed.
  const orderOf = (answer: string) => createHash('sha256').update(`${answer} ${key}`).digest('hex')
  const said = [...answers, ...wrong].sort((a, b) => orderOf(a).localeCompare(orderOf(b)))
  const letterOf = (answer: string) => letters[said.indexOf(answer)]!
  return {
    ...question,
    text: [text, ...said.map(answer => `${letterOf(answer)}. ${answer}`)]
      .filter(Boolean)
      .join('\n'),
    answers: answers.map(letterOf),
    wrong: wrong.map(letterOf).sort(),
    isHeard: true,
  }
}
