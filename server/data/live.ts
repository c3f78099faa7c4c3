import { randomUUID } from 'node:crypto'
import { groupBy } from '../../shared/basics/group'
import { AccountStatus } from '../../shared/records/codes'
import { parseJson } from '../../shared/records/json'
import { type LiveChange, type LiveMessage, mostPaths } from '../../shared/wire/live'
import { Refused } from '../basics/refused'
import { type Caller, everyone } from '../callers/caller'
import { among } from '../store/sql'
import type { Store } from '../store/store'
import { Presence } from './presence'

/** What paths that begin with the same word have in common: "talk/7" is the path of talk 7. */
export interface PathKind {
  /** Whether the caller may hear what happens there. */
  isOpenTo(id: string, caller: Caller): boolean | Promise<boolean>
  /** The first news for a new subscriber. */
  current?(id: string): unknown
}

/** Somebody's open stream. */
interface Stream {
  readonly id: string
  readonly caller: Caller
  /** The account, or a guest's session. */
  readonly owner: string
  /** Where it was opened, counted apart for guests. */
  readonly group: string
  readonly paths: Map<string, AbortController>
  /** Changes of the paths, one after the other. */
  work: Promise<void>
  readonly signal: AbortSignal
  write(text: string): void
  end(): void
}

/** Shorter than the timeouts of proxies and of the app. */
const heartbeatMs = 25_000
/** Devices and open pages of one learner. */
const mostStreams = 20
/** From one address, at each process: a whole school may have the same. Guests can't keep out learners. */
const mostThere = { learners: 1000, guests: 100 }
/** All paths of one learner: each friend and each question in sight is one. */
const mostHeard = { learners: 2000, guests: 500 }
const pathForm = /^(\w{1,20})\/([\w-]{1,64})$/

/**
 * Tells learners what happens while they look at it, over a stream that each page keeps open. A method
 * says `live.publish('talk/7', news)`; pages that subscribed to that path get it, at any process.
 */
export class Live {
  private readonly kinds = new Map<string, PathKind>()
  private readonly streams = new Set<Stream>()
  private readonly heartbeats = setInterval(
    () => this.heartbeat().catch(console.error),
    heartbeatMs,
  )
  readonly presence: Presence
  private isClosing = false

  constructor(
    private readonly store: Store,
    private readonly most = mostThere,
  ) {
    this.presence = new Presence(store)
    // Pages open new streams then, and ask for what they missed.
    store.onGap = () => {
      for (const stream of this.streams) stream.end()
    }
  }

  /** Lets learners subscribe to paths that begin with this word. */
  offer(kind: string, rules: PathKind) {
    this.kinds.set(kind, rules)
  }

  /**
   * Sends news to all subscribers once the transaction is committed; some 7 KB at most. The device with the session
   * `except` knows them already.
   */
  publish(path: string, news: object = {}, except?: string) {
    this.store.publish(path, JSON.stringify({ ...news, except }))
  }

  /** Writes what happens on the stream until the signal ends. */
  async open(caller: Caller, write: (text: string) => void, end: () => void, signal: AbortSignal) {
    const { store, streams } = this
    caller.mustBe(everyone)
    const owner = caller.id
    const own = this.streamsOf(owner)
    if (own.length >= mostStreams) this.end(own[0]!)
    const { group } = caller
    this.makeRoom(group, own.length, this.most[learnersOrGuests(caller)])
    const stream: Stream = {
      id: randomUUID(),
      caller,
      owner,
      group,
      paths: new Map(),
      work: Promise.resolve(),
      signal,
      write,
      end,
    }
    // The request that names the paths may reach another process.
    const change = (text: string) => {
      stream.work = stream.work
        .then(() => this.change(stream, JSON.parse(text)))
        .catch(error => {
          console.error(error)
          // The page opens another one, and misses nothing.
          this.end(stream)
        })
    }
    if (signal.aborted) return
    if (this.isClosing) return end()
    streams.add(stream)
    signal.addEventListener('abort', () => this.forget(stream).catch(console.error))
    await store.subscribe(controlOf(caller.session, stream.id), change, signal)
    if (!streams.has(stream)) return
    send(stream, { stream: stream.id })
    const userId = caller.account?.id
    if (userId) await this.presence.add(stream.id, userId)
  }

