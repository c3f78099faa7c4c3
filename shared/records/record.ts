import type { Field, Id } from './fields'

type Fields = Readonly<Record<string, Field>>
type ValueOf<F> = F extends Field<infer T> ? T : never
type Values<F extends Fields> = { -readonly [K in keyof F]: ValueOf<F[K]> }

/** Used instead of a signature for records that never leave the device. */
export const deviceOnly = 0
/** Used instead of a signature for new records; it is then computed from the fields. */
export const fromFields = -1

export interface RecordOptions<Later extends Fields = Fields> {
  /**
   * Fields that were added after the record was published, in the order in which they were added. They
   * come last in messages. Apps that don't know them yet get the record without them.
   */
  later?: Later
  /** A fixed status for JSON and tables, for records that aren't deleted by their status. */
  status?: number
  /** The name of the primary key; `id` by default. */
  key?: string
  /** Additional columns without a field. */
  spareColumns?: Readonly<Record<string, 'text' | 'integer'>>
  /** The signature of arrays of this type, if it isn't computed from the declaration. */
  arraySignature?: number
}

export interface RecordType<T extends object = object> {
  /** The qualified type name in messages. */
  readonly name: string
  /** The published signature, `deviceOnly` or `fromFields`. */
  readonly signature: number
  /** The names and fields, in the order of the message format. */
  readonly fields: readonly (readonly [string, Field])[]
  readonly options: RecordOptions
  create(partial?: Partial<T>): T
  /** Copies a record with its lists and maps. Nested records are shared. */
  copy(original: T, changes?: Partial<T>): T
  /** Corrects invalid values in the record, and returns it. */
  repair(record: T): T
}

export type RecordOf<R> = R extends RecordType<infer T> ? T : never

const typeOf = Symbol('record type')

/** The type of a record; it is also known for copies made with `{ ...record }`. */
export function recordTypeOf(value?: object): RecordType | undefined {
  return (value as { [typeOf]?: RecordType } | undefined)?.[typeOf]
}

const unsent = Symbol('unsent fields')

/**
 * Marks a record from an app that doesn't know some of its fields. They have their default values, which
 * must not replace stored ones.
 */
export const withUnsent = <T extends object>(record: T, fields: readonly string[]): T =>
  Object.assign(record, { [unsent]: fields })

/** The published names of the fields that the sender of a record didn't know. */
export const unsentFields = (record: object): readonly string[] =>
  (record as { [unsent]?: readonly string[] })[unsent] ?? []

/**
 * Declares a type of record. The TypeScript type, the message, JSON and table formats, and the copy
 * function are all derived from this. The order of the fields is the order in messages. The signature
 * identifies the fields that the other side expects. Never change the fields of a published record;
 * add new ones to the option `later`.
 */
export function record<F extends Fields, Later extends Fields = Record<never, Field>>(
  name: string,
  signature: number,
  fields: F,
  options: RecordOptions<Later> = {},
): RecordType<Values<F & Later>> {
  const entries = Object.entries({ ...fields, ...options.later }) as [string, Field][]
  // An object with all keys from the start is faster than one to which they are added one by one.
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

/** The type name without its package, as used in references and for most tables. */
export const simpleName = (type: RecordType) => type.name.slice(type.name.lastIndexOf('.') + 1)

/** The value of the record's primary key. */
export function keyOf(type: RecordType, value: object): Id | undefined {
  const key = (value as Record<string, unknown>)[type.options.key ?? 'id']
  return key === undefined ? undefined : String(key)
}
