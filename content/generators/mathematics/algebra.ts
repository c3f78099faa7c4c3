/*
 * Builds algebra tasks in levels, each level being a list of tasks made from combinations of small
 * numbers. The solution is picked first and the equation, sequence or formula is derived from it,
 * which keeps the right answers simple. Where the answer is a whole number, it goes to a shared
 * helper together with the results of typical mistakes. Pairs of solutions and derivatives instead
 * bring their own choices, each a text with a number computed from its parts.
 */
import { type Levels, pairs, plus, range, show, times, whole } from './tasks'

/** A number to add, derived from the others. */
const bOf = (a: number, x: number) => (Math.abs(a * x) % 7) + 1

/**
 * The levels go from x + b, through a factor before x and x on both sides, to brackets. Wherever
 * −x is a wrong choice, x = 0 is filtered out, since both would be the same.
 */
export const linearEquations = (): Levels => [
  pairs(range(3, 12), range(2, 9)).map(([b, x]) => ({
    text: `Solve \\(x + ${b} = ${x + b}\\).`,
    ...whole(x, [x + 2 * b, x + b, b - x]),
    why: `Subtract ${b} on both sides: ${x + b} − ${b} = ${x}.`,
  })),
  pairs(range(2, 8), range(-4, 9))
    .filter(([, x]) => x !== 0)
    .map(([a, x]) => {
      // Between 2 and 12; x + 5 is at least 1, so the remainder can't be negative. For a = 2 and x
      // = −4 it is 11 % 11 + 2 = 2, giving 2x + 2 = −6.
      const b = ((a * 3 + (x + 5) * 5) % 11) + 2
      // The right side stands inside a formula, so its minus is turned back into a plain hyphen.
      // The second slip adds b instead of subtracting it.
      return {
        text: `Solve \\(${a}x + ${b} = ${show(a * x + b).replace('−', '-')}\\).`,
        ...whole(x, [-x, (a * x + 2 * b) / a, a * x]),
        why: `Subtract ${b} on both sides, then divide by ${a}: ${show(a * x)} ÷ ${a} = ${show(x)}.`,
      }
    }),
  pairs(range(4, 8), range(-3, 8))
    .filter(([a, x]) => x !== 0 && 2 * x + bOf(a, x) !== 0)
    .map(([a, x]) => {
      // Two less than a, so that 2x is left on one side whatever a is.
      const c = a - 2
      // Must be the same number as in the filter above, which drops tasks where d would be 0, such
      // as a = 4 and x = −3 with b = 6.
      const b = bOf(a, x)
      // Makes both sides equal at x. For a = 4 and x = 3, b is 6 and d is 12: 4x + 6 = 2x + 12.
      const d = 2 * x + b
      return {
        text: `Solve \\(${a}x + ${b} = ${c}x ${plus(d)}\\).`,
        ...whole(x, [-x, 2 * x, x + b]),
        why: `Subtract ${c}x and ${b} on both sides: 2x = ${show(2 * x)}. Then halve.`,
      }
    }),
  pairs(range(2, 6), range(-2, 8))
    .filter(([, x]) => x !== 0)
    .map(([a, x]) => {
      // At least 3, while x is at least −2, so the right side stays positive. For a = 2 and x = 4
      // the task is 2(x + 3) = 14; multiplying only the x by 2 leads to the slip 5.5.
      const b = a + 1
      return {
        text: `Solve \\(${a}(x + ${b}) = ${a * (x + b)}\\).`,
        ...whole(x, [(a * (x + b) - b) / a, x + b, x + 2 * b, -x]),
        why: `Divide by ${a} first: x + ${b} = ${x + b}. Then subtract ${b}.`,
      }
    }),
]

/**
 * Gives the same choice for both orders of the solutions.
 */
const solutions = (one: number, other: number) => {
  const [low, high] = [Math.min(one, other), Math.max(one, other)]
  // The sum alone would not tell 1 and 4 from 2 and 3. The hundredth of the lower one does: 5.01
  // and 5.02.
  return { text: `${show(low)} and ${show(high)}`, value: low + high + low / 100 }
}

/** The choices are the four combinations of signs, so that none of them stands out. */
const quadratic = (first: readonly number[], second: readonly number[]) =>
  pairs(first, second).map(([p, q], index) => {
    // The signs run through all four combinations as the index grows, so the right answer has no
    // usual pattern of signs. At index 2, p = 1 and q = 5 become −1 and −5, and the equation is x²
    // + 6x + 5 = 0.
    const [a, b] = [index % 2 ? p : -p, index % 4 < 2 ? q : -q]
    return {
      text: `Solve $x^{2} ${a + b > 0 ? '-' : '+'} ${times(Math.abs(a + b), 'x')} ${plus(a * b)} = 0$.`,
      answer: solutions(a, b),
      slips: [solutions(-a, -b), solutions(a, -b), solutions(-a, b)],
      why: `Look for two numbers with the sum ${show(a + b)} and the product ${show(a * b)}.`,
    }
  })

