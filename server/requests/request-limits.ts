import { mostIds } from '../../shared/wire/limits'
import type { ArgumentsOf, MethodName } from '../../shared/wire/methods'
import { type Request, readRequest } from '../../shared/wire/wire'
import { maxDepth } from '../../shared/wire/writer'
import { Refused } from '../basics/refused'
import { type Caller, needsAccount } from '../callers/caller'
import { allMethods } from '../methods/all-methods'
import type { Method } from '../methods/method'
import { filesIn } from '../store/file-places'

/** In characters. Guests only ask for content; what needs more belongs to an account. */
const maxLengthForGuests = 1024 * 1024
/** More than a device gathers in months without a network, and parsed in a moment. */
const maxLengthForLearners = 2 * 1024 * 1024
/** Some letters take three bytes. */
const bytesPerLetter = 3
export const maxBytes = bytesPerLetter * maxLengthForLearners
/** Twice what the app sends at a time. */
const maxRecords = 1000
/** In characters: for ids, names and reports. All longer texts are parts of records. */
const longestText = 100_000
/** As `weigh` measures it. */
const maxWeight = 4 * maxLengthForLearners

/** A request with the method that it names. */
export type ParsedRequest = Request & {
  readonly method: Method
  /** In characters. */
  readonly size: number
  /** The names of learners' files in it. */
  readonly files: readonly string[]
}

/** Refuses a long request before its body is received. */
export function checkSize({ account, hasEnded }: Caller, bytes: number) {
  if (hasEnded) throw needsAccount()
  if (!account && bytes > bytesPerLetter * maxLengthForGuests) throw tooLong()
}

/** Reads a request, and refuses it if the caller may not send as much. */
export function parse(text: string, { account, hasEnded }: Caller): ParsedRequest {
  if (text.length > (account ? maxLengthForLearners : maxLengthForGuests)) {
    // After a refusal for its length, the device would send the changes one by one. They all wait for the next sign-in.
    throw hasEnded ? needsAccount() : tooLong()
  }
  const request = readRequest(text)
  const method = allMethods[request.name] as Method
  const values = Object.values(request.args)
  if (values.some(value => typeof value === 'string' && value.length > longestText)) {
    throw tooLong()
  }
  if (values.some(isTooLong) || weigh(request.args) > maxWeight) {
    throw new Refused('impossible', 'The request names too much at once')
  }
  limitPage(method, request.args)
  return { ...request, method, size: text.length, files: filesIn(text) }
}

const tooLong = () => new Refused('impossible', 'The request is too long')

/**
 * Corrects what makes no sense, such as a negative offset, which databases refuse. The app asks with a limit of
 * -1 for a whole list.
 */
function limitPage({ maxPageLength }: Method, args: ArgumentsOf<MethodName>) {
  if (maxPageLength === undefined) return
  const page = args as { limit?: number; count?: number; offset?: number }
  if (page.limit !== undefined) {
    page.limit = page.limit > 0 ? Math.min(page.limit, maxPageLength) : maxPageLength
  }
  if (page.count !== undefined) page.count = Math.min(Math.max(page.count, 0), maxPageLength)
  if (page.offset !== undefined) page.offset = Math.max(page.offset, 0)
}

function isTooLong(value: unknown) {
  const list = value instanceof Map ? [...value.values()] : value
  if (!Array.isArray(list)) return false
  return list.length > (typeof list[0] === 'object' ? maxRecords : mostIds)
}

/**
 * The size of a value. What a request contains once but refers to several times is counted each time. Values
 * that contain themselves are infinite.
 */
function weigh(value: unknown, known = new Map<object, number>(), depth = 0): number {
  if (typeof value === 'string') return value.length + 1
  if (typeof value !== 'object' || !value) return 1
  const before = known.get(value)
  if (before !== undefined) return before
  known.set(value, Number.POSITIVE_INFINITY)
  if (depth > maxDepth) return Number.POSITIVE_INFINITY
  const parts = value instanceof Map ? [...value.keys(), ...value.values()] : Object.values(value)
  const weight = parts.reduce<number>((sum, part) => sum + weigh(part, known, depth + 1), 1)
  known.set(value, weight)
  return weight
}
