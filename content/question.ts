import { GameType, TopicType } from '../src/model/records/codes'

export const cardTypes = {
  passage: 0,
  speaking: TopicType.speaking,
  writing: TopicType.writing,
} as const
/** What a list of cards may begin with, and the games that its cards are then asked in. */
export const listTypes = {
  /** Their words are put in order. */
  sentences: [GameType.order],
  spelling: [GameType.spelling],
  /** Chosen, matched, and judged as true or false, but not spelled. */
  pairs: [GameType.choice, GameType.matching, GameType.statement],
} as const
export type ListType = keyof typeof listTypes

export type SpecialType = keyof typeof cardTypes

/** One question of the source, before it becomes a card. Texts are plain, with formulas in TeX. */
export interface Question {
  /** What the id is made from: it stays when the question is corrected, so that learners keep their progress. */
  key: string
  text: string
  answers: string[]
  /** Without wrong choices the question is a pair: a flash card, a match, a word to spell. */
  wrong: string[]
  explanation?: string
  /** An emoji, or the name of a file in `source/pictures/`. */
  picture?: string
  /** Notes to hear, such as "C4 G4". */
  notes?: string
  /** The text is heard, and shows only after the answer. */
  isHeard?: boolean
  /** So are the answers: the learner chooses among their letters. */
  hearsAnswers?: boolean
  type?: SpecialType
  /** Its answer fits no other question of the topic, so it is also matched and spelled, though it has choices. */
  isPair?: boolean
  /** What the card may be asked as, by the codes of the games; all that fit when absent. */
  games?: readonly number[]
  /** Right too where it is written: other orders of a sentence, other spellings of a word. */
  variants?: string[]
  /** The questions about a passage. */
  parts: Question[]
  /** Where it stands in its file; 0 when it was generated. */
  line: number
}

export const question = (key: string, given: Partial<Question>): Question => ({
  key,
  text: '',
  answers: [],
  wrong: [],
  parts: [],
  line: 0,
  ...given,
})
