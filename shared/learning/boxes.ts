import { MyCardData } from '../records'
import { lastBox } from '../records/codes'
import type { Id } from '../records/fields'
import type { Learnt } from './learnt'

/** The boxes by number: 0 for new cards, 5 for passed ones. */
const boxFields = ['cardBox0', 'cardBox1', 'cardBox2', 'cardBox3', 'cardBox4', 'cardBoxn'] as const

/** `cardBoxm` has the passed cards that are being reviewed. */
const everyBox = [...boxFields, 'cardBoxm'] as const

/** The boxes of a topic that the learner hasn't studied yet. */
export const newBoxes = (userId: string, topicId: Id, appId: Id, now = Date.now()) =>
  MyCardData.create({
    id: [userId, topicId, appId].join('_'),
    userId,
    topicId,
    parentId: topicId,
    appId,
    courseId: appId,
    lastUpdate: now,
  })

/**
 * Sorts a topic's cards into boxes by their progress. `boxes` has the marks and the current round of
 * reviews.
 */
export function sortIntoBoxes(
  boxes: MyCardData,
  cardIds: readonly Id[],
  learnt: ReadonlyMap<Id, Pick<Learnt, 'boxNum'>>,
) {
  const ignored = new Set(boxes.cardIgnores)
  const underReview = new Set(boxes.cardBoxm)
  const next = MyCardData.copy(boxes)
  for (const field of everyBox) next[field] = []
  for (const cardId of cardIds) {
    const box = learnt.get(cardId)?.boxNum
    const field = boxFields[Math.min(box ?? 0, lastBox)]
    if (!box || !field || ignored.has(cardId)) continue
    next[box >= lastBox && underReview.has(cardId) ? 'cardBoxm' : field].push(cardId)
  }
  return withTopicCards(next, cardIds)
}

/**
 * The boxes for a topic with these cards; those that are in no box are new. If only cards from box 3
 * upwards are left, a round of reviews starts with the passed ones.
 */
export function withTopicCards(boxes: MyCardData, cardIds: readonly Id[]) {
  const { cardBox1, cardBox2, cardBox3, cardBox4, cardBoxn, cardBoxm, cardIgnores } = boxes
  const known = new Set(
    [cardBox1, cardBox2, cardBox3, cardBox4, cardBoxn, cardBoxm, cardIgnores].flat(),
  )
  const next = MyCardData.copy(boxes, {
    allCardIds: [...cardIds],
    cardBox0: cardIds.filter(id => !known.has(id)),
  })
  const toLearn = [next.cardBox0, cardBox1, cardBox2, cardBoxm].flat()
  if (toLearn.length === 0) {
    next.cardBoxm = next.cardBoxn
    next.cardBoxn = []
  }
  return next
}

function withoutCard(boxes: MyCardData, cardId: Id) {
  const next = MyCardData.copy(boxes)
  for (const field of everyBox) next[field] = without(next[field], cardId)
  return next
}

/** Moves a card to a box. Cards that don't belong to the topic are removed, and ignored cards don't change. */
export function putInBox(boxes: MyCardData, cardId: Id, box: number) {
  if (!boxes.allCardIds.includes(cardId)) return withoutCard(boxes, cardId)
  if (boxes.cardIgnores.includes(cardId)) return boxes
  const next = withoutCard(boxes, cardId)
  const field = boxFields[box]
  if (field) next[field].push(cardId)
  return next
}

/** Adds or removes a bookmark. If the card was ignored, this ends. */
export function toggleBookmark(boxes: MyCardData, cardId: Id, box: number) {
  const { cardBookmarks, cardIgnores } = boxes
  if (cardBookmarks.includes(cardId)) {
    return MyCardData.copy(boxes, { cardBookmarks: without(cardBookmarks, cardId) })
  }
  const seen = cardIgnores.includes(cardId) ? toggleIgnored(boxes, cardId, box) : boxes
  return MyCardData.copy(seen, { cardBookmarks: [...cardBookmarks, cardId] })
}

/** Ignores a card, which removes it from its box and its bookmark, or puts it back into its box. */
export function toggleIgnored(boxes: MyCardData, cardId: Id, box: number) {
  const { cardBookmarks, cardIgnores } = boxes
  if (cardIgnores.includes(cardId)) {
    const seen = MyCardData.copy(boxes, { cardIgnores: without(cardIgnores, cardId) })
    return putInBox(seen, cardId, box)
  }
  const next = withoutCard(boxes, cardId)
  next.cardBookmarks = without(cardBookmarks, cardId)
  next.cardIgnores.push(cardId)
  return next
}

const without = (ids: readonly Id[], cardId: Id) => ids.filter(id => id !== cardId)
