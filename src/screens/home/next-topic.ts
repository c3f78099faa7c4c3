import { settings } from '../../core/settings'
import { practice } from '../../data/study/practice'
import { isJudged } from '../../games/kinds'
import { playableNow } from '../../games/playable'
import { questionsOf } from '../../games/prepare'
import type { Today } from '../../games/today'
import { plainLetters } from '../../model/basics/accents'
import { groupBy } from '../../model/basics/group'
import { shuffled } from '../../model/basics/random'
import { levelSize } from '../../model/learning/levels'
import { countCards, hasPractice, isPassed } from '../../model/learning/topics'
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

/** A topic with the cards that the learner was never asked; missing while the device doesn't know them. */
interface Candidate extends Found {
  newIds?: Id[]
  /** How many of its cards the learner has met. */
  met: number
}

/**
 * Where the learner goes on. A level that was begun comes first, then the subject that lies back furthest,
 * so that all of them grow together. What was asked once comes back when it is due.
 */
export async function nextTopic(root: Topic, topics: readonly Topic[]): Promise<Next | undefined> {
  const all = topicsInside(topics).filter(({ topic }) => hasPractice(topic))
  const visited = all.filter(({ topic }) => topic.progress)
  const known = await practice.loadNewCardIds(visited.map(({ topic }) => topic))
  const candidates = all.map((found): Candidate => {
    const { progress, id, totalCardNum } = found.topic
    if (!progress) return { ...found, met: 0 }
    const newIds = known.get(id!) ?? []
    return { ...found, newIds, met: totalCardNum - newIds.length }
  })
  for (const { met, newIds, ...found } of inOrder(candidates)) {
    const { topic, folders } = found
    const parent = folders.at(-1) ?? root
    const ids = newIds ?? (await practice.loadNewCardIds([topic])).get(topic.id!)
    if (!ids) return { ...found, parent }
    const cards = await loadPlayable(topic, ids, cardsToLevel(topic, met))
    if (cards.length) return { ...found, parent, cards }
  }
  return undefined
}

function inOrder(candidates: readonly Candidate[]): Candidate[] {
  const timeOf = ({ topic }: Found) => topic.progress?.lastUpdate ?? -1
  const open = candidates
    .filter(({ topic, newIds }) => !isPassed(topic) && newIds?.length !== 0)
    .sort((a, b) => timeOf(b) - timeOf(a))
  const isBegun = ({ topic, met }: Candidate) =>
    met > levelsMet(topic, met) * levelSize(topic.totalCardNum)
  const turns = turnsOf(candidates)
  return [
    ...open.filter(isBegun),
    ...open
      .filter(candidate => !isBegun(candidate))
      .sort((a, b) => turns.get(subjectOf(a))! - turns.get(subjectOf(b))!),
  ]
}

/** A tab may begin with a folder of no more cards that gives a taste of all: that one comes whole. */
const longestTaste = 50

/** What decides which subject has its turn: the one of which the learner has met the fewest cards. */
function turnsOf(candidates: readonly Candidate[]): Map<Topic, number> {
  const turns = new Map(
    [...groupBy(candidates, subjectOf)].map(([subject, own]) => [
      subject,
      own.reduce((sum, { met }) => sum + met, 0),
    ]),
  )
  const [first] = turns.keys()
  if (first && first.totalCardNum === 0 && countCards(first) <= longestTaste) turns.set(first, -1)
  return turns
}

/** What stands in the tab itself: a folder, or a topic alone. */
const subjectOf = ({ topic, folders }: Found) => folders[0] ?? topic

/** The last few cards of a level make no game of their own; they come with the next level. */
const levelsMet = ({ totalCardNum }: Topic, met: number) =>
  Math.ceil(met / levelSize(totalCardNum) - 0.5)

/** How many new cards complete a level, or as many levels as a game asks questions about. */
function cardsToLevel(topic: Topic, met: number) {
  const size = levelSize(topic.totalCardNum)
  const levels = Math.ceil(questionsOf([topic], settings()) / size)
  return (levelsMet(topic, met) + levels) * size - met
}

async function loadPlayable(topic: Topic, ids: Id[], count: number): Promise<Card[]> {
  if (!ids.length) return []
  const cards = await practice.loadCardsOf(topic, shuffled(ids).slice(0, count))
  return (await playableNow(cards)).filter(isJudged)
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
