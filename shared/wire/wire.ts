/*
 * Turns typed service calls into text messages and back, for both the caller and the service. A
 * `Writer` flattens a message into plain values and a table of texts, and a `Reader` walks them
 * again. The values don't name their parameters, so both directions depend on the method table
 * listing the same fields in the same order. Replies start with `//OK` or `//EX`, which decides
 * whether a result or an exception is read. Input that doesn't fit ends as a `WireFailure`, whose
 * problem separates damaged, foreign and incompatible messages.
 */
import { ServerException } from '../records'
import { any } from '../records/fields'
import { recordTypeOf } from '../records/record'
import { WireFailure } from './failure'
import { maxLength } from './limits'
import {
  type ArgumentsOf,
  isConstant,
  type Method,
  type MethodName,
  methods,
  type ResultOf,
} from './methods'
import { Reader } from './reader'
import { formatRequest, parseReply, parseRequest, ReplyText } from './text'
import { currentSignature, type KnownFields, parameterSignature, Refusal } from './types'
import { Writer } from './writer'

export { WireFailure, type WireProblem } from './failure'
export { type KnownFields, knownFields, parseKnown } from './types'

// Installed phone apps know only this format of messages, so JSON or protocol buffers can't take its place.

const service = 'com.tavrin.client.DataService'
const policy = '3AE2F33E0901FDBC13CD88E85AAA05F2'

const table = methods as Record<MethodName, Method>
/**
 * The signatures follow the order of the parameters in the table, which is also the order of the
 * arguments in a message. Reordering parameters there therefore changes the format.
 */
const forms = (Object.keys(table) as MethodName[]).map(name => {
  const { parameters, wireName = name } = table[name]
  return { name, wireName, types: Object.values(parameters).map(parameterSignature) }
})
const mostParameters = Math.max(...forms.map(({ types }) => types.length))

/** Creates the request for a call. */
export function writeRequest<K extends MethodName>(
  base: string,
  name: K,
  args: ArgumentsOf<K>,
  userAgent = '',
) {
  const { parameters, wireName = name } = table[name]
  const entries = Object.entries(parameters)
  const given: Readonly<Record<string, unknown>> = args
  const writer = new Writer()
  // `readRequest` takes these four texts in the same order, before the count and the signatures.
  for (const text of [base, policy, service, wireName]) writer.text(text)
  writer.int(entries.length)
  for (const [, field] of entries) writer.text(parameterSignature(field))
  for (const [parameter, field] of entries) {
    // A constant comes from the table, so whatever the caller passes under that name is ignored.
    writer.field(field, isConstant(field) ? field.constant.value : given[parameter])
  }
  return formatRequest(writer.strings, writer.values, userAgent)
}

export type Request = {
  [K in MethodName]: { name: K; args: ArgumentsOf<K> }
}[MethodName]

/** Reads a request: the method and the arguments, without fixed ones. */
export function readRequest(text: string): Request {
  if (text.length > maxLength) throw new WireFailure('damaged', 'The request is too long')
  const { strings, values } = parseRequest(text)
  const reader = new Reader(values, strings, 0, 1)
  // The base isn't checked, but it has to be consumed to reach the texts after it.
  reader.text()
  if (reader.text() !== policy || reader.text() !== service) {
    throw new WireFailure('version', 'The request is for another version of the service')
  }
  const wireName = reader.text()
  const count = reader.int()
  // Each parameter needs at least the value for its signature, so a count can't exceed what is
  // left.
  if (count < 0 || count > reader.left) throw new WireFailure('damaged', 'An impossible length')
  // Bounds the work for a huge count while keeping it unmatchable. If the longest method had 4
  // parameters, a count of 90 would read 5 signatures, and no form has 5.
  const length = Math.min(count, mostParameters + 1)
  const types = Array.from({ length }, () => currentSignature(reader.text() ?? ''))
  // The types are compared as well as the name, so methods may share a `wireName` if their
  // parameters differ.
  const isCalled = (form: (typeof forms)[number]) =>
    form.wireName === wireName &&
    form.types.length === length &&
    form.types.every((type, index) => type === types[index])
  const { name } = forms.find(isCalled) ?? {}
  if (!name) {
    const called = wireName?.slice(0, 100)
    throw new WireFailure('version', `There is no method ${called} of these types`)
  }
  const args: Record<string, unknown> = {}
  for (const [parameter, field] of Object.entries(table[name].parameters)) {
    const value = reader.field(field)
    // Constants are read like the others, to move the reader on, but are left out of the
    // arguments.
    if (!isConstant(field)) args[parameter] = value
  }
  if (reader.left > 0) throw new WireFailure('damaged', 'The request says more than it should')
  return { name, args } as Request
}

