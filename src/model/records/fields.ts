/** Decimal text of a 64-bit id: safe at every size, a plain map key, and the form that JSON and tables have. */
export type Id = string

/**
 * How a value travels and is stored. Names with a capital are the boxed forms, which may be absent;
 * a long is held as text when it is an id and as a number when it is a time or a count.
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
  /** The value in a new record; made anew each time, since lists and maps belong to one record. */
  readonly initial: () => T
  /** Whether a long is held as the decimal text of an id. */
  readonly isId?: boolean
  /** A text that tells "absent" from "empty". */
  readonly mayBeAbsent?: boolean
  readonly element?: Field
  readonly key?: Field
  /** Simple name of the record that a reference may hold. */
  readonly record?: string
  /** Travels only: neither JSON nor a column carries it. */
  readonly wireOnly?: boolean
  /** SQL type, where it isn't the one that the kind gives. */
  readonly column?: 'text' | 'integer' | 'real'
  /** The map that JSON and rows carry as this text; both ways, the map is what counts. */
  readonly textOf?: string
  /** Repairs the value that JSON and rows carry, and that is read from them. */
  stored?(value: T, record: Readonly<Record<string, unknown>>): T
}

export type FieldOptions<T> = Pick<Field<T>, 'column' | 'stored' | 'textOf'>

/** An element of a list or a map: a field, or a function that makes one, as in `list(id)`. */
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
/** A time in milliseconds, or another count of 64 bits that never leaves the safe range. */
export const time = scalar('long', -1)
export const maybeTime = scalar<number | undefined>('Long', undefined)
export const id = scalar<Id | undefined>('Long', undefined, { isId: true })
/** An id whose place on the wire can't be empty. */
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

/** Another record, called by its simple name, since records refer to each other in circles. */
export const ref = <T>(record: string): Field<T | undefined> => ({
  kind: 'record',
  initial: () => undefined,
  record,
  wireOnly: true,
})

/** A value whose type only its sender knows; it is carried as it came. */
export const any = <T = unknown>(): Field<T> => ({
  kind: 'any',
  initial: () => undefined as T,
  wireOnly: true,
})

/** The same field for a value that lives in memory and on the wire, but is never stored. */
export const wireOnly = <T>(field: Field<T>): Field<T> => ({ ...field, wireOnly: true })

/** The same field with the time of the record's making in a new one. */
export const madeNow = <T>(field: Field<T | number>): Field<T | number> => ({
  ...field,
  initial: Date.now,
})

const toField = <T>(element: Element<T>): Field<T> =>
  typeof element === 'function' ? element() : element
