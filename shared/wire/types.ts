import { allRecords } from '../records/all'
import { type Field, maybeText } from '../records/fields'
import {
  deviceOnly,
  fromFields,
  type RecordType,
  record,
  simpleName,
  withUnsent,
} from '../records/record'

/** The format of the values that follow a type's signature. */
type Layout =
  | Place
  | 'emptyList'
  | 'singleList'
  | 'listOfArray'
  | 'textArray'
  | 'orderedMap'
  | 'sortedMap'
  | 'emptyMap'

/** The types of fields in which a value can be used. */
export type Place = 'text' | 'long' | 'int' | 'boolean' | 'list' | 'map' | 'record'

export interface WireType {
  readonly layout: Layout
  readonly place: Place
  readonly record?: RecordType
  /** The simple name of the record's type, as used in references. */
  readonly name?: string
  /** An empty record to copy, which is much faster than creating one. */
  readonly blank?: object
  /** The fields of the record in this message. */
  readonly fields?: RecordType['fields']
  /** The fields that the sender doesn't know yet. */
  readonly unsent?: RecordType['fields']
}

export const signatures = {
  text: 'java.lang.String/2004016611',
  long: 'java.lang.Long/4227064769',
  int: 'java.lang.Integer/3438268394',
  boolean: 'java.lang.Boolean/476441737',
  list: 'java.util.ArrayList/4159755760',
  map: 'java.util.HashMap/1797211028',
}

const libraryTypes: [signature: string, place: Place, layout?: Layout][] = [
  [signatures.text, 'text'],
  [signatures.long, 'long'],
  [signatures.int, 'int'],
  [signatures.boolean, 'boolean'],
  [signatures.list, 'list'],
  ['java.util.LinkedList/3953877921', 'list'],
  ['java.util.Vector/3057315478', 'list'],
  ['java.util.Stack/1346942793', 'list'],
  ['java.util.Arrays$ArrayList/2507071751', 'list', 'listOfArray'],
  ['java.util.Collections$EmptyList/4157118744', 'list', 'emptyList'],
  ['java.util.Collections$SingletonList/1586180994', 'list', 'singleList'],
  ['[Ljava.lang.String;/2600011424', 'list', 'textArray'],
  ['[Ljava.lang.Long;/97727328', 'list'],
  ['[Ljava.lang.Integer;/1574882222', 'list'],
  [signatures.map, 'map'],
  ['java.util.IdentityHashMap/1839153020', 'map'],
  ['java.util.LinkedHashMap/3008245022', 'map', 'orderedMap'],
  ['java.util.TreeMap/1493889780', 'map', 'sortedMap'],
  ['java.util.Collections$EmptyMap/4174664486', 'map', 'emptyMap'],
]

/** The service's response to a request from an incompatible version. */
export const Refusal = record(
  'com.google.gwt.user.client.rpc.IncompatibleRemoteServiceException',
  3936916533,
  { message: maybeText() },
)

const declaredNames: Record<Exclude<Field['kind'], 'record'>, string> = {
  int: 'I',
  long: 'J',
  boolean: 'Z',
  double: 'D',
  Integer: 'java.lang.Integer',
  Long: 'java.lang.Long',
  text: 'java.lang.String',
  list: 'java.util.List',
  map: 'java.util.Map',
  any: 'java.lang.Object',
}

const records = [...allRecords, Refusal].filter(type => type.signature !== deviceOnly)
const recordsByName = new Map(records.map(type => [simpleName(type), type]))

/** A record in a message: each version of the app knows it by the signature and fields of its time. */
export interface Form {
  readonly signature: string
  readonly fields: RecordType['fields']
}

const laterCount = ({ options }: RecordType) => Object.keys(options.later ?? {}).length

/** All forms of a record, from the published one to today's: each has one more of the `later` fields. */
export function formsOf(type: RecordType): Form[] {
  const later = laterCount(type)
  return Array.from({ length: later + 1 }, (_, known) => {
    const fields = type.fields.slice(0, type.fields.length - later + known)
    const isFixed = known === 0 && type.signature !== fromFields
    const number = isFixed
      ? type.signature
      : crc32(`${type.signature} ${layoutOf({ ...type, fields })}`)
    return { signature: `${type.name}/${number}`, fields }
  })
}

