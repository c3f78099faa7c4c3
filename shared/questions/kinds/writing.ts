/*
 * Builds question kinds for open tasks, which show the front of a card and accept the learner's
 * response as it is, and uses this to define the writing task.
 */
import type { Card } from '../../records'
import { GameType, TopicType } from '../../records/codes'
import type { MessageKey } from '../../texts'
import { isPlayable } from '../parts/playable'
import type { QuestionData } from '../parts/question'
import { frontOf, type Side } from '../parts/sides'
import type { Kind } from './kind'

export interface TaskQuestion<K extends string = 'speaking' | 'writing'> extends QuestionData {
  kind: K
  front: Side
}

/** A task that isn't checked: the learner responds in order to continue, and no answer is recorded. */
export const task = <K extends string>(
  kind: K,
  label: MessageKey,
  cardType: number,
  gameType: number,
): Kind<TaskQuestion<K>, true> => ({
  label,
  gameType,
  goesOn: true,
  repeats: false,
  // For speaking and writing cards, `isPlayable` only needs a front with text or an image; a
  // missing back doesn't matter.
  owns: (card: Card) => card.type === cardType && isPlayable(card),
  make: card => ({ kind, card, gameType, front: frontOf(card) }),
  // With empty `results`, no card gets a verdict of its own, although the question counts as
  // right.
  judge: () => ({ right: true, results: [] }),
  explain: () => ({ answer: '', why: '', words: [] }),
})

export const writing = task('writing', 'writingSkill', TopicType.writing, GameType.writing)
