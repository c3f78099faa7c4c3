import { allRecords } from '../records'
import { type Field, maybeText } from '../records/fields'
import { deviceOnly, fromFields, type RecordType, record, simpleName } from '../records/record'

/** How the values after a type's signature are laid out. */
type Layout =
  | Place
  | 'emptyList'
  | 'singleList'
  | 'listOfArray'
  | 'textArray'
  | 'orderedMap'
  | 'sortedMap'
  | 'emptyMap'

/** Where a value of a type may stand. */
export type Place = 'text' | 'long' | 'int' | 'boolean' | 'list' | 'map' | 'record'

export interface WireType {
  readonly layout: Layout
  readonly place: Place
  readonly record?: RecordType
  /** The simple name by which references call the record. */
  readonly name?: string
  /** A record of the type to copy, which is far quicker than making one field by field. */
  readonly blank?: object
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

/** The service's answer to a request of another version. */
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
const recordSignatures = new Map(records.map(type => [type, `${type.name}/${numberOf(type)}`]))

/** A published record without later fields has its published number; all others follow from their fields. */
export function numberOf(type: RecordType) {
  const { options, signature } = type
  if (signature !== fromFields && !options.later) return signature
  return crc32(`${signature} ${layoutOf(type)}`)
}

const types = new Map<string, WireType>()
for (const [signature, place, layout = place] of libraryTypes) {
  types.set(signature, { place, layout })
}
for (const [record, signature] of recordSignatures) {
  const name = simpleName(record)
  types.set(signature, { place: 'record', layout: 'record', record, name, blank: record.create() })
}

/** Nothing for a record that never travels. */
export const signatureOf = (type: RecordType) => recordSignatures.get(type)

/** The record that a reference calls by its simple name. */
export function recordNamed(name: string | undefined) {
  return name === undefined ? undefined : recordsByName.get(name)
}

export function typeOfSignature(signature: string): WireType | undefined {
  if (signature.startsWith('[L') && !types.has(signature)) addArrays()
  return types.get(signature)
}

/** Arrays of records are rare, so their numbers are only worked out when the first one arrives. */
function addArrays() {
  for (const type of records) {
    const name = `[L${type.name};`
    const number = type.options.arraySignature ?? crc32(name + layoutOf(type))
    types.set(`${name}/${number}`, { place: 'list', layout: 'list' })
  }
}

/** Names and kinds of all fields, in the order in which they travel. */
export function layoutOf(type: RecordType) {
  const fields = type.fields.map(([name, field]) => name + declaredName(field))
  return `${type.name}${fields.join('')}java.lang.Object`
}

function declaredName(field: Field) {
  if (field.kind !== 'record') return declaredNames[field.kind]
  return recordNamed(field.record)?.name ?? 'java.lang.Object'
}

/** How a method names the type of a parameter. */
export function parameterSignature(field: Field) {
  if (field.kind === 'record') return signatureOf(recordNamed(field.record)!)
  if (field.kind === 'text') return signatures.text
  if (field.kind === 'Long') return signatures.long
  if (field.kind === 'Integer') return signatures.int
  return declaredNames[field.kind]
}

/** The checksum of zlib over the text's UTF-8 form. */
export function crc32(text: string) {
  let sum = ~0
  for (const byte of new TextEncoder().encode(text)) {
    sum ^= byte
    for (let bit = 0; bit < 8; bit++) sum = (sum >>> 1) ^ (sum & 1 ? 0xedb88320 : 0)
  }
  return ~sum >>> 0
}
