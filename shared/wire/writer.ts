import type { Field, Id } from '../records/fields'
import { type RecordType, recordTypeOf } from '../records/record'
import { WireFailure } from './failure'
import { longToText } from './long'
import { formOf, type KnownFields, recordNamed, signatures } from './types'

// Much deeper than any tree of topics, but not deep enough for a stack overflow.
export const maxDepth = 200

/** Converts values to numbers, base-64 longs and a table of texts, as used in both directions. */
export class Writer {
  readonly values: (number | string)[] = []
  readonly strings: string[] = []
  /** In characters: how long the texts are together. */
  textLength = 0
  private readonly stringNumbers = new Map<string, number>()
  private readonly objectNumbers = new Map<object, number>()
  /** The same signature often follows itself, such as that of numbers in a list. */
  private lastText: string | undefined
  private lastNumber = 0
  /** Most rows of an answer have the same ids. */
  private readonly longs = new Map<unknown, string>()
  private objectCount = 0
  private depth = 0
  private fieldName = 'value'

  /** `known` are the fields that the receiver knows, if it may be older than this version. */
  constructor(private readonly known?: KnownFields) {}

  /** The index of a text in the table. An empty text has an entry; a missing one doesn't. */
  text(value: string | undefined) {
    if (value === undefined || value === null) {
      this.values.push(0)
      return
    }
    if (value !== this.lastText) {
      let number = this.stringNumbers.get(value)
      if (number === undefined) {
        if (typeof value !== 'string') throw this.unwritable(value, 'text')
        this.strings.push(value)
        this.textLength += value.length
        number = this.stringNumbers.size + 1
        this.stringNumbers.set(value, number)
      }
      this.lastText = value
      this.lastNumber = number
    }
    this.values.push(this.lastNumber)
  }

  int(value: unknown) {
    const whole = Math.trunc(value as number)
    if (typeof value !== 'number' || whole !== (whole | 0)) throw this.unwritable(value, 'int')
    this.values.push(whole | 0)
  }

  private long(value: unknown) {
    let text = this.longs.get(value)
    if (text === undefined) {
      text = longToText(typeof value === 'number' ? Math.trunc(value) : (value as Id))
      if (text === undefined) throw this.unwritable(value, 'long')
      this.longs.set(value, text)
    }
    this.values.push(text)
  }

  /** Writes a value whose type is known from the field. */
  field(field: Field, value: unknown) {
    switch (field.kind) {
      case 'int':
        return this.int(value)
      case 'long':
        return this.long(value)
      case 'text':
        return this.text(value as string)
      case 'boolean':
        this.values.push(value ? 1 : 0)
        return
      case 'double':
        if (!Number.isFinite(value)) throw this.unwritable(value, 'double')
        this.values.push(value as number)
        return
      default:
        this.object(field, value)
    }
  }

  /** The same for a long value: a pause is possible after each element of a list or map. */
  *steps(field: Field, value: unknown): Generator<void, void> {
    if (field.kind === 'list' && value) {
      if (!this.beginList(value as unknown[])) return
      for (const each of value as unknown[]) {
        this.object(field.element!, each)
        yield
      }
      this.depth--
    } else if (field.kind === 'map' && value) {
      if (!this.beginMap(value as Map<unknown, unknown>)) return
      for (const [name, each] of value as Map<unknown, unknown>) {
        this.object(field.key!, name)
        if (field.element!.kind === 'list') yield* this.steps(field.element!, each)
        else this.object(field.element!, each)
        yield
      }
      this.depth--
    } else this.field(field, value)
  }

  /** Writes a value preceded by its type, like all elements of lists and maps. */
  private object(field: Field, value: unknown) {
    if (value === undefined || value === null) {
      this.values.push(0)
      return
    }
    switch (field.kind) {
      case 'Long':
      case 'long':
        this.type(signatures.long)
        return this.long(value)
      case 'Integer':
      case 'int':
        this.type(signatures.int)
        return this.int(value)
      case 'text':
        this.type(signatures.text)
        return this.text(value as string)
      case 'boolean':
        this.type(signatures.boolean)
        this.values.push(value ? 1 : 0)
        return
      case 'list':
        return this.list(field.element!, value as unknown[])
      case 'map':
        return this.map(field.key!, field.element!, value as Map<unknown, unknown>)
      case 'record':
        return this.record(recordTypeOf(value) ?? recordNamed(field.record), value)
      default:
        this.unknown(field, value)
    }
  }

  private unknown(field: Field, value: unknown) {
    if (Array.isArray(value)) this.list(field, value)
    else if (value instanceof Map) this.map(field, field, value)
    else if (typeof value === 'object') this.record(recordTypeOf(value!), value!)
    else {
      const kind = kindOf(value)
      if (!kind) throw this.unwritable(value, 'any')
      this.object({ kind, initial: () => undefined }, value)
    }
  }

  private list(element: Field, list: unknown[]) {
    if (!this.beginList(list)) return
    for (const each of list) this.object(element, each)
    this.depth--
  }

  /** Returns whether the elements have to follow. */
  private beginList(list: unknown[]) {
    if (!Array.isArray(list)) throw this.unwritable(list, 'list')
    if (list.length === 0) {
      this.type(signatures.list)
      this.values.push(0)
      return false
    }
    if (this.wasWritten(list)) return false
    this.type(signatures.list, list)
    this.values.push(list.length)
    this.deeper()
    return true
  }

  private beginMap(map: Map<unknown, unknown>) {
    if (!(map instanceof Map)) throw this.unwritable(map, 'map')
    if (this.wasWritten(map)) return false
    this.type(signatures.map, map)
    this.values.push(map.size)
    this.deeper()
    return true
  }

  private map(key: Field, element: Field, map: Map<unknown, unknown>) {
    if (!this.beginMap(map)) return
    for (const [name, value] of map) {
      this.object(key, name)
      this.object(element, value)
    }
    this.depth--
  }

  private record(type: RecordType | undefined, value: object) {
    if (this.wasWritten(value)) return
    const form = type && formOf(type, this.known)
    if (!form) {
      const name = type?.name ?? value.constructor?.name ?? 'Object'
      throw new WireFailure('unwritable', `could not get type signature for ${name}`)
    }
    this.type(form.signature, value)
    this.deeper()
    for (const [name, field] of form.fields) {
      this.fieldName = name
      this.field(field, (value as Record<string, unknown>)[name])
    }
    this.depth--
  }

  /** Writes the type of a value. Objects are numbered, so that a later one can refer to them. */
  private type(signature: string, value?: object) {
    if (value) this.objectNumbers.set(value, this.objectCount)
    this.objectCount++
    this.text(signature)
  }

  private wasWritten(value: object) {
    const number = this.objectNumbers.get(value)
    if (number === undefined) return false
    this.values.push(-1 - number)
    return true
  }

  /** The error has only the types, since the value may be a password. */
  private unwritable(value: unknown, kind: string) {
    return new WireFailure(
      'unwritable',
      `A ${typeof value} cannot travel as ${kind} (${this.fieldName})`,
    )
  }

  private deeper() {
    if (++this.depth > maxDepth) throw new WireFailure('unwritable', 'Nested too deeply')
  }
}

function kindOf(value: unknown) {
  if (typeof value === 'bigint') return 'Long'
  if (typeof value === 'number') return 'Integer'
  if (typeof value === 'string') return 'text'
  if (typeof value === 'boolean') return 'boolean'
  return undefined
}
