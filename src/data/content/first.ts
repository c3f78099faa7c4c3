import { unpackCard } from '../../../shared/learning/card-texts'
import type { FirstContent } from '../../../shared/packed/first-content'
import { Card, CardData, Topic } from '../../../shared/records'
import { SourceCode } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { fromJson, type Json } from '../../../shared/records/json'
import type { RecordType } from '../../../shared/records/record'
import type { CardList } from '../learner/boxes'

let known: FirstContent | undefined

/** Reads content from the small file until this is called without one. */
export function useFirstContent(next?: FirstContent) {
  known = next
}

/** The others return either all wanted records or undefined; then the content database is used. */
export const firstContent = {
  isUsed: () => known !== undefined,

  topicsBelow: (parentIds: readonly Id[]) =>
    find(Topic, known?.topics, 'parentId', parentIds)?.map(fromContent),

  topics: (ids: readonly Id[]) => find(Topic, known?.topics, 'id', ids)?.map(fromContent),

  lists: (parentIds: readonly Id[]): CardList[] | undefined =>
    find(CardData, known?.lists, 'id', parentIds)?.map(({ id, cardIds }) =>
      fromContent({ parentId: id!, cardIds }),
    ),

  cards: (ids: readonly Id[]) =>
    find(Card, known?.cards, 'id', ids)?.map(card => fromContent(unpackCard(card))),
}

const fromContent = <T extends object>(record: T) => ({ ...record, database: SourceCode.content })

/** Returns new copies of the records, or undefined unless every wanted value was found. */
function find<T extends object>(
  type: RecordType<T>,
  records: readonly Json[] = [],
  field: string,
  wanted: readonly Id[],
): T[] | undefined {
  const found = records.filter(record => wanted.includes(String(record[field])))
  const values = new Set(found.map(record => record[field]))
  return wanted.every(value => values.has(value))
    ? found.map(record => fromJson(type, record))
    : undefined
}
