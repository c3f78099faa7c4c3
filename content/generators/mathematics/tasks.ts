import { newQuestion, type Question } from '../../questions/question'
import { mixed } from '../mixed'

/** A choice with its numeric value. */
export interface Option {
  text: string
  value: number
}

export interface Task {
  text: string
  /** The original text of a question that was reworded. It keeps the card's id. */
  key?: string
  answer: Option
  /** The results of typical mistakes, both too small and too large. */
  slips: readonly Option[]
  why: string
}

/** The tasks of a topic by level, from easy to difficult. */
export type Levels = readonly (readonly Task[])[]

const perTopic = 30

export function toQuestions(levels: Levels): Question[] {
  const perLevel = Math.ceil(perTopic / levels.length)
  return levels
    .flatMap(tasks => {
      const chosen = new Set(
        mixed(tasks, 'tasks', ({ key, text }) => key ?? text).slice(0, perLevel),
      )
      return tasks.filter(task => chosen.has(task))
    })
    .map(({ text, key = text, answer, slips, why }) =>
      newQuestion(key, {
        text,
        answers: [answer.text],
        wrong: differentFrom(answer, slips),
        explanation: why,
      }),
    )
}

/** The texts of options that have neither the value of the answer nor that of an earlier one. */
function differentFrom(answer: Option, options: readonly Option[]) {
  const found: Option[] = []
  for (const option of options) {
    const isNew = [answer, ...found].every(({ value }) => Math.abs(value - option.value) > 1e-9)
    if (isNew) found.push(option)
  }
  return found.map(({ text }) => text)
}

/** Formats a number with a real minus sign. */
export const show = (value: number) => String(Number(value.toFixed(6))).replace('-', '−')

/**
 * An integer answer with wrong choices. If there aren't enough typical mistakes, other numbers are
 * added at a realistic distance.
 */
export function whole(
  answer: number,
  slips: readonly number[],
  write = show,
  least = Math.min(answer, ...slips) < 0 ? -Infinity : 0,
) {
  const step = Math.ceil(Math.abs(answer) / 10)
  const near = [1, -1, 2, -2, 3, -3].map(by => answer + by * step)
  const option = (value: number): Option => ({ text: write(value), value })
  return {
    answer: option(answer),
    slips: [...slips, ...near].filter(slip => Number.isInteger(slip) && slip >= least).map(option),
  }
}

/** Like `whole`, but for quantities with a unit, which are never zero. */
export const measure = (answer: number, slips: readonly number[], unit: string) =>
  whole(answer, slips, value => `${value}${unit}`, 1)

export const range = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, index) => from + index)

export const pairs = (first: readonly number[], second: readonly number[]) =>
  first.flatMap(a => second.map((b): [number, number] => [a, b]))

const divisor = (a: number, b: number): number => (b ? divisor(b, a % b) : Math.abs(a))

export const multiple = (a: number, b: number) => (a * b) / divisor(a, b)

const frac = (top: number, bottom: number) => `\\frac{${top}}{${bottom}}`
export const asFraction = (top: number, bottom: number) => `$${frac(top, bottom)}$`

/** A fraction in lowest terms. */
export function fraction(top: number, bottom: number): Option {
  const common = divisor(top, bottom)
  const [a, b] = [top / common, bottom / common]
  return { text: b === 1 ? show(a) : asFraction(a, b), value: top / bottom }
}

/** Returns "3/6 = 1/2", or nothing if the fraction can't be reduced. */
export function reducing(top: number, bottom: number) {
  const common = divisor(top, bottom)
  return common === 1
    ? ''
    : ` Then divide top and bottom by ${common}: ${asFraction(top, bottom)} is ${fraction(top, bottom).text}.`
}

/** Formats a term with its sign, for use inside a sum. */
export const plus = (value: number) => (value < 0 ? `- ${-value}` : `+ ${value}`)
export const times = (factor: number, term: string) =>
  factor === 1 ? term : factor === -1 ? `-${term}` : `${factor}${term}`
