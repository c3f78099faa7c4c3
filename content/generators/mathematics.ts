/*
 * Builds mathematics questions from fixed ranges of numbers. Each topic is a function that returns
 * its full list of tasks, in which the text, the answer and the typical mistakes are computed from
 * the same few numbers. One shared step then mixes that list, cuts it to size and turns the
 * numbers into displayed text. The exported record joins both steps under the name of a topic, and
 * builds no tasks until its function is called.
 */
import { type Question, question } from '../question'
import { mixed, threeOthers } from './choose'

interface Task {
  text: string
  /**
   * A number also gets nearby numbers as wrong answers. A string, such as a fraction or a length
   * with its unit, has only its slips.
   */
  answer: number | string
  /** What one gets by the usual mistakes. */
  slips: (number | string)[]
  why: string
}

/**
 * An upper limit: logarithms has only 22 tasks, so all of them are used.
 */
const perTopic = 25

/**
 * The text of a task is both its key for mixing and the first argument of its question, so
 * rewording a task can change which ones make the cut.
 */
const toQuestions = (tasks: readonly Task[]): Question[] =>
  mixed(tasks, 'tasks', ({ text }) => text)
    .slice(0, perTopic)
    .map(({ text, answer, slips, why }) => {
      // An answer of 12 gives 13, 11, 14, 10 and 22, passed separately from the slips.
      const near = typeof answer === 'number' ? [1, -1, 2, -2, 10].map(by => answer + by) : []
      return question(text, {
        text,
        answers: [show(answer)],
        wrong: threeOthers(show(answer), slips.map(show), near.map(show)),
        explanation: why,
      })
    })

/**
 * Replaces only the first hyphen, which is enough for a single number: -12 becomes −12. Answers
 * and slips must both pass through here, or equal values would differ as text.
 */
const show = (value: number | string) => String(value).replace('-', '−')

/**
 * Both ends are included: range(0, 3) gives 0, 1, 2, 3.
 */
const range = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, index) => from + index)

/**
 * Every combination, with the second number changing fastest. The declared tuple type lets callers
 * take both apart as plain numbers.
 */
const pairs = (first: readonly number[], second: readonly number[]) =>
  first.flatMap(a => second.map((b): [number, number] => [a, b]))

/**
 * Euclid's algorithm: (12, 18) leads to (18, 12), (12, 6) and (6, 0), so 6. The absolute value
 * leaves any minus sign in the top of a fraction.
 */
const divisor = (a: number, b: number): number => (b ? divisor(b, a % b) : Math.abs(a))

/**
 * Reduces to lowest terms, so that equal values give equal text: 6 and 15 become 2/5. If the
 * bottom becomes 1, the result is a plain whole number without markup.
 */
function fraction(top: number, bottom: number) {
  const common = divisor(top, bottom)
  const [a, b] = [top / common, bottom / common]
  return b === 1 ? String(a) : `$\\frac{${a}}{${b}}$`
}

/** A term with its sign, as it stands inside a sum. */
const plus = (value: number) => (value < 0 ? `- ${-value}` : `+ ${value}`)
/**
 * Leaves out a factor of 1, so that an equation shows x and not 1x.
 */
const times = (factor: number, term: string) =>
  factor === 1 ? term : factor === -1 ? `-${term}` : `${factor}${term}`

/**
 * The slips are working from left to right, adding everything, and swapping the two signs.
 */
const operations = () =>
  pairs(range(2, 9), range(3, 9)).map(([a, b]) => {
    // For a = 2 and b = 3 this is 8: the answer is 8 + 6 = 14, and the slips are 30, 13 and 19.
    const c = a + b + 3
    return {
      text: `Compute $${c} + ${a} \\cdot ${b}$.`,
      answer: c + a * b,
      slips: [(c + a) * b, c + a + b, c * a + b],
      why: `Multiply before you add: ${a} · ${b} = ${a * b}, and ${c} + ${a * b} = ${c + a * b}.`,
    }
  })

/**
 * Two tasks for each pair. With 3 and 2 the first is 3 − (−2) · 2 = 7. The second subtracts a · b
 * + b from the product a · b, so its answer is −b: 6 − 8 = −2. Its slip −14 comes from taking the
 * product as −6.
 */
