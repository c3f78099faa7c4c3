import type { Question } from './question'
import { standsOut } from './rules'
import { gainsOf } from './tricks'

const wrongCount = 3
/** How much more often than by chance somebody who knows nothing may be right. */
const tolerance = 0.05
/** How many of its candidates a question can take, so that the best ones are preferred. */
const considered = 10

/**
 * Chooses three wrong answers for each question of a topic. The first candidates are preferred, unless the
 * right answer could be guessed in many questions, for instance because it is often the longest.
 */
export function chooseWrong(questions: readonly Question[]): Question[] {
  const often = oftenRight(questions)
  const selections = questions
    .filter(({ answers, wrong }) => answers.length && wrong.length)
    .map(question => new Selection(question, often))
  avoidTricks(selections)
  const chosen = new Map(selections.map(({ question, wrong }) => [question, wrong]))
  return questions.map(each => ({ ...each, wrong: chosen.get(each) ?? each.wrong }))
}

/** Changes the wrong answers until no trick is right too often, or no single change helps any more. */
function avoidTricks(selections: readonly Selection[]) {
  const sums = selections.map(({ gains }) => gains)
  let totals = sums[0]?.map((_, trick) => sums.reduce((sum, gains) => sum + gains[trick]!, 0)) ?? []
  const limit = tolerance * selections.length
  const costOf = (sums: readonly number[]) =>
    sums.reduce((cost, sum) => cost + Math.max(sum - limit, 0) ** 2, 0)

  let cost = costOf(totals)
  for (let isBetter = true; isBetter && cost > 0; ) {
    isBetter = false
    for (const selection of selections) {
      const worst = totals.indexOf(Math.max(...totals))
      if (selection.gains[worst]! <= 0) continue
      for (const change of selection.changes()) {
        const next = totals.map((sum, at) => sum - selection.gains[at]! + change.gains[at]!)
        const nextCost = costOf(next)
        if (nextCost >= cost) continue
        totals = next
        cost = nextCost
        selection.take(change)
        isBetter = true
        break
      }
    }
  }
}

/** The answers that are right more often than others in the topic, such as "euro". */
function oftenRight(questions: readonly Question[]) {
  const counts = new Map<string, number>()
  for (const { answers } of questions) {
    for (const answer of answers) counts.set(answer, (counts.get(answer) ?? 0) + 1)
  }
  const usual = questions.length / counts.size
  return new Set([...counts].flatMap(([answer, count]) => (count > usual ? answer : [])))
}

interface Change {
  readonly wrong: string[]
  readonly gains: readonly number[]
}

/** A question with the wrong answers that are chosen for it so far. */
class Selection {
  wrong: string[]
  gains: readonly number[]
  private readonly candidates: readonly string[]
  private readonly known = new Map<string, readonly number[]>()

  constructor(
    readonly question: Question,
    private readonly often: ReadonlySet<string>,
  ) {
    this.candidates = [...new Set(question.wrong)]
      .filter(text => !question.answers.includes(text))
      .slice(0, considered)
    this.wrong = this.candidates.slice(0, wrongCount)
    this.gains = this.gainsWith(this.wrong)
  }

  take({ gains, wrong }: Change) {
    this.wrong = wrong
    this.gains = gains
  }

  /** Replaces one of the wrong answers by another candidate, the best ones last. */
  *changes(): Generator<Change> {
    const others = this.candidates.filter(text => !this.wrong.includes(text))
    for (const other of others) {
      for (const place of [...this.wrong.keys()].reverse()) {
        const wrong = this.wrong.with(place, other)
        if (!standsOut({ ...this.question, wrong })) yield { wrong, gains: this.gainsWith(wrong) }
      }
    }
  }

  private gainsWith(wrong: readonly string[]) {
    const key = wrong.toSorted().join('\n')
    const known = this.known.get(key)
    if (known) return known
    const { answers, text } = this.question
    const shareOf = (texts: readonly string[]) =>
      texts.filter(each => this.often.has(each)).length / texts.length
    const gainOfOften = (shareOf(answers) - shareOf(wrong)) / 2
    const gains = [...gainsOf(answers, wrong, text), gainOfOften]
    this.known.set(key, gains)
    return gains
  }
}
