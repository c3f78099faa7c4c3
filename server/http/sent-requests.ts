import type { FastifyInstance, RouteShorthandOptions } from 'fastify'
import { Refused } from '../basics/refused'
import { headersOf } from '../callers/caller'
import type { Service } from '../requests/service'
import { allowAnyOrigin, failureOf, forAnyOrigin, log } from './http'

const memoryAddress = '/tavrin/memory'

/** In bytes: more than a device asks about at once. */
const longest = 64 * 1024

/**
 * Tells devices which of their requests the service remembers. After a restore from a backup, they send
 * again what is missing.
 */
export function tellSentRequests(server: FastifyInstance, service: Service) {
  allowAnyOrigin(server, memoryAddress)
  const options: RouteShorthandOptions = {
    bodyLimit: longest,
    errorHandler(error, _request, reply) {
      log(error)
      const { status, text } = failureOf(error)
      return reply.headers(forAnyOrigin).code(status).send(text)
    },
  }
  server.post(memoryAddress, options, async (request, reply) => {
    const requests = requestsIn(request.body)
    const memory = await service.recall(headersOf(request), requests, reply.raw)
    return reply.headers(forAnyOrigin).send(memory)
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
