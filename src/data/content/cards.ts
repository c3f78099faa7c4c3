import { groupBy } from '../../../shared/basics/group'
import { shuffled } from '../../../shared/basics/random'
import { within } from '../../../shared/basics/within'
import { asksWrongFirst } from '../../../shared/learning/settings'
import type { Card, Topic } from '../../../shared/records'
import { LanguageId, SourceCode, Status } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import type { CardIds, GameOptions } from '../../core/places'
import { settings } from '../../core/settings'
import { network } from '../../device/network'
import { ask } from '../../remote'
import type { CardList } from '../learner/boxes'
import { learner } from '../learner/learner'
import { chooseCards } from './choose'
import { downloadCards } from './download'
import { refreshCards, saveCards } from './refresh'
import type { ContentSource } from './source'
import { cardParentIds, loadCardLists, loadTopics, sourceWith } from './topics'

/** How long the cards on the device wait for others. */
const timeoutMs = 5000

/**
 * Loads cards by the code of their database and their ids, in the order of the ids. Passages have
 * their questions as `childCards`. Content cards that aren't on the device are fetched from the
 * service.
 */
export async function loadCards(database: number, ids: readonly Id[]): Promise<Card[]> {
  const wanted = [...new Set(ids)]
  const source = sourceWith(database)
  let cards = await source.cards(wanted)
  const known = new Set(cards.map(({ id }) => id))
  const missing = wanted.filter(id => !known.has(id))
  if (missing.length && database === SourceCode.content) {
    const fetching = fetchCards(missing)
    const isNew = await (cards.length ? within(timeoutMs, fetching, false) : fetching)
    if (isNew) cards = await source.cards(wanted)
  }
  const byId = new Map(cards.map(card => [card.id, card]))
  return wanted.flatMap(id => byId.get(id) ?? [])
}

/**
 * Finds a card by its id alone. If it isn't on the device, it is fetched from the service. Of another learner's card,
 * the own copy is found, and of a removed one what others still have.
 */
export async function findCard(id: Id): Promise<Card | undefined> {
  // The own copy is here, so it doesn't wait for the service.
  const [copy] = await learner().ownCards.load('id = ? OR originId = ?', [id, id])
  if (copy) return (await loadCards(SourceCode.own, [copy.id!]))[0]
  for (const database of [SourceCode.vocabulary, SourceCode.content]) {
    const [card] = await loadCards(database, [id])
    if (card) return card
  }
  const { result } = await ask('getCard', { id })
  return result?.status === Status.published ? result : undefined
}

/** Returns whether any new cards were stored. */
async function fetchCards(ids: readonly Id[]): Promise<boolean> {
  if (!network.isOnline) return false
  try {
    const { result } = await ask('getSpecificCardsById', {
      ids: [...ids],
      missingIds: [...ids],
      since: -1,
    })
    const cards = [...result.values()].filter(({ status }) => status === Status.published)
    await saveCards(cards)
    return cards.length > 0
  } catch (error) {
    console.warn('Some cards are missing:', error)
    return false
  }
}

/**
 * Loads the cards for a game, each with its `progress` and the topic that is played. From whole topics
 * it takes at most `limit` cards, chosen by their boxes.
 */
export async function loadGameCards(game: GameOptions, limit: number): Promise<Card[]> {
  const { cards, cardIds, topic, topics = topic ? [topic] : [] } = game
  if (cards) {
    refreshKnown(cards)
    return withProgress(cards.map(card => ({ ...card })))
  }
  if (cardIds) {
    const found = await withProgress(await loadGroups(cardIds))
    return topics.length ? inTopics(found, topics) : inLastTopics(found)
  }
  const lists = await listsToPlay(topics)
  const boxes = await learner().boxes.sort(lists)
  const databaseOf = new Map(lists.flatMap(list => list.cardIds.map(id => [id, list.database])))
  const ids = chooseCards(boxes, limit, asksWrongFirst(settings()))
  const chosen = groupBy(ids, id => databaseOf.get(id)!)
  return withProgress(inTopics(await loadGroups(chosen), topics))
}

/**
 * The ids of the cards in each topic that the learner has never answered, by topic id. Topics whose
 * cards aren't on the device are left out.
 */
export async function loadNewCardIds(topics: readonly Topic[]): Promise<Map<Id, Id[]>> {
  if (!topics.length) return new Map()
  const boxes = await learner().boxes.sort(await loadCardLists(topics))
  const newBelow = new Map(boxes.map(({ parentId, cardBox0 }) => [parentId!, cardBox0]))
  return new Map(
    topics.flatMap(topic => {
      const lists = cardParentIds(topic).flatMap(id =>
        newBelow.has(id) ? [newBelow.get(id)!] : [],
      )
      return lists.length ? [[topic.id!, lists.flat()]] : []
    }),
  )
}

async function loadGroups(ids: CardIds): Promise<Card[]> {
  const cards = (await Promise.all([...ids].map(group => loadCards(...group)))).flat()
  refreshKnown(cards)
  return cards
}

