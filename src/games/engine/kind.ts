import type { Random } from '../../model/basics/random'
import type { Card } from '../../model/records'
import type { Id } from '../../model/records/fields'
import type { MessageKey } from '../../texts'
import type { QuestionElement } from '../question-element'

/**
 * Defines one kind of question. Questions and responses are plain data, so that an answer can be
 * checked without the user interface.
 */
export interface Kind<Q extends QuestionData = QuestionData, R = unknown> {
  /** The name of the game, shown below the topic's name. */
  readonly label: MessageKey | ''
  /** The number of this kind in settings, cards and stored answers; 0 if it has none. */
  readonly gameType: number
  /**
   * When a practice uses this kind for cards that don't ask for a certain kind. Without it, the kind
   * is used only for cards that do.
   */
  readonly mix?: Mix
  /**
   * A right answer gives three points within the first number of seconds, two within the second, and
   * one after that.
   */
  readonly inTime?: readonly [three: number, two: number]
  /** Whether challenges use this kind: it is answered quickly, with a single response. */
  readonly isQuick?: boolean
  /** Whether the next question follows immediately, without feedback. */
  readonly goesOn: boolean
  /** Whether the question is repeated until it was answered right. */
  readonly repeats: boolean
  /** Whether only this kind can ask the card. A practice then consists of this one card. */
  owns(card: Card): boolean
  /** Returns nothing if the card isn't suitable; then another kind is used. */
  make(card: Card, deck: Deck): Q | undefined
  /** Returns nothing while the response is incomplete. */
  judge(question: Q, response: R): Verdict | undefined
  /** Completes a response when the time is up. Without it, incomplete responses aren't counted. */
  finish?(response: R): R
  explain(question: Q, response?: R): Explanation
  /** Loads the element that shows the question. It fires `respond`. */
  view(): Promise<new () => QuestionElement<Q, R>>
}

export interface Mix {
  /**
   * The levels of mastery for which the kind is used, from 1 (new) to 4. Cards at a higher level are
   * asked with any kind.
   */
  readonly levels: readonly number[]
  /** In editions with exam topics, only the kinds with this flag are used for cards below that level. */
  readonly isForExams?: boolean
}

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
  readonly why: string
  /** Words to highlight in the explanation. */
  readonly words: readonly string[]
}
