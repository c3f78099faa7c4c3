import { EditionConfig } from '../../../shared/editions/config'
import type { Topic, VideoScenario } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { network } from '../../device/network'
import { ask } from '../../remote'

/** What the service said in this run; nothing stands for topics without a video. */
const known = new Map<Id, VideoScenario | undefined>()

/** Only some editions show in lists of topics which ones have a video. */
export async function addVideosToList(topics: readonly Topic[]): Promise<void> {
  if (EditionConfig.listsVideos) await addVideos(topics)
}

/** Gives topics to read the videos that the service has for them. Without it they stay as they are. */
export async function addVideos(topics: readonly Topic[]): Promise<void> {
  const read = topics.filter(({ totalCardNum }) => totalCardNum === 0)
  const missing = read.flatMap(({ id }) => (id && !known.has(id) ? id : []))
  if (missing.length && network.isOnline) {
    try {
      const { result } = await ask('mapVideoForTopic', { topicIds: missing })
      for (const id of missing) known.set(id, result.get(id))
    } catch (error) {
      console.warn('No videos for now:', error)
    }
  }
  for (const topic of read) topic.videoScenario = known.get(topic.id!)
}
