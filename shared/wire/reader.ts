/*
 * Turns the flat values of a message, together with its table of strings, back into typed objects.
 * The expected field decides how a value is read: simple kinds are read directly, while the others
 * start with a number that means absent, a new object of some type, or a back reference. All
 * methods move one shared cursor, so they must consume values in exactly the order in which they
 * were written. New objects take slots in that same order, which back references rely on. Input
 * that doesn't fit ends in a `WireFailure`.
 */
import type { Field } from '../records/fields'
import { recordTypeOf } from '../records/record'
import { WireFailure } from './failure'
import { textToLong } from './long'
import { type Place, recordNamed, typeOfSignature, type WireType } from './types'
import { maxDepth } from './writer'

/**
 * Simple values that `earlier` can read a second time without side effects on other slots.
 */
const boxed = new Set<Place>(['text', 'long', 'int', 'boolean'])
const anything: Field = { kind: 'any', initial: () => undefined }

/**
 * Reads the output of `Writer`. Requests consist of texts and are read forwards (`step` is 1); replies
 * consist of numbers and are read backwards (`step` is -1).
 */
export class Reader {
  /**
   * Types by their index in `strings`, so that a signature is looked up only once per message.
   */
  private readonly types: (WireType | undefined)[] = []
  /**
   * All objects read so far, for back references. For boxed values this is only the position, since
   * the result depends on the field's type.
   */
  private readonly objects: (object | number)[] = []
  private depth = 0

  /**
   * `at` is the index of the next value to read, so for backward reading it starts at the high
   * end.
   */
  constructor(
    private readonly values: readonly unknown[],
    private readonly strings: readonly unknown[],
    private at: number,
    private readonly step: 1 | -1,
  ) {}

  /**
   * With 10 values and `at` 3, 7 are left forwards (3 to 9) and 4 backwards (3 to 0).
   */
  get left() {
    return this.step === 1 ? this.values.length - this.at : this.at + 1
  }

  /**
   * Texts are numbered from 1 in `strings`, since 0 means absent.
   */
  text(): string | undefined {
    const number = this.int()
    if (number === 0) return undefined
    const text = this.strings[number - 1]
    if (typeof text !== 'string') throw damaged('A text is missing')
    return text
  }

  int() {
    const number = this.number()
    // `| 0` cuts to 32 bits, so fractions and values such as 2 ** 31 fail here.
    if (number !== (number | 0)) throw damaged('A whole number was expected')
    return number
  }

  private number() {
    const value = this.next()
    const number = typeof value === 'number' ? value : toNumber(value)
    if (!Number.isFinite(number)) throw damaged('A number was expected')
    return number
  }

  private next() {
    if (this.left <= 0) throw damaged('The values end too early')
    const value = this.values[this.at]
    this.at += this.step
    return value
  }

  private boolean() {
    const value = this.next()
    // The text "0" is truthy in JavaScript, so it needs its own check.
    return Boolean(value) && value !== '0'
  }

  /**
   * "BA" is 64: an id field gets '64', a field of any kind 64n, which keeps it distinct from an
   * int, and others the number 64.
   */
  private long(field: Field) {
    const text = this.next()
    const value = typeof text === 'string' ? textToLong(text) : undefined
    if (value === undefined) throw damaged('A long number was expected')
    if (field.isId) return String(value)
    return field.kind === 'any' ? BigInt(value) : Number(value)
  }

  /** Reads a value whose type is known from the field. */
  field(field: Field): unknown {
    // `Integer` and `Long` are not listed, so they take the default branch and can be absent,
    // unlike `int` and `long`.
    switch (field.kind) {
      case 'int':
        return this.int()
      case 'long':
        return this.long(field)
      case 'text':
        return this.text() ?? absent(field)
      case 'boolean':
        return this.boolean()
      case 'double':
        return this.number()
      default:
        return this.object(field)
    }
  }

  /** Reads a value that is preceded by its type. */
  private object(field: Field): unknown {
    const number = this.int()
    if (number === 0) return absent(field)
    // Slots count from 0, so -1 refers to slot 0 and -3 to slot 2.
    if (number < 0) return this.earlier(field, -1 - number)
    const type = this.type(number - 1)
    // The slot must be taken before the content is read, because nested objects take the following
    // ones. Absent values and back references take none.
    const slot = this.objects.push(this.at) - 1
    if (++this.depth > maxDepth) throw damaged('Nested too deeply')
    const value = this.content(field, type, slot)
    this.depth--
    return value
  }

  private type(index: number) {
    const known = this.types[index]
    if (known) return known
    const signature = this.strings[index]
    if (typeof signature !== 'string') throw damaged('A type is missing')
    const type = typeOfSignature(signature)
    // A signature that is unknown here is reported differently from damaged data.
    if (!type) throw new WireFailure('version', signature)
    this.types[index] = type
    return type
  }

  /** Reads a back reference. Boxed values are read again from their position. */
  private earlier(field: Field, slot: number) {
    const value = this.objects[slot]
    if (value === undefined) throw damaged('An object is missing')
    if (typeof value === 'object') {
      if (!fits(field, value)) throw mismatch(field)
      return value
    }
    const next = this.at
    // The stored position is just after the type number. If that number was at 7, the position is
    // 8 forwards or 6 backwards, and subtracting `step` gives 7 in both cases.
    this.at = value - this.step
    const type = this.type(this.int() - 1)
    // A list or map still has a position here if its leading object refers back to it. Reading it
    // again would never end.
    if (!boxed.has(type.place)) throw damaged('An object inside its own beginning')
    const copy = this.content(field, type, slot)
    // Continues after the back reference. The slot keeps its position, so that the next reference
    // can be read for another field type.
    this.at = next
    return copy
  }

