import type { ChallengeAnswer } from '../../learning/challenges'
import type { Card } from '../../records'
import type { MessageKey } from '../../texts'
import type { Deck, Explanation, QuestionData, Verdict } from '../parts/question'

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
  /**
   * Allows the kind in challenges, for questions that are answered quickly, with a single response.
   * Defines how the response is sent to the other players.
   */
  readonly inChallenge?: ChallengeFormat<Q, R>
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
  /** Completes a response when a practice is left after a part of the question was answered. */
  finish?(response: R): R
  /**
   * The part of the question that was answered when the game is left, if any. In a test the rest stays
   * open, so the learner's first answer to it can still count. Without this, incomplete responses aren't
   * counted.
   */
  leave?(question: Q, response: R): Left<Q, R> | undefined
  explain(question: Q, response?: R): Explanation
}

export interface Left<Q extends QuestionData = QuestionData, R = unknown> {
  readonly question: Q
  readonly response: R
  readonly verdict: Verdict
}

export interface ChallengeFormat<Q extends QuestionData, R> {
  write(question: Q, response: R): SentResponse
  /** Returns nothing if the response can't be restored. */
  read(question: Q, sent: SentResponse): R | undefined
}

/** `index` is the chosen answer of a multiple choice. Other responses are sent as text. */
export type SentResponse = Pick<ChallengeAnswer, 'index' | 'text'>

export interface Mix {
  /** A name from the widgets' `icons.ts`. The settings show it where learners choose among these kinds. */
  readonly icon: 'list' | 'matching' | 'right' | 'spelling'
  /**
   * The levels of mastery for which the kind is used, from 1 (new) to 4. Cards at a higher level are
   * asked with any kind.
   */
  readonly levels: readonly number[]
  /** Where the levels don't matter, only the kinds with this flag are used for these cards. */
  readonly atAnyLevel?: boolean
}
