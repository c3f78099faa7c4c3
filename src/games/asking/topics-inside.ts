import { hasLevels, isReleased } from '../../../shared/learning/topics'
import type { Topic } from '../../../shared/records'

export interface Found {
  topic: Topic
  /** The folders that contain the topic, from the outermost to the innermost. */
  folders: readonly Topic[]
}

/** All topics with cards at any depth, in the order of the lists. */
export function topicsInside(topics: readonly Topic[], folders: readonly Topic[] = []): Found[] {
  return topics.flatMap(topic =>
    topic.totalCardNum > 0
      ? [{ topic, folders }]
      : topicsInside(topic.childTopics, [...folders, topic]),
  )
}

/** Whether the answers in the topic count for its levels, and it can be opened yet. */
export const canBeLearnt = ({ topic }: Found) => hasLevels(topic) && isReleased(topic)

/** The parts of tests in an exam. */
export const testsIn = (topics: readonly Topic[]): Found[] =>
  topicsInside(topics).filter(found => found.topic.examCardNum > 0 && canBeLearnt(found))
