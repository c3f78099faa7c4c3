import { comparedWords, likeness, memoised } from '../../shared/basics/likeness'

/**
 * Rates the choices of a question by their letters, numbers and lengths alone. Somebody who knows nothing
 * would take the choice with the highest rating.
 */
export type Trick = (choices: readonly string[], question: string) => number[]

const most = <T>(items: readonly T[], rate: (item: T) => number) =>
  items.reduce((highest, item) => Math.max(highest, rate(item)), 0)

/** The number of letters with which both words begin. */
function sameStart(a: string, b: string) {
  let length = 0
  while (length < a.length && a[length] === b[length]) length++
  return length
}

/** The number of letters with which both words end. */
function sameEnd(a: string, b: string) {
  let length = 0
  while (length < a.length && length < b.length && a.at(-1 - length) === b.at(-1 - length)) length++
  return length
}

const numbersIn = memoised(text =>
  (text.replaceAll('−', '-').match(/-?\d+(?:[.,]\d+)*/g) ?? []).map(number =>
    Number(number.replaceAll(',', '')),
  ),
)

/** The value of the first number, fraction, power or root. */
function worthOf(text: string) {
  const [, top, bottom] = /\\frac\{(\d+)\}\{(\d+)\}/.exec(text) ?? []
  if (top) return Number(top) / Number(bottom)
  const [, base, exponent] = /(\d+)\^\{(\d+)\}/.exec(text) ?? []
  if (base) return Number(base) ** Number(exponent)
  const [, factor, root] = /(\d*)\\sqrt\{(\d+)\}/.exec(text) ?? []
  return root ? Number(factor || 1) * Math.sqrt(Number(root)) : (numbersIn(text)[0] ?? 0)
}

/** Compares each choice with the question. */
const withQuestion =
  (compare: (a: string, b: string) => number): Trick =>
  (choices, question) => {
    const asked = comparedWords(question)
    return choices.map(choice =>
      most(comparedWords(choice), own => most(asked, word => compare(own, word))),
    )
  }

/** Compares each choice with the other ones. */
const withOthers =
  (compare: (a: string, b: string) => number): Trick =>
  choices =>
    choices.map((own, at) =>
      choices.reduce((sum, other, place) => sum + (place === at ? 0 : compare(own, other)), 0),
    )

const each =
  (rate: (choice: string) => number): Trick =>
  choices =>
    choices.map(rate)

/** Prefers the choice with a certain place when they are sorted. */
const ranked =
  (rate: Trick, place: number): Trick =>
  (choices, question) => {
    const rates = rate(choices, question)
    if (new Set(rates).size < 3) return rates.map(() => 0)
    return rates.map(own => -Math.abs(rates.filter(other => other < own).length - place))
  }

const reversed =
  (rate: Trick): Trick =>
  (choices, question) =>
    rate(choices, question).map(value => -value)

const short = 3
const length = each(text => text.length)
const value = each(worthOf)
const last = each(text => numbersIn(text).at(-1) ?? 0)
const first = each(text => numbersIn(text)[0] ?? 0)
const start = withQuestion(sameStart)
const end = withQuestion(sameEnd)
const letters: Trick = (choices, question) => choices.map(choice => likeness(choice, question))
const alike = withOthers(likeness)
const sharedStart = withOthers((a, b) => Math.min(sameStart(a, b), short))
const sharedEnd = withOthers((a, b) => Math.min(sameEnd(a, b), short))

export const tricks: Readonly<Record<string, Trick>> = {
  'the longest': length,
  'the shortest': reversed(length),
  'begins like the question': start,
  'begins unlike the question': reversed(start),
  'ends like the question': end,
  'ends unlike the question': reversed(end),
  'has letters of the question': letters,
  'has other letters than the question': reversed(letters),
  'is like the others': alike,
  'is unlike the others': reversed(alike),
  'begins like the others': sharedStart,
  'begins unlike the others': reversed(sharedStart),
  'ends like the others': sharedEnd,
  'ends unlike the others': reversed(sharedEnd),
  'the largest': value,
  'the smallest': reversed(value),
  'the second smallest': ranked(value, 1),
  'the third smallest': ranked(value, 2),
  'the largest first number': first,
  'the smallest first number': reversed(first),
  'the largest last number': last,
  'the smallest last number': reversed(last),
}

/** What somebody who knows nothing would take for a sign that a single answer is right, or wrong. */
export const signs: Readonly<Record<string, (answer: string, question: string) => boolean>> = {
  'begins like the question': (answer, question) => start([answer], question)[0]! >= 1,
  'begins much like the question': (answer, question) => start([answer], question)[0]! >= 2,
  'ends like the question': (answer, question) => end([answer], question)[0]! >= 1,
  'ends much like the question': (answer, question) => end([answer], question)[0]! >= 2,
  'has letters of the question': (answer, question) => likeness(answer, question) >= 0.1,
  'has many letters of the question': (answer, question) => likeness(answer, question) >= 0.3,
}

/** How much more often than by chance a trick finds a right choice, from -1 to 1. */
export function gainOf(
  trick: Trick,
  choices: readonly string[],
  question: string,
  isRight: (at: number) => boolean,
) {
  const rates = trick(choices, question)
  const best = Math.max(...rates) - 1e-9
  let [right, taken, hits] = [0, 0, 0]
  for (const [at, rate] of rates.entries()) {
    const isHit = isRight(at)
    if (isHit) right++
    if (rate < best) continue
    taken++
    if (isHit) hits++
  }
  return hits / taken - right / rates.length
}

const allTricks = Object.values(tricks)
const allSigns = Object.values(signs)

/**
 * How much more often than by chance each trick finds the right answer, and each sign or its opposite
 * tells whether a single answer is right.
 */
export function gainsOf(right: readonly string[], wrong: readonly string[], question: string) {
  const choices = [...right, ...wrong]
  const isRight = (at: number) => at < right.length
  const gains = allTricks.map(trick => gainOf(trick, choices, question, isRight))
  for (const sign of allSigns) {
    const seen = wrong.filter(answer => sign(answer, question)).length / wrong.length
    const gain = (Number(sign(right[0]!, question)) - seen) / 2
    gains.push(gain, -gain)
  }
  return gains
}
