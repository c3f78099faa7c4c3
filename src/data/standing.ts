import { appId } from '../core/edition'
import type { SystemLog, TopicProgress } from '../model/records'
import { ask } from '../remote'
import { Listing } from './listing'

/** What somebody did lately, as far as they let the learner see it. */
export const activitiesOf = (userId: string) => {
  const edition = appId()
  return new Listing<SystemLog>({
    idOf: ({ id }) => id,
    load: async () => ({
      items: (await ask('getFriendsActivities', { friendId: userId, appId: edition })).result,
    }),
  })
}

/** How far somebody is with the topics of this edition, the furthest first. */
export const topicsOf = (userId: string) => {
  const edition = appId()
  return new Listing<TopicProgress>({
    idOf: ({ id }) => id,
    load: async () => {
      const { result } = await ask('getTopicProgress', { userId })
      return { items: result.filter(progress => editionOf(progress) === edition) }
    },
    arrange: topics => topics.toSorted((a, b) => percentOf(b) - percentOf(a)),
  })
}

/** Older records name only the course. */
const editionOf = ({ appId, courseId }: TopicProgress) => (Number(appId) > 0 ? appId : courseId)

export const percentOf = ({ progress = 0 }: TopicProgress) => Math.min(Math.max(progress, 1), 100)
