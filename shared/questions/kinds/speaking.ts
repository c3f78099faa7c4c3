import { GameType, TopicType } from '../../records/codes'
import type { Kind } from './kind'
import { type TaskQuestion, task } from './writing'

/** A text to listen to, and to read aloud. */
export const speaking: Kind<TaskQuestion<'speaking'>, true> = {
  ...task('speaking', 'speakingSkill', TopicType.speaking, GameType.speaking),
  view: async () =>
    (await import('../../../src/games/kinds/speaking/speaking-question')).SpeakingQuestionView,
}
