/*
 * Builds tasks on geometry, averages and probability, choosing the numbers so that the answers are
 * integers or plain fractions. Lengths and areas go through `measure`, which adds the unit and
 * keeps wrong choices at 1 or more; averages use `whole`, and probabilities list fractions
 * directly. Slips may coincide with each other or with the answer, as `toQuestions` removes equal
 * values. The probability tasks also carry a key with their earlier wording, which stands for the
 * task there instead of the text shown.
 */
import { fraction, type Levels, measure, pairs, range, reducing, whole } from './tasks'

/**
 * In each row a² + b² = c² and a < b. The slip b − a relies on that order to be positive.
 */
const triples = [
  [3, 4, 5],
  [5, 12, 13],
  [8, 15, 17],
  [7, 24, 25],
  [20, 21, 29],
] as const

/**
 * Multiples of a right triangle stay right-angled, so 3, 4, 5 also gives 6, 8, 10 and 9, 12, 15.
 * That makes 15 triangles, of which ten have c below 40, just as many as one of three levels
 * gives.
 */
const sizes = triples.flatMap(([a, b, c]) => range(1, 3).map(k => [a * k, b * k, c * k] as const))

/**
 * For 3, 4, 5 the first level has the slips 7, 1, 3.5 and 5. `whole` drops 3.5, and 5 is the
 * answer, so nearby numbers fill up the choices. The walk in the last level saves 3 + 4 − 5 = 2
 * km.
 */
export const rightTriangles = (): Levels => [
  sizes.map(([a, b, c]) => ({
    text: `The short sides of a right triangle are ${a} cm and ${b} cm. How long is the longest side?`,
    ...measure(c, [a + b, b - a, (a + b) / 2, 2 * b - a], ' cm'),
    why: `$${a}^{2} + ${b}^{2} = ${c}^{2}$`,
  })),
  sizes.map(([a, b, c]) => ({
    text: `In a right triangle the longest side is ${c} cm and one other side ${a} cm. How long is the third?`,
    ...measure(b, [c - a, c + a, b + 2], ' cm'),
    why: `$${c}^{2} - ${a}^{2} = ${b}^{2}$`,
  })),
  sizes
    .filter(([, , c]) => c < 40)
    .map(([a, b, c]) => ({
      text: `You walk ${a} km east and then ${b} km north. How many kilometres shorter would the straight way have been?`,
      ...measure(a + b - c, [c, b - a, a, a + b - c + 4], ' km'),
      why: `The straight way is the longest side: $\\sqrt{${a}^{2} + ${b}^{2}} = ${c}$. You walked ${a + b} km, which is ${a + b - c} km more.`,
    })),
]

/**
 * The base of the triangle is twice `side`, so half of base times height is simply `side *
 * height`: base 8 and height 3 give 12 cm². For circles the values are the factors of π, and the
 * unit supplies the π itself: radius 3 gives 9π cm², with slips such as 6π for the circumference.
 */
export const areas = (): Levels => [
  pairs(range(4, 9), [3, 5]).map(([side, height]) => ({
    text: `A triangle has a base of ${side * 2} cm and a height of ${height} cm. What is its area?`,
    ...measure(
      side * height,
      [side * height * 2, side * 2 + height, (side * height) / 2, side * height + height],
      ' cm²',
    ),
    why: `Half of base times height: half of ${side * 2 * height}.`,
  })),
  range(3, 12).map(radius => ({
    text: `What is the area of a circle with a radius of ${radius} cm?`,
    ...measure(
      radius ** 2,
      [radius * 2, radius, radius ** 2 * 2, (2 * radius) ** 2, radius ** 2 / 2],
      'π cm²',
    ),
    why: `$A = \\pi r^{2}$; the circumference is $2 \\pi r$.`,
  })),
  pairs(range(4, 8), [2, 3, 4]).map(([a, height]) => {
    // A difference of 4 makes the mean of the sides a + 2, an integer. With a = 4 and height 3 the
    // area is 6 × 3 = 18, and forgetting to halve gives 36.
    const c = a + 4
    const area = ((a + c) / 2) * height
    return {
      text: `The parallel sides of a trapezium are ${a} cm and ${c} cm long, and ${height} cm apart. What is its area?`,
      ...measure(area, [(a + c) * height, a * height, c * height, a + c + height], ' cm²'),
      why: `The mean of the parallel sides is ${(a + c) / 2} cm. Times the height ${height} cm this is ${area} cm².`,
    }
  }),
  pairs(range(3, 9), range(2, 4)).map(([width, more]) => {
    // Always longer than the width, so the slip `width * width` stays too small. Width 3 and
    // length 5 have the perimeter 16 and the area 15. Subtracting the length only once from the
    // perimeter gives the slip 5 × 11 = 55.
    const length = width + more
    return {
      text: `A rectangle is ${length} cm long, and its perimeter is ${2 * (length + width)} cm. What is its area?`,
      ...measure(
        length * width,
        [length * (length + 2 * width), length + width, length * (length + width), width * width],
        ' cm²',
      ),
      why: `Half of the perimeter is ${length + width} cm, so the width is ${width} cm, and ${length} × ${width} = ${length * width}.`,
    }
  }),
]

const list = (values: readonly number[]) => values.join(', ')

