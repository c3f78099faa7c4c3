/*
 * Runs a local server with the two calls that a sender of push messages makes: one trades a signed
 * assertion for an access token, the other takes messages with that token. A new key pair connects
 * both sides: the private key goes into a key file for the sender, and the public one checks the
 * signature here. The lists asked, sent and signIns grow while the server runs, so a test can look
 * at them at any time.
 */
import { createVerify, generateKeyPairSync } from 'node:crypto'
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import fastify from 'fastify'

interface Sent {
  message: { token: string; notification: { title: string; body: string }; data: object }
}

const failure = (code: string) => ({ error: { status: code, details: [{ errorCode: code }] } })

/** Stands in for a push service. What it does with a message, the name of the device says. */
export async function startPushService() {
  const { privateKey, publicKey } = generateKeyPairSync('rsa', { modulusLength: 2048 })
  const server = fastify()
  const asked: string[] = []
  const sent: string[] = []
  const signIns: string[] = []
  let wasBusy = false
  const slowness = new AbortController()

  // Fastify answers 415 to a type that it has no parser for, such as a form. This takes those
  // bodies as text.
  server.addContentTypeParser('*', { parseAs: 'string' }, (_request, body, done) => {
    done(null, body)
  })
  server.post('/token', (request, reply) => {
    const [head, claims, signature = ''] = new URLSearchParams(String(request.body))
      .get('assertion')!
      .split('.')
    const isSigned = createVerify('RSA-SHA256')
      .update(`${head}.${claims}`)
      .verify(publicKey, signature, 'base64url')
    const { aud, exp, iss } = JSON.parse(Buffer.from(claims!, 'base64url').toString())
    // exp is in seconds and Date.now() in milliseconds, hence the division.
    if (!isSigned || aud !== `${address}/token` || exp < Date.now() / 1000) {
      return reply.code(400).send({ error: 'invalid_grant' })
    }
    signIns.push(iss)
    return { access_token: 'open', expires_in: 3600 }
  })
  server.post('/v1/projects/study/messages:send', async (request, reply) => {
    if (request.headers.authorization !== 'Bearer open') return reply.code(401).send()
    const { message } = JSON.parse(String(request.body)) as Sent
    const { notification, token } = message
    // Each try counts here, but only one that comes through reaches sent: a 'busy' device that is
    // tried twice is twice in asked and once in sent.
    asked.push(token)
    if (token === 'removed') return reply.code(404).send(failure('UNREGISTERED'))
    if (token === 'slow') await once(slowness.signal, 'abort')
    if (token === 'busy' && !wasBusy) {
      wasBusy = true
      return reply.code(503).header('Retry-After', '0').send(failure('UNAVAILABLE'))
    }
    sent.push(`${token}: ${notification.body}`)
    return { name: 'sent' }
  })

  const address = await server.listen({ host: '127.0.0.1', port: 0 })
  const folder = mkdtempSync(join(tmpdir(), 'push-'))
  const keyFile = join(folder, 'key.json')
  const key = {
    project_id: 'study',
    client_email: 'study@example.org',
    private_key: privateKey.export({ type: 'pkcs8', format: 'pem' }),
    token_uri: `${address}/token`,
  }
  writeFileSync(keyFile, JSON.stringify(key))
  return {
    settings: { keyFile, address },
    /** The devices of all messages, and what those got that came through. */
    asked,
    sent,
    signIns,
    // An abort fires once and wakes the messages that are waiting by then, so call this after
    // 'slow' has shown up in asked.
    endSlowness: () => slowness.abort(),
    async close() {
      await server.close()
      rmSync(folder, { recursive: true })
    },
  }
}