/**
 * In each level the first numbers are all smaller than the second ones. Equal numbers could cancel
 * the x term and make some of the four choices the same.
 */
export const quadraticEquations = (): Levels => [
  quadratic([1, 2], range(3, 8)),
  quadratic([3, 4], range(5, 10)),
  quadratic([5, 6], range(7, 12)),
]

/**
 * Takes only the terms to show; the caller has to keep the answer out of them.
 */
const next = (shown: readonly number[]) =>
  `Which number comes next? ${shown.map(show).join(', ')}, …`

/**
 * The rules are adding, subtracting, multiplying, growing steps, and adding the last two terms.
 */
export const sequences = (): Levels => [
  pairs(range(2, 9), range(3, 9)).map(([start, step]) => {
    const shown = range(0, 3).map(index => start + index * step)
    return {
      text: next(shown),
      ...whole(start + 4 * step, [start + 5 * step, start + 4 * step + 1, start + 4 * step - 1]),
      why: `Each number is ${step} more than the one before.`,
    }
  }),
  pairs(range(30, 40), range(3, 7)).map(([start, step]) => {
    // The lowest answer is 30 − 4 · 7 = 2, so answers stay positive, though a slip can fall below
    // zero.
    const shown = range(0, 3).map(index => start - index * step)
    return {
      text: next(shown),
      ...whole(start - 4 * step, [start - 5 * step, start - 4 * step + 1, start - 4 * step - 1]),
      why: `Each number is ${step} less than the one before.`,
    }
  }),
  pairs(range(1, 5), [2, 3]).map(([start, factor]) => {
    // The fourth and fifth terms. For 1, 2, 4, 8 they are 8 and 16, and the slips are 12, 24, 10,
    // 9 and 18. The first slip repeats the last step, 4, instead of doubling.
    const [last, answer] = [start * factor ** 3, start * factor ** 4]
    return {
      text: next(range(0, 3).map(index => start * factor ** index)),
      ...whole(answer, [
        last + last - last / factor,
        last * (factor + 1),
        // No choices close to the answer, since some sequences have other valid continuations: 1, 2, 4, 8
        // can continue with 15.
        last + factor,
        last + start,
        answer + factor,
      ]),
      why: `Each number is ${factor} times the one before.`,
    }
  }),
  pairs(range(1, 6), [1, 2]).map(([start, growth]) => {
    // The step into each term is its index times the growth. Of two neighbouring indexes one is
    // even, so halving leaves a whole number. Start 1 and growth 2 give 1, 3, 7, 13, 21 and then
    // 31; repeating the last step gives the slip 29.
    const at = (index: number) => start + (growth * index * (index + 1)) / 2
    return {
      text: next(range(0, 4).map(at)),
      ...whole(at(5), [at(4) + 4 * growth, at(4) + 6 * growth, at(5) + 1, at(5) - 1]),
      why: `The steps grow: ${range(1, 4)
        .map(step => `+${step * growth}`)
        .join(', ')}, and now +${5 * growth}.`,
    }
  }),
  pairs(range(1, 4), range(2, 6)).map(([first, second]) => {
    const shown = [first, second]
    // Extends the two given terms to six.
    for (let index = 2; index < 6; index++) shown.push(shown[index - 1]! + shown[index - 2]!)
    // Removes the sixth term from the list, so it has to happen before the list is displayed or
    // its last two terms are read. 1, 2, 3, 5, 8 remains, with the answer 13.
    const answer = shown.pop()!
    const [before = 0, last = 0] = shown.slice(-2)
    return {
      text: next(shown),
      ...whole(answer, [2 * last - before, 2 * last, answer + 1, answer - 1]),
      why: `Each number is the sum of the two before it: ${before} + ${last} = ${answer}.`,
    }
  }),
]

/**
 * The levels are single logarithms, those of fractions, sums, and equations with x in the
 * exponent. In the last one, solving for the whole exponent and forgetting the 1 gives the slip x
 * + 1: for 2 to the power x + 1 = 16, that is 4 instead of 3.
 */