/** Creates the response. `known` are the additional fields that the caller's app knows. */
export function writeReply<K extends MethodName>(
  name: K,
  result: ResultOf<K>,
  known?: KnownFields,
): string {
  const steps = replySteps(name, result, known)
  // A `for...of` loop would discard the generator's return value, which is the finished reply.
  for (let step = steps.next(); ; step = steps.next()) if (step.done) return step.value
}

/** The same in steps, since a long response takes long to create. */
export function* replySteps<K extends MethodName>(
  name: K,
  result: ResultOf<K>,
  known?: KnownFields,
): Generator<void, string> {
  const writer = new Writer(known)
  const field = table[name].result
  const text = new ReplyText()
  if (field) {
    for (const _ of writer.steps(field, result)) {
      // Moves text out between elements; the `take` after the loop collects the rest.
      text.takeIfLong(writer)
      yield
    }
  }
  text.take(writer)
  return `//OK${text}`
}

/** The response for a request that was refused or has failed. */
export const writeException = (code: number, message: string) =>
  writeThrown(ServerException.create({ code, message }))

/** The response for a request from an incompatible version. The app then asks the learner to update it. */
export const writeRefusal = (message: string) => writeThrown(Refusal.create({ message }))

function writeThrown(exception: object) {
  const writer = new Writer()
  // With `any()`, the record's own type goes into the message, which lets `readException` tell a
  // refusal from a `ServerException`.
  writer.field(any(), exception)
  const text = new ReplyText()
  text.take(writer)
  return `//EX${text}`
}

export type CallOutcome<T> = { result: T } | { exception: ServerException }

/** Reads a response. Throws a `WireFailure` if it is incomplete or from another version. */
export function readReply<K extends MethodName>(name: K, text: string): CallOutcome<ResultOf<K>> {
  if (text.length > maxLength) throw new WireFailure('damaged', 'The reply is too long')
  const failed = text.startsWith('//EX')
  if (!failed && !text.startsWith('//OK')) {
    throw new WireFailure('foreign', `${text.slice(0, 200)} from ${name}`)
  }
  const reader = openReply(parseReply(text.slice(4)))
  if (failed) return { exception: readException(reader) }
  const field = table[name].result
  return { result: (field && reader.field(field)) as ResultOf<K> }
}

function readException(reader: Reader) {
  const exception = reader.field(any())
  const type = exception instanceof Object ? recordTypeOf(exception) : undefined
  // A refusal is thrown as a version problem, so callers never get it as an outcome.
  if (type === Refusal) throw outdated(String((exception as { message?: string }).message))
  if (type !== ServerException) throw new WireFailure('damaged', 'Not a known exception')
  return exception as ServerException
}

function openReply(values: unknown[]) {
  // The reply ends with its table, flags and version, and its values are read backwards from
  // there. Of 10 entries, these are 7 to 9, and the reader starts at 6 and moves towards 0.
  const [strings, flags, version] = values.slice(-3)
  if (version !== 7) throw outdated(`Expecting version 7 from server, got ${version}.`)
  // Just the two lowest bits may be set: 3 passes, 4 is refused.
  if (typeof flags !== 'number' || flags & ~3) {
    throw outdated(`Got an unknown flag from server: ${flags}`)
  }
  if (!Array.isArray(strings)) throw new WireFailure('damaged', 'The texts are missing')
  return new Reader(values, strings, values.length - 4, -1)
}

function outdated(detail: string) {
  return new WireFailure(
    'version',
    `This application is out of date, please click the refresh button on your browser. ( ${detail} )`,
  )
}
