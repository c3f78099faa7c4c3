import type { FastifyInstance, RouteShorthandOptions } from 'fastify'
import { Refused } from '../basics/refused'
import { headersOf } from '../callers/caller'
import type { Service } from '../requests/service'
import { allowAnyOrigin, failureOf, forAnyOrigin, log } from './http'

const statusAddress = '/tavrin/memory'

/** In bytes: more than a device asks about at once. */
const longest = 64 * 1024

/**
 * Tells devices which of their requests the service has carried out. After a restore from a backup, they send again
 * what it lacks.
 */
export function offerSyncStatus(server: FastifyInstance, service: Service) {
  allowAnyOrigin(server, statusAddress)
  const options: RouteShorthandOptions = {
    bodyLimit: longest,
    errorHandler(error, _request, reply) {
      log(error)
      const { status, text } = failureOf(error)
      return reply.headers(forAnyOrigin).code(status).send(text)
    },
  }
  server.post(statusAddress, options, async (request, reply) => {
    const requests = requestsIn(request.body)
    const status = await service.syncStatus(headersOf(request), requests, reply.raw)
    return reply.headers(forAnyOrigin).send(status)
  })
}

function requestsIn(body: unknown): readonly string[] {
  try {
    const requests: unknown = JSON.parse(String(body))
    if (Array.isArray(requests) && requests.every(id => typeof id === 'string')) return requests
  } catch {
    // The same answer as for any other nonsense.
  }
  throw new Refused('impossible', 'These are no requests')
}
