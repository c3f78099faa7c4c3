import { createHash } from 'node:crypto'
import type { Question } from './question'

const letters = ['A', 'B', 'C', 'D', 'E']

/** A number made from the text, which is the same in every run. */
const numberOf = (text: string) => createHash('sha256').update(text).digest().readUInt32BE()

/**
 * For questions of a topic whose answers are read aloud: moves the answers into the text, and makes their
 * letters the choices.
 */
export function withLetters(questions: readonly Question[]): Question[] {
  const heard = questions.filter(({ hearsAnswers, type }) => hearsAnswers && !type)
  const places = choosePlaces(heard)
  return questions.map(question => {
    const place = places[heard.indexOf(question)]
    return place === undefined
      ? { ...question, parts: withLetters(question.parts) }
      : lettered(question, place)
  })
}

const tries = 100

/**
 * The places of the right answers. Of many random orders, the one is taken that helps least to guess the
 * next letter.
 */
function choosePlaces(questions: readonly Question[]) {
  const orders = Array.from({ length: tries }, (_, seed) =>
    questions.map(({ key, wrong }) => numberOf(`${seed} ${key}`) % (wrong.length + 1)),
  )
  const hits = orders.map(hitsIn)
  return orders[hits.indexOf(Math.min(...hits))]!
}

/** How often one is right who always takes the same letter, or the one that was right least or most often. */
function hitsIn(places: readonly number[]) {
  const counts = letters.map(() => 0)
  const used = letters.slice(0, Math.max(...places) + 1).map((_, place) => place)
  let [least, most] = [0, 0]
  for (const place of places) {
    const seen = used.map(each => counts[each]!)
    const hit = (wanted: number) =>
      counts[place] === wanted ? 1 / seen.filter(count => count === wanted).length : 0
    least += hit(Math.min(...seen))
    most += hit(Math.max(...seen))
    counts[place]!++
  }
  return Math.max(...counts, least, most)
}

function lettered(question: Question, place: number): Question {
  const { key, text, answers, wrong } = question
  const said = wrong.toSorted((a, b) => numberOf(`${a} ${key}`) - numberOf(`${b} ${key}`))
  said.splice(place, 0, ...answers)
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
