/*
 * Builds arithmetic tasks from small ranges of numbers, grouped in levels from easy to difficult.
 * Integer answers go through `whole`, which drops unusable slips and adds nearby numbers, while
 * fraction tasks list their answer and slips directly. The slips may repeat each other or even hit
 * the answer, since `toQuestions` later keeps only the first of equal values; their order
 * therefore matters. It also takes just ceil(30 / levels) tasks from each level, so a level may
 * offer more than are used.
 */
import {
  asFraction,
  fraction,
  type Levels,
  multiple,
  pairs,
  range,
  reducing,
  show,
  times,
  whole,
} from './tasks'

export const operations = (): Levels => [
  pairs(range(2, 9), range(3, 9)).map(([a, b]) => {
    // Derived from a and b, so each pair gives one question. With a = 2 and b = 3 it is 8: the
    // answer is 8 + 6 = 14, and going from left to right gives (8 + 2) × 3 = 30.
    const c = a + b + 3
    return {
      text: `Work out $${c} + ${a} \\times ${b}$.`,
      ...whole(c + a * b, [(c + a) * b, c + a + b, c * a + b, a * b]),
      why: `Multiply before you add: ${a} × ${b} = ${a * b}, and ${c} + ${a * b} = ${c + a * b}.`,
    }
  }),
  pairs(range(3, 8), range(3, 8)).map(([a, b]) => {
    // Larger than a × b by a + 2, so the result stays positive. For a = 3 and b = 4 this is 17 −
    // 12 = 5.
    const c = a * b + a + 2
    return {
      text: `Work out $${c} - ${a} \\times ${b}$.`,
      ...whole(a + 2, [(c - a) * b, c - a - b, a, b]),
      why: `Multiply before you subtract: ${a} × ${b} = ${a * b}, and ${c} − ${a * b} = ${a + 2}.`,
    }
  }),
  pairs(range(2, 6), range(3, 7)).map(([a, b]) => {
    const [c, d] = [a + 2, b + 1]
    // For a = 2 and b = 3 this is 2 × (3 + 4) − 4 = 10. The slip `result + 2 * d` is 18, what you
    // get by adding d at the end. Two other slips are both 6 here, and only one of them survives.
    const result = a * (b + c) - d
    return {
      text: `Work out $${a} \\times (${b} + ${c}) - ${d}$.`,
      ...whole(result, [a * b + c - d, a * (b + c), a * (b + c - d), result + 2 * d]),
      why: `The brackets come first: ${b} + ${c} = ${b + c}. Then ${a} × ${b + c} = ${a * (b + c)}, and finally subtract ${d}.`,
    }
  }),
  pairs(range(2, 6), range(2, 5)).map(([a, b]) => {
    // The dividend a × b × c can be divided by a and by a × b, so the right way and the wrong one
    // both stay whole. For a = 2 and b = 3, 30 ÷ 2 × 3 is 45, but multiplying first gives 30 ÷ 6 =
    // 5, which is the slip c.
    const c = a + b
    return {
      text: `Work out $${a * b * c} \\div ${a} \\times ${b}$.`,
      ...whole(b * b * c, [c, b * c, a * b * c, b * b * c + b]),
      why: `Multiplying and dividing have the same rank, so go from left to right: ${a * b * c} ÷ ${a} = ${b * c}, and ${b * c} × ${b} = ${b * b * c}.`,
    }
  }),
  pairs(range(2, 6), range(2, 5)).map(([a, b]) => {
    const c = a + b
    // With a = 2 and b = 3 this is 5 + 2 × 9 = 23, and squaring the whole product gives 5 + 36 =
    // 41. For b = 2, squaring and doubling agree, so the slip `c + a * b * 2` equals the answer
    // and drops out later.
    const result = c + a * b * b
    return {
      text: `Work out $${c} + ${a} \\times ${b}^{2}$.`,
      ...whole(result, [c + a * a * b * b, c + a * b * 2, (c + a) * b * b, c + a * b]),
      why: `Powers come first: ${b}² = ${b * b}. Then ${a} × ${b * b} = ${a * b * b}, and finally add ${c}.`,
    }
  }),
]

