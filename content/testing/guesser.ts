import { plainText } from '../../shared/basics/plain-text'
import type { Question } from '../../shared/questions/kinds/kinds'
import type { Side } from '../../shared/questions/parts/sides'
import type { Id } from '../../shared/records/fields'
import { gainOf, signs, tricks } from '../questions/tricks'

/** How often an answer was shown before in the game, and how often it was right. */
interface Seen {
  readonly shown: number
  readonly right: number
}

const tricksOfMemory: Readonly<Record<string, (seen: Seen) => number>> = {
  'shown most often': ({ shown }) => shown,
  'shown least often': ({ shown }) => -shown,
  'right least often': ({ right }) => -right,
  'only wrong before': ({ right, shown }) => Number(shown > 0 && right === 0),
}

/** In fewer questions, one trick or another is always right more often than by chance. */
const fewestQuestions = 5

/** A player who knows nothing but letters, lengths, numbers, places, and what the game has shown before. */
export class Guesser {
  private readonly gains = new Map<string, number>()
  private readonly asked = new Set<Id>()
  private count = 0

  /** The trick that is most often right, and by how many percent more often than chance. */
  get best() {
    if (this.asked.size < fewestQuestions) return { name: 'none', points: 0 }
    const [[name, gain] = ['none', 0]] = [...this.gains].sort(([, a], [, b]) => b - a)
    return { name, points: (100 * gain) / Math.max(this.count, 1) }
  }

  play(game: readonly Question[]) {
    const seen = new Map<string, Seen>()
    const lookOf = ({ image, text }: Side) => text + image
    const seenOf = (side: Side) => seen.get(lookOf(side)) ?? { shown: 0, right: 0 }
    const remember = (side: Side, isRight: boolean) => {
      const { shown, right } = seenOf(side)
      seen.set(lookOf(side), { shown: shown + 1, right: right + Number(isRight) })
    }

    for (const question of game.flatMap(each => (each.kind === 'passage' ? each.parts : each))) {
      if (question.kind !== 'choice' && question.kind !== 'statement') continue
      const asked = question.front.isHeard ? '' : plainText(question.front.text)
      this.count++
      this.asked.add(question.card.id!)
      if (question.kind === 'choice') {
        const { choices } = question
        const texts = choices.map(({ text }) => plainText(text))
        const isRight = (at: number) => choices[at]!.right
        const attempt = (name: string, rate: () => number[]) =>
          this.add(name, gainOf(rate, texts, asked, isRight))
        for (const [name, trick] of Object.entries(tricks)) attempt(name, () => trick(texts, asked))
        for (const [name, rate] of Object.entries(tricksOfMemory)) {
          attempt(name, () => choices.map(seenOf).map(rate))
        }
        // Only letters that stand for something heard keep their places.
        for (const letter of texts.filter(text => /^[A-E]$/.test(text))) {
          attempt(letter, () => texts.map(text => Number(text === letter)))
        }
        for (const choice of choices) remember(choice, choice.right)
      } else {
        const { answer, isTrue, shown } = question
        const before = seenOf(shown)
        const text = plainText(shown.text)
        const found = Object.entries(signs).map(
          ([name, sign]) => [name, sign(text, asked)] as const,
        )
        for (const [name, isFound] of [
          ...found,
          ['was shown before', before.shown > 0] as const,
          ['was right before', before.right > 0] as const,
        ]) {
          this.add(`true if it ${name}`, isFound === isTrue ? 0.5 : -0.5)
          this.add(`false if it ${name}`, isFound === isTrue ? -0.5 : 0.5)
        }
        remember(shown, isTrue)
        if (!isTrue) remember(answer, true)
      }
    }
  }

  private add(name: string, gain: number) {
    this.gains.set(name, (this.gains.get(name) ?? 0) + gain)
  }
}
