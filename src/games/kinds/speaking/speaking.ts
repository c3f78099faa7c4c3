import { GameType, TopicType } from '../../../model/records/codes'
import type { Kind } from '../kind'
import { type TaskQuestion, task } from '../writing/writing'

/** A text to listen to, and to read aloud. */
export const speaking: Kind<TaskQuestion<'speaking'>, true> = {
  ...task('speaking', 'speakingSkill', TopicType.speaking, GameType.speaking),
  view: async () => (await import('./speaking-question')).SpeakingQuestionView,
}