/**
 * Each task has a negative answer or slip, so `whole` sets no lower bound and may add negative
 * numbers nearby. The first two levels leave out equal a and b: −a + b would be 0 and so would the
 * slip a − b. In the last level the number taken away is b more than the product, so the result is
 * −b: for a = 3 and b = 2, 6 − 8 = −2.
 */
export const signedNumbers = (): Levels => [
  pairs(range(3, 12), range(2, 9))
    .filter(([a, b]) => a !== b)
    .map(([a, b]) => ({
      text: `Work out \\(-${a} + ${b}\\).`,
      ...whole(b - a, [a - b, a + b, -a - b]),
      why: `Start at −${a} and go ${b} steps up the number line.`,
    })),
  pairs(range(2, 9), range(3, 12))
    .filter(([a, b]) => a !== b)
    .map(([a, b]) => ({
      text: `Work out \\(${a} - (-${b})\\).`,
      ...whole(a + b, [a - b, b - a, -a - b]),
      why: `Taking away a debt makes you richer: minus (−${b}) is plus ${b}.`,
    })),
  pairs(range(2, 9), range(3, 9)).map(([a, b]) => ({
    text: `Work out $(-${a}) \\times ${b}$.`,
    ...whole(-a * b, [a * b, -a * (b + 1), -a * (b - 1), -a - b, -(a + 1) * b]),
    why: `Minus times plus gives minus, and ${a} × ${b} = ${a * b}.`,
  })),
  pairs(range(3, 9), range(2, 8)).map(([a, b]) => ({
    text: `Work out $${a} - (-${b}) \\times ${a - 1}$.`,
    ...whole(a + b * (a - 1), [a - b * (a - 1), (a + b) * (a - 1), b * (a - 1) - a]),
    why: `Multiply first: (−${b}) × ${a - 1} = −${b * (a - 1)}. Subtracting a negative number adds it: ${a} + ${b * (a - 1)}.`,
  })),
  pairs(range(3, 9), range(2, 8)).map(([a, b]) => ({
    text: `Work out $(-${a}) \\times (-${b}) - ${a * b + b}$.`,
    ...whole(-b, [b, -(2 * a * b + b), 2 * a * b + b]),
    why: `Minus times minus gives plus: ${a * b} − ${a * b + b} = −${b}.`,
  })),
]

/**
 * Writes a power out for the explanations: base 3 and exponent 4 give "3 × 3 × 3 × 3".
 */
const product = (base: number, exponent: number) => Array(exponent).fill(base).join(' × ')
/**
 * Fixes the base and returns a function that `whole` can use to write its choices. The values
 * compared there are the exponents, which is enough because the choices of a question share one
 * base.
 */
const powerOf = (base: number) => (exponent: number) => `$${base}^{${exponent}}$`

/**
 * Small bases make slips coincide, and the numbers added by `whole` fill the gap. For (−2)² the
 * slips are −4, −4 and 4; only one −4 remains, and 5 and 3 are the next choices. The brackets in
 * `(-base) ** exponent` are required, as JavaScript rejects a bare minus sign before a power.
 */
