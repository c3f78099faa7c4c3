import { type Field, type Id, int, type Kind } from './fields'
import type { RecordType } from './record'

export interface StoredField {
  readonly name: string
  /** The name in the code. */
  readonly property: string
  readonly field: Field
  /** A fixed value that is always written. */
  readonly constant?: number
}

const writingOrder: readonly (Kind | `list ${Kind}`)[] = [
  'double',
  'int',
  'boolean',
  'Integer',
  'Long',
  'text',
  'list int',
  'list Integer',
  'list Long',
  'list text',
  'long',
]

const rankOf = ({ kind, element }: Field) =>
  writingOrder.indexOf(kind === 'list' && element ? `list ${element.kind}` : kind)

const storedFieldsOf = new WeakMap<RecordType, readonly StoredField[]>()

/** The fields that JSON and tables contain, sorted by type, then by name. */
export function storedFields(type: RecordType): readonly StoredField[] {
  let stored = storedFieldsOf.get(type)
  if (!stored) {
    const { status } = type.options
    const fields: StoredField[] = type.fields
      .filter(([name, field]) => !field.wireOnly && !(name === 'status' && status !== undefined))
      .map(([property, field]) => ({ name: field.publishedName ?? property, property, field }))
    if (status !== undefined) {
      fields.push({ name: 'status', property: 'status', field: int(), constant: status })
    }
    stored = fields.sort((a, b) => rankOf(a.field) - rankOf(b.field) || (a.name < b.name ? -1 : 1))
    storedFieldsOf.set(type, stored)
  }
  return stored
}

/** The value to write for a field. It may differ from the value in the record. */
export function storedValue({ property, field, constant }: StoredField, record: object): unknown {
  if (constant !== undefined) return constant
  const values = record as Record<string, unknown>
  if (field.textOf) return mapToText(values[field.textOf] as IdsByKey)
  return field.stored ? field.stored(values[property], values) : values[property]
}

/** Reads a stored value of one field. */
export type Read = (raw: unknown) => unknown

interface Frame<Key> {
  readonly blank: object
  /** The fields that aren't stored. They need new default values in each record. */
  readonly others: RecordType['fields']
  readonly filled: readonly {
    readonly property: string
    readonly key: Key
    readonly read: Read
    readonly textOf: string | undefined
  }[]
}

/**
 * Returns the function that creates records with stored values, and with defaults for all other fields. What
 * depends only on the type is decided once, which matters for thousands of rows: how each field is read,
 * and an empty record, since copying that is much faster than creating one.
 */
export function restorer<Key extends string | number>(
  readerOf: (field: Field) => Read,
  keyOf: (name: string, index: number) => Key,
) {
  const frames = new WeakMap<RecordType, Frame<Key>>()

  function frameOf(type: RecordType): Frame<Key> {
    let frame = frames.get(type)
    if (!frame) {
      const filled = storedFields(type).flatMap(({ name, property, field, constant }, index) =>
        constant === undefined
          ? { property, key: keyOf(name, index), read: readerOf(field), textOf: field.textOf }
          : [],
      )
      const properties = new Set(filled.map(({ property }) => property))
      const others = type.fields.filter(([property]) => !properties.has(property))
      frame = { blank: type.create(), others, filled }
      frames.set(type, frame)
    }
    return frame
  }

  return <T extends object>(type: RecordType<T>, values: Readonly<Record<Key, unknown>>): T => {
    const { blank, others, filled } = frameOf(type)
    const record = { ...blank } as Record<string, unknown>
    for (const [name, field] of others) record[name] = field.initial()
    for (const { property, key, read, textOf } of filled) {
      const value = read(values[key])
      record[property] = value
      if (textOf) record[textOf] = textToMap(value as string | undefined)
    }
    return type.repair(record as T)
  }
}

export type Json = Record<string, unknown>