const forms = new Map(records.map(type => [type, formsOf(type)]))

/** How many of the `later` fields of each record an app knows, by the record's simple name. */
export type KnownFields = ReadonlyMap<string, number>

/** What this app knows, as text for a request header. Empty if no record has `later` fields. */
export const knownFields = describeKnown(records)

export function describeKnown(types: readonly RecordType[]) {
  return types
    .filter(type => laterCount(type) > 0)
    .map(type => `${simpleName(type)}:${laterCount(type)}`)
    .join()
}

export const parseKnown = (header = ''): KnownFields =>
  new Map(
    header.split(',').map(entry => {
      const [name = '', count] = entry.split(':')
      return [name, Math.max(0, Math.trunc(Number(count)) || 0)]
    }),
  )

const types = new Map<string, WireType>()
for (const [signature, place, layout = place] of libraryTypes) {
  types.set(signature, { place, layout })
}
for (const [record, known] of forms) {
  const name = simpleName(record)
  for (const { signature, fields } of known) {
    const unsent = record.fields.slice(fields.length)
    const blank = record.create()
    if (unsent.length)
      withUnsent(
        blank,
        unsent.map(([field, { publishedName = field }]) => publishedName),
      )
    types.set(signature, { place: 'record', layout: 'record', record, name, blank, fields, unsent })
  }
}

/**
 * The form of a record for an app that knows these fields; without them, today's. Returns nothing for
 * records that are never sent.
 */
export function formOf(type: RecordType, known?: KnownFields): Form | undefined {
  const all = forms.get(type)
  if (!known || !all || all.length === 1) return all?.at(-1)
  return all[Math.min(known.get(simpleName(type)) ?? 0, all.length - 1)]
}

/** Today's signature for a type that an earlier app names in its own way. */
export function currentSignature(signature: string) {
  const { record } = types.get(signature) ?? {}
  return record ? formOf(record)!.signature : signature
}

/** The type of record with this simple name. */
export function recordNamed(name: string | undefined) {
  return name === undefined ? undefined : recordsByName.get(name)
}

export function typeOfSignature(signature: string): WireType | undefined {
  if (signature.startsWith('[L') && !types.has(signature)) addArrays()
  return types.get(signature)
}

/** Arrays of records are rare, so their signatures are only computed when one is received. */
function addArrays() {
  for (const [type, known] of forms) {
    const name = `[L${type.name};`
    for (const { fields } of known) {
      const number = type.options.arraySignature ?? crc32(name + layoutOf({ ...type, fields }))
      types.set(`${name}/${number}`, { place: 'list', layout: 'list' })
    }
  }
}

/** The names and types of all fields in the order of the message format. */
export function layoutOf(type: RecordType) {
  const fields = type.fields.map(
    ([name, field]) => (field.publishedName ?? name) + declaredName(field),
  )
  return `${type.name}${fields.join('')}java.lang.Object`
}

function declaredName(field: Field) {
  if (field.kind !== 'record') return declaredNames[field.kind]
  return recordNamed(field.record)?.name ?? 'java.lang.Object'
}

/** The type name of a parameter. */
export function parameterSignature(field: Field) {
  if (field.kind === 'record') return formOf(recordNamed(field.record)!)?.signature
  if (field.kind === 'text') return signatures.text
  if (field.kind === 'Long') return signatures.long
  if (field.kind === 'Integer') return signatures.int
  return declaredNames[field.kind]
}

/** CRC-32 of the text in UTF-8. */
export function crc32(text: string) {
  let sum = ~0
  for (const byte of new TextEncoder().encode(text)) {
    sum ^= byte
    for (let bit = 0; bit < 8; bit++) sum = (sum >>> 1) ^ (sum & 1 ? 0xedb88320 : 0)
  }
  return ~sum >>> 0
}
