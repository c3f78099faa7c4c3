import { GameType } from '../../shared/records/codes'
import type { Mistakes } from '../files/mistakes'
import { canBeTyped, hasChoices, type Question } from './question'

/** Checks the questions of a topic, both written and generated ones. Their answers are in this language. */
export function checkTopic(
  file: string,
  questions: readonly Question[],
  language: number,
  mistakes: Mistakes,
) {
  const plain = questions.filter(({ type }) => !type)
  if (!questions.length) mistakes.add(file, 1, 'no questions')

  checkKeys(file, questions, mistakes)
  for (const each of questions) checkQuestion(file, each, mistakes)
  checkLengths(file, questions, mistakes)
  checkNumbers(file, questions, mistakes)

  if (plain.length && plain.length < questions.length) {
    const special = questions.find(({ type }) => type)!
    mistakes.add(file, special.line, `a ${special.type} needs a topic without other questions`)
  }

  // The games use answers of other cards as wrong choices, so each answer must fit only one card.
  const cards = plain.filter(each => !hasChoices(each) && each.answers.length === 1)
  if (plain.some(hasChoices)) {
    for (const card of cards) if (!isOrdered(card)) checkTyped(file, card, language, mistakes)
    return
  }
  findDoubles(cards, card => card.answers.join()).forEach(([card, earlier]) => {
    mistakes.add(
      file,
      card.line,
      `"${card.answers}" is also the answer of line ${earlier.line}; cards need different ones, questions with wrong answers don't`,
    )
  })
}

/** Whether learners put the words of a sentence in order. */
const isOrdered = ({ games }: Question) => games?.includes(GameType.order)

/** Among questions with choices, those without any are typed. */
function checkTyped(
  file: string,
  { answers: [answer = ''], line }: Question,
  language: number,
  mistakes: Mistakes,
) {
  const reason = 'no wrong choices, while other questions of this topic have some'
  if (/^\d+$/.test(answer)) return
  if (canBeTyped(answer, language)) {
    mistakes.warn(file, line, `${reason}, so learners type "${answer}"; is a "- " line missing?`)
  } else {
    mistakes.add(file, line, `${reason}, and "${answer}" is hard to type; add some with "- "`)
  }
}

function checkKeys(file: string, questions: readonly Question[], mistakes: Mistakes) {
  for (const [each, earlier] of findDoubles(questions, ({ key }) => comparable(key))) {
    const name = each.givenId ?? (each.text || each.key)
    mistakes.add(file, each.line, `"${name}" is already in line ${earlier.line}`)
  }
  for (const { parts } of questions) checkKeys(file, parts, mistakes)
}

function checkQuestion(file: string, each: Question, mistakes: Mistakes, isPart = false) {
  const report: Report = {
    wrong: reason => mistakes.add(file, each.line, reason),
    poor: reason => mistakes.warn(file, each.line, reason),
  }
  checkShape(each, isPart, report)
  checkChoices(each, report)
  for (const text of [each.text, ...each.answers, ...each.wrong, each.explanation ?? '']) {
    const problem = flatFormula(text)
    if (problem) report.wrong(problem)
  }
  if (isOrdered(each)) checkSentence(each, report)
  for (const part of each.parts) {
    checkQuestion(file, part, mistakes, true)
    const [answer = '', ...others] = part.wrong.length ? [] : part.answers
    if (answer && !others.length && hardToType.test(answer)) {
      mistakes.add(file, part.line, `"${answer}" is hard to type; add wrong answers with "- "`)
    }
  }
}

interface Report {
  wrong(reason: string): void
  /** For what works, but could be better. */
  poor(reason: string): void
}

/** Checks whether a question has all that its type needs, and nothing else. */
function checkShape(each: Question, isPart: boolean, { poor, wrong }: Report) {
  const { answers, hearsAnswers, parts, picture, text, type } = each
  const hasChoice = answers.length + each.wrong.length > 0
  const isPassage = type === 'passage'
  if (!text && !picture) wrong('no question text; if it is above, remove the empty line after it')
  if (type && type !== 'writing' && hasChoice)
    wrong(`a ${type} has no answers of its own${isPassage ? afterLine : ''}`)
  if (!type && !answers.length) wrong(noAnswer(each, isPart))
  if (isPassage && !parts.length) wrong('no questions after the passage')
  if (!type && answers.length > 1 && !each.wrong.length) {
    if (hearsAnswers) wrong('several right answers but no wrong one')
    else poor('all answers are right, so learners only have to tap them all')
  }
}

