import { type Field, type Id, int, type Kind } from './fields'
import type { RecordType } from './record'

export interface StoredField {
  readonly name: string
  readonly field: Field
  /** The value that is always written, whatever the record holds. */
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

/** What JSON and rows carry of a record, in the order of writing: by type, then by name. */
export function storedFields(type: RecordType): readonly StoredField[] {
  let stored = storedFieldsOf.get(type)
  if (!stored) {
    const { status } = type.options
    const fields: StoredField[] = type.fields
      .filter(([name, field]) => !field.wireOnly && !(name === 'status' && status !== undefined))
      .map(([name, field]) => ({ name, field }))
    if (status !== undefined) fields.push({ name: 'status', field: int(), constant: status })
    stored = fields.sort((a, b) => rankOf(a.field) - rankOf(b.field) || (a.name < b.name ? -1 : 1))
    storedFieldsOf.set(type, stored)
  }
  return stored
}

/** What JSON and rows carry for a field: not always what the record holds. */
export function storedValue({ name, field, constant }: StoredField, record: object): unknown {
  if (constant !== undefined) return constant
  const values = record as Record<string, unknown>
  if (field.textOf) return mapToText(values[field.textOf] as IdsByKey)
  return field.stored ? field.stored(values[name], values) : values[name]
}

interface Frame {
  readonly blank: object
  /** Fields that nothing stored fills, so each record needs values of its own. */
  readonly others: RecordType['fields']
}

const frames = new WeakMap<RecordType, Frame>()

/** A copy of a blank record is far quicker than a new one, and rows come by the thousand. */
function frameOf(type: RecordType): Frame {
  let frame = frames.get(type)
  if (!frame) {
    const filled = new Set(
      storedFields(type).flatMap(({ name, constant }) => (constant === undefined ? name : [])),
    )
    const others = type.fields.filter(([name]) => !filled.has(name))
    frame = { blank: type.create(), others }
    frames.set(type, frame)
  }
  return frame
}

/** A record whose stored fields have the values that `read` gives; the others are as in a new one. */
export function restore<T extends object>(
  type: RecordType<T>,
  read: (stored: StoredField, index: number) => unknown,
): T {
  const { blank, others } = frameOf(type)
  const record = { ...blank } as Record<string, unknown>
  for (const [name, field] of others) record[name] = field.initial()
  storedFields(type).forEach((stored, index) => {
    if (stored.constant !== undefined) return
    const value = read(stored, index)
    record[stored.name] = value
    if (stored.field.textOf) record[stored.field.textOf] = textToMap(value as string | undefined)
  })
  return type.repair(record as T)
}

export type Json = Record<string, unknown>

/** A plain number of 0 is left out; a boxed one, which could be absent, is written. */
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
  restore(type, ({ name, field }) => decode(field, json[name]))

const isPlainNumber = ({ kind }: Field) => kind === 'int' || kind === 'long' || kind === 'double'

/** 64-bit numbers are written as text, since a JSON number can't hold all of them. */
export function encode(field: Field, value: unknown): unknown {
  if (value === undefined) return null
  if (field.kind === 'long' || field.kind === 'Long') return String(value)
  const { element } = field
  if (element) return (value as unknown[]).map(item => encode(element, item))
  return value
}

/** What is missing or unreadable becomes the zero of its type, so one bad value spoils no other. */
export function decode(field: Field, raw: unknown): unknown {
  if (raw === undefined || raw === null) return zero(field)
  switch (field.kind) {
    case 'int':
    case 'Integer':
      return toInt(raw)
    case 'long':
    case 'Long':
      return (field.isId ? toId(raw) : toCount(raw)) ?? zero(field)
    case 'double':
      return Number(raw) || 0
    case 'boolean':
      return Boolean(raw)
    case 'text':
      return typeof raw === 'string' ? raw : zero(field)
    case 'list':
      return Array.isArray(raw)
        ? raw.map(item => decode(field.element!, item)).filter(item => item !== undefined)
        : []
    default:
      return zero(field)
  }
}

/** The value of a field that JSON or a row says nothing about; not the one of a new record. */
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
  if (typeof raw === 'string') return digits.test(raw) ? raw.replace('+', '') : undefined
  if (typeof raw === 'bigint') return String(raw)
  return Number.isFinite(raw) ? String(BigInt(Math.trunc(raw as number))) : undefined
}

function toCount(raw: unknown) {
  const value = raw === '' ? Number.NaN : Number(raw)
  return Number.isFinite(value) ? Math.trunc(value) : undefined
}

type IdsByKey = Map<string, Id[]>

/** `[{"3":"[12,34]"}]`: an object for each key, which holds the text of a list of numbers. */
function mapToText(map: IdsByKey) {
  if (map.size === 0) return ''
  return JSON.stringify([...map].map(([key, ids]) => ({ [key]: `[${ids}]` })))
}

/** Takes the ids from the text itself, since not all of them would survive as numbers. */
function textToMap(text = ''): IdsByKey {
  const map: IdsByKey = new Map()
  const entries = parseJson(text)
  for (const entry of Array.isArray(entries) ? entries : []) {
    for (const [key, ids] of Object.entries(entry ?? {}))
      map.set(key, String(ids).match(/-?\d+/g) ?? [])
  }
  return map
}

/** The value of a JSON text, or nothing when it is damaged. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
