import { requestsKeptMs } from '../../shared/wire/limits'
import { writeRequest } from '../../shared/wire/wire'
import { Refused } from '../basics/refused'
import type { Caller } from '../callers/caller'
import { among } from '../store/sql'
import type { Store } from '../store/store'
import type { ParsedRequest } from './request-limits'

/** The app names its requests by a UUID. */
const maxIdLength = 100

/** By what the response to a request is found again. */
interface Receipt {
  /** The account or, without one and for requests with a password, the session. */
  readonly owner: string
  readonly request: string
  /** A fingerprint of the request, since another one may have the same id. */
  readonly content: string
  /** Whether it is also stored if the caller still has no account afterwards. */
  readonly isForGuests: boolean
}

/** Makes requests idempotent: stores the responses to those that must not be carried out twice, by their ids. */
export class Receipts {
  constructor(private readonly store: Store) {}

  /** Missing if the request has no id. */
  of(caller: Caller, { name, args, method }: ParsedRequest): Receipt | undefined {
    const { request: id } = caller.headers
    if (!id) return undefined
    if (id.length > maxIdLength) throw new Refused('impossible', 'The request has no proper id')
    // These methods receive a password, or what opens an account elsewhere.
    const hasPassword = method.way === 'slowOnce'
    // The same for every address and browser.
    const text = writeRequest('', name, args as never)
    const { owner, content } = caller.receiptFor(text, hasPassword)
    return { owner, request: id, content, isForGuests: !hasPassword }
  }

  async find(receipt: Receipt | undefined): Promise<string | undefined> {
    if (!receipt) return undefined
    const sql = 'SELECT content, reply FROM RequestReply WHERE owner = ? AND request = ?'
    const { content, owner, request } = receipt
    const earlier = await this.store.first<Record<'content' | 'reply', string>>(sql, owner, request)
    if (earlier && earlier.content !== content) {
      throw new Refused('impossible', 'The id of this request belongs to another one')
    }
    return earlier?.reply
  }

  /** Which of these requests the caller never sent, as far as is known here. */
  async missing(caller: Caller, requests: readonly string[]): Promise<string[]> {
    const [isOne, values] = among('request', requests)
    const sql = `SELECT request FROM RequestReply WHERE owner = ? AND ${isOne}`
    const found = await this.store.all<{ request: string }>(sql, caller.signedIn().id, values)
    const known = new Set(found.map(({ request }) => request))
    return requests.filter(request => !known.has(request))
  }

  /** Has to run in the transaction of the change. */
  async save(caller: Caller, receipt: Receipt | undefined, reply: string) {
    // A sign-up that was refused has changed nothing, so it can be refused again.
    if (!receipt || !(receipt.isForGuests || caller.account || caller.entered)) return
    const { content, owner, request } = receipt
    const row = {
      owner,
      request,
      content,
      reply,
      userId: caller.entered,
      time: this.store.now(),
    }
    await this.store.put('RequestReply', row)
  }

  async deleteOld(pause: () => Promise<unknown>) {
    const sql = `DELETE FROM RequestReply WHERE time < ? AND time <= (
      SELECT max(time) FROM (SELECT time FROM RequestReply ORDER BY time LIMIT 200) AS oldest)`
    while (await this.store.run(sql, Date.now() - requestsKeptMs)) await pause()
  }
}