  /** Adds paths to a stream, and removes others. */
  async ask({ session }: Caller, text: string) {
    const { stream, add = [], remove = [] } = (parseJson(text) ?? {}) as Partial<LiveChange>
    const paths = [add, remove].flat()
    if (
      typeof stream !== 'string' ||
      stream.length > 64 ||
      paths.length > mostPaths ||
      !paths.every(path => typeof path === 'string' && pathForm.test(path))
    ) {
      throw new Refused('impossible', 'These are no paths')
    }
    this.store.publish(controlOf(session, stream), JSON.stringify({ add, remove }))
  }

  private async change(stream: Stream, { add, remove }: Omit<LiveChange, 'stream'>) {
    for (const path of remove) {
      stream.paths.get(path)?.abort()
      stream.paths.delete(path)
    }
    for (const path of add) await this.subscribe(stream, path)
  }

  private async subscribe(stream: Stream, path: string) {
    const { caller, owner, paths } = stream
    const [, kind = '', id = ''] = pathForm.exec(path) ?? []
    const rules = this.kinds.get(kind)
    const heard = this.streamsOf(owner).reduce((sum, other) => sum + other.paths.size, 0)
    if (!rules || paths.has(path) || heard >= mostHeard[learnersOrGuests(caller)]) return
    if (!(await rules.isOpenTo(id, caller)) || !this.streams.has(stream)) return
    const listening = new AbortController()
    paths.set(path, listening)
    const hear = (text: string) => {
      const { except, ...news } = JSON.parse(text)
      if (except !== caller.session) send(stream, { path, news })
    }
    await this.store.subscribe(path, hear, listening.signal)
    send(stream, { path, news: await rules.current?.(id) })
  }

  /** Where too many pages are open, whoever has more than the newcomer gives up one. */
  private makeRoom(group: string, own: number, most: number) {
    const there = [...this.streams].filter(stream => stream.group === group)
    if (there.length < most) return
    const owners = [...groupBy(there, ({ owner }) => owner).values()]
    const largest = owners.reduce((one, other) => (other.length > one.length ? other : one))
    if (largest.length <= own + 1) {
      throw new Refused('tooManyAttempts', 'Too many pages are open at this address')
    }
    this.end(largest[0]!)
  }

  private async forget(stream: Stream) {
    if (!this.streams.delete(stream)) return
    for (const listening of stream.paths.values()) listening.abort()
    const userId = stream.caller.account?.id
    if (userId) await this.presence.remove(stream.id, userId)
  }

  private end(stream: Stream) {
    this.forget(stream).catch(console.error)
    stream.end()
  }

  private streamsOf(owner: string) {
    return [...this.streams].filter(stream => stream.owner === owner)
  }

  /** Keeps the connections open, and ends those whose learner has logged out meanwhile. */
  private async heartbeat() {
    const { store, streams } = this
    const all = [...streams]
    for (const stream of all) stream.write(':\n\n')
    const [isOne, sessions] = among(
      'Session.id',
      all.map(({ caller }) => caller.session),
    )
    const sql = `SELECT Session.id, userId FROM Session JOIN Account ON Account.id = userId
      WHERE status <> ${AccountStatus.locked} AND ${isOne}`
    const found = await store.all<{ id: string; userId: string }>(sql, sessions)
    const userOf = new Map(found.map(({ id, userId }) => [id, userId]))
    for (const stream of all) {
      const { account, session } = stream.caller
      if (userOf.get(session) !== account?.id) this.end(stream)
    }
    await this.presence.heartbeat(all.map(({ id }) => id))
  }

  async close() {
    this.isClosing = true
    clearInterval(this.heartbeats)
    for (const stream of [...this.streams]) {
      await this.forget(stream)
      stream.end()
    }
  }
}

const learnersOrGuests = ({ account }: Caller) => (account ? 'learners' : 'guests')

const controlOf = (session: string, stream: string) => `stream/${session}/${stream}`

const send = ({ write }: Stream, line: LiveMessage) => write(`data: ${JSON.stringify(line)}\n\n`)
