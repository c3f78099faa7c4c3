import { Day } from '../../../shared/basics/day'
import { within } from '../../../shared/basics/within'
import { hasExamScore } from '../../../shared/learning/exam-scores'
import { type Card, Topic } from '../../../shared/records'
import { appId, contentName } from '../../core/edition'
import type { GameOptions } from '../../core/places'
import { settings } from '../../core/settings'
import { loadGameCards } from '../../data/content/cards'
import { cardsToReview } from '../../data/study/reviews'
import type { Next } from './next-topic'
import { isTest, questionCount } from './options'
import { playableNow } from './playable'
import { mixesPassages, type Today } from './today'

/** What the big button offers: mostly due questions, something new, or nothing more. */
export type Step = 'review' | 'learn' | undefined

/** Whether a passage or a part of a test comes next: it is time for one, or nothing else is left. */
const isPassageNext = ({ due, isTimeForPassage }: Today, next?: Next) =>
  next?.isAlone === true && (isTimeForPassage || next.isUrgent || !due)

export function stepOf(today: Today, next?: Next): Step {
  const { due, dueInPassages, isTimeForPassage } = today
  if (next?.isUrgent) return 'learn'
  if (isTimeForPassage && dueInPassages) return 'review'
  if (isPassageNext(today, next)) return 'learn'
  const isNew = next && !next.isAlone && (due - dueInPassages) * 2 < questionCount(settings())
  return isNew || !due ? next && 'learn' : 'review'
}

/**
 * The game of the big button. All but one of its questions may be due, the most urgent first, and new ones fill it up:
 * those of `next`, then those of the other tabs' steps. Passages and tests are asked alone.
 */
export async function gameOf(
  root: Topic,
  today: Today,
  next?: Next,
  others: readonly (Next | undefined)[] = [],
): Promise<GameOptions | undefined> {
  const { due, dueInPassages, isTimeForPassage } = today
  const isPassageDue = dueInPassages > 0 && !next?.isUrgent
  const passage = isPassageDue && isTimeForPassage ? await duePassage(root) : undefined
  if (passage) return passage
  const isMissing = !next?.cards && stepOf(today, next) === 'learn'
  if (next && (isPassageNext(today, next) || isMissing)) return about(next, next.cards)

  const size = questionCount(settings())
  const own = next?.isAlone ? [] : (next?.cards ?? [])
  const more = others.flatMap(other =>
    other?.isAlone || other?.isUrgent ? [] : (other?.cards ?? []),
  )
  // Several tabs can have the same next step.
  const fresh = [...own, ...more].filter(
    ({ id }, at, all) => all.findIndex(card => card.id === id) === at,
  )
  const urgent = next?.isUrgent ? own.slice(0, size) : []
  const room = Math.min(size - urgent.length, fresh.length > urgent.length ? size - 1 : size)
  const reviews = due && room > 0 ? await loadReviews(room, fresh.length > 0) : []
  const known = new Set(urgent.map(({ id }) => id))
  const first = [...urgent, ...reviews.filter(({ id }) => !known.has(id))]
  const left = fresh.filter(card => !first.some(({ id }) => id === card.id))
  const missing = Math.max(size - countAsked(first), 0)
  const cards = [...first, ...left.slice(0, missing)]
  const spare = left.slice(missing)
  if (spare.length < size / 2 && due > countAsked(reviews)) {
    const later = await loadReviews(2 * size, true)
    spare.push(...later.filter(({ id }) => !cards.some(card => card.id === id)))
  }
  if (!cards.length)
    return (isPassageDue && (await duePassage(root))) || (next && about(next, next.cards))
  const isAboutNext = cards.filter(({ topicId }) => topicId === next?.topic.id).length * 2 >= size
  const aboutNext = next && isAboutNext && about(next, cards)
  // Reviews of a test are no test themselves.
  if (aboutNext && !isTest(aboutNext)) return { ...aboutNext, spare }
  return { mode: 'practice', source: 'TOPIC', topic: folderOfMixed(root), cards, spare }
}

/** A game in the folder of an exam's tests would count as one of these. */
const folderOfMixed = (root: Topic) =>
  hasExamScore(appId()) ? Topic.create({ id: appId(), name: contentName() }) : root

/** A passage counts by its questions. */
const countAsked = (cards: readonly Card[]) =>
  cards.reduce((sum, { childCards }) => sum + Math.max(childCards.length, 1), 0)

const about = ({ parent, topic }: Next, cards?: Card[]): GameOptions => ({
  mode: 'practice',
  source: 'TOPIC',
  topic: parent,
  topics: [topic],
  cards,
})

const timeoutMs = 2000

/** The most urgent questions. If there are others to ask, it doesn't wait long for any that are only at the service. */
function loadReviews(most: number, hasOthers: boolean): Promise<Card[]> {
  const loading = loadDue(most, mixesPassages() ? 'with' : 'without')
  return hasOthers ? within(timeoutMs, loading, []) : loading
}

/** The passage that has been due for longest. */
async function duePassage(root: Topic): Promise<GameOptions | undefined> {
  const cards = await within(timeoutMs, loadDue(1, 'only'), [])
  return cards.length ? { mode: 'practice', source: 'TOPIC', topic: root, cards } : undefined
}

async function loadDue(most: number, passages: 'with' | 'without' | 'only'): Promise<Card[]> {
  const cardIds = await cardsToReview(Day.start(Date.now()), most, playableNow, passages)
  return cardIds.size ? loadGameCards({ mode: 'practice', source: 'CALENDAR', cardIds }, 0) : []
}
