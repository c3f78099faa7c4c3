import { existsSync, readFileSync } from 'node:fs'
import type { Socket } from 'node:net'
import { join, resolve, sep } from 'node:path'
import compress from '@fastify/compress'
import files from '@fastify/static'
import fastify, { type FastifyInstance, type FastifyReply, type FastifyRequest } from 'fastify'
import { appFolder as builtFolder } from '../../shared/editions/chosen'
import { markHeader, startHeader } from '../../shared/wire/headers'
import { refusals } from '../../shared/wire/refusals'
import { writeException } from '../../shared/wire/wire'
import { Refused } from '../basics/refused'
import { headersOf } from '../callers/caller'
import type { Lookups } from '../outside/lookups'
import type { OutsideSources } from '../outside/outside-sources'
import type { PushSettings } from '../outside/push'
import { SocialNetwork, type SocialSettings } from '../outside/social-network'
import { maxBytes } from '../requests/request-limits'
import { Service } from '../requests/service'
import { uploadsOf } from '../store/data-file'
import { tellCountry } from './country'
import { allowAnyOrigin, failureOf, forAnyOrigin, log } from './http'
import { nameApps, type PhoneApps } from './phone-apps'
import { offerSyncStatus } from './sync-status'
import { takeUploads } from './upload-address'

export interface Settings {
  /** 0 takes any free port. */
  port: number
  /** Where all data of learners are: an SQLite file, or the address of a PostgreSQL. */
  database: string
  host?: string
  /** The built app. */
  appFolder?: string
  /** Services with card sets that learners can import. */
  outsideSources?: OutsideSources
  /** Where pictures and recordings of learners lie; processes of one service share it. */
  uploadFolder?: string
  /** The social network whose accounts can sign in. */
  social?: SocialSettings
  /** Services that translate words and find pictures. */
  lookups?: Lookups
  /** The apps that open links to this service. */
  apps?: PhoneApps
  /** The service that reaches learners' phones. */
  push?: PushSettings
  /** The version of the phone apps in the stores. */
  newestApp?: string
  /** The header in which a proxy names the learner's country. */
  countryHeader?: string
}

const builtApp = join(import.meta.dirname, '../..', builtFolder)
const minuteMs = 60_000
const hourMs = 60 * minuteMs
/** For requests that still run when the service ends. */
const closingMs = 3000

/** For the next piece of a request. Phones on a bad connection are silent for some seconds at a time. */
const idleMs = 20_000
/**
 * For the next piece of a reply. The machine takes over about 600 KB at once, for which a slow connection needs
 * minutes, and tells nothing until then.
 */
const quietMs = 10 * 60_000

/** In bytes: enough for the paths that a page names at once. */
const longestChange = 8 * 1024

/** Starts the study service, and serves the app beside it if it is built. */
export async function startServer({
  port,
  database,
  host = '127.0.0.1',
  appFolder = builtApp,
  uploadFolder = uploadsOf(database),
  outsideSources,
  social,
  lookups,
  apps,
  push,
  newestApp,
  countryHeader,
}: Settings) {
  const socialNetwork = social && new SocialNetwork(social)
  const service = await Service.open({
    database,
    appFolder,
    uploadFolder,
    outsideSources,
    socialNetwork,
    lookups,
    push,
    newestApp,
  })
  const server = fastify({
    // Calls and files have limits of their own.
    bodyLimit: longestChange,
    // The longest recording takes so long over a slow connection.
    requestTimeout: 25 * 60_000,
    connectionTimeout: quietMs,
    // A proxy on the same machine names the client's address in X-Forwarded-For.
    trustProxy: 'loopback',
    // What still comes while the open streams end is answered as always.
    return503OnClosing: false,
  })
  await server.register(compress, { encodings: ['gzip', 'identity'], globalDecompression: false })
  server.addHook('onRequest', (_request, reply, next) => {
    reply.header('X-Content-Type-Options', 'nosniff')
    next()
  })
  server.addHook('onRequest', limitPipelining)
  answerCalls(server, service)
  openStreams(server, service)
  offerSyncStatus(server, service)
  // Where the app sends people to sign in with the social network, if they can.
  server.get('/tavrin/social', (_request, reply) =>
    reply.headers(forAnyOrigin).send({ page: socialNetwork?.page }),
  )
  tellCountry(server, countryHeader)
  if (apps) nameApps(server, apps)
  await takeUploads(server, service, resolve(uploadFolder), limitBody(service))
  if (existsSync(join(appFolder, 'index.html'))) serveApp(server, appFolder)

  const cleaning = [
    setInterval(() => service.deleteOld().catch(log), hourMs),
    setInterval(() => service.deleteReleased().catch(log), minuteMs),
  ]
  const address = await server.listen({ host, port })
  return {
    address,
    /** Lets running requests end, and writes all that is left into the file. */
    async close() {
      for (const timer of cleaning) clearInterval(timer)
      // Browsers keep idle connections open.
      const timer = setTimeout(() => server.server.closeAllConnections(), closingMs)
      await server.close()
      clearTimeout(timer)
      await service.close()
    },
  }
}

/** The number of requests of each connection that are being answered. */
const running = new WeakMap<Socket, number>()

function countRunning(socket: Socket, change: number) {
  const count = (running.get(socket) ?? 0) + change
  running.set(socket, count)
  return count
}

/** Browsers and proxies send the next request of a connection after the response. Many at once would delay others. */
function limitPipelining({ raw }: FastifyRequest, reply: FastifyReply, next: () => void) {
  const { socket } = raw
  reply.raw.once('close', () => countRunning(socket, -1))
  if (countRunning(socket, 1) > maxPipelined) socket.destroy()
  else next()
}
const maxPipelined = 20