const refreshKnown = (cards: readonly Card[]) =>
  refreshCards(cards.filter(({ database }) => database === SourceCode.content))

/** Loads some cards of a topic for choosing a game. These aren't refreshed; only played cards are. */
export const loadCardsOf = async (topic: Topic, ids: readonly Id[]) =>
  inTopics(await loadCards(topic.database, ids), [topic])

async function listsToPlay(topics: readonly Topic[]): Promise<CardList[]> {
  const lists = await loadCardLists(topics)
  const fromContent = topics.filter(({ database }) => database === SourceCode.content)
  if (lists.some(({ cardIds }) => cardIds.length) || !fromContent.length) return lists
  // The topics may be known while their cards were never downloaded.
  await downloadCards(fromContent.flatMap(cardParentIds))
  return loadCardLists(topics)
}

/** Sets each card's topic to the one that is played, which may be the parent of the card's own topic. */
function inTopics(cards: Card[], topics: readonly Topic[]): Card[] {
  const topicOf = new Map(topics.flatMap(topic => cardParentIds(topic).map(id => [id, topic])))
  for (const card of cards) {
    const topic = topicOf.get(card.parentId!) ?? topics[0]
    card.topicId = topic?.id ?? card.parentId
    card.topicName = topic?.name ?? ''
  }
  return cards
}

/** Cards that were chosen without a topic get the one in which they were practised last. */
async function inLastTopics(cards: Card[]): Promise<Card[]> {
  const lastOf = ({ parentId, progress }: Card) => progress?.parentId ?? parentId
  const topics = await loadTopics(cards.flatMap(card => [lastOf(card)!, card.parentId!]))
  const nameOf = new Map(topics.map(({ id, name }) => [id, name]))
  for (const card of cards) {
    // That topic may be gone, if the card has moved since.
    card.topicId = nameOf.has(lastOf(card)) ? lastOf(card) : card.parentId
    card.topicName = nameOf.get(card.topicId) ?? ''
  }
  return cards
}

async function withProgress(cards: Card[]): Promise<Card[]> {
  const progress = await learner().progress.ofCards(cards.map(({ id }) => id!))
  for (const card of cards) card.progress = progress.get(card.id!)
  return cards
}

const lenderCount = 20
/** Enough for a question with the most choices, even when some cards have the same text. */
const enoughLenders = 8

/**
 * Loads cards whose answers can serve as wrong choices, for each `parentId` of the given cards: random
 * cards of the same parent and, when these are too few, of neighbouring parents with the same languages.
 */
export async function loadLenders(cards: readonly Card[]): Promise<Map<Id, Card[]>> {
  const lenders = new Map<Id, Card[]>()
  for (const [code, borrowers] of groupBy(cards, ({ database }) => database)) {
    const chosen = await chooseLenders(
      sourceWith(code),
      new Map(borrowers.map(card => [card.parentId!, card])),
    )
    const loaded = await loadCards(code, [...chosen.values()].flat())
    const byId = new Map(loaded.map(card => [card.id, card]))
    for (const [parentId, ids] of chosen) {
      lenders.set(
        parentId,
        ids.flatMap(id => byId.get(id) ?? []),
      )
    }
  }
  return lenders
}

/** `borrowers` has one of the cards below each parent. */
async function chooseLenders(
  source: ContentSource,
  borrowers: ReadonlyMap<Id, Card>,
): Promise<Map<Id, Id[]>> {
  const lists = await source.lists([...borrowers.keys()])
  const chosen = new Map<Id, Id[]>()
  for (const [parentId, card] of borrowers) {
    const { cardIds = [] } = lists.find(list => list.parentId === parentId) ?? {}
    const ids = shuffled(cardIds).slice(0, lenderCount)
    if (ids.length < enoughLenders) ids.push(...(await neighboursOf(source, card)))
    chosen.set(parentId, ids.slice(0, lenderCount))
  }
  return chosen
}

async function neighboursOf(source: ContentSource, card: Card): Promise<Id[]> {
  const [topic] = await source.topics([card.parentId!])
  const siblings = topic ? await source.topicsBelow([topic.parentId!]) : []
  const others = siblings.flatMap(({ id }) => (id === card.parentId ? [] : id!))
  const lists = await source.lists(others)
  const samples = await source.cards(lists.flatMap(({ cardIds }) => cardIds.slice(0, 1)))
  const same = new Set(samples.filter(other => isInLanguagesOf(other, card)).map(({ id }) => id))
  return shuffled(lists.flatMap(({ cardIds }) => (same.has(cardIds[0]) ? cardIds : [])))
}

/** Cards without languages are in English. */
const isInLanguagesOf = (a: Card, b: Card) =>
  (['frontLanguage', 'backLanguage'] as const).every(
    side => (a[side] || LanguageId.english) === (b[side] || LanguageId.english),
  )
