import { GameType, TopicType } from '../../records/codes'
import { task } from './writing'

/** A text to listen to, and to read aloud. */
export const speaking = task('speaking', 'speakingSkill', TopicType.speaking, GameType.speaking)
