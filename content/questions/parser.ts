import { groupBy } from '../../shared/basics/group'
import { GameType } from '../../shared/records/codes'
import type { Mistakes } from '../files/mistakes'
import { blocksOf } from './blocks'
import { isCardList, parseCards } from './card-list'
import { canBeTyped, hasChoices, type Question } from './question'
import { parseQuestion } from './question-block'

/** A line at the start of a file: all answers are read aloud. */
const heardAnswers = /^answers\s?:\s*heard$/i

/** Reads a file of questions, with answers in this language. `README.md` describes the format. */
export function parseQuestions(
  file: string,
  text: string,
  language: number,
  mistakes: Mistakes,
): Question[] {
  const blocks = blocksOf(text)
  const hearsAnswers = heardAnswers.test(blocks[0]?.lines.join() ?? '')
  const questions: Question[] = []
  let passage: Question | undefined
  for (const block of hearsAnswers ? blocks.slice(1) : blocks) {
    if (isCardList(block)) {
      questions.push(...parseCards(file, block, mistakes))
      continue
    }
    const parsed = parseQuestion(file, block, mistakes)
    if (hearsAnswers) parsed.hearsAnswers = true
    if (passage && !parsed.type) {
      passage.parts.push(parsed)
    } else {
      questions.push(parsed)
      passage = parsed.type === 'passage' ? parsed : undefined
    }
  }
  for (const list of [questions, ...questions.map(({ parts }) => parts)]) giveKeys(list)
  if (questions.some(hasChoices)) keepFromBorrowing(questions, language)
  return questions
}

/** Many questions can have the same text, such as "What does this sign mean?". */
function giveKeys(questions: readonly Question[]) {
  for (const [key, same] of groupBy(questions, each => each.key)) {
    for (const each of same.length > 1 ? same : []) {
      // The games use the answers of cards without choices for each other, so their texts must differ.
      const answers = hasChoices(each) ? each.answers : []
      if (!each.givenId) each.key = [key, each.picture, ...answers].filter(Boolean).join(' ')
    }
  }
}

/**
 * Questions without choices are typed, if possible: borrowed answers would stand out among questions with
 * choices of their own.
 */
function keepFromBorrowing(questions: readonly Question[], language: number) {
  for (const each of questions) {
    const [answer = '', ...others] = each.type || each.wrong.length ? [] : each.answers
    if (!others.length && canBeTyped(answer, language)) each.games ??= [GameType.spelling]
  }
}
