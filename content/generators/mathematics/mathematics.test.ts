/*
 * Checks generated questions by recomputing their answers from the printed text. `worthOf` turns a
 * choice into a number, both to rank the right answer among the wrong ones and to compare it with
 * the calculation in the question. One more test compares derivatives by the parts of text they
 * share.
 */
import { expect, test } from 'vitest'
import { generate } from '..'

const topics = [
  'operations',
  'signed-numbers',
  'powers',
  'roots',
  'percentages',
  'fraction-sums',
  'fraction-products',
  'linear-equations',
  'quadratic-equations',
  'sequences',
  'logarithms',
  'derivatives',
  'right-triangles',
  'areas',
  'averages',
  'chances',
].map(topic => `mathematics/${topic}`)

/**
 * The numeric value of a choice, computed from its text. Formulas are evaluated at a point that
 * preserves their order.
 */
function worthOf(text: string): number {
  const code = text
    .replaceAll('−', '-')
    .replace(/ and /, '+')
    .replace(/^Period |[$£%π]| c?k?m²?$/g, '')
    .replace(/\\frac\{(\d+)\}\{(\d+)\}/g, '$1/$2')
    .replace(/(\d*)\\sqrt\{(\d+)\}/g, (_, factor, root) => `${factor || 1}*${root}**0.5`)
    .replace(/(\d)x/g, '$1*1000')
    .replace(/\^\{(\d+)\}/g, '**$1')
  // Runs before the evaluation, so a notation that the replacements don't cover stops the test
  // here.
  if (!/^[-\d+*/. ]+$/.test(code)) throw new Error(`Can't read "${text}"`)
  return new Function(`return ${code}`)()
}

test.each([...topics, 'periods/1-56'])(
  'nobody can guess from the order of the answers: %s',
  topic => {
    // Index 0 counts the right answers that are the smallest choice, index 3 those that are the
    // largest.
    const ranks = [0, 0, 0, 0]
    const questions = generate(topic)!
    for (const { answers, wrong } of questions) {
      expect(wrong).toHaveLength(3)
      const right = worthOf(answers[0]!)
      const others = wrong.map(worthOf)
      expect(others).not.toContain(right)
      ranks[others.filter(value => value < right).length]!++
    }
    expect(questions.length).toBeGreaterThanOrEqual(25)
    // An even spread would be 0.25. Of 30 questions at most 11 may share a rank.
    for (const count of ranks) expect(count / questions.length).toBeLessThan(0.4)
  },
)

test('the right derivative is not the one that is most like the others', () => {
  // Cuts `6x^{2} + 4x` into `6`, `x^{2}`, `+ 4` and `x`.
  const parts = (text: string) => text.replaceAll('$', '').split(/(?=x)|(?<=\}) /)
  let alone = 0
  for (const { answers, wrong } of generate('mathematics/derivatives')!) {
    const all = [answers[0]!, ...wrong].map(parts)
    const likeness = all.map(own => all.flat().filter(part => own.includes(part)).length)
    // Only a strict lead counts, because a tie points to no single choice.
    if (likeness[0]! > Math.max(...likeness.slice(1))) alone++
  }
  expect(alone).toBe(0)
})

/** Computes the answers in another way, for questions whose text is a calculation. */
test('the answers are right', () => {
  let checked = 0
  for (const { text, answers } of topics.flatMap(topic => generate(topic)!)) {
    const [, sum] =
      /^Work out (?:\$|\\\()([^a-z]*?(?:\\(?:frac|times|div)[^a-z]*?)*)(?:\$|\\\))\.$/.exec(text) ??
      []
    if (!sum) continue
    // Without the brackets 2/3 ÷ 3/4 would become 2/3/3/4, which is 1/18 and not 8/9.
    const code = sum
      .replace(/\\frac\{(\d+)\}\{(\d+)\}/g, '($1/$2)')
      .replaceAll('\\times', '*')
      .replaceAll('\\div', '/')
      .replace(/\^\{(\d+)\}/g, '**$1')
    expect(worthOf(answers[0]!), text).toBeCloseTo(new Function(`return ${code}`)())
    checked++
  }
  // Fails if the pattern stops matching and the loop skips nearly everything.
  expect(checked).toBeGreaterThan(100)
})