export const logarithms = (): Levels => [
  [...pairs([2], range(3, 8)), ...pairs([3], range(2, 4)), ...pairs([5, 10], [2, 3])].map(
    ([base, exponent]) => ({
      text: `Work out $\\log_{${base}} ${base ** exponent}$.`,
      ...whole(exponent, [base ** exponent / base, exponent * base, exponent + 1, exponent - 1]),
      why: `The logarithm is the exponent: $${base}^{${exponent}} = ${base ** exponent}$.`,
    }),
  ),
  pairs([2, 3, 5, 10], [1, 2, 3]).map(([base, exponent]) => ({
    text: `Work out $\\log_{${base}} \\frac{1}{${base ** exponent}}$.`,
    ...whole(-exponent, [exponent, -(base ** exponent), 0, -exponent - 1]),
    why: `A negative exponent gives a fraction: $${base}^{-${exponent}} = \\frac{1}{${base ** exponent}}$.`,
  })),
  pairs(range(1, 4), range(1, 5)).map(([m, n]) => {
    // Both logarithms need the same base for the rule in the explanation. With m = 3 and n = 4 the
    // base is 2: log 8 + log 16 = 7, the logarithm of 128. The slip 12 multiplies the two.
    const base = m % 2 ? 2 : 3
    return {
      text: `Work out $\\log_{${base}} ${base ** m} + \\log_{${base}} ${base ** n}$.`,
      ...whole(m + n, [m * n, m + n + 1, m + n - 1]),
      why: `They are ${m} and ${n}. Adding logarithms multiplies the numbers: it is also the logarithm of ${base ** (m + n)}.`,
    }
  }),
  pairs([2, 3], range(3, 6)).map(([base, x]) => ({
    text: `Solve $${base}^{x + 1} = ${base ** (x + 1)}$.`,
    ...whole(x, [x + 1, x + 2, x - 1, base ** x]),
    why: `${base ** (x + 1)} is $${base}^{${x + 1}}$, so x + 1 = ${x + 1}.`,
  })),
]

/**
 * The choices are all combinations of the given parts; the right part is first in each list. Two lists
 * have a wrong part, so that each part occurs in two choices. Otherwise the right answer would be the
 * one that has most in common with the others.
 */
function derivative(
  formula: string,
  factors: readonly number[],
  exponents: readonly number[],
  rests: readonly string[],
  why: string,
) {
  // The first combination takes the first entry of each list, so it is the right answer and the
  // others are slips. The value combines the parts: 6x² + 7 has exponent 2, factor 6 and a rest of
  // 4 characters with its spaces, so 20064. Wrong rests must therefore differ in length from the
  // right one.
  const [answer, ...slips] = pairs(factors, exponents).flatMap(([factor, exponent]) =>
    rests.map(rest => ({
      text: `$${factor}x^{${exponent}}${rest}$`,
      value: exponent * 10_000 + factor * 10 + rest.length,
    })),
  )
  return { text: `What is the derivative of $f(x) = ${formula}$?`, answer: answer!, slips, why }
}

/** The right part with a wrong one, alternately larger and smaller. */
const either = <T>(right: T, larger: T, smaller: T, isLarger: boolean) => [
  right,
  isLarger ? larger : smaller,
]

/**
 * Each level gives two lists a wrong part and leaves the third with one entry, which makes four
 * choices. The tests on the index alternate at different speeds, so larger and smaller wrong parts
 * occur in all combinations. For x⁴ at index 0 the choices are 4x³, 4x², 3x³ and 3x².
 */
export const derivatives = (): Levels => [
  range(4, 13).map((n, index) =>
    derivative(
      `x^{${n}}`,
      either(n, n + 1, n - 1, index % 2 > 0),
      either(n - 1, n, n - 2, index % 4 > 1),
      [''],
      `The exponent ${n} comes down as a factor, and is then one less.`,
    ),
  ),
  pairs(range(2, 6), [3, 4]).map(([a, n], index) => {
    // For a = 2 and n = 3 this is 7. At index 0 the choices for 2x³ + 7x are 6x² + 7, 6x², 2x² + 7
    // and 2x².
    const b = ((a + n) % 7) + 2
    return derivative(
      `${a}x^{${n}} + ${b}x`,
      either(a * n, a * (n + 1), a, index % 2 > 0),
      [n - 1],
      either(` + ${b}`, ` + ${b}x`, '', index % 4 > 1),
      `The exponent comes down as a factor: ${n} × ${a} = ${a * n}. A straight line such as ${b}x has the same slope everywhere, ${b}.`,
    )
  }),
  pairs(range(3, 7), [5, 6]).map(([a, n], index) => {
    // Between 2 and 8. For a = 3 and n = 5 it is 15 % 7 + 2 = 3, so 3x⁵ + 3x² has the derivative
    // 15x⁴ + 6x. Here the factor is the same in all choices.
    const b = ((a * n) % 7) + 2
    return derivative(
      `${a}x^{${n}} + ${b}x^{2}`,
      [a * n],
      either(n - 1, n, n - 2, index % 2 > 0),
      either(` + ${2 * b}x`, ` + ${2 * b}x^{2}`, ` + ${2 * b}`, index % 4 > 1),
      `Take each part by itself: ${n} × ${a} = ${a * n} and 2 × ${b} = ${2 * b}, and both exponents are one less.`,
    )
  }),
]
