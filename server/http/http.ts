import type { FastifyInstance } from 'fastify'
import {
  fieldsHeader,
  markHeader,
  refusalHeader,
  requestHeader,
  sessionHeader,
  startHeader,
} from '../../shared/wire/headers'
import { Refused, Unavailable } from '../basics/refused'
import { fileProblem } from '../store/sqlite-store'

/** The phone app calls from an origin of its own. No cookie says who calls, so any origin may. */
export const forAnyOrigin = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Expose-Headers': [markHeader, startHeader, refusalHeader].join(', '),
}
const preflight = {
  ...forAnyOrigin,
  'Access-Control-Allow-Methods': 'POST',
  'Access-Control-Allow-Headers': [
    'Content-Type, X-GWT-Permutation, X-GWT-Module-Base',
    sessionHeader,
    requestHeader,
    markHeader,
    fieldsHeader,
  ].join(', '),
  'Access-Control-Max-Age': '86400',
}

/** Answers browsers that ask whether a page of another origin may call these addresses. */
export function allowAnyOrigin(server: FastifyInstance, ...addresses: readonly string[]) {
  for (const address of addresses) {
    server.options(address, (_request, reply) => reply.headers(preflight).code(204).send())
  }
}

const statusOf = (error: unknown) =>
  error instanceof Refused ? error.code : ((error as { statusCode?: number }).statusCode ?? 500)

/** The status and the text with which a failed request is answered. */
export function failureOf(error: unknown): { status: number; text: string } {
  const status = statusOf(error)
  if (isOurs(error)) {
    const isShort = error instanceof Unavailable
    return { status, text: isShort ? 'Please try again in a moment' : 'The service failed' }
  }
  return { status, text: (error as Error).message }
}

/** Whether the service itself has failed, and not the caller. */
const isOurs = (error: unknown) => !(error instanceof Refused) && statusOf(error) >= 500

/** Logs failures of the service itself; with their stack only if they may be bugs. */
export function log(error: unknown) {
  if (!isOurs(error)) return
  if (!(error instanceof Unavailable)) return console.error(fileProblem(error) ?? error)
  // Every call fails for the same reason then.
  if (Date.now() < nextLog) return
  nextLog = Date.now() + 1000
  console.error(error.message)
}
let nextLog = 0
