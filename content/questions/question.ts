import { kinds } from '../../shared/questions/kinds/kinds'
import { GameType, TopicType } from '../../shared/records/codes'
import { canType, specialLetters } from '../../shared/texts/letters'

export const cardTypes = {
  passage: 0,
  speaking: TopicType.speaking,
  writing: TopicType.writing,
} as const

/** The types of card lists, with the games for their cards. Each kind of question is also a type. */
export const listTypes = new Map<string, readonly number[]>([
  ...Object.entries(kinds).flatMap(([name, { gameType }]): [string, number[]][] =>
    gameType === 0 || name in cardTypes ? [] : [[name.toLowerCase(), [gameType]]],
  ),
  // For choosing, matching and true/false, but not for spelling.
  ['pairs', [GameType.choice, GameType.matching, GameType.statement]],
  // For forms of a word, such as "box" and "boxes": everybody could match them.
  ['forms', [GameType.choice, GameType.spelling, GameType.statement]],
])

export type SpecialType = keyof typeof cardTypes

/** A question before it becomes a card. Texts are plain, with formulas in TeX. */
export interface Question {
  /** What tells it from the other questions of its topic or passage. A new card gets its id from it. */
  key: string
  /** The id or former text that the author has set with `id:`. */
  givenId?: string
  text: string
  answers: string[]
  /** If empty, the question is a pair, for use as a flash card or in matching and spelling games. */
  wrong: string[]
  explanation?: string
  /** An emoji, or the name of a file in `general/pictures/`. */
  picture?: string
  /** The notes to be played, such as "C4 G4". */
  notes?: string
  /** Recordings in `general/sounds/` for the two sides. */
  sounds?: { readonly front?: string; readonly back?: string }
  /** The text is read aloud, and shown only after the answer. */
  isHeard?: boolean
  /** The answers are read aloud too, and the learner chooses a letter. */
  hearsAnswers?: boolean
  type?: SpecialType
  /**
   * The answer fits no other question of the topic, so the question can be used for matching and
   * spelling even though it has choices.
   */
  isPair?: boolean
  /** The codes of the allowed games; all suitable ones if missing. */
  games?: readonly number[]
  /** Other accepted answers: word orders of a sentence, or spellings of a word. */
  variants?: string[]
  /** The questions of a passage. */
  parts: Question[]
  /** The line in the source file; 0 if the question was generated. */
  line: number
}

export const newQuestion = (key: string, given: Partial<Question>): Question => ({
  key,
  text: '',
  answers: [],
  wrong: [],
  parts: [],
  line: 0,
  ...given,
})

/** The questions, with those of a passage after it. */
export const withParts = (questions: readonly Question[]): Question[] =>
  questions.flatMap(each => [each, ...each.parts])

/** Whether learners can type the answer in this language, rather than choose it. */
export const canBeTyped = (answer: string, language: number) =>
  canType(answer, specialLetters(language)) && answer.split(' ').length <= 3

/** Whether the question only makes sense with its own choices. */
export const hasChoices = ({ isPair, wrong }: Question) => !isPair && wrong.length > 0
