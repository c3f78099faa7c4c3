import { EditionConfig } from '../../../shared/editions/config'
import { hasExamScore } from '../../../shared/learning/exam-scores'
import type { Topic, UserSetting } from '../../../shared/records'
import { appId } from '../../core/edition'
import type { GameOptions } from '../../core/places'

// What is known of a game before its cards are loaded. The home screen needs no more.

/** The options for the number of questions. */
export const questionCounts = [5, 10, 15, 20, 25]

export const questionCount = ({ numberQuestion }: UserSetting) =>
  numberQuestion > 0 ? numberQuestion : 10

/** The number of questions in a game. In some editions, a topic can set it. */
export function questionsOf(topics: readonly Topic[] = [], settings: UserSetting) {
  const [topic] = topics
  const isUpToTopic = !EditionConfig.letsChooseCount && topic && topics.length === 1
  return (isUpToTopic && topic.questionPracticeNum) || questionCount(settings)
}

/** Whether the game is a part of an exam's test, whose questions are asked once each, in the order of the exam. */
export const isTest = ({ cardIds, mode, topics = [] }: GameOptions) =>
  hasExamScore(appId()) &&
  mode === 'practice' &&
  !cardIds &&
  topics.length > 0 &&
  topics.every(({ examCardNum }) => examCardNum > 0)
