import { plainLetters } from '../../../shared/basics/accents'
import { groupBy } from '../../../shared/basics/group'
import { shuffled } from '../../../shared/basics/random'
import { EditionConfig } from '../../../shared/editions/config'
import { isPassage } from '../../../shared/learning/cards'
import { levelSize } from '../../../shared/learning/levels'
import { passageQuestionsPerDay } from '../../../shared/learning/review-plan'
import { hasLevels, isPassed, isReleased } from '../../../shared/learning/topics'
import { isJudged } from '../../../shared/questions/kinds/kinds'
import type { Card, Topic } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import type { GameOptions } from '../../core/places'
import { settings } from '../../core/settings'
import { loadCardsOf, loadNewCardIds } from '../../data/content/cards'
import { openQuestions } from '../../data/study/open-questions'
import { playableNow } from './playable'
import { questionsOf } from './prepare'
import { reviewsToTakeAlong, type Today } from './today'

export interface Found {
  topic: Topic
  /** The folders that contain the topic, from the outermost to the innermost. */
  folders: readonly Topic[]
}

/** All topics with cards at any depth, in the order of the lists. */
function topicsInside(topics: readonly Topic[], folders: readonly Topic[] = []): Found[] {
  return topics.flatMap(topic =>
    topic.totalCardNum > 0
      ? [{ topic, folders }]
      : topicsInside(topic.childTopics, [...folders, topic]),
  )
}

/** The next topic to learn, with some cards that the learner has never answered. */
export interface Next extends Found {
  /** The innermost folder. */
  parent: Topic
  /** Undefined if the cards aren't on the device. */
  cards?: Card[]
  /** Whether the cards are passages with questions. */
  isPassage?: boolean
}

/**
 * What the big button starts, until the day's work is done. If there is nothing new, reviews don't wait for
 * it. After half of the day's new questions, no passage is begun.
 */
export function bigStep(today: Today, next?: Next): Today['step'] {
  const { due, goal, practised, rest, reviewed, step } = today
  const isTooMuch = next?.isPassage && practised - reviewed >= goal / 2
  if (step !== 'learn' || (next && !isTooMuch)) return step
  return due > rest ? 'review' : 'done'
}

/** The game with these new questions. Tests and passages are asked alone. */
export async function gameOf(next: Next, today?: Today): Promise<GameOptions> {
  const { topic, parent, cards, isPassage } = next
  const isAlone = !cards || isPassage || topic.examCardNum > 0
  const reviews = !today || isAlone ? [] : await reviewsToTakeAlong(today)
  return {
    mode: 'practice',
    source: 'TOPIC',
    topic: parent,
    topics: [topic],
    cards: cards && [...cards, ...reviews],
  }
}

/**
 * A topic with the cards that the learner has never answered; `newIds` is undefined if they aren't
 * loaded.
 */
interface Candidate extends Found {
  newIds?: Id[]
  /** The number of cards that the learner has answered at least once. */
  met: number
}

/**
 * Chooses the next topic with new questions. Levels that were started come first, then the subject
 * with the fewest answered cards and, within it, the part with the fewest, so that the learner
 * progresses evenly. A day with a passage goes on with short questions, if there are any. Repetition is
 * left to the reviews.
 */
export async function nextTopic(
  root: Topic,
  topics: readonly Topic[],
  today?: Today,
): Promise<Next | undefined> {
  const all = topicsInside(topics).filter(({ topic }) => hasLevels(topic) && isReleased(topic))
  const visited = all.filter(({ topic }) => topic.progress)
  const known = await loadNewCardIds(visited.map(({ topic }) => topic))
  const candidates = all.map((found): Candidate => {
    const { progress, id, totalCardNum } = found.topic
    if (!progress) return { ...found, met: 0 }
    const newIds = known.get(id!) ?? []
    return { ...found, newIds, met: totalCardNum - newIds.length }
  })
  const isPassageLater =
    today && (today.practised > today.reviewed || today.read >= passageQuestionsPerDay)
  let later: Next | undefined
  for (const { met, newIds, ...found } of inOrder(candidates)) {
    const { topic, folders } = found
    const parent = folders.at(-1) ?? root
    const ids = newIds ?? (await loadNewCardIds([topic])).get(topic.id!)
    if (!ids) return { ...found, parent }
    const cards = await loadPlayable(topic, ids, cardsToAsk(topic, met, today?.goal))
    if (!cards.length) continue
    const next = { ...found, parent, cards, isPassage: cards.some(isPassage) }
    if (!next.isPassage || !isPassageLater) return next
    later ??= next
  }
  return later
}

