import type { Topic } from '../../model/records'
import { hasPractice, isPassed } from '../../model/topics'

export interface Found {
  topic: Topic
  /** The folders around it, the outermost first. */
  folders: readonly Topic[]
}

/** Every topic that has cards, wherever it lies, in the order of the lists. */
function topicsInside(topics: readonly Topic[], folders: readonly Topic[] = []): Found[] {
  return topics.flatMap(topic =>
    topic.totalCardNum > 0
      ? [{ topic, folders }]
      : topicsInside(topic.childrentTopics, [...folders, topic]),
  )
}

/** Where to go on: the unfinished topic of the latest visit, else the first one that is new. */
export function nextTopic(topics: readonly Topic[]): Found | undefined {
  const open = topicsInside(topics).filter(({ topic }) => hasPractice(topic) && !isPassed(topic))
  const timeOf = ({ topic }: Found) => topic.progress?.lastUpdate ?? -1
  return open.reduce<Found | undefined>(
    (best, found) => (best && timeOf(best) >= timeOf(found) ? best : found),
    undefined,
  )
}

export const pathOf = ({ folders }: Found) => folders.map(({ name }) => name).join(' › ')

/** Letters of every language that are typed without their accents are found too. */
const plain = (text: string) =>
  text.toLowerCase().normalize('NFD').replace(/\p{M}/gu, '').replaceAll('đ', 'd')

/** Topics in whose name or folders all of the words occur. */
export function findTopics(topics: readonly Topic[], words: string): Found[] {
  const wanted = plain(words).split(/\s+/).filter(Boolean)
  return topicsInside(topics).filter(found => {
    const text = plain(`${found.topic.name} ${pathOf(found)}`)
    return wanted.every(word => text.includes(word))
  })
}
