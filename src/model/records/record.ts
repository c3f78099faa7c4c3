import type { Field, Id } from './fields'

type Fields = Readonly<Record<string, Field>>
type ValueOf<F> = F extends Field<infer T> ? T : never
type Values<F extends Fields> = { -readonly [K in keyof F]: ValueOf<F[K]> }

/** In place of a signature: the record never leaves the device. */
export const deviceOnly = 0
/** In place of a signature: it is computed from the fields, as for every record that isn't published yet. */
export const fromFields = -1

export interface RecordOptions<Later extends Fields = Fields> {
  /**
   * Fields that came after the record was published. They travel last, and change its signature, so that
   * a page that doesn't know them hears that it is out of date.
   */
  later?: Later
  /** The status that JSON and rows carry, for records that are never deleted through it. */
  status?: number
  /** The field that names the record; `id` unless said otherwise. */
  key?: string
  /** Columns of the table that no field fills. */
  spareColumns?: Readonly<Record<string, 'text' | 'integer'>>
  /** The number of the type of arrays of this record, where it isn't computed from the declaration. */
  arraySignature?: number
}

export interface RecordType<T extends object = object> {
  /** The qualified name that the type has on the wire. */
  readonly name: string
  /** The published one, `deviceOnly` or `fromFields`. */
  readonly signature: number
  /** Name and field in the order in which they travel. */
  readonly fields: readonly (readonly [string, Field])[]
  readonly options: RecordOptions
  create(partial?: Partial<T>): T
  /** A copy that shares no list or map with the original; records inside stay the same ones. */
  copy(original: T, changes?: Partial<T>): T
  /** Gives the record usable values where the declaration repairs them, and returns it. */
  repair(record: T): T
}

export type RecordOf<R> = R extends RecordType<infer T> ? T : never

const typeOf = Symbol('record type')

/** The declaration that a record was made from; spreading a record keeps it. */
export function recordTypeOf(value: object): RecordType | undefined {
  return (value as { [typeOf]?: RecordType })[typeOf]
}

/**
 * Declares a record once. Its type, its forms on the wire, in JSON and in a table,
 * and its copies all come from here. The order of the fields is the order in which they travel.
 *
 * The signature tells the other side which fields to expect. A published record keeps its number and
 * the fields that belong to it; more fields go into the option `later`.
 */
export function record<F extends Fields, Later extends Fields = Record<never, Field>>(
  name: string,
  signature: number,
  fields: F,
  options: RecordOptions<Later> = {},
): RecordType<Values<F & Later>> {
  const entries = Object.entries({ ...fields, ...options.later }) as [string, Field][]
  // An object that grows key by key ends as a slow dictionary; a copy of one that has all keys doesn't.
  const blank = { ...Object.fromEntries(entries.map(([key]) => [key, undefined])) }
  const repaired = entries.filter(([, field]) => field.stored)
  const type: RecordType<Values<F & Later>> = {
    name,
    signature,
    fields: entries,
    options,
    create(partial) {
      const made: Record<string | symbol, unknown> = { ...blank, [typeOf]: type }
      for (const [key, field] of entries) made[key] = field.initial()
      if (partial) Object.assign(made, partial)
      return made as Values<F & Later>
    },
    copy(original, changes) {
      const made = { ...original, [typeOf]: type } as Record<string, unknown>
      for (const [key, field] of entries) {
        if (field.kind === 'list') made[key] = [...(made[key] as unknown[])]
        if (field.kind === 'map') made[key] = copyMap(made[key] as Map<unknown, unknown>)
      }
      return Object.assign(made, changes) as Values<F & Later>
    },
    repair(record) {
      const values = record as Record<string, unknown>
      for (const [key, field] of repaired) values[key] = field.stored?.(values[key], values)
      return record
    },
  }
  return type
}

function copyMap(map: Map<unknown, unknown>): Map<unknown, unknown> {
  return new Map([...map].map(([key, value]) => [key, copyInside(value)]))
}

function copyInside(value: unknown) {
  if (Array.isArray(value)) return [...value]
  return value instanceof Map ? copyMap(value) : value
}

/** The name without the package, which references and most tables bear. */
export const simpleName = (type: RecordType) => type.name.slice(type.name.lastIndexOf('.') + 1)

/** The value that names a record in its table. */
export function keyOf(type: RecordType, value: object): Id | undefined {
  const key = (value as Record<string, unknown>)[type.options.key ?? 'id']
  return key === undefined ? undefined : String(key)
}
