/** A 64-bit id as decimal text. JavaScript numbers would lose digits. */
export type Id = string

/**
 * The types of fields in messages. Capitalised names are nullable types. A long is a text if it is an
 * id, and a number if it is a time or count.
 */
export type Kind =
  | 'int'
  | 'Integer'
  | 'long'
  | 'Long'
  | 'boolean'
  | 'double'
  | 'text'
  | 'list'
  | 'map'
  | 'record'
  | 'any'

export interface Field<T = unknown> {
  readonly kind: Kind
  /** Creates the default value; a function, since each record needs its own lists and maps. */
  readonly initial: () => T
  /** Whether a long is an id and therefore kept as text. */
  readonly isId?: boolean
  /** For texts that distinguish between missing and empty. */
  readonly mayBeAbsent?: boolean
  readonly element?: Field
  readonly key?: Field
  /** The name in messages, JSON and tables, if it is misspelt there. */
  readonly publishedName?: string
  /** The simple name of the record's type, for references. */
  readonly record?: string
  /** Whether the field exists only in messages and in memory, but not in JSON and tables. */
  readonly wireOnly?: boolean
  /** The SQL type, if it differs from the default for the field's type. */
  readonly column?: 'text' | 'integer' | 'real'
  /** The name of the map that JSON and tables store as this text. The map's value is always used. */
  readonly textOf?: string
  /** Corrects invalid values when reading and writing JSON and tables. */
  stored?(value: T, record: Readonly<Record<string, unknown>>): T
}

export type FieldOptions<T> = Pick<Field<T>, 'column' | 'stored' | 'textOf'>

/** The type of a list's or map's elements: a field, or a function that creates one, as in `list(id)`. */
type Element<T> = Field<T> | (() => Field<T>)
type Present<T> = Exclude<T, undefined>

const scalar =
  <T>(kind: Kind, otherwise: T, more: Partial<Field<T>> = {}) =>
  (initial: T = otherwise, options: FieldOptions<T> = {}): Field<T> => ({
    kind,
    initial: () => initial,
    ...more,
    ...options,
  })

export const int = scalar('int', 0)
export const maybeInt = scalar<number | undefined>('Integer', undefined)
export const double = scalar('double', 0)
export const flag = scalar('boolean', false)
export const text = scalar('text', '')
export const maybeText = scalar<string | undefined>('text', undefined, { mayBeAbsent: true })
/** A time in milliseconds, or another 64-bit number that is small enough for a JavaScript number. */
export const time = scalar('long', -1)
export const maybeTime = scalar<number | undefined>('Long', undefined)
export const id = scalar<Id | undefined>('Long', undefined, { isId: true })
/** An id that can't be missing in messages. */
export const plainId = scalar<Id>('long', '-1', { isId: true })

export const list = <T>(
  of: Element<T>,
  options: FieldOptions<Present<T>[]> = {},
): Field<Present<T>[]> => {
  const element = toField(of)
  return { kind: 'list', initial: () => [], element, wireOnly: element.wireOnly, ...options }
}

export const map = <K, V>(
  key: Element<K>,
  value: Element<V>,
): Field<Map<Present<K>, Present<V>>> => ({
  kind: 'map',
  initial: () => new Map(),
  key: toField(key),
  element: toField(value),
  wireOnly: true,
})

/** A reference to another record by its simple name, since records can refer to each other. */
export const ref = <T>(record: string): Field<T | undefined> => ({
  kind: 'record',
  initial: () => undefined,
  record,
  wireOnly: true,
})

/** A value of any type, passed on unchanged. */
export const any = <T = unknown>(): Field<T> => ({
  kind: 'any',
  initial: () => undefined as T,
  wireOnly: true,
})

/** The same field, but only for messages and memory, not for JSON and tables. */
export const wireOnly = <T>(field: Field<T>): Field<T> => ({ ...field, wireOnly: true })

/** The same field, whose misspelt name has to stay in messages, JSON and tables. */
export const publishedAs = <T>(publishedName: string, field: Field<T>): Field<T> => ({
  ...field,
  publishedName,
})

/** The same field, with the current time as default. */
export const madeNow = <T>(field: Field<T | number>): Field<T | number> => ({
  ...field,
  initial: Date.now,
})

const toField = <T>(element: Element<T>): Field<T> =>
  typeof element === 'function' ? element() : element
