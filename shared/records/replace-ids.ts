/*
 * Swaps old ids for new ones in a copy of a record, leaving the original as it was.
 */
import type { Field, Id } from './fields'
import type { RecordType } from './record'

/** Replaces ids in all fields of a record, including keys that are composed of several ids. */
export function withIds<T extends object>(
  type: RecordType<T>,
  record: T,
  newIds: ReadonlyMap<Id, Id>,
): T {
  const rename = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(rename)
    // Only the values are renamed; the keys of the map stay as they are.
    if (value instanceof Map) return new Map([...value].map(([key, ids]) => [key, rename(ids)]))
    if (typeof value !== 'string') return value
    // With 7 mapped to 90, `7_12` becomes `90_12`: parts without a new id are kept.
    return value
      .split('_')
      .map(part => newIds.get(part) ?? part)
      .join('_')
  }
  // `id` is picked by name because it can be declared as plain text, as in `CardUserStatistic`.
  const changes = type.fields
    .filter(([name, field]) => name === 'id' || holdsIds(field))
    .map(([name]) => [name, rename((record as Record<string, unknown>)[name])])
  return type.copy(record, Object.fromEntries(changes))
}

const holdsIds = ({ isId, element }: Field): boolean =>
  isId === true || (element !== undefined && holdsIds(element))