const signedNumbers = () =>
  pairs(range(3, 9), range(2, 8)).flatMap(([a, b]) => [
    {
      text: `Compute $${a} - (-${b}) \\cdot ${a - 1}$.`,
      answer: a + b * (a - 1),
      slips: [a - b * (a - 1), (a + b) * (a - 1), b * (a - 1) - a],
      why: `Subtracting a negative number adds it: ${a} + ${b * (a - 1)}.`,
    },
    {
      text: `Compute $(-${a}) \\cdot (-${b}) - ${a * b + b}$.`,
      answer: -b,
      slips: [b, -(2 * a * b + b), 2 * a * b + b],
      why: `Minus times minus gives plus: ${a * b} − ${a * b + b} = −${b}.`,
    },
  ])

/**
 * The three sets don't overlap. Squares start at 3, because for 2 the slip "base times exponent"
 * would equal the answer, 4.
 */
const powers = () =>
  [...pairs(range(3, 15), [2]), ...pairs(range(2, 6), [3]), ...pairs([2, 3], range(4, 7))].map(
    ([base, exponent]) => ({
      text: `Compute $${base}^{${exponent}}$.`,
      answer: base ** exponent,
      slips: [base * exponent, base ** exponent + base, base ** exponent - base],
      why: `It is ${Array(exponent).fill(base).join(' · ')}.`,
    }),
  )

const roots = () =>
  [
    ...range(4, 25).map(root => ({ root, degree: 2 })),
    ...range(2, 10).map(root => ({ root, degree: 3 })),
  ].map(({ root, degree }) => {
    // Starting from the root keeps the answer whole. Dividing by the degree may not: 25 / 2 is
    // dropped from the slips by the filter, while 16 / 2 = 8 stays.
    const value = root ** degree
    return {
      text: `Compute $\\sqrt${degree === 2 ? '' : '[3]'}{${value}}$.`,
      answer: root,
      slips: [value / degree, root + 2, root - 1].filter(Number.isInteger),
      why: `Because ${Array(degree).fill(root).join(' · ')} = ${value}.`,
    }
  })

const percentages = () =>
  pairs([5, 10, 15, 20, 25, 30, 40, 60, 75], [40, 80, 120, 160, 240, 300, 500]).map(
    ([percent, whole]) => {
      // Always whole, since the percentages are multiples of 5 and the amounts multiples of 20: 15
      // % of 240 is 3600 / 100 = 36.
      const part = (percent * whole) / 100
      return {
        text: `What is ${percent} % of ${whole}?`,
        answer: part,
        slips: [part * 2, part / 2, whole - part, part + 10],
        why: `1 % of ${whole} is ${whole / 100}, and ${percent} times that is ${part}.`,
      }
    },
  )

/**
 * Requiring a < b keeps each sum once and leaves out equal fractions. 1/2 + 1/3 gives 5/6, with
 * the slips 2/5, 1/5, 1/3 and 1/6.
 */
const fractionSums = () =>
  pairs(range(2, 9), range(2, 9))
    .filter(([a, b]) => a < b)
    .map(([a, b]) => ({
      text: `Compute $\\frac{1}{${a}} + \\frac{1}{${b}}$.`,
      answer: fraction(a + b, a * b),
      slips: [fraction(2, a + b), fraction(1, a + b), fraction(2, a * b), fraction(1, a * b)],
      why: `Bring both to the denominator ${a * b}: $\\frac{${b}}{${a * b}} + \\frac{${a}}{${a * b}}$.`,
    }))

/**
 * The slips add instead of multiplying, divide instead, or multiply only the tops. For 2/3 · 3/5 =
 * 2/5 they are 5/8, 10/9 and 3/4.
 */
const fractionProducts = () =>
  pairs(range(2, 7), range(3, 9))
    .filter(([a, b]) => a !== b)
    .map(([a, b]) => ({
      text: `Compute $\\frac{${a}}{${a + 1}} \\cdot \\frac{${b}}{${b + 2}}$.`,
      answer: fraction(a * b, (a + 1) * (b + 2)),
      slips: [
        fraction(a + b, a + b + 3),
        fraction(a * (b + 2), (a + 1) * b),
        fraction(a * b, a + b + 3),
      ],
      why: `Multiply top with top and bottom with bottom: $\\frac{${a * b}}{${(a + 1) * (b + 2)}}$.`,
    }))

/**
 * A solution of 0 is left out, since the slips −x and a · x would then equal it.
 */
const linearEquations = () =>
  pairs(range(2, 8), range(-4, 9))
    .filter(([, x]) => x !== 0)
    .map(([a, x]) => {
      // Varies the added number between 2 and 12. As x is at least −4, x + 5 stays positive and so
      // does the remainder. For a = 2 and x = 3 it is 46 % 11 + 2 = 4, giving 2x + 4 = 10.
      const b = ((a * 3 + (x + 5) * 5) % 11) + 2
      return {
        text: `Solve \\(${a}x + ${b} = ${a * x + b}\\).`,
        answer: x,
        slips: [-x, x + b, a * x],
        why: `Subtract ${b} on both sides, then divide by ${a}.`,
      }
    })