  private content(field: Field, type: WireType, slot: number): unknown {
    expect(field, type)
    switch (type.layout) {
      case 'record':
        return this.record(type, slot)
      case 'text':
        return this.text() ?? ''
      case 'long':
        return this.long(field)
      case 'int':
        return this.int()
      case 'boolean':
        return this.boolean()
      case 'list':
        return this.list(field, slot, this.count(1))
      case 'emptyList':
        return this.list(field, slot, 0)
      case 'singleList':
        return this.list(field, slot, 1)
      case 'textArray':
        // The elements of this layout are bare texts without type numbers, so they suit only lists
        // of texts or fields of any kind.
        if (field.kind === 'list' && field.element!.kind !== 'text') throw mismatch(field)
        return this.texts(slot)
      case 'listOfArray': {
        const list = this.object(field) as unknown[]
        if (!Array.isArray(list)) throw damaged('A list without its array')
        // The wrapper and its inner array have separate slots, and both must lead to the same
        // list.
        this.objects[slot] = list
        return list
      }
      case 'orderedMap':
        this.boolean()
        return this.map(field, slot, this.count(2))
      case 'sortedMap':
        // The value is not used, but it must be read to reach the length, and an object in it
        // takes a slot.
        this.object(anything)
        return this.map(field, slot, this.count(2))
      case 'map':
        return this.map(field, slot, this.count(2))
      case 'emptyMap':
        return this.map(field, slot, 0)
    }
  }

  /**
   * Reads a length. It is checked against the remaining values, so that a message can't make us
   * allocate a large array.
   */
  private count(valuesEach: number) {
    const count = this.int()
    // `valuesEach` is the least that an entry occupies: with 10 values left, a list can have at
    // most 10 elements and a map 5 entries.
    if (count < 0 || count * valuesEach > this.left) throw damaged('An impossible length')
    return count
  }

  private record(type: WireType, slot: number) {
    const record = { ...type.blank } as Record<string, unknown>
    // Stored before the fields are read, so that a field can refer back to its own record.
    this.objects[slot] = record
    for (const [name, field] of type.fields!) record[name] = this.field(field)
    // These fields aren't in the message, so nothing is consumed for them.
    for (const [name, field] of type.unsent!) record[name] = field.initial()
    return record
  }

  private list(field: Field, slot: number, count: number) {
    const element = field.element ?? anything
    const list: unknown[] = []
    this.objects[slot] = list
    for (let i = 0; i < count; i++) {
      // Elements have a type number even if they are simple, hence `object` and not `field`.
      const value = this.object(element)
      // Lists with a known element type never contain missing values.
      if (value !== undefined || element.kind === 'any') list.push(value)
    }
    return list
  }

  private texts(slot: number) {
    const texts = Array.from({ length: this.count(1) }, () => this.text() ?? '')
    this.objects[slot] = texts
    return texts
  }

  private map(field: Field, slot: number, count: number) {
    const key = field.key ?? anything
    const element = field.element ?? anything
    const map = new Map<unknown, unknown>()
    this.objects[slot] = map
    for (let i = 0; i < count; i++) {
      const name = this.object(key)
      // Unlike in a list, a missing value keeps its entry, with undefined under the key. If a key
      // is repeated, the last value wins.
      map.set(name, this.object(element))
    }
    return map
  }
}

/**
 * Creates a new list or map each time, so that no two fields share one.
 */
function absent(field: Field) {
  if (field.kind === 'list') return []
  if (field.kind === 'map') return new Map()
  return field.kind === 'text' && !field.mayBeAbsent ? '' : undefined
}

const places: Record<Exclude<Field['kind'], 'any' | 'double'>, Place> = {
  int: 'int',
  Integer: 'int',
  long: 'long',
  Long: 'long',
  text: 'text',
  boolean: 'boolean',
  list: 'list',
  map: 'map',
  record: 'record',
}

function expect(field: Field, type: WireType) {
  if (field.kind === 'any') return
  // Doubles are only read directly by `field`, so one that is preceded by a type never matches.
  const fits = field.kind !== 'double' && places[field.kind] === type.place
  if (!fits || field.record !== type.name) throw mismatch(field)
}

/** Whether an object that was read for another field also has the right type for this one. */
function fits(field: Field, value: unknown): boolean {
  // Only the first element or entry is compared, and an empty list or map fits every field of its
  // kind. A list that was read as any kind and starts with 64n doesn't fit a list of numbers.
  switch (field.kind) {
    case 'any':
      return true
    case 'list':
      return Array.isArray(value) && (value.length === 0 || fits(field.element!, value[0]))
    case 'map': {
      if (!(value instanceof Map)) return false
      const [entry] = value
      return !entry || (fits(field.key!, entry[0]) && fits(field.element!, entry[1]))
    }
    case 'record':
      return recordTypeOf(value as object) === recordNamed(field.record)
    case 'text':
      return typeof value === 'string'
    case 'boolean':
      return typeof value === 'boolean'
    default:
      return typeof value === (field.isId ? 'string' : 'number')
  }
}

function toNumber(value: unknown) {
  // `Number('')` would be 0, so an empty text is turned into NaN, which `number` rejects.
  return typeof value === 'string' && value !== '' ? Number(value) : Number.NaN
}

function damaged(message: string) {
  return new WireFailure('damaged', message)
}

function mismatch(field: Field) {
  return new WireFailure('mismatch', `Another type than ${field.record ?? field.kind} arrived`)
}
