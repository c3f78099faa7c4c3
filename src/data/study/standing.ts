import { scoreTable } from '../../../shared/learning/exam-scores'
import type { ScoreData, SystemLog, TopicProgress } from '../../../shared/records'
import { ownAppId } from '../../core/edition'
import { ask } from '../../remote'
import { Listing } from '../sync/listing'

/** A person's recent activities, if their privacy settings allow it. */
export const activitiesOf = (userId: string) => {
  const edition = ownAppId()
  return new Listing<SystemLog>({
    idOf: ({ id }) => id,
    load: async () => ({
      items: (await ask('getFriendsActivities', { friendId: userId, appId: edition })).result,
    }),
  })
}

/** A person's progress in the topics of this edition, the furthest first. */
export const topicsOf = (userId: string) => {
  const edition = ownAppId()
  return new Listing<TopicProgress>({
    idOf: ({ id }) => id,
    load: async () => {
      const { result } = await ask('getTopicProgress', { userId })
      return { items: result.filter(progress => editionOf(progress) === edition) }
    },
    arrange: topics => topics.toSorted((a, b) => shownPercentOf(b) - shownPercentOf(a)),
  })
}

/** Some records have only a course id. */
const editionOf = ({ appId, courseId }: TopicProgress) => (Number(appId) > 0 ? appId : courseId)

export const shownPercentOf = ({ progress = 0 }: TopicProgress) =>
  Math.min(Math.max(progress, 1), 100)

/** The two parts of an exam score. Both are 0 before the first test; afterwards even no right answer counts. */
export function partScoresOf({ lastUpdate, listeningCorrect, readingCorrect }: ScoreData) {
  const table = lastUpdate > 0 ? scoreTable(ownAppId()) : undefined
  return {
    listening: table?.get(listeningCorrect)?.listeningScore ?? 0,
    reading: table?.get(readingCorrect)?.readingScore ?? 0,
  }
}
