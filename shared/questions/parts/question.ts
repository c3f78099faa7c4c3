import type { Random } from '../../basics/random'
import type { Card } from '../../records'
import type { Id } from '../../records/fields'

export interface QuestionData {
  readonly kind: string
  /** The card that bookmarks, notes and ignore marks belong to. */
  readonly card: Card
  /** Other cards that are part of the same question. */
  readonly partners?: readonly Card[]
  /** The type that is stored with the answers. Answers of the study game don't change the boxes. */
  readonly gameType: number
}

/** All cards that a question asks. */
export const cardsOf = ({ card, partners = [] }: QuestionData): Card[] => [card, ...partners]

/** The data from which a question is made, besides its card. */
export interface Deck {
  /** All cards of the game; `waiting` are those that have no question yet, in order. */
  readonly cards: readonly Card[]
  readonly waiting: readonly Card[]
  /** Other cards whose answers can be used as wrong choices, in random order. */
  lenders(card: Card): readonly Card[]
  /** How much of the topic the learner has mastered, in percent. */
  readonly percent: number
  /** Whether the cards come from different topics. */
  readonly isMixed: boolean
  /** Set in editions that teach words by listening. */
  readonly listening?: Listening
  readonly random?: Random
}

export interface Listening {
  /** Whether the learner has sound turned on for questions. */
  readonly isOn: boolean
}

export interface Verdict {
  readonly right: boolean
  /** Set if the kind calculates the points itself; otherwise they depend on the game type. */
  readonly points?: number
  /**
   * One result for each answered card, starting with `question.card`. Empty if the answer can't be
   * checked automatically.
   */
  readonly results: readonly Result[]
}

export interface Result {
  readonly card: Card
  readonly right: boolean
  /** The skill under which the answer is counted in the statistics. */
  readonly skill: Id
  /** Set for the questions of a passage: their answers are stored, but they have no box and no reviews. */
  readonly isPart?: true
}

/** The explanation after an answer. */
export interface Explanation {
  /** For questions with several parts: how many were right. */
  readonly result?: string
  readonly answer: string
  /** The languages of both texts, if they are known. */
  readonly answerIn?: number
  readonly whyIn?: number
  /** Whether the answer says more than the question shows in the end, such as other translations. */
  readonly saysMore?: boolean
  readonly why: string
  /** Words to highlight in the explanation. */
  readonly words: readonly string[]
}
