import { groupBy } from '../../../shared/basics/group'
import { shuffled } from '../../../shared/basics/random'
import { EditionConfig } from '../../../shared/editions/config'
import { isPassage } from '../../../shared/learning/cards'
import { levelSize } from '../../../shared/learning/levels'
import { isOwn, isPassed } from '../../../shared/learning/topics'
import { isJudged } from '../../../shared/questions/parts/playable'
import type { Card, Topic } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { settings } from '../../core/settings'
import { loadCardsOf, loadNewCardIds } from '../../data/content/cards'
import { cardParentIds, loadCardLists } from '../../data/content/topics'
import { learner } from '../../data/learner/learner'
import { questionCount } from './options'
import { playableNow } from './playable'
import type { Today } from './today'
import { canBeLearnt, type Found, topicsInside } from './topics-inside'

/** The next topic to learn, with the cards for a game. */
export interface Next extends Found {
  /** The innermost folder. */
  parent: Topic
  /** The first ones are of this topic, and others follow if it has too few. Undefined if they aren't on the device. */
  cards?: Card[]
  /** Whether the game is a passage with its questions, or a part of a test. */
  isAlone?: boolean
  /** Whether this comes before anything else: a test that was begun, or half-learnt own cards. */
  isUrgent?: boolean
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
 * Chooses the next topic with new questions. What the learner has chosen comes first, and levels that were started;
 * then the subject with the fewest answered cards and, within it, the part with the fewest, so that the learner
 * progresses evenly. Repetition is left to the reviews.
 */
export async function nextTopic(
  root: Topic,
  topics: readonly Topic[],
  today?: Today,
): Promise<Next | undefined> {
  const all = topicsInside(topics).filter(found => canBeLearnt(found) && !found.topic.examCardNum)
  const [known, chosen] = await Promise.all([
    loadNewCardIds(all.flatMap(({ topic }) => (topic.progress ? topic : []))),
    learner().kept.load('chosen topic'),
  ])
  const candidates = all.map((found): Candidate => {
    const { progress, id, totalCardNum } = found.topic
    if (!progress) return { ...found, met: 0 }
    const newIds = known.get(id!) ?? []
    return { ...found, newIds, met: totalCardNum - newIds.length }
  })
  const most = questionCount(settings())
  // A passage that is due comes before a new one.
  const isTimeForPassage = !today || (today.isTimeForPassage && !today.dueInPassages)
  let next: (Next & { cards: Card[] }) | undefined
  let passage: Next | undefined
  for (const { met: _, newIds, ...found } of inOrder(candidates, chosen)) {
    const { topic, folders } = found
    const parent = folders.at(-1) ?? root
    const ids = newIds ?? (await loadNewCardIds([topic])).get(topic.id!)
    if (!ids) return next ?? { ...found, parent }
    // Some questions ask several cards.
    const cards = await loadPlayable(topic, shuffled(ids).slice(0, 2 * most))
    const short = cards.filter(card => !isPassage(card))
    if (short.length) {
      next ??= { ...found, parent, cards: [] }
      next.cards.push(...short)
      if (next.cards.length >= 1.5 * most) return next
    } else if (cards.length) {
      passage ??= { ...found, parent, cards: cards.slice(0, 1), isAlone: true }
      if (isTimeForPassage && !next) return passage
    }
  }
  return next ?? passage
}

/**
 * The next step among the learner's own cards. Half-learnt ones come before anything else: those that weren't yet
 * answered right twice in a row.
 */
async function nextOwn(
  root: Topic,
  topics: readonly Topic[],
  today?: Today,
): Promise<Next | undefined> {
  const next = await nextTopic(root, topics, today)
  const all = topicsInside(topics).filter(canBeLearnt)
  const { boxes, progress } = learner()
  const lists = await boxes.sort(await loadCardLists(all.map(({ topic }) => topic)))
  const halfLearnt = await progress.byLastAnswer(
    lists.flatMap(({ cardBox1, cardBox2 }) => [...cardBox1, ...cardBox2]),
  )
  const wanted = new Set(halfLearnt.slice(0, questionCount(settings())))
  const found: Next[] = []
  for (const each of all) {
    const ids = lists
      .filter(({ parentId }) => cardParentIds(each.topic).includes(parentId!))
      .flatMap(({ allCardIds }) => allCardIds.filter(id => wanted.has(id)))
    const cards = await loadPlayable(each.topic, ids)
    if (cards.length) found.push({ ...each, parent: each.folders.at(-1) ?? root, cards })
  }
  const cards = [...found, ...(next ? [next] : [])].flatMap(({ cards = [] }) => cards)
  const first = found[0] ?? next
  return first?.cards && !first.isAlone ? { ...first, cards, isUrgent: true } : first
}

/** The next step in a tab. */
export const nextIn = (tab: Topic, topics: readonly Topic[], today?: Today) =>
  isOwn(tab) ? nextOwn(tab, topics, today) : nextTopic(tab, topics, today)

/** The next step in the first of these folders that has new questions. The others fill up its game. */
export async function nextInFolders(
  folders: readonly Topic[],
  today?: Today,
): Promise<Next | undefined> {
  let next: Next | undefined
  for (const folder of folders) {
    if (next && isFull(next)) break
    next = joined(next, await nextTopic(folder, [folder], today))
  }
  return next
}

/** Whether it fills a game by itself. */
export const isFull = ({ cards, isAlone }: Next) =>
  isAlone || !cards || cards.length >= questionCount(settings())

/** One step whose game goes on with the questions of another. */
export const joined = (next?: Next, more?: Next): Next | undefined =>
  next && more?.cards && !more.isAlone
    ? { ...next, cards: [...next.cards!, ...more.cards] }
    : (next ?? more)

function inOrder(candidates: readonly Candidate[], chosenId: string): Candidate[] {
  const timeOf = ({ topic }: Found) => topic.progress?.lastUpdate ?? -1
  const chosen = candidates.find(({ topic }) => topic.id === chosenId)
  const wish = (one: Found) =>
    !chosen || subjectOf(one) !== subjectOf(chosen) ? 0 : one === chosen ? 2 : 1
  const isBegun = ({ topic, met }: Candidate) =>
    met > levelsMet(topic, met) * levelSize(topic.totalCardNum)
  const subjects = subjectOrder(candidates)
  const parts = metIn(candidates, partOf)
  return candidates
    .filter(({ topic, newIds }) => !isPassed(topic) && newIds?.length !== 0)
    .sort((a, b) => {
      const first = wish(b) - wish(a) || Number(isBegun(b)) - Number(isBegun(a))
      if (first || isBegun(a)) return first || timeOf(b) - timeOf(a)
      return (
        subjects.get(subjectOf(a))! - subjects.get(subjectOf(b))! ||
        parts.get(partOf(a))! - parts.get(partOf(b))! ||
        timeOf(b) - timeOf(a)
      )
    })
}

/** Subjects with a lower number come earlier. */
function subjectOrder(candidates: readonly Candidate[]): Map<Topic, number> {
  const order = metIn(candidates, subjectOf)
  const introduction = [...order.keys()].find(({ id }) => id === EditionConfig.introductionId)
  if (introduction) order.set(introduction, -1)
  return order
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

export const loadPlayable = async (topic: Topic, ids: readonly Id[]): Promise<Card[]> =>
  ids.length ? (await playableNow(await loadCardsOf(topic, ids))).filter(isJudged) : []

export const pathOf = ({ folders }: Found) => folders.map(({ name }) => name).join(' › ')