/** Leaves out numbers that are 0, except nullable ones, where 0 differs from missing. */
export function toJson(type: RecordType, record: object): Json {
  const json: Json = {}
  for (const stored of storedFields(type)) {
    const value = storedValue(stored, record)
    if (value === undefined || (isPlainNumber(stored.field) && Number(value) === 0)) continue
    json[stored.name] = encode(stored.field, value)
  }
  return json
}

export const fromJson = <T extends object>(type: RecordType<T>, json: Json): T =>
  restoreJson(type, json)

const isPlainNumber = ({ kind }: Field) => kind === 'int' || kind === 'long' || kind === 'double'

/** 64-bit numbers are written as text, since JSON numbers would lose digits. */
export function encode(field: Field, value: unknown): unknown {
  if (value === undefined) return null
  if (field.kind === 'long' || field.kind === 'Long') return String(value)
  const { element } = field
  if (element) return (value as unknown[]).map(item => encode(element, item))
  return value
}

/** Missing or invalid values become the type's zero value, so that they don't affect other fields. */
export function jsonReader(field: Field): Read {
  const read = presentReader(field)
  return raw => (raw === undefined || raw === null ? undefined : read(raw)) ?? zero(field)
}

/** The result is undefined for invalid values. */
function presentReader(field: Field): Read {
  switch (field.kind) {
    case 'int':
    case 'Integer':
      return toInt
    case 'long':
    case 'Long':
      return field.isId ? toId : toCount
    case 'double':
      return raw => Number(raw) || 0
    case 'boolean':
      return Boolean
    case 'text':
      return raw => (typeof raw === 'string' ? raw : undefined)
    case 'list':
      return listReader(jsonReader(field.element!))
    default:
      return () => undefined
  }
}

const listReader =
  (read: Read): Read =>
  raw =>
    Array.isArray(raw) ? raw.map(read).filter(item => item !== undefined) : undefined

const restoreJson = restorer(jsonReader, name => name)

/** The value of a field that is missing in JSON or a row. This isn't the default of a new record. */
export function zero(field: Field): unknown {
  switch (field.kind) {
    case 'int':
    case 'double':
      return 0
    case 'long':
      return field.isId ? '0' : 0
    case 'boolean':
      return false
    case 'text':
      return field.mayBeAbsent ? undefined : ''
    case 'list':
      return []
    default:
      return undefined
  }
}

const largestInt = 2 ** 31 - 1

function toInt(raw: unknown) {
  const value = typeof raw === 'string' ? 0 : Math.trunc(Number(raw)) || 0
  return Math.max(-largestInt - 1, Math.min(largestInt, value))
}

const digits = /^[+-]?\d+$/

function toId(raw: unknown) {
  if (typeof raw === 'string') {
    if (!digits.test(raw)) return undefined
    return raw.startsWith('+') ? raw.slice(1) : raw
  }
  if (typeof raw === 'bigint') return String(raw)
  return Number.isFinite(raw) ? String(BigInt(Math.trunc(raw as number))) : undefined
}

function toCount(raw: unknown) {
  const value = raw === '' ? Number.NaN : Number(raw)
  return Number.isFinite(value) ? Math.trunc(value) : undefined
}

type IdsByKey = Map<string, Id[]>

/** Converts a map to the stored format `[{"3":"[12,34]"}]`, with one object per key. */
function mapToText(map: IdsByKey) {
  if (map.size === 0) return ''
  return JSON.stringify([...map].map(([key, ids]) => ({ [key]: `[${ids}]` })))
}

/** Reads the ids from the text, since parsing them as numbers would lose digits. */
function textToMap(text = ''): IdsByKey {
  const map: IdsByKey = new Map()
  const entries = parseJson(text)
  for (const entry of Array.isArray(entries) ? entries : []) {
    for (const [key, ids] of Object.entries(entry ?? {}))
      map.set(key, String(ids).match(/-?\d+/g) ?? [])
  }
  return map
}

/** Parses JSON. Returns nothing if the text is invalid. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
