import { setTimeout } from 'node:timers/promises'
import { Status } from '../../shared/records/codes'
import {
  parseKnown,
  replySteps,
  WireFailure,
  writeException,
  writeRefusal,
  writeReply,
} from '../../shared/wire/wire'
import { noConnection, type RequestConnection } from '../basics/connection'
import { runYielding } from '../basics/event-loop'
import { Refused } from '../basics/refused'
import { withTimeout } from '../basics/timeouts'
import { Caller, learners, mustStay, type RequestHeaders } from '../callers/caller'
import { GroupQueue, maxWaitMs, Queue, releaseLate } from '../callers/queue'
import { Quota } from '../callers/quota'
import { Transfers } from '../callers/transfers'
import { noteNamed, UnusedFiles } from '../data/unused-files'
import type { OtherServices, ServiceContext } from '../methods/context'
import type { Method } from '../methods/method'
import { fetchPicture } from '../outside/web-picture'
import { isClockSteady, noteClock } from '../store/steady-clock'
import { type ContextSettings, openContext } from './open-context'
import { Receipts } from './receipts'
import { checkSize, type ParsedRequest, parse } from './request-limits'

/** In bytes: the long requests and responses that are in memory at the same time for each address. */
const mostInMemory = 128 * 1024 * 1024
/** In characters. Shorter requests are parsed in no time. */
const longRequest = 16 * 1024
/** In characters. Shorter responses fit into the buffers of the network. */
const longReply = 256 * 1024
/** In characters, of all rows that a call reads: several times what the busiest learner has in one table. */
const maxRead = 8 * 1024 * 1024

/** Between two steps of work that can wait. */
const pauseMs = 20

/** For the database to answer whoever watches the service. */
const healthyMs = 5000

/** Pictures of the web that one account copies in a quarter of an hour. */
const mostCopied = 100

export interface EncodedReply {
  readonly text: string
  readonly mark?: number
  readonly start?: string
}

/** Answers the calls of the app: a request's text in, the reply's text out. */
export class Service {
  private readonly quota: Quota
  private readonly receipts: Receipts
  private readonly calls = new GroupQueue(2, 8, maxWaitMs)
  /** Calls that wait for other services. */
  private readonly remoteCalls = new Queue(20, maxWaitMs)
  /** Transactions. Those of one learner lock the same rows, and those from one address leave room for others. */
  private readonly writes: GroupQueue
  /** Long requests, since parsing one keeps the whole process busy. */
  private readonly parsing = new Queue(1)
  private readonly transfers = new Transfers(mostInMemory)
  /** Pictures of the web, which are in memory while they are copied. */
  private readonly copying = new GroupQueue(2, 16)

  private readonly unusedFiles: UnusedFiles
  private readonly closing = new AbortController()
  /** What is deleted in the background, each kind once at a time. */
  private readonly deleting = new Map<string, Promise<void>>()
  private checking?: Promise<boolean>

  private constructor(private readonly context: ServiceContext & OtherServices) {
    this.quota = new Quota(context)
    this.receipts = new Receipts(context.store)
    this.unusedFiles = new UnusedFiles(context.store, context.tables, context.uploads.folder)
    this.writes = new GroupQueue(1, Math.max(2, context.store.mostWriting / 2))
  }

  static async open(settings: ContextSettings) {
    const context = await openContext(settings)
    await noteClock(context.store)
    return new Service(context)
  }

  get live() {
    return this.context.live
  }

  /** Carries out a call, unless its connection closes while it waits. */
  async answer(
    text: string,
    headers: RequestHeaders,
    connection: RequestConnection = noConnection,
  ): Promise<EncodedReply> {
    try {
      return await withTimeout(async () => {
        const caller = await this.callerOf(headers, connection)
        const reply = await this.carryOut(text, caller)
        // The caller takes it in its own time, and holds up nobody else by then.
        if (reply.text.length > longReply) this.transfers.add(caller, reply.text.length)
        return reply
      })
    } catch (error) {
      return { text: refusal(error) }
    }
  }

  /** Carries out a call when the caller has a free slot. */
  private async carryOut(text: string, caller: Caller): Promise<EncodedReply> {
    const release = await this.calls.acquire(caller)
    try {
      const isLong = text.length >= longRequest
      const request = isLong ? await this.parseLong(text, caller) : parse(text, caller)
      if (!request.method.asksOtherServices) return await this.reply(request, caller)
      release()
      const reply = () => this.reply(request, caller)
      const holder = { caller: caller.id, connection: caller.connection }
      return await this.remoteCalls.run(caller.group, reply, holder)
    } finally {
      release()
    }
  }

