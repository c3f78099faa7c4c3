import { existsSync, readFileSync } from 'node:fs'
import type { IncomingHttpHeaders } from 'node:http'
import { join, resolve, sep } from 'node:path'
import compress from '@fastify/compress'
import files from '@fastify/static'
import fastify, { type FastifyInstance } from 'fastify'
import { refusals } from '../src/model/refusals'
import {
  markHeader,
  maxLength,
  requestHeader,
  sessionHeader,
  writeException,
} from '../src/model/wire'
import { Service } from './service'
import { fileProblem } from './sqlite-store'

export interface Settings {
  /** 0 takes any free port. */
  port: number
  /** Where all data of learners are: an SQLite file, or the address of a PostgreSQL. */
  database: string
  host?: string
  /** The built app. */
  appFolder?: string
}

const builtApp = join(import.meta.dirname, '../dist')
const hourMs = 3_600_000

/** Starts the study service, and serves the app beside it if it is built. */
export async function startServer({
  port,
  database,
  host = '127.0.0.1',
  appFolder = builtApp,
}: Settings) {
  const service = await Service.open(database, appFolder)
  const server = fastify({
    bodyLimit: maxLength,
    requestTimeout: 60_000,
    // A proxy on the same machine tells who really calls.
    trustProxy: 'loopback',
  })
  await server.register(compress, { encodings: ['gzip', 'identity'], globalDecompression: false })
  server.addHook('onRequest', (_request, reply, next) => {
    reply.header('X-Content-Type-Options', 'nosniff')
    next()
  })
  answerCalls(server, service)
  if (existsSync(join(appFolder, 'index.html'))) serveApp(server, appFolder)

  await service.forgetOld()
  const cleaning = setInterval(() => service.forgetOld().catch(log), 24 * hourMs)
  const address = await server.listen({ host, port })
  return {
    address,
    /** Lets running requests end, and writes all that is left into the file. */
    async close() {
      clearInterval(cleaning)
      await server.close()
      await service.close()
    },
  }
}

const log = (error: unknown) => console.error(fileProblem(error) ?? error)

const path = '/tavrin/dataservice'

const one = (headers: IncomingHttpHeaders, name: string) => {
  const value = headers[name.toLowerCase()]
  return typeof value === 'string' ? value : undefined
}

/** The phone app calls from an origin of its own. No cookie says who calls, so any origin may. */
const forAnyOrigin = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Expose-Headers': markHeader,
}
const preflight = {
  ...forAnyOrigin,
  'Access-Control-Allow-Methods': 'POST',
  'Access-Control-Allow-Headers': [
    'Content-Type, X-GWT-Permutation, X-GWT-Module-Base',
    ...[sessionHeader, requestHeader, markHeader],
  ].join(', '),
  'Access-Control-Max-Age': '86400',
}

function answerCalls(server: FastifyInstance, service: Service) {
  server.removeAllContentTypeParsers()
  server.addContentTypeParser('*', { parseAs: 'string' }, (_request, body, done) => {
    done(null, body)
  })
  server.options(path, (_request, reply) => reply.headers(preflight).code(204).send())
  server.post(path, {
    async handler(request, reply) {
      const { headers, body } = request
      const { text, mark } = await service.answer(typeof body === 'string' ? body : '', {
        session: one(headers, sessionHeader) ?? '',
        request: one(headers, requestHeader),
        mark: one(headers, markHeader),
        // Only sign-in asks for it, and finding it out behind proxies takes time.
        get address() {
          return request.ip
        },
      })
      if (mark !== undefined) reply.header(markHeader, mark)
      return reply.headers(forAnyOrigin).type('application/json').send(text)
    },
    errorHandler(error, _request, reply) {
      const { statusCode = 500 } = error as { statusCode?: number }
      reply.headers(forAnyOrigin).type('application/json')
      // A status of 200 tells the app not to send the same thing again.
      if (statusCode < 500) return reply.send(writeException(refusals.impossible, 'No request'))
      log(error)
      return reply.code(500).send('The service failed')
    },
  })
}

function serveApp(server: FastifyInstance, appFolder: string) {
  const root = resolve(appFolder)
  // The page names its own policy; only who may frame it can't be said there.
  const page = readFileSync(join(root, 'index.html'), 'utf8')
  const policy = /http-equiv="Content-Security-Policy"\s+content="([^"]+)"/.exec(page)?.[1]
  const hashedFiles = join(root, 'assets') + sep
  server.register(files, {
    root,
    cacheControl: false,
    // The build has put the compressed forms beside the files.
    preCompressed: true,
    setHeaders(reply, file) {
      const isHashed = file.startsWith(hashedFiles)
      reply.setHeader(
        'Cache-Control',
        isHashed ? 'public, max-age=31536000, immutable' : 'no-cache',
      )
      reply.setHeader('Vary', 'Accept-Encoding')
      if (policy && /\.html(\.\w+)?$/.test(file)) {
        reply.setHeader('Content-Security-Policy', `${policy}; frame-ancestors 'self'`)
      }
    },
  })
}