const codeOf = (error: unknown) => (error as { code?: unknown }).code

const path = '/tavrin/dataservice'

/** In bytes. */
const longBody = 16 * 1024

/** Receives a long request only when there is memory for it, and gives up a request that stands still. */
const limitBody = (service: Service) => async (request: FastifyRequest, reply: FastifyReply) => {
  const { headers, raw } = request
  raw.setTimeout(idleMs)
  raw.once('end', () => raw.setTimeout(quietMs))
  const bytes = Number(headers['content-length'] ?? maxBytes)
  if (bytes >= longBody) await service.makeRoom(headersOf(request), bytes, reply.raw)
}

const textOf = ({ body }: FastifyRequest) => (typeof body === 'string' ? body : '')

function answerCalls(server: FastifyInstance, service: Service) {
  server.removeAllContentTypeParsers()
  server.addContentTypeParser('*', { parseAs: 'string' }, (_request, body, done) => {
    done(null, body)
  })
  server.get('/tavrin/alive', (_request, reply) => reply.headers(forAnyOrigin).code(204).send())
  // For monitoring. The app only asks whether there is a network.
  server.get('/tavrin/health', async (_request, reply) => {
    const isWell = await service.isWell()
    return isWell ? reply.code(204).send() : reply.code(503).send("The database can't be reached\n")
  })
  allowAnyOrigin(server, path)
  server.post(path, {
    bodyLimit: maxBytes,
    onRequest: limitBody(service),
    async handler(request, reply) {
      const answer = await service.answer(textOf(request), headersOf(request), reply.raw)
      const { text, mark, start } = answer
      if (mark !== undefined) reply.header(markHeader, mark)
      if (start !== undefined) reply.header(startHeader, start)
      // Compressing a long string would keep the process busy, unlike a buffer.
      return reply.headers(forAnyOrigin).type('application/json').send(Buffer.from(text))
    },
    errorHandler(error, _request, reply) {
      reply.headers(forAnyOrigin).type('application/json')
      if (error instanceof Refused) return reply.send(writeException(error.code, error.message))
      const { status, text } = failureOf(error)
      // The app goes on without what the service has refused. Another status would count as a missing answer, and the
      // same request would come again.
      if (status < 500) return reply.send(writeException(refusals.impossible, 'No request'))
      if (!reply.raw.closed && codeOf(error) !== 'ERR_STREAM_PREMATURE_CLOSE') log(error)
      return reply.code(status).send(text)
    },
  })
}

/** In bytes. With more unread data than this the device has gone. */
const mostUnread = 256 * 1024

/** The streams over which pages hear news, and the paths that these listen to. */
function openStreams(server: FastifyInstance, service: Service) {
  const { live } = service
  const streams = '/tavrin/live'
  const paths = `${streams}/paths`
  allowAnyOrigin(server, streams, paths)
  server.post(streams, async (request, reply) => {
    const { raw } = reply.hijack()
    const closed = new AbortController()
    raw.on('close', () => closed.abort())
    const headers = {
      ...forAnyOrigin,
      'Content-Type': 'text/event-stream',
      'Cache-Control': 'no-cache',
      Connection: 'close',
      // Proxies would buffer the stream otherwise.
      'X-Accel-Buffering': 'no',
    }
    raw.setHeaders(new Map(Object.entries(headers)))
    raw.on('error', log)
    const end = () => {
      // Whoever reads nothing would keep the rest in memory.
      raw.setTimeout(idleMs)
      raw.end()
    }
    const write = (text: string) => {
      if (raw.writableEnded) return
      if (raw.writableLength > mostUnread) raw.destroy()
      else raw.write(text)
    }
    try {
      const headers = headersOf(request)
      await service.run(headers, raw, caller => live.open(caller, write, end, closed.signal))
    } catch (error) {
      log(error)
      if (!raw.headersSent) raw.statusCode = failureOf(error).status
      end()
    }
  })
  server.post(paths, async (request, reply) => {
    reply.headers(forAnyOrigin)
    try {
      const headers = headersOf(request)
      await service.run(headers, reply.raw, caller => live.ask(caller, textOf(request)))
      return reply.code(204).send()
    } catch (error) {
      log(error)
      return reply.code(failureOf(error).status).send()
    }
  })
  // Open streams would keep the server from closing.
  server.addHook('preClose', () => live.close())
}

function serveApp(server: FastifyInstance, appFolder: string) {
  // Somebody may have mistyped the address.
  server.setNotFoundHandler(({ headers, method }, reply) =>
    method === 'GET' && headers.accept?.includes('text/html')
      ? reply.redirect('/')
      : reply.code(404).send(),
  )
  const root = resolve(appFolder)
  const policyOf = policyReader(join(root, 'index.html'))
  const hashedFiles = join(root, 'assets') + sep
  const media = join(root, 'media') + sep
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
      // The phone app keeps copies of these.
      if (file.startsWith(media)) reply.setHeader('Access-Control-Allow-Origin', '*')
      const policy = /\.html(\.\w+)?$/.test(file) && policyOf()
      if (policy) reply.setHeader('Content-Security-Policy', `${policy}; frame-ancestors 'self'`)
    },
  })
}

/**
 * The page's own policy is sent as a header too, since `frame-ancestors` works only there. An update replaces the page
 * while this process still runs, and the new one may have other scripts.
 */
function policyReader(page: string) {
  let policy: string | undefined
  return () => {
    try {
      const text = readFileSync(page, 'utf8')
      policy = /http-equiv="Content-Security-Policy"\s+content="([^"]+)"/.exec(text)?.[1]
    } catch {
      // The folder is just being replaced.
    }
    return policy
  }
}
