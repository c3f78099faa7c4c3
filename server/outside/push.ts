import { createPrivateKey } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { setTimeout } from 'node:timers/promises'
import { importPKCS8, SignJWT } from 'jose'
import { EditionConfig } from '../../shared/editions/config'
import { SettingsError } from '../basics/settings'
import type { Store } from '../store/store'

export interface PushSettings {
  /** The file with the key of a service account, as the push service gives it. */
  readonly keyFile: string
  readonly address?: string
}

/** From the environment; without them no push messages are sent. */
export function pushSettings({ PUSH_KEY_FILE: keyFile }: NodeJS.ProcessEnv) {
  return keyFile ? { keyFile } : undefined
}

interface Key {
  readonly project_id: string
  readonly client_email: string
  readonly private_key: string
  /** Where a signed request is exchanged for a token. */
  readonly token_uri: string
}

/** Without it an iPhone stays silent. */
const apns = { payload: { aps: { sound: 'default' } } }
const scope = 'https://www.googleapis.com/auth/firebase.messaging'
const timeoutMs = 10_000
const hourMs = 3_600_000
const mostAtOnce = 20
/** While the push service is slow. Dropped messages are still in the app's list. */
const mostWaiting = 5000

/**
 * Sends messages to the phones of learners, through a service that reaches both systems. Its own library,
 * firebase-admin, would bring 180 packages for two requests.
 */
export class Push {
  private readonly key: Key
  private readonly address: string
  private readonly closing = new AbortController()
  private readonly waiting: (() => Promise<void>)[] = []
  private running = 0
  private access?: { token: Promise<string>; endsAt: number }

  constructor(
    private readonly store: Store,
    { keyFile, address = 'https://fcm.googleapis.com' }: PushSettings,
  ) {
    this.key = readKey(keyFile)
    this.address = `${address}/v1/projects/${this.key.project_id}/messages:send`
  }

  /**
   * Sends a text to all phones of a learner, in the background; failures are only logged. `isWanted` may wait before
   * it decides. Its signal is aborted when the service closes.
   */
  tell(userId: string, text: string, isWanted: (signal: AbortSignal) => Promise<boolean>) {
    const tellAll = async () => {
      for (const token of await this.tokensOf(userId)) this.enqueue(() => this.send(token, text))
    }
    this.store.afterCommit(() => {
      isWanted(this.closing.signal).then(
        isIt => isIt && this.enqueue(tellAll),
        error => this.warn(error),
      )
    })
  }

  private async tokensOf(userId: string) {
    const sql = `SELECT DISTINCT pushToken FROM PushDevice
      JOIN Session ON Session.id = session AND Session.userId = PushDevice.userId
      WHERE PushDevice.userId = ? AND pushToken <> ''`
    const found = await this.store.all<{ pushToken: string }>(sql, userId)
    return found.map(({ pushToken }) => pushToken)
  }

  private enqueue(act: () => Promise<void>) {
    if (this.closing.signal.aborted || this.waiting.length >= mostWaiting) return
    this.waiting.push(act)
    void this.work()
  }

  private async work() {
    if (this.running >= mostAtOnce) return
    this.running++
    for (let act = this.waiting.shift(); act; act = this.waiting.shift()) {
      await act().catch(error => this.warn(error))
    }
    this.running--
  }

  private warn(error: unknown) {
    if (!this.closing.signal.aborted) console.warn(`A push message was not sent: ${error}`)
  }

  /** Once more after a while, if the push service is only busy. */
  private async send(token: string, text: string, isLast = false): Promise<void> {
    const notification = { title: EditionConfig.appName, body: text }
    const response = await this.ask(this.address, {
      headers: { Authorization: `Bearer ${await this.accessToken()}` },
      body: JSON.stringify({ message: { token, notification, data: { message: text }, apns } }),
    })
    const { status } = response
    const answer = await response.text()
    if (response.ok) return
    if (isDead(status, answer)) {
      await this.store.run('DELETE FROM PushDevice WHERE pushToken = ?', token)
      return
    }
    if (status === 401) this.access = undefined
    if (isLast || (status < 500 && status !== 401 && status !== 429)) {
      throw new Error(`The push service answers ${status} ${answer}`)
    }
    const seconds = Number(response.headers.get('Retry-After') ?? 10)
    await setTimeout(Math.min(seconds || 0, 60) * 1000, undefined, this.closing)
    return this.send(token, text, true)
  }

  /** Valid for an hour, and shared by many messages. */
  private accessToken() {
    if (!this.access || this.access.endsAt < Date.now()) {
      const token = this.fetchToken()
      const access = { token, endsAt: Date.now() + hourMs - 5 * 60_000 }
      this.access = access
      token.catch(() => {
        if (this.access === access) this.access = undefined
      })
    }
    return this.access.token
  }

  private async fetchToken() {
    const { client_email, private_key, token_uri } = this.key
    const assertion = await new SignJWT({ scope })
      .setProtectedHeader({ alg: 'RS256', typ: 'JWT' })
      .setIssuer(client_email)
      .setAudience(token_uri)
      .setIssuedAt()
      .setExpirationTime('1h')
      .sign(await importPKCS8(private_key, 'RS256'))
    const response = await this.ask(token_uri, {
      body: new URLSearchParams({
        grant_type: 'urn:ietf:params:oauth:grant-type:jwt-bearer',
        assertion,
      }),
    })
    const { access_token: token } = (await response.json()) as { access_token?: string }
    if (!token) throw new Error(`The push service doesn't know the key (${response.status})`)
    return token
  }

  private ask(address: string, request: RequestInit) {
    const signal = AbortSignal.any([this.closing.signal, AbortSignal.timeout(timeoutMs)])
    return fetch(address, { method: 'POST', ...request, signal })
  }

  close() {
    this.closing.abort()
    this.waiting.length = 0
  }
}

function readKey(file: string): Key {
  try {
    const key = JSON.parse(readFileSync(file, 'utf8')) as Key
    createPrivateKey(key.private_key)
    return key
  } catch (error) {
    const expected = 'the JSON file with the key of a service account, as Firebase gives it'
    throw new SettingsError(
      `PUSH_KEY_FILE must be ${expected}. ${file}: ${(error as Error).message}`,
    )
  }
}

/** The app was removed from that device, or belongs to other keys now. */
function isDead(status: number, answer: string) {
  const isForeign = status === 403 && answer.includes('SENDER_ID_MISMATCH')
  const isNone = status === 400 && answer.includes('registration token')
  return isForeign || isNone || (status === 404 && answer.includes('UNREGISTERED'))
}
