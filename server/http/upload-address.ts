import multipart from '@fastify/multipart'
import files from '@fastify/static'
import type { FastifyInstance, onRequestAsyncHookHandler } from 'fastify'
import { largestUpload } from '../../shared/basics/uploads'
import { refusalHeader } from '../../shared/wire/headers'
import { refusals } from '../../shared/wire/refusals'
import { Refused } from '../basics/refused'
import { headersOf } from '../callers/caller'
import type { Service } from '../requests/service'
import { allowAnyOrigin, failureOf, forAnyOrigin, log } from './http'

/** Has the service copy a picture of the web. */
const copyAddress = '/web/uploadmedia'

/** A cut or broken form is the caller's failure, not the service's. */
function unreadable(error: Error): never {
  if ('statusCode' in error) throw error
  throw new Refused('impossible', 'The form can not be read')
}

const tooLarge = () => Object.assign(new Error('Too large'), { statusCode: 413 })

/** Receives files in forms with a `bucket` and a `file`, returns their paths, and serves them. */
export async function takeUploads(
  server: FastifyInstance,
  service: Service,
  folder: string,
  limitBody: onRequestAsyncHookHandler,
) {
  await server.register(async scope => {
    await scope.register(multipart, { limits: { files: 1, fields: 5, fileSize: largestUpload } })
    allowAnyOrigin(scope, '/upload', copyAddress)
    scope.setErrorHandler((error, _request, reply) => {
      log(error)
      const { status, text } = failureOf(error)
      if (status < 500 || status === refusals.noRoom) reply.header(refusalHeader, status)
      return reply.headers(forAnyOrigin).code(status).type('text/plain').send(text)
    })
    scope.post('/upload', { onRequest: limitBody }, async (request, reply) => {
      const keep = await service.uploader(headersOf(request))
      const file = request.isMultipart() ? await request.file().catch(unreadable) : undefined
      if (!file) throw new Refused('impossible', 'The form has no file')
      const { bucket } = file.fields
      const name = bucket && 'value' in bucket ? String(bucket.value).slice(0, 100) : ''
      const content = await file.toBuffer().catch(unreadable)
      // When the last piece is the one too many, reading it doesn't fail.
      if (file.file.truncated) throw tooLarge()
      const path = await keep(content, name)
      return reply.headers(forAnyOrigin).type('text/plain').send(path)
    })
    scope.post(copyAddress, async (request, reply) => {
      const { bucket = '', fileUrlGoogle = '' } = request.query as Record<string, string>
      const name = String(bucket).slice(0, 100)
      const path = await service.copy(headersOf(request), String(fileUrlGoogle), name, reply.raw)
      return reply.headers(forAnyOrigin).type('text/plain').send(path)
    })
  })
  await server.register(files, {
    root: folder,
    prefix: '/uploads/',
    decorateReply: false,
    index: false,
    dotfiles: 'ignore',
    immutable: true,
    maxAge: '1y',
    setHeaders(reply) {
      reply.setHeader('Access-Control-Allow-Origin', '*')
      // A browser that opens the file by itself runs nothing of it.
      reply.setHeader('Content-Security-Policy', "default-src 'none'; sandbox")
    },
  })
}