/** The next topic in the first of these folders that has new questions. */
export async function nextInTurn(
  folders: readonly Topic[],
  today?: Today,
): Promise<Next | undefined> {
  for (const folder of folders) {
    const next = await nextTopic(folder, [folder], today)
    if (next) return next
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
  const subjects = subjectTurns(candidates)
  const parts = metIn(candidates, partOf)
  return [
    ...open.filter(isBegun),
    ...open
      .filter(candidate => !isBegun(candidate))
      .sort(
        (a, b) =>
          subjects.get(subjectOf(a))! - subjects.get(subjectOf(b))! ||
          parts.get(partOf(a))! - parts.get(partOf(b))!,
      ),
  ]
}

/** Subjects with a lower number have their turn earlier. */
function subjectTurns(candidates: readonly Candidate[]): Map<Topic, number> {
  const turns = metIn(candidates, subjectOf)
  const introduction = [...turns.keys()].find(({ id }) => id === EditionConfig.introductionId)
  if (introduction) turns.set(introduction, -1)
  return turns
}

/** The number of answered cards in each subject or part. */
const metIn = (candidates: readonly Candidate[], groupOf: (found: Found) => Topic) =>
  new Map(
    [...groupBy(candidates, groupOf)].map(([group, own]) => [
      group,
      own.reduce((sum, { met }) => sum + met, 0),
    ]),
  )

/** The top-level folder of the topic, or the topic itself if it isn't in a folder. */
const subjectOf = ({ topic, folders }: Found) => folders[0] ?? topic

/** The folder within the subject. All topics that are directly in the subject are one part. */
const partOf = (found: Found) => found.folders[1] ?? subjectOf(found)

/**
 * The number of finished levels. If less than half of a level is left, it counts as finished, and its
 * cards are asked with the next one.
 */
const levelsMet = ({ totalCardNum }: Topic, met: number) =>
  Math.ceil(met / levelSize(totalCardNum) - 0.5)

/**
 * The number of new cards for a game: enough to finish a level, or several if a game has more
 * questions than a level. If only a few cards of the topic are left after that, they are asked too. A
 * day's `goal` can make the game shorter, but tests stay whole.
 */
function cardsToAsk(topic: Topic, met: number, goal = 0) {
  const size = levelSize(topic.totalCardNum)
  const usual = questionsOf([topic], settings())
  const isTest = topic.examCardNum > 0
  const most = goal > 0 && !isTest ? Math.min(usual, goal) : usual
  const levels = Math.ceil(most / size)
  const count = Math.min((levelsMet(topic, met) + levels) * size - met, most)
  const left = topic.totalCardNum - met
  return left - count < most / 2 ? left : count
}

async function loadPlayable(topic: Topic, ids: Id[], count: number): Promise<Card[]> {
  if (!ids.length) return []
  const cards = await loadCardsOf(topic, shuffled(ids).slice(0, count))
  return (await playableNow(cards)).filter(isJudged)
}

/**
 * The packages with tests are parts of one exam. They take turns: the one in which the learner has begun the
 * fewest tests comes first.
 */
export function examParts(packages: readonly Topic[]): Topic[] {
  const tests = new Map(
    packages.map(part => [part, topicsInside([part]).filter(({ topic }) => topic.examCardNum > 0)]),
  )
  const begun = (part: Topic) => tests.get(part)!.filter(({ topic }) => topic.progress).length
  return packages.filter(part => tests.get(part)!.length).sort((a, b) => begun(a) - begun(b))
}

/** The next test in these parts of an exam. One that was left halfway comes first, with its open questions. */
export const nextTest = async (parts: readonly Topic[], today?: Today) =>
  (await halfTest(parts)) ?? nextInTurn(parts, today)

async function halfTest(parts: readonly Topic[]): Promise<Next | undefined> {
  const timeOf = ({ topic }: Found) => topic.progress?.lastUpdate ?? 0
  const begun = topicsInside(parts)
    .filter(({ topic }) => topic.examCardNum > 0 && topic.progress)
    .sort((a, b) => timeOf(b) - timeOf(a))
  const open = await openQuestions(begun.map(({ topic }) => topic))
  for (const found of begun) {
    const ids = open.get(found.topic)!
    if (!ids.length || ids.length >= found.topic.totalCardNum) continue
    const cards = await loadPlayable(found.topic, ids, ids.length)
    if (cards.length) return { ...found, parent: found.folders.at(-1) ?? found.topic, cards }
  }
  return undefined
}

export const pathOf = ({ folders }: Found) => folders.map(({ name }) => name).join(' › ')

/** Finds topics by words in their name or path, ignoring accents. */
export function findTopics(topics: readonly Topic[], words: string): Found[] {
  const wanted = plainLetters(words).split(/\s+/).filter(Boolean)
  return topicsInside(topics).filter(found => {
    const text = plainLetters(`${found.topic.name} ${pathOf(found)}`)
    return wanted.every(word => text.includes(word))
  })
}