/**
 * Starts from the two solutions. The filter drops 0 as a solution and opposite solutions, whose x
 * term would vanish.
 */
const quadraticEquations = () =>
  pairs(range(-5, 4), range(1, 7))
    .filter(([a, b]) => a < b && a !== 0 && a !== -b)
    .map(([a, b]) => {
      // Sorted by value, so that the same two solutions give the same text in either order.
      const solutions = (one: number, other: number) =>
        [one, other]
          .sort((x, y) => x - y)
          .map(show)
          .join(' and ')
      // The x term has the opposite sign of the sum of the solutions: −2 and 3 have the sum 1 and
      // the product −6, so the equation is x² − x − 6 = 0.
      return {
        text: `Solve $x^{2} ${a + b > 0 ? '-' : '+'} ${times(Math.abs(a + b), 'x')} ${plus(a * b)} = 0$.`,
        answer: solutions(a, b),
        slips: [solutions(-a, -b), solutions(a, -b), solutions(-a, b), solutions(a, b + 1)],
        why: `Two numbers with the sum ${show(a + b)} and the product ${show(a * b)}.`,
      }
    })

const sequences = () => [
  ...pairs(range(2, 9), range(3, 9)).map(([start, step]) => {
    // Indexes 0 to 3 are shown, so the answer is the term at index 4: 2, 5, 8, 11 leads to 14.
    const shown = range(0, 3).map(index => start + index * step)
    return {
      text: `Which number comes next? ${shown.join(', ')}, …`,
      answer: start + 4 * step,
      slips: [start + 3 * step + 1, start + 5 * step, start + 4 * step - 1],
      why: `Each number is ${step} more than the one before.`,
    }
  }),
  ...pairs(range(1, 5), [2, 3]).map(([start, factor]) => {
    // Starting at 3 with factor 2, this shows 3, 6, 12, 24. The answer is 48, and the slips are 26
    // and 72.
    const shown = range(0, 3).map(index => start * factor ** index)
    return {
      text: `Which number comes next? ${shown.join(', ')}, …`,
      answer: start * factor ** 4,
      slips: [start * factor ** 3 + factor, start * factor ** 3 * (factor + 1)],
      why: `Each number is ${factor} times the one before.`,
    }
  }),
]

/**
 * The first slip is the median and the second the undivided sum.
 */
const averages = () =>
  pairs(range(4, 12), range(1, 4)).map(([middle, spread]) => {
    // The spreads cancel out, so the sum is 5 · middle + 4. For 4 and 2 the values are 2, 10, 4,
    // 4, 4 with the sum 24.
    const values = [middle - spread, middle + 3 * spread, middle, middle - 2 * spread + 4, middle]
    const sum = values.reduce((total, value) => total + value)
    // What is missing to the next multiple of 5. The outer remainder would turn 5 into 0 for a sum
    // that already divides.
    const rest = (5 - (sum % 5)) % 5
    // Raises one value so that the mean is whole: 2, 10, 5, 4, 4 has the mean 5. The sum above is
    // still the old one, which is why the rest is added to it below.
    values[2] = middle + rest
    const mean = (sum + rest) / 5
    return {
      text: `What is the mean of ${values.join(', ')}?`,
      answer: mean,
      slips: [[...values].sort((a, b) => a - b)[2]!, sum + rest, mean + 2],
      why: `The sum ${sum + rest}, divided by the 5 numbers.`,
    }
  })

const derivatives = () =>
  pairs(range(3, 6), range(2, 8)).map(([n, a]) => {
    // Between 2 and 8. For n = 3 and a = 2 it is 7, so 2x³ + 7x has the derivative 6x² + 7.
    const b = ((a + n) % 7) + 2
    return {
      text: `What is the derivative of $f(x) = ${a}x^{${n}} + ${b}x$?`,
      answer: `$${a * n}x^{${n - 1}} + ${b}$`,
      slips: [
        `$${a}x^{${n - 1}} + ${b}$`,
        `$${a * n}x^{${n}} + ${b}$`,
        `$${a * n}x^{${n - 1}} + ${b}x$`,
      ],
      why: `The exponent comes down as a factor, ${n} · ${a} = ${a * n}, and is then one less.`,
    }
  })

