import type { Random } from '../../model/basics/random'
import type { Card } from '../../model/records'
import type { Id } from '../../model/records/fields'
import type { MessageKey } from '../../texts'
import type { QuestionElement } from '../question-element'

/**
 * All that sets one kind of question apart. Questions and responses are plain data, so that an answer
 * can be judged without the page on which it was given.
 */
export interface Kind<Q extends QuestionData = QuestionData, R = unknown> {
  /** What the learner reads under the name of the topic. */
  readonly label: MessageKey | ''
  /** By this the settings, the cards and the kept answers name the kind; 0 where nothing names it. */
  readonly gameType: number
  /** When a practice asks cards of any kind in this way; without it only cards that name the kind are. */
  readonly mix?: Mix
  /** A right answer within the first number of seconds is worth three points, within the second two, else one. */
  readonly inTime?: readonly [three: number, two: number]
  /** Challenges ask it too: the response is a single one, and soon given. */
  readonly isQuick?: boolean
  /** Whether the game goes on by itself, without telling what was right. */
  readonly goesOn: boolean
  /** Whether the question comes again until it was answered right. */
  readonly repeats: boolean
  /** Cards that no other kind can ask. A practice asks one of them and nothing else. */
  owns(card: Card): boolean
  /** Nothing when the card doesn't suit; then another kind asks it. */
  make(card: Card, deck: Deck): Q | undefined
  /** Nothing while the response isn't complete. */
  judge(question: Q, response: R): Verdict | undefined
  /** What a response becomes when the game ends before it is complete; without it nothing is judged then. */
  finish?(response: R): R
  explain(question: Q, response?: R): Explanation
  /** The element that shows the question, and tells `respond`. */
  view(): Promise<new () => QuestionElement<Q, R>>
}

export interface Mix {
  /** The levels of mastery of the cards, from 1 for a new one to 4; cards that are known better are asked in every way. */
  readonly levels: readonly number[]
  /** Editions with exam topics ask cards that aren't known well in these ways alone. */
  readonly isForExams?: boolean
}

export interface QuestionData {
  readonly kind: string
  /** The learner marks, notes and ignores this one. */
  readonly card: Card
  /** Asked in the same question. */
  readonly partners?: readonly Card[]
  /** Answers are recorded under this type. The study game's type leaves the boxes alone. */
  readonly gameType: number
}

/** All cards that a question asks. */
export const cardsOf = ({ card, partners = [] }: QuestionData): Card[] => [card, ...partners]

/** What a question can be made with, beside its card. */
export interface Deck {
  /** All cards of the game, and those of them that it doesn't ask yet, in their order. */
  readonly cards: readonly Card[]
  readonly waiting: readonly Card[]
  /** Cards that may lend their answers to this one, in random order. */
  lenders(card: Card): readonly Card[]
  /** How much of the topic is learnt, in percent. */
  readonly percent: number
  /** The cards come from anywhere, not from a topic. */
  readonly isMixed: boolean
  /** Where words are learnt by ear. */
  readonly listening?: Listening
  readonly random?: Random
}

export interface Listening {
  /** The learner hasn't switched the sound of questions off. */
  readonly isOn: boolean
}

export interface Verdict {
  readonly right: boolean
  /** Where the kind counts them itself; else they follow from its game type. */
  readonly points?: number
  /** One for each card that was answered, that of `question.card` first; none for what nobody can judge. */
  readonly results: readonly Result[]
}

export interface Result {
  readonly card: Card
  readonly right: boolean
  /** The answer also counts in the learner's statistics of this skill. */
  readonly skill: Id
  /** A question of the passage that was asked: it has a record of its own, but no box and no review. */
  readonly isPart?: true
}

/** What is told after the answer. */
export interface Explanation {
  /** How many of several parts were right. */
  readonly result?: string
  readonly answer: string
  readonly why: string
  /** To be marked in the explanation. */
  readonly words: readonly string[]
}
