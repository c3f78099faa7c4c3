import { appId } from '../../core/edition'
import { shuffled } from '../../model/basics/random'
import { masteryLevel, needsChoices } from '../../model/learning/cards'
import { isShortAnswer } from '../../model/learning/study'
import type { Card } from '../../model/records'
import { GameType } from '../../model/records/codes'
import type { Kind, QuestionData } from '../engine/kind'
import { turned } from '../engine/listening'
import { askedSide, explainSides, frontOf, rightAnswers, type Side } from '../engine/sides'
import { isTypedRight, plainText } from '../engine/typed'

export interface SpellingQuestion extends QuestionData {
  kind: 'spelling'
  front: Side
  /** What has to be written; ` / ` stands between several accepted answers. */
  answer: string
  /** Mixed tiles to take the letters from; without them the answer is typed. */
  letters?: readonly string[]
  /** The front of the card is written, and not its back. */
  isTurned?: boolean
}

/** Other usual spellings, which are right too. */
const variantsOf = ({ code }: Card) => code.split('\n').filter(Boolean)

export interface Written {
  text: string
  /** The learner is done. What was only typed counts once somebody asks for it. */
  isSent?: boolean
  /** The tile in each place, and nothing where one is missing. */
  tiles?: readonly (number | undefined)[]
}

const writingSkill = '-400'

/** A longer answer is quicker to type than to put together. */
const mostLetters = 10

/** The learner writes the answer, letter by letter while the card is new. */
export const spelling: Kind<SpellingQuestion, Written> = {
  label: 'gameSpelling',
  gameType: GameType.spelling,
  mix: { levels: [3, 4], isForExams: true },
  inTime: [3, 5],
  isQuick: true,
  goesOn: false,
  repeats: true,
  owns: () => false,

  make(card, { listening, random }) {
    // Where words are learnt by ear one writes the words themselves, and not what they mean.
    const isTurned = listening !== undefined
    const { backText, frontText } = isTurned ? turned(card) : card
    const isSuited = !needsChoices(card) && isShortAnswer(card, appId())
    // Every keyboard has these signs.
    if (!isSuited || !/^[a-z0-9 ]+$/i.test(backText.trim())) return undefined
    const question = { ...typedQuestion(isTurned ? turned(card) : card), card, isTurned }
    if (listening?.isOn && masteryLevel(card) > 1) {
      return { ...question, front: { ...frontOf(card), hint: card.backText, isHeard: true } }
    }
    const isLong = Math.max(frontText.length, backText.length) > mostLetters
    if (isLong || masteryLevel(card) > 1 || /\d/.test(backText)) return question
    return { ...question, letters: mixedLetters(question.answer, random) }
  },

  judge({ answer, card }, { isSent, text }) {
    if (!isSent) return undefined
    const right = [answer, ...variantsOf(card)].some(spelled => isTypedRight(spelled, text))
    return { right, results: [{ card, right, skill: writingSkill }] }
  },

  explain: ({ card, front, isTurned }) =>
    explainSides(card, front, rightAnswers(isTurned ? turned(card) : card)),

  view: async () => (await import('./spelling-question')).SpellingQuestionView,
}

/** Asks for any text, however long it is. */
export const typedQuestion = (card: Card): SpellingQuestion => ({
  kind: 'spelling',
  card,
  gameType: GameType.spelling,
  front: { ...askedSide(card), sound: card.backSound },
  answer: rightAnswers(card)
    .map(({ text }) => plainText(text))
    .join(' / '),
})

/** Not in the right order already, where there is another one. */
function mixedLetters(answer: string, random?: () => number): string[] {
  const letters = [...answer.replaceAll(' ', '')]
  const mixed = shuffled(letters, random)
  return mixed.join('') === letters.join('') ? letters.reverse() : mixed
}
