import { justAfter } from '../../shared/basics/merge'
import { Card, type Topic } from '../../shared/records'
import { Status } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import { among } from '../store/sql'
import type { Tables } from '../store/tables'
import { copiedFrom, isUntouched, type SetData } from './copy-set'

/**
 * What a learner's copy of a card set lacks by now: corrections, new cards, which have no id yet, and the removal of
 * others. What the learner has changed stays as it is, and a removed card stays if they have used it.
 */
export async function newsFor(copy: Topic, set: Topic, data: SetData): Promise<Card[]> {
  const { id: parentId, tag, userId } = copy
  const own = await data.tables.cards.select(
    'parentId = ? ORDER BY orderIndex, lastUpdate',
    parentId,
  )
  const copyOf = new Map(own.flatMap(card => (card.originId ? [[card.originId, card]] : [])))
  // The cards of other services have no ids by which they could be found again.
  if (!copyOf.size) return []

  const inSet = set.cards.flatMap(card => {
    const { frontLanguage, backLanguage } = card
    const copied = copiedFrom(card)
    const here = copyOf.get(copied.originId!)
    if (!here) return [Card.copy(card, { ...copied, id: undefined, parentId, userId })]
    if (here.status === Status.deleted) return []
    // With a tag, the learner has chosen the languages.
    const languages = tag ? {} : { frontLanguage, backLanguage }
    const latest = { ...copied, ...languages }
    const isCorrected = Object.entries({ ...languages, originText: copied.originText }).some(
      ([name, value]) => here[name as keyof Card] !== value,
    )
    return [isCorrected && isUntouched(here) ? Card.copy(here, latest) : here]
  })
  const isInSet = new Set(inSet.map(({ id }) => id))
  const others = own.filter(({ id, status }) => status !== Status.deleted && !isInSet.has(id))
  const isUsed = await usedAmong(copy, others, data)
  const isGone = (card: Card) => card.originId && isUntouched(card) && !isUsed.has(card.id)
  const isKept = new Set(others.filter(card => !isGone(card)))

  /** The other cards by the one of the set that they follow. */
  const following = new Map<Id | undefined, Card[]>()
  let last: Id | undefined
  for (const card of own) {
    if (isInSet.has(card.id)) last = card.id
    else if (isKept.has(card)) following.set(last, [...(following.get(last) ?? []), card])
  }
  const inOrder = inSet.flatMap(card => [card, ...((card.id && following.get(card.id)) || [])])
  const removed = others.filter(isGone).map(card => Card.copy(card, { status: Status.deleted }))
  const isAsBefore = new Set(own)
  return [...inPlaces([...(following.get(undefined) ?? []), ...inOrder]), ...removed]
    .filter(card => !isAsBefore.has(card))
    .map(card =>
      // Any change by the learner counts more, also one that another device has still to send.
      Card.copy(card, { lastUpdate: card.id ? justAfter(card.lastUpdate) : undefined }),
    )
}

/** Gives earlier places only to cards that would otherwise come too late, since most new cards come first. */
function inPlaces(cards: readonly Card[]): Card[] {
  const known = cards.findLastIndex(({ id }) => id)
  let next = (cards[known]?.orderIndex ?? known + 1) + cards.length - known
  return cards
    .toReversed()
    .map(card => {
      const { id, orderIndex } = card
      next = id && (orderIndex ?? next) < next ? orderIndex! : next - 1
      return next === orderIndex ? card : Card.copy(card, { orderIndex: next })
    })
    .reverse()
}

/**
 * Brings back cards that an import has removed, since the learner has used them on a device that was offline then. What
 * learners have deleted themselves stays deleted: it has no texts, or no topic. Returns whether there were any.
 */
export async function bringBackUsed(
  userId: string,
  used: readonly (Id | undefined)[],
  mark: number,
  tables: Tables,
): Promise<boolean> {
  const [isOne, ids] = among('id', used)
  const isRemoved = `${isOne} AND userId = ? AND status = ${Status.deleted} AND originText <> ''
    AND parentId IN (SELECT id FROM Topic WHERE status <> ${Status.deleted})`
  const removed = await tables.cards.select(isRemoved, ids, userId)
  const back = removed.map(card =>
    Card.copy(card, { status: Status.published, lastUpdate: justAfter(card.lastUpdate) }),
  )
  if (back.length) await tables.cards.save(back, mark)
  return back.length > 0
}

/** The ids of the cards that their learner has practised, marked or written about. */
async function usedAmong(
  { id, userId }: Topic,
  cards: readonly Card[],
  { store, tables }: SetData,
): Promise<Set<Id | undefined>> {
  if (!cards.length) return new Set()
  const [isOne, ids] = among(
    'cardId',
    cards.map(card => card.id),
  )
  const sql = `SELECT cardId FROM CardProgress WHERE userId = ? AND ${isOne}
    UNION SELECT cardId FROM Note WHERE userId = ? AND ${isOne}`
  const rows = await store.all<{ cardId: Id }>(sql, userId, ids, userId, ids)
  const marks = await tables.boxes.select('userId = ? AND parentId = ?', userId, id)
  return new Set([
    ...rows.map(({ cardId }) => cardId),
    ...marks.flatMap(({ cardBookmarks, cardIgnores }) => [...cardBookmarks, ...cardIgnores]),
  ])
}
