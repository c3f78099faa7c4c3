import type { FastifyInstance } from 'fastify'
import { headersOf } from './caller'
import { failureText, Refused } from './refused'
import type { Service } from './service'

const address = '/tavrin/memory'

/** In bytes: more than a device asks about at once. */
const longest = 64 * 1024

/**
 * Tells devices which of their requests the service remembers. After a restore from a backup, they send
 * again what is missing. `any` and `preflight` are headers that let apps of any origin ask.
 */
export function tellMemory(
  server: FastifyInstance,
  service: Service,
  any: object,
  preflight: object,
) {
  server.options(address, (_request, reply) => reply.headers(preflight).code(204).send())
  server.post(address, {
    bodyLimit: longest,
    async handler(request, reply) {
      const memory = await service.recall(headersOf(request), requestsIn(request.body))
      return reply.headers(any).send(memory)
    },
    errorHandler(error, _request, reply) {
      const { statusCode = 500 } = error as { statusCode?: number }
      const status = error instanceof Refused ? error.code : statusCode
      if (status >= 500) console.error(error)
      const text = error instanceof Refused ? error.message : failureText(error)
      return reply.headers(any).code(status).send(text)
    },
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
