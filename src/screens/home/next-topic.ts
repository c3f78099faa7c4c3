import { practice } from '../../data/study/practice'
import { isJudged } from '../../games/kinds'
import type { Today } from '../../games/today'
import { plainLetters } from '../../model/basics/accents'
import { shuffled } from '../../model/basics/random'
import { hasPractice, isPassed } from '../../model/learning/topics'
import type { Card, Topic } from '../../model/records'
import type { Id } from '../../model/records/fields'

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

/** Where to go on, with some of the cards that the learner was never asked. */
export interface Next extends Found {
  /** The innermost folder. */
  parent: Topic
  /** Missing while the device doesn't have them. */
  cards?: Card[]
}

/** What the big button does: first what is due, then new questions, and nothing once the day is done. */
export function bigStep({ due, isDone }: Today, next?: Next) {
  if (due > 0) return 'review'
  return next && !isDone ? 'learn' : undefined
}

/** So many cards are there to choose a game from. */
const mostCards = 30

/**
 * The topic of the latest visit that still has new questions, else the first one that is new. What was
 * asked once comes back when it is due.
 */
export async function nextTopic(root: Topic, topics: readonly Topic[]): Promise<Next | undefined> {
  const open = topicsInside(topics).filter(({ topic }) => hasPractice(topic) && !isPassed(topic))
  const timeOf = ({ topic }: Found) => topic.progress?.lastUpdate ?? -1
  const visited = open.filter(({ topic }) => topic.progress).sort((a, b) => timeOf(b) - timeOf(a))
  const known = await practice.loadNewCardIds(visited.map(({ topic }) => topic))
  for (const found of [...visited, ...open.filter(({ topic }) => !topic.progress)]) {
    const { topic, folders } = found
    const parent = folders.at(-1) ?? root
    const ids = (topic.progress ? known : await practice.loadNewCardIds([topic])).get(topic.id!)
    if (!ids && !topic.progress) return { ...found, parent }
    const cards = await loadPlayable(topic, ids ?? [])
    if (cards.length) return { ...found, parent, cards }
  }
  return undefined
}

async function loadPlayable(topic: Topic, ids: Id[]): Promise<Card[]> {
  if (!ids.length) return []
  return (await practice.loadCardsOf(topic, shuffled(ids).slice(0, mostCards))).filter(isJudged)
}

export const pathOf = ({ folders }: Found) => folders.map(({ name }) => name).join(' › ')

/** Topics in whose name or folders all of the words occur, also where they are typed without accents. */
export function findTopics(topics: readonly Topic[], words: string): Found[] {
  const wanted = plainLetters(words).split(/\s+/).filter(Boolean)
  return topicsInside(topics).filter(found => {
    const text = plainLetters(`${found.topic.name} ${pathOf(found)}`)
    return wanted.every(word => text.includes(word))
  })
}