export const powers = (): Levels => [
  range(3, 15).map(base => ({
    text: `Work out $${base}^{2}$.`,
    ...whole(base ** 2, [base * 2, base ** 2 + base, base ** 2 - base]),
    why: `It is ${base} × ${base}, not ${base} × 2.`,
  })),
  [...pairs(range(2, 6), [3]), ...pairs([2, 3], range(4, 7))].map(([base, exponent]) => ({
    text: `Work out $${base}^{${exponent}}$.`,
    ...whole(base ** exponent, [
      base * exponent,
      base ** (exponent + 1),
      base ** (exponent - 1),
      base ** exponent + base,
    ]),
    why: `It is ${product(base, exponent)}.`,
  })),
  pairs(range(2, 6), [2, 3]).map(([base, exponent]) => ({
    text: `Work out $(-${base})^{${exponent}}$.`,
    ...whole((-base) ** exponent, [-((-base) ** exponent), -base * exponent, base * exponent]),
    why: `${exponent === 2 ? 'Two minus signs give plus' : 'Three minus signs give minus'}: it is ${Array(exponent).fill(`(−${base})`).join(' × ')}.`,
  })),
  pairs([2, 3, 5], range(2, 6)).map(([base, m]) => {
    // Runs through 3, 4 and 5 as m changes. For m = 4 it is 4 too, and the slip |m − n| + 1 is 1
    // instead of 0, so it passes the lower bound of 1 for exponents.
    const n = (m % 3) + 3
    return {
      text: `Write $${base}^{${m}} \\times ${base}^{${n}}$ as one power.`,
      ...whole(m + n, [m * n, Math.abs(m - n) + 1, m + n - 1], powerOf(base), 1),
      why: `${m} factors and ${n} more make ${m + n} factors: the exponents are added.`,
    }
  }),
  pairs([2, 3, 7], range(2, 5)).map(([base, m]) => {
    // Is 2 for an even m and 3 for an odd one. With m = 2 the sum, the power and the product are
    // all 4, so of the three slips only 3 is left, and `whole` supplies 5 and 6.
    const n = (m % 2) + 2
    return {
      text: `Write $(${base}^{${m}})^{${n}}$ as one power.`,
      ...whole(m * n, [m + n, m ** n, m * n - 1], powerOf(base), 1),
      why: `${n} groups of ${m} factors make ${m * n} factors: the exponents are multiplied.`,
    }
  }),
]

/**
 * Works like `powerOf`, with a fixed root and a varying factor. A factor of 1 isn't written, so
 * the slip `factor - 1` for 2√3 reads √3.
 */
const surd = (root: number) => (factor: number) => `$${times(factor, `\\sqrt{${root}}`)}$`

/**
 * Slips that aren't integers vanish in `whole`: for √25 the halves 12.5 and 6.25 go, and 7, 4 and
 * 15 stay. `root - 10` joins only above 10, because a negative slip would lift the lower bound and
 * let other negative numbers in. In the last level the roots 2, 3 and 5 contain no square, so
 * `factor` is all that can be taken out.
 */
export const roots = (): Levels => [
  range(4, 25).map(root => ({
    text: `Work out $\\sqrt{${root ** 2}}$.`,
    ...whole(root, [
      root ** 2 / 2,
      root ** 2 / 4,
      root + 2,
      root - 1,
      root + 10,
      ...(root > 10 ? [root - 10] : []),
    ]),
    why: `Because ${root} × ${root} = ${root ** 2}.`,
  })),
  range(2, 10).map(root => ({
    text: `Work out $\\sqrt[3]{${root ** 3}}$.`,
    ...whole(root, [root ** 3 / 3, root + 2, root - 1]),
    why: `Because ${product(root, 3)} = ${root ** 3}.`,
  })),
  pairs(range(2, 7), [2, 3, 5]).map(([factor, root]) => ({
    text: `Simplify $\\sqrt{${factor ** 2 * root}}$.`,
    ...whole(factor, [factor ** 2, 2 * factor, factor - 1], surd(root), 1),
    why: `${factor ** 2 * root} = ${factor ** 2} × ${root}, and the root of ${factor ** 2} is ${factor}.`,
  })),
]

/**
 * Whole amounts have no pence, others get two digits: 36 / 90 becomes £0.40. Choices are integers
 * after `whole`, so the pence appear only in an explanation.
 */
const pounds = (value: number) => `£${Number.isInteger(value) ? value : value.toFixed(2)}`

/**
 * The percentages of the first level divide 100, so its explanation can speak of one part in 20,
 * 10, 5 or 4.
 */
