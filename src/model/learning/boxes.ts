import { MyCardData } from '../records'
import type { Id } from '../records/fields'

/** Boxes by number: 0 holds new cards, 5 the passed ones. */
const boxFields = ['cardBox0', 'cardBox1', 'cardBox2', 'cardBox3', 'cardBox4', 'cardBoxn'] as const

/** A passed card that is up for review has left its box, but not the boxes. */
const everyBox = [...boxFields, 'cardBoxm'] as const

/** The boxes of a topic that the learner has not studied; `lastUpdate` is now. */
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

/** Puts each of a topic's cards where its progress says; `boxes` gives the marks, and what is under review. */
export function sortIntoBoxes(
  boxes: MyCardData,
  cardIds: readonly Id[],
  boxOf: ReadonlyMap<Id, number>,
) {
  const ignored = new Set(boxes.cardIgnores)
  const underReview = new Set(boxes.cardBoxm)
  const next = MyCardData.copy(boxes)
  for (const field of everyBox) next[field] = []
  for (const cardId of cardIds) {
    const box = boxOf.get(cardId)
    const field = boxFields[Math.min(box ?? 0, 5)]
    if (!box || !field || ignored.has(cardId)) continue
    next[box >= 5 && underReview.has(cardId) ? 'cardBoxm' : field].push(cardId)
  }
  return withTopicCards(next, cardIds)
}

/**
 * The boxes as they stand for a topic with these cards: what is in no box is new.
 * When only passed cards are left, and those of boxes 3 and 4, the passed ones come up for review.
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

const isInAnyBox = (boxes: MyCardData, cardId: Id) =>
  everyBox.some(field => boxes[field].includes(cardId))

function withoutCard(boxes: MyCardData, cardId: Id) {
  const next = MyCardData.copy(boxes)
  for (const field of everyBox) next[field] = without(next[field], cardId)
  return next
}

/**
 * Moves a card. One that the topic no longer has leaves the boxes; an ignored one stays out of them.
 * `onlyIfBoxed` also leaves alone what is in no box yet.
 */
export function putInBox(boxes: MyCardData, cardId: Id, box: number, onlyIfBoxed = false) {
  if (!boxes.allCardIds.includes(cardId)) return withoutCard(boxes, cardId)
  if (boxes.cardIgnores.includes(cardId)) return boxes
  if (onlyIfBoxed && !isInAnyBox(boxes, cardId)) return boxes
  const next = withoutCard(boxes, cardId)
  const field = boxFields[box]
  if (field) next[field].push(cardId)
  return next
}

/** Sets or takes away a bookmark. An ignored card is back in its box when it gets one. */
export function toggleBookmark(boxes: MyCardData, cardId: Id, box: number) {
  const { cardBookmarks, cardIgnores } = boxes
  if (cardBookmarks.includes(cardId)) {
    return MyCardData.copy(boxes, { cardBookmarks: without(cardBookmarks, cardId) })
  }
  const seen = cardIgnores.includes(cardId) ? toggleIgnored(boxes, cardId, box) : boxes
  return MyCardData.copy(seen, { cardBookmarks: [...cardBookmarks, cardId] })
}

/** An ignored card is in no box and has no bookmark; one that is ignored no longer is back in its box. */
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