export const averages = (): Levels => [
  pairs(range(5, 12), range(1, 4)).map(([middle, spread]) => {
    const values = [middle - spread, middle + 3 * spread, middle + 1, middle - 2 * spread + 4]
    const sum = values.reduce((total, value) => total + value)
    // Taking off the remainder makes the total a multiple of 5, so the mean is an integer. Middle
    // 6 and spread 3 give 3, 15, 7, 4 with the sum 29; then 11 is added, and the mean is 40 / 5 =
    // 8.
    values.push(middle + 5 - ((sum + middle) % 5))
    const total = sum + values[4]!
    // Sorts a copy, because `sort` works in place and the question must show the original order.
    // Without the comparison function the numbers would be sorted as text, with 11 before 3.
    const median = [...values].sort((a, b) => a - b)[2]!
    return {
      text: `What is the mean of ${list(values)}?`,
      ...whole(total / 5, [median, total / 4, total, values[2]!]),
      why: `The sum is ${total}, and there are 5 numbers: ${total} ÷ 5 = ${total / 5}.`,
    }
  }),
  pairs(range(3, 9), range(1, 4)).map(([low, step]) => {
    // Rises strictly, so index 2 is the only median. Low 3 and step 1 give 3, 4, 6, 7, 12.
    const sorted = [low, low + step, low + 2 * step + 1, low + 3 * step + 1, low + 5 * step + 4]
    // After the move below, the example reads 12, 3, 7, 4, 6. The number printed in the middle is
    // then 7, a slip for those who forget to sort, so a new order must not put the median there.
    const values = [2, 4, 0, 3, 1].map(index => sorted[index]!)
    // Reorders the numbers, so that the first one isn't the answer.
    values.push(values.shift()!)
    return {
      text: `What is the median of ${list(values)}?`,
      ...whole(sorted[2]!, [values[2]!, sorted[3]!, sorted[1]!, sorted[4]! - low]),
      why: `Put them in order first: ${list(sorted)}. The median is the one in the middle.`,
    }
  }),
  pairs(range(6, 12), [1, 2, 3]).map(([mean, spread]) => {
    const known = [mean - spread, mean + 2 * spread, mean + 1]
    const sum = known.reduce((total, value) => total + value)
    // Comes to mean − spread − 1, which is at least 2 and never the mean. For mean 6 and spread 1
    // the known numbers 5, 8, 7 make 20, so 24 − 20 = 4 is missing.
    const last = 4 * mean - sum
    return {
      text: `The mean of four numbers is ${mean}. Three of them are ${list(known)}. What is the fourth?`,
      ...whole(last, [mean, Math.round(sum / 3), last + spread, last - 1]),
      why: `Four numbers with the mean ${mean} have the sum ${4 * mean}. Three make ${sum}, so ${last} is missing.`,
    }
  }),
]

/** The question was reworded, but keeps its old key, so that learners keep their progress. */
const reworded = (scene: string, earlier: string, asked: string) => ({
  text: `${scene} ${asked}`,
  key: `${scene} ${earlier}`,
})

export const chances = (): Levels => [
  pairs(range(2, 9), range(3, 8))
    .filter(([red, blue]) => red !== blue)
    .map(([red, blue]) => {
      // With 2 red and 3 blue balls the answer is 2/5, and comparing red with blue gives the slip
      // 2/3. Equal numbers are left out, since the chance of blue would then be the answer too.
      const all = red + blue
      return {
        ...reworded(
          `A bag holds ${red} red and ${blue} blue balls. You take one without looking.`,
          'How likely is it red?',
          'What is the probability that it is red?',
        ),
        answer: fraction(red, all),
        slips: [
          fraction(red, blue),
          fraction(blue, all),
          fraction(1, all),
          fraction(red - 1, all),
          fraction(red + 1, all),
          fraction(red, all - 1),
          fraction(red, all + 1),
        ].filter(({ value }) => value > 0),
        why: `${red} of the ${all} balls are red.${reducing(red, all)}`,
      }
    }),
  range(3, 11).map(sum => {
    // Counts the ordered rolls: 7 has six, and each step away from 7 costs one, so 4 has three and
    // the answer 3/36 becomes 1/12.
    const ways = 6 - Math.abs(7 - sum)
    return {
      ...reworded(
        'You roll two dice.',
        `How likely is the sum ${sum}?`,
        `What is the probability of a sum of ${sum}?`,
      ),
      answer: fraction(ways, 36),
      slips: [
        fraction(1, 11),
        fraction(ways, 12),
        fraction(1, 36),
        fraction(ways + 1, 36),
        fraction(ways - 1, 36),
        fraction(sum, 36),
        fraction(1, 6),
        fraction(1, 72),
      ].filter(({ value }) => value > 0),
      why: `${ways} of the 36 ways in which two dice can fall have this sum.${reducing(ways, 36)}`,
    }
  }),
  pairs(range(3, 7), range(2, 5)).map(([red, blue]) => {
    const all = red + blue
    // The second draw has one red ball and one ball fewer. For 3 red and 2 blue this is 6/20, or
    // 3/10, while putting the first ball back would give the slip 9/25.
    const [top, bottom] = [red * (red - 1), all * (all - 1)]
    return {
      ...reworded(
        `A bag holds ${red} red and ${blue} blue balls. You take two, one after the other, and put none back.`,
        'How likely are both red?',
        'What is the probability that both are red?',
      ),
      answer: fraction(top, bottom),
      slips: [
        fraction(red * red, all * all),
        fraction(top, all * all),
        fraction(2, all),
        fraction(red, all),
        fraction(1, bottom),
        fraction(red - 1, bottom),
        fraction(red - 1, all - 1),
      ],
      why: `First ${red} of ${all} are red, then ${red - 1} of ${all - 1}. Both must happen, so multiply: $\\frac{${red}}{${all}} \\times \\frac{${red - 1}}{${all - 1}} = \\frac{${top}}{${bottom}}$.${reducing(top, bottom)}`,
    }
  }),
]