export const percentages = (): Levels => [
  pairs([5, 10, 20, 25], [40, 80, 120, 160, 240, 300]).map(([percent, all]) => ({
    text: `What is ${percent}% of ${all}?`,
    ...whole((percent * all) / 100, [all / percent, all - (percent * all) / 100, percent]),
    why: `${percent}% is one part in ${100 / percent}: ${all} ÷ ${100 / percent} = ${(percent * all) / 100}.`,
  })),
  pairs([15, 30, 40, 60, 75], [40, 80, 120, 160, 240, 300, 500]).map(([percent, all]) => {
    // Multiplies before it divides, so that whole results come out exactly. For 15% of 300 it is
    // 45, with the slips 255, 55 and 20; half of it, 22.5, is dropped.
    const part = (percent * all) / 100
    return {
      text: `What is ${percent}% of ${all}?`,
      ...whole(part, [all - part, part / 2, part + 10, all / percent]),
      why: `1% of ${all} is ${show(all / 100)}, and ${percent} times that is ${part}.`,
    }
  }),
  pairs([10, 20, 30, 40, 60, 70], [20, 40, 50, 80, 200]).map(([percent, all]) => {
    // Neither 50% nor a total of 100 occurs, because `100 - percent` or `part` would then equal
    // the answer.
    const part = (percent * all) / 100
    return {
      text: `${part} of ${all} pupils come by bus. How many per cent is that?`,
      ...whole(percent, [part, 100 - percent, percent / 2, all - part], value => `${value}%`),
      why: `Divide the part by the whole: ${part} ÷ ${all} = ${show(percent / 100)}, which is ${percent}%.`,
    }
  }),
  pairs([10, 15, 20, 25, 30], [40, 60, 80, 120]).map(([percent, price]) => {
    // The discount in pounds. For 15% off £40 it is 6, so the coat costs £34, while taking the
    // percentage for pounds gives £25.
    const off = (percent * price) / 100
    return {
      text: `A coat for £${price} becomes ${percent}% cheaper. What does it cost now?`,
      ...whole(price - off, [price - percent, off, price + off, price - off / 2], pounds),
      why: `${percent}% of £${price} is £${off}, and £${price} − £${off} = £${price - off}.`,
    }
  }),
  pairs([10, 20, 25, 40, 50], [40, 60, 80, 100, 120]).map(([percent, before]) => {
    // The first slip adds the percentage to the reduced price: 20% off £100 leaves 80, and 80 + 16
    // = 96. In this case `now + percent` is 100, the answer itself, and is dropped later.
    const now = before - (percent * before) / 100
    return {
      text: `After a discount of ${percent}% a pair of shoes costs £${now}. What did it cost before?`,
      ...whole(
        before,
        [now + (now * percent) / 100, now + percent, now * 2, before + percent],
        pounds,
      ),
      why: `£${now} is ${100 - percent}% of the old price. So 1% is ${pounds(now / (100 - percent))}, and 100% is £${before}.`,
    }
  }),
]

const sum = (a: number, b: number) => {
  // The least common denominator. For 1/4 + 1/6 it is 12, so the top is 3 + 2 = 5. The slip 2/10
  // adds tops and bottoms, while 2/4 and 6/12 have the same value and count once.
  const common = multiple(a, b)
  const top = common / a + common / b
  return {
    text: `Work out $\\frac{1}{${a}} + \\frac{1}{${b}}$.`,
    answer: fraction(top, common),
    slips: [
      fraction(2, a + b),
      fraction(2, a),
      fraction(1, a * b),
      fraction(top + 1, common),
      fraction(2, b),
      fraction(a + b, b),
      fraction(1, a + b),
      fraction(top + 2, common),
      fraction(top + common, common),
      fraction(common, top),
    ],
    why: `Bring both to the denominator ${common}: ${asFraction(common / a, common)} + ${asFraction(common / b, common)} = ${asFraction(top, common)}.${reducing(top, common)}`,
  }
}

/** Sums or differences of two fractions, one of which is one part short of a whole, such as 4/5. */
const mixedSum = (sign: 1 | -1) =>
  pairs(range(3, 9), range(2, 6))
    .filter(([b, d]) => b !== d)
    .map(([b, d]) => {
      const common = multiple(b, d)
      const [first, second] = [((b - 1) * common) / b, common / d]
      // For b = 4 and d = 6 this is 9 + 2 = 11 or 9 − 2 = 7 twelfths. Differences stay positive,
      // since the first fraction is at least 2/3 and the second at most 1/2.
      const top = first + sign * second
      // The tops combined without a common denominator, at least 1 because b starts at 3. The
      // slips around `top` can reach zero or less: 2/3 − 1/2 has the top 1, so the filter removes
      // 0/6 and −1/6. These slips don't pass through `whole`, which would check a lower bound.
      const tops = b - 1 + sign
      return {
        text: `Work out $\\frac{${b - 1}}{${b}} ${sign > 0 ? '+' : '-'} \\frac{1}{${d}}$.`,
        answer: fraction(top, common),
        slips: [
          fraction(tops, b + d),
          fraction(tops, Math.max(b, d)),
          fraction(tops, common),
          ...[1, -1, 2, -2, 3].map(by => fraction(top + by, common)),
        ].filter(({ value }) => value > 0),
        why: `Bring both to the denominator ${common}: ${asFraction(first, common)} ${sign > 0 ? '+' : '−'} ${asFraction(second, common)} = ${asFraction(top, common)}.${reducing(top, common)}`,
      }
    })

