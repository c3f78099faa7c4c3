import { decompressor, unpackCard } from '../../../shared/learning/card-texts'
import { isPassage } from '../../../shared/learning/cards'
import { Card, Topic } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { type Argument, among, type Database } from '../../storage/store'
import type { CardList } from '../learner/boxes'

/**
 * One of the three sources of topics and cards. Data that doesn't depend on the source, such as the
 * learner's progress, is added by `topics.ts` and `cards.ts`.
 */
export interface ContentSource {
  /** The value of `database` in this source's topics and cards. */
  readonly code: number
  topicsBelow(parentIds: readonly Id[]): Promise<Topic[]>
  topics(ids: readonly Id[]): Promise<Topic[]>
  /** The cards under each parent. Parents without cards are left out. */
  lists(parentIds: readonly Id[]): Promise<CardList[]>
  cards(ids: readonly Id[]): Promise<Card[]>
}

export async function loadTopicRows(
  database: Database,
  code: number,
  where: string,
  args: readonly Argument[],
): Promise<Topic[]> {
  const topics = await database.store(Topic).load(where, args)
  for (const topic of topics) {
    topic.database = code
    topic.contents = topic.contents.map(decompressor())
  }
  return topics
}

/** Loads cards with their texts unpacked, and passages with their questions. */
export async function loadCardRows(
  database: Database,
  code: number,
  ids: readonly Id[],
): Promise<Card[]> {
  const store = database.store(Card)
  const cards = (await store.load(among('id'), [ids])).map(unpackCard)
  for (const card of cards) card.database = code
  const passages = new Map(cards.filter(isPassage).map(card => [card.id, card]))
  if (passages.size) {
    const parts = await store.load(`${among('parentId')} ORDER BY orderIndex`, [
      [...passages.keys()] as Id[],
    ])
    for (const part of parts) {
      passages.get(part.parentId)?.childCards.push({ ...unpackCard(part), database: code })
    }
  }
  return cards
}