function checkChoices(each: Question, { poor, wrong }: Report) {
  const choices = [...each.answers, ...each.wrong]
  if (choices.some(choice => !choice)) wrong('an empty choice')
  if (!each.isHeard && standsOut(each))
    poor('the right answer is much longer than the others, which gives it away')
  if (areLettered(choices))
    poor('answers are shown in any order; leave out their letters or numbers')
  for (const [double] of findDoubles(choices, comparable))
    wrong(`the choice "${double}" is doubled`)
  if (hasChoices(each) && each.variants) poor('"~ " is for typed answers, and this one is chosen')
  const accepted = (each.variants ?? []).flatMap(text => text.split(' / '))
  for (const text of each.wrong)
    if (accepted.includes(text)) wrong(`"${text}" is both accepted and wrong`)
}

/** Checks a sentence whose words learners put in order. */
function checkSentence({ answers, text, variants = [] }: Question, { wrong }: Report) {
  if (!text.includes('___')) wrong('no gap ___ in the sentence')
  const sentence = wordsOf(text.replace('___', answers[0]!))
  for (const order of variants) {
    if (wordsOf(order) !== sentence) wrong(`"${order}" has other words than the sentence`)
  }
}

const afterLine = '; its questions follow after an empty line'

function noAnswer({ text, wrong }: Question, isPart: boolean) {
  if (!wrong.length && arrow.test(text)) return 'a card needs " => " between its sides'
  const more =
    isPart && !wrong.length ? '; a passage has no empty lines between its paragraphs' : ''
  return `no right answer; begin it with "= "${more}`
}

/** Signs that keyboards lack, and fractions, since the games overlook the sign in "3.5". */
const hardToType = /[^\p{L}\p{M}\d\s.,'’-]|\d[.,]\d/u

/** What other programs write between the two sides of a card. */
const arrow = /\t|[=＝][>＞]|->|[→⇒➔]/

/** The words in alphabetical order, for comparing two texts. */
const wordsOf = (text: string) =>
  (text.toLowerCase().match(/[\p{L}\d'’]+/gu) ?? []).sort().join(' ')

/** Reports topics in which choosing the longest answer would be right for half of the questions. */
function checkLengths(file: string, questions: readonly Question[], mistakes: Mistakes) {
  const asked = questions
    .flatMap(each => [each, ...each.parts])
    .filter(({ answers, wrong }) => answers.length === 1 && wrong.length)
  const longest = asked.filter(({ answers: [right = ''], wrong }) =>
    wrong.every(({ length }) => length < right.length),
  )
  if (asked.length >= 10 && longest.length > asked.length / 2) {
    const count = `${longest.length} of ${asked.length}`
    mistakes.warn(file, longest[0]!.line, `the right answer is the longest ${count} times`)
  }
}

/** Reports numbers of questions: these are asked in any order. */
function checkNumbers(file: string, questions: readonly Question[], mistakes: Mistakes) {
  const numbered = questions.filter(
    ({ text }, at) => text.match(/^(\d+)[.)]\s/)?.[1] === `${at + 1}`,
  )
  if (numbered.length < 3) return
  mistakes.warn(
    file,
    numbered[0]!.line,
    'questions are asked in any order; leave out their numbers',
  )
}

/** Whether the answers begin with "a)", "b)" and so on, or with numbers. */
function areLettered(choices: readonly string[]) {
  const letters = choices.map(choice => /^\(?([a-z\d])[.)]\s/i.exec(choice)?.[1]?.toLowerCase())
  if (choices.length < 2 || letters.includes(undefined)) return false
  return 'abcdefghijklm 123456789'.includes(letters.sort().join(''))
}

/** Whether the right answer is much longer than the others. */
export const standsOut = ({ answers: [right = ''], wrong }: Question) =>
  wrong.length > 0 && right.length > 10 + 1.4 * Math.max(...wrong.map(({ length }) => length))

/** Capital letters can be what is asked: "Co" and "CO", or "Monday" and "monday". */
const comparable = (text: string) => text.replace(/\s+/g, ' ')

/**
 * Reports formulas that the app would read as prices, since they contain neither a command nor braces.
 * "$5 and $6" are prices.
 */
export function flatFormula(text: string) {
  const [formula = '', content = ''] = /\$(?!\s)([^$]*[^$\s])\$(?!\d)/.exec(text) ?? []
  if (!formula || /\\|\{.*\}/s.test(text)) return undefined
  const raised = content.replace(/([\^_])(\w)/g, '$1{$2}')
  const drawn = raised === content ? `{${content}}` : raised
  return `${formula} isn't drawn as a formula without braces; write $${drawn}$`
}

/** Finds items with the same value. Returns each with the earlier one. */
export function findDoubles<T>(items: readonly T[], textOf: (item: T) => string): [T, T][] {
  const first = new Map<string, T>()
  const doubles: [T, T][] = []
  for (const item of items) {
    const earlier = first.get(textOf(item))
    if (earlier) doubles.push([item, earlier])
    else first.set(textOf(item), item)
  }
  return doubles
}