/**
 * Slips of 1000 or more are dropped, as they would stand out beside a small exponent: 10⁵ / 10
 * goes, 2¹⁰ / 2 = 512 stays.
 */
const logarithms = () =>
  [...pairs([2], range(3, 10)), ...pairs([3], range(2, 5)), ...pairs([5, 10], range(2, 6))].map(
    ([base, exponent]) => ({
      text: `Compute $\\log_{${base}} ${base ** exponent}$.`,
      answer: exponent,
      slips: [base ** exponent / base, exponent * base, exponent + 1].filter(slip => slip < 1000),
      why: `The logarithm is the exponent: $${base}^{${exponent}} = ${base ** exponent}$.`,
    }),
  )

/**
 * Each row must satisfy a² + b² = c², with the longest side last.
 */
const triples = [
  [3, 4, 5],
  [5, 12, 13],
  [8, 15, 17],
  [7, 24, 25],
  [20, 21, 29],
] as const

/**
 * Scaling a triple by k keeps the angle right: 3, 4, 5 becomes 6, 8, 10. The answers are strings
 * because of their unit, so the slips include lengths 1 to 3 cm too long in place of nearby
 * numbers.
 */
const rightTriangles = () =>
  triples.flatMap(([a, b, c]) =>
    range(1, 3).flatMap(k => [
      {
        text: `The short sides of a right triangle are ${a * k} cm and ${b * k} cm. How long is the longest side?`,
        answer: `${c * k} cm`,
        slips: [(a + b) * k, c * k + 1, (2 * b - a) * k, c * k + 2, c * k + 3].map(
          cm => `${cm} cm`,
        ),
        why: `$${a * k}^{2} + ${b * k}^{2} = ${c * k}^{2}$`,
      },
      {
        text: `In a right triangle the longest side is ${c * k} cm and one other side ${a * k} cm. How long is the third?`,
        answer: `${b * k} cm`,
        slips: [(c - a) * k, (a + c) * k, b * k + 1, b * k + 2].map(cm => `${cm} cm`),
        why: `$${c * k}^{2} - ${a * k}^{2} = ${b * k}^{2}$`,
      },
    ]),
  )

/**
 * The base is twice the given number, so that half of base times height is whole: base 8 and
 * height 3 give 12. Circle areas keep π as a symbol, such as 9π for radius 3.
 */
const areas = () => [
  ...pairs(range(4, 12), [3, 5, 6]).map(([side, height]) => ({
    text: `A triangle has a base of ${side * 2} cm and a height of ${height} cm. What is its area?`,
    answer: `${side * height} cm²`,
    slips: [
      `${side * height * 2} cm²`,
      `${side * 2 + height} cm²`,
      `${side * height + height} cm²`,
    ],
    why: `Half of base times height: half of ${side * 2 * height}.`,
  })),
  ...range(3, 12).map(radius => ({
    text: `What is the area of a circle with a radius of ${radius} cm?`,
    answer: `${radius ** 2}π cm²`,
    slips: [`${radius * 2}π cm²`, `${radius}π cm²`, `${radius ** 2 * 2}π cm²`],
    why: `$A = \\pi r^{2}$; the circumference is $2 \\pi r$.`,
  })),
]

/**
 * With equal numbers of both colours, the slip that gives the chance of blue would equal the
 * answer. 2 red and 3 blue give 2/5, with the slips 2/3, 3/5, 1/2 and 1/5.
 */
const chances = () =>
  pairs(range(2, 9), range(3, 8))
    .filter(([red, blue]) => red !== blue)
    .map(([red, blue]) => ({
      text: `A bag holds ${red} red and ${blue} blue balls. You take one without looking. How likely is it red?`,
      answer: fraction(red, red + blue),
      slips: [
        fraction(red, blue),
        fraction(blue, red + blue),
        fraction(1, red),
        fraction(1, red + blue),
      ],
      why: `${red} of the ${red + blue} balls are red.`,
    }))

/**
 * The keys are the names by which topics are looked up. Each call builds its tasks anew.
 */
export const mathematics: Record<string, () => Question[]> = Object.fromEntries(
  Object.entries({
    operations,
    'signed-numbers': signedNumbers,
    powers,
    roots,
    percentages,
    'fraction-sums': fractionSums,
    'fraction-products': fractionProducts,
    'linear-equations': linearEquations,
    'quadratic-equations': quadraticEquations,
    sequences,
    averages,
    derivatives,
    logarithms,
    'right-triangles': rightTriangles,
    areas,
    chances,
  }).map(([name, tasks]) => [name, () => toQuestions(tasks())]),
)