  /** Runs other work of a caller in the same queue as calls. */
  run<T>(
    headers: RequestHeaders,
    connection: RequestConnection,
    work: (caller: Caller) => Promise<T>,
  ) {
    return withTimeout(async () => {
      const caller = await this.callerOf(headers, connection)
      const release = await this.calls.acquire(caller)
      return work(caller).finally(release)
    })
  }

  /** Makes room for a long request before it is received. */
  async makeRoom(headers: RequestHeaders, bytes: number, connection: RequestConnection) {
    const caller = await withTimeout(() => this.callerOf(headers, connection))
    checkSize(caller, bytes)
    this.transfers.add(caller, bytes)
  }

  private callerOf(headers: RequestHeaders, connection?: RequestConnection) {
    return Caller.of(this.context.store, headers, connection)
  }

  private async parseLong(text: string, caller: Caller): Promise<ParsedRequest> {
    const { connection, group, id } = caller
    const release = await this.parsing.acquire(group, { caller: id, connection })
    const start = performance.now()
    try {
      return parse(text, caller)
    } finally {
      releaseLate(release, start)
    }
  }

  /** Applies the method's rules and runs it. */
  private async reply(request: ParsedRequest, caller: Caller): Promise<EncodedReply> {
    const { files, method, name, size } = request
    if (caller.role === 'learner' && method.resultForOthers !== undefined) {
      return { text: writeReply(name, method.resultForOthers as never) }
    }
    caller.mustBe(method.callers)
    if (storesMore(method)) {
      await this.quota.check(caller, size, isDeleting(request))
      if (files.length) await noteNamed(this.context.store, files)
    }
    const text = await this.context.store.bounded(maxRead, caller.connection, () =>
      this.runMethod(request, caller),
    )
    return { text, mark: caller.mark, start: caller.start }
  }

  private async runMethod(request: ParsedRequest, caller: Caller): Promise<string> {
    const { context, receipts } = this
    const { name, method } = request
    const args = request.args as never
    const known = parseKnown(caller.headers.fields)
    const reply = (result: unknown) =>
      runYielding(replySteps(name, result as never, known), context.store.begun)
    switch (method.way) {
      case 'read':
        return reply(await method.run(caller, args, context))
      case 'write':
        return reply(
          await this.change(caller, request, () => method.run(caller, args, context as never)),
        )
      case 'slowWrite': {
        const change = await method.run(caller, args, context)
        return reply(await this.change(caller, request, change))
      }
      case 'once':
        return this.writeOnce(caller, request, async () =>
          reply(await method.run(caller, args, context)),
        )
      case 'slowOnce': {
        const earlier = await receipts.find(receipts.of(caller, request))
        if (earlier !== undefined) return earlier
        const change = await method.run(caller, args, context)
        return this.writeOnce(caller, request, async () => reply(await change()))
      }
      case 'add': {
        const ids = await this.writeOnce(caller, request, async () =>
          JSON.stringify(await method.add(caller, args, context)),
        )
        return reply(await method.show(caller, args, JSON.parse(ids), context))
      }
    }
  }

  private async change<T>(caller: Caller, request: ParsedRequest, change: () => Promise<T> | T) {
    const result = await this.write(caller, change)
    await this.count(caller, request)
    return result
  }

  /** Stores the reply in the same transaction as the change, and only returns it if the request is repeated. */
  private async writeOnce(caller: Caller, request: ParsedRequest, change: () => Promise<string>) {
    const { receipts } = this
    const receipt = receipts.of(caller, request)
    const { earlier, reply } = await this.write(caller, async () => {
      const earlier = await receipts.find(receipt)
      if (earlier !== undefined) return { earlier, reply: earlier }
      const reply = await change()
      await receipts.save(caller, receipt, reply)
      return { reply }
    })
    if (earlier === undefined) await this.count(caller, request)
    return reply
  }

  /** Runs a transaction when the caller has a free slot. */
  private async write<T>(caller: Caller, change: () => Promise<T> | T) {
    const release = await this.writes.acquire(caller)
    const start = performance.now()
    const { store } = this.context
    const isThere = caller.account && caller.role !== 'locked'
    const run = async () => {
      if (isThere) await mustStay(store, caller.id)
      return change()
    }
    return store.write(run).finally(() => {
      // Where all transactions wait for each other, a long one delays those from other addresses too.
      if (store.mostWriting === 1) releaseLate(release, start)
      else release()
    })
  }

