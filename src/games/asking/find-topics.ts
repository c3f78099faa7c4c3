import { plainLetters } from '../../../shared/basics/accents'
import type { Topic } from '../../../shared/records'
import { pathOf } from './next-topic'
import { type Found, topicsInside } from './topics-inside'

/** Finds topics by words in their name or path, ignoring accents. */
export function findTopics(topics: readonly Topic[], words: string): Found[] {
  const wanted = plainLetters(words).split(/\s+/).filter(Boolean)
  return topicsInside(topics).filter(found => {
    const text = plainLetters(`${found.topic.name} ${pathOf(found)}`)
    return wanted.every(word => text.includes(word))
  })
}