/**
 * With a < b each sum occurs once, not again with its terms swapped.
 */
const unitPairs = pairs(range(2, 9), range(2, 9)).filter(([a, b]) => a < b)

/**
 * In the first level b is already the common denominator. Only six pairs qualify, fewer than the
 * eight a level may give, so all of them are used.
 */
export const fractionSums = (): Levels => [
  unitPairs.filter(([a, b]) => b % a === 0).map(([a, b]) => sum(a, b)),
  unitPairs.filter(([a, b]) => b % a !== 0).map(([a, b]) => sum(a, b)),
  mixedSum(1),
  mixedSum(-1),
]

export const fractionProducts = (): Levels => [
  pairs(range(2, 7), range(3, 9)).map(([a, b]) => {
    // Multiplied by a + 1 to get the number in the question, so the division leaves no rest. For a
    // = 2 and b = 3, 2/3 of 15 is 10.
    const n = a + b
    return {
      text: `Work out $\\frac{${a}}{${a + 1}}$ of ${n * (a + 1)}.`,
      ...whole(a * n, [n, n * (a + 1) - a, (a + 1) * n, a * (n + 1)]),
      why: `Divide by ${a + 1} and multiply by ${a}: ${n * (a + 1)} ÷ ${a + 1} = ${n}, and ${n} × ${a} = ${a * n}.`,
    }
  }),
  pairs(range(2, 7), range(3, 9))
    .filter(([a, b]) => a !== b)
    .map(([a, b]) => {
      // For a = 2 and b = 4 this is 8/18, shown as 4/9. The slip that turns the second fraction
      // over is 12/12, which `fraction` writes as 1.
      const [top, bottom] = [a * b, (a + 1) * (b + 2)]
      return {
        text: `Work out $\\frac{${a}}{${a + 1}} \\times \\frac{${b}}{${b + 2}}$.`,
        answer: fraction(top, bottom),
        slips: [
          fraction(a + b, a + b + 3),
          fraction(a, bottom),
          fraction(a * (b + 2), (a + 1) * b),
          fraction(b, bottom),
          fraction(top + 1, bottom),
          fraction(top - 1, bottom),
        ],
        why: `Multiply top with top and bottom with bottom: ${asFraction(top, bottom)}.${reducing(top, bottom)}`,
      }
    }),
  pairs(range(2, 7), range(2, 7))
    .filter(([a, b]) => a !== b)
    .map(([a, b]) => {
      // Already multiplied by the reciprocal: 2/3 ÷ 3/4 gives 8/9. Equal a and b are left out
      // because the quotient would be 1 and the same as its reciprocal.
      const [top, bottom] = [a * (b + 1), (a + 1) * b]
      return {
        text: `Work out $\\frac{${a}}{${a + 1}} \\div \\frac{${b}}{${b + 1}}$.`,
        answer: fraction(top, bottom),
        slips: [
          fraction(a * b, (a + 1) * (b + 1)),
          fraction(bottom, top),
          fraction(top + 1, bottom),
          fraction(top - 1, bottom),
          fraction(top + a, bottom),
          fraction(a, bottom),
        ],
        why: `Turn the second fraction over and multiply: $\\frac{${a}}{${a + 1}} \\times \\frac{${b + 1}}{${b}} = \\frac{${top}}{${bottom}}$.${reducing(top, bottom)}`,
      }
    }),
]