  private async count(caller: Caller, { method, size }: ParsedRequest) {
    if (storesMore(method)) await this.quota.count(caller, size, this.context.store.written)
  }

  /**
   * Which of these requests the service has never carried out for the caller, the mark of the caller's last change, the
   * time, and the starts of the service that have changed the caller's rows.
   */
  syncStatus(headers: RequestHeaders, requests: readonly string[], connection: RequestConnection) {
    return this.run(headers, connection, async caller => {
      caller.mustBe(learners)
      const { store } = this.context
      const mark = await store.mark(caller.id)
      const missing = await this.receipts.missing(caller, requests)
      return { missing, mark, now: Date.now(), starts: await store.startsOf(caller.id) }
    })
  }

  /** Returns the function that stores a picture or recording and returns its path, if the caller may send any. */
  async uploader(headers: RequestHeaders) {
    const caller = await withTimeout(() => this.senderOf(headers))
    return (content: Buffer, bucket: string) =>
      withTimeout(() => this.keep(caller, content, bucket))
  }

  /** Stores a picture of the web in the same way. */
  copy(headers: RequestHeaders, address: string, bucket: string, connection: RequestConnection) {
    const { rateLimits, lookups } = this.context
    return withTimeout(async () => {
      const caller = await this.senderOf(headers, connection)
      await rateLimits.count(`pictures copied by ${caller.id}`, mostCopied)
      const release = await this.copying.acquire(caller)
      try {
        return await this.keep(caller, await fetchPicture(address, lookups), bucket)
      } finally {
        release()
      }
    })
  }

  private async senderOf(headers: RequestHeaders, connection?: RequestConnection) {
    const caller = await this.callerOf(headers, connection)
    caller.mustBe(learners)
    return caller
  }

  private async keep(caller: Caller, content: Buffer, bucket: string) {
    this.quota.checkAddress(caller)
    const { path, isNew } = await this.context.uploads.keep(caller.id, content, bucket)
    if (isNew) await this.quota.count(caller, content.length)
    return path
  }

  /** Whether the database has room for a transaction soon. All who ask meanwhile hear the same. */
  isWell() {
    this.checking ??= this.check().finally(() => {
      this.checking = undefined
    })
    return this.checking
  }

  private check() {
    const { store } = this.context
    const asked = store.write(() => store.first('SELECT number FROM Upgrade LIMIT 1'))
    const isTooLate = setTimeout(healthyMs, false, { ref: false })
    return Promise.race([asked.then(Boolean, () => false), isTooLate])
  }

  /** Deletes what is too old to matter. */
  deleteOld() {
    return this.delete('old', pause => this.deleteAll(pause))
  }

  /** Deletes the files of deleted posts and learners. */
  deleteReleased() {
    return this.delete('released', pause => this.unusedFiles.deleteReleased(pause))
  }

  /** Deletes a little at a time, so that nobody waits for it. */
  private delete(kind: string, run: (pause: () => Promise<unknown>) => Promise<void>) {
    const { closing, deleting } = this
    const { signal } = closing
    const pause = () => setTimeout(pauseMs, undefined, { signal })
    const running =
      deleting.get(kind) ??
      run(pause)
        .catch(error => {
          if (!signal.aborted) throw error
        })
        .finally(() => deleting.delete(kind))
    deleting.set(kind, running)
    return running
  }

  private async deleteAll(pause: () => Promise<unknown>) {
    const { rateLimits, store } = this.context
    this.quota.freeMemory()
    await noteClock(store)
    if (!(await isClockSteady(store))) return
    await this.receipts.deleteOld(pause)
    await rateLimits.deleteOld(pause)
    await this.unusedFiles.delete(pause)
  }

  async close() {
    this.closing.abort()
    await Promise.allSettled(this.deleting.values())
    await this.live.close()
    await this.context.outbox.close()
    this.context.push?.close()
    await this.context.store.close()
    this.context.content.close()
  }
}

/** Whether all records of a request are deleted ones. */
function isDeleting({ args }: ParsedRequest) {
  const { records = [] } = args as { records?: readonly ({ status?: number } | undefined)[] }
  return records.length > 0 && records.every(record => record?.status === Status.deleted)
}

const storesMore = (method: Method) => method.way !== 'read' && method.storesMore

/**
 * The reply for a refused call. Failures of the service itself are thrown on. A request that it can't read
 * comes from another version of the app, which keeps it for its next version.
 */
function refusal(error: unknown) {
  if (error instanceof Refused) return writeException(error.code, error.message)
  if (!(error instanceof WireFailure) || error.problem === 'unwritable') throw error
  return writeRefusal(error.message)
}
