import { noConnection, type RequestConnection } from '../basics/connection'
import { Unavailable } from '../basics/refused'

/** For whom a slot is taken. */
interface Holder {
  /** Whoever used the least time comes first. */
  readonly caller?: string
  /** When it closes, nobody waits for the slot any more. */
  readonly connection?: RequestConnection
}

interface WaitingHolder extends Required<Holder> {
  readonly start: () => void
}

/** The slots of one key. */
interface Lane {
  /** The caller that holds each slot. */
  readonly running: string[]
  /** For how long the latest slots were held, on average. */
  averageMs: number
  /** The time that each caller used since somebody last had to wait. */
  readonly busyMs: Map<string, number>
  readonly waiting: WaitingHolder[]
}

/** For calls. Some wait in two queues, and the app gives up after thirty seconds. */
export const maxWaitMs = 5000
/** Those who wait need memory too. */
const maxWaiting = 1000

/**
 * Each key, such as an account or an address, has a number of slots for what runs at the same time. The rest waits.
 * Queues such as p-queue know neither who has used the least time, nor how long a call would wait.
 */
export class Queue {
  private readonly lanes = new Map<string, Lane>()
  /** Of all keys, for those that are new. */
  private averageMs = 0

  constructor(
    private readonly limit: number,
    /** Whoever would have to wait longer is refused at once, and can try again later. */
    private readonly maxWaitMs = Number.POSITIVE_INFINITY,
  ) {}

  /** Waits for a slot and returns the function that releases it. */
  async acquire(
    key: string,
    { caller = '', connection = noConnection }: Holder = {},
  ): Promise<() => void> {
    if (connection.closed) throw new Unavailable('The client has closed the connection')
    const lane = this.laneOf(key)
    if (lane.waiting.length || !this.fits(lane, caller)) {
      this.mustHaveTime(key, caller)
      this.lanes.set(key, lane)
      const begun = waitIn(lane, { caller, connection })
      this.startWaiting(lane)
      await begun
    } else {
      this.lanes.set(key, lane)
      lane.running.push(caller)
    }
    const start = performance.now()
    let isRunning = true
    return () => {
      if (!isRunning) return
      isRunning = false
      const ms = performance.now() - start
      lane.running.splice(lane.running.indexOf(caller), 1)
      lane.averageMs += (ms - lane.averageMs) / 10
      this.averageMs += (ms - this.averageMs) / 10
      if (caller && lane.waiting.length) {
        lane.busyMs.set(caller, (lane.busyMs.get(caller) ?? 0) + ms)
      }
      this.startWaiting(lane)
      if (!lane.running.length) this.lanes.delete(key)
    }
  }

  async run<T>(key: string, work: () => Promise<T>, holder?: Holder): Promise<T> {
    const release = await this.acquire(key, holder)
    try {
      return await work()
    } finally {
      release()
    }
  }

  /** Refuses callers who would have to wait too long. */
  private mustHaveTime(key: string, caller = '') {
    const lane = this.laneOf(key)
    const busyMs = lane.busyMs.get(caller) ?? 0
    const before = lane.waiting.filter(other => (lane.busyMs.get(other.caller) ?? 0) <= busyMs)
    const waitMs = (before.length * lane.averageMs) / Math.max(lane.running.length, 1)
    if (lane.waiting.length >= maxWaiting || waitMs > this.maxWaitMs) {
      throw new Unavailable('Too many requests are waiting')
    }
  }

  private laneOf(key: string): Lane {
    const { averageMs } = this
    return this.lanes.get(key) ?? { running: [], averageMs, busyMs: new Map(), waiting: [] }
  }

  /**
   * Callers who have a slot, or used more time than most while others waited, leave a quarter of the slots to the
   * others.
   */
  private fits({ busyMs, running }: Lane, caller: string) {
    const free = this.limit - running.length
    if (free <= 0 || free > Math.floor(this.limit / 4) || !caller) return free > 0
    const times = [...busyMs.values()]
    const average = times.reduce((sum, ms) => sum + ms, 0) / times.length
    return !running.includes(caller) && !((busyMs.get(caller) ?? 0) > average)
  }

  private startWaiting(lane: Lane) {
    const { busyMs, waiting } = lane
    if (waiting.length > 1) {
      waiting.sort((a, b) => (busyMs.get(a.caller) ?? 0) - (busyMs.get(b.caller) ?? 0))
    }
    for (let at = 0; at < waiting.length && lane.running.length < this.limit; ) {
      const next = waiting[at]!
      if (this.fits(lane, next.caller)) {
        waiting.splice(at, 1)
        lane.running.push(next.caller)
        next.start()
      } else at++
    }
    if (!waiting.length) busyMs.clear()
  }
}

/** Fails if the connection closes before a slot is free. */
function waitIn({ waiting }: Lane, holder: Required<Holder>) {
  return new Promise<void>((resolve, reject) => {
    const { connection } = holder
    const own = {
      ...holder,
      start() {
        connection.off('close', giveUp)
        resolve()
      },
    }
    function giveUp() {
      waiting.splice(waiting.indexOf(own), 1)
      reject(new Unavailable('The client has closed the connection'))
    }
    waiting.push(own)
    connection.once('close', giveUp)
  })
}

/** After long work, its slot stays taken for as long again, so that callers with other keys come first. */
export function releaseLate(release: () => void, start: number) {
  const ms = performance.now() - start
  if (ms < shortMs) release()
  else setTimeout(release, ms)
}
const shortMs = 50

export interface GroupMember {
  readonly id: string
  readonly group: string
  readonly connection: RequestConnection
}

/** Limits what runs for each caller, and for all callers in a group, such as those with the same address. */
export class GroupQueue {
  private readonly ofCaller: Queue
  private readonly ofGroup: Queue

  constructor(limitOfCaller: number, limitOfGroup: number, maxWaitMs?: number) {
    this.ofCaller = new Queue(limitOfCaller, maxWaitMs)
    this.ofGroup = new Queue(limitOfGroup, maxWaitMs)
  }

  /** Waits for a slot and returns the function that releases it. */
  async acquire({ id: caller, group, connection }: GroupMember): Promise<() => void> {
    const releaseOwn = await this.ofCaller.acquire(caller, { connection })
    try {
      const releaseGroup = await this.ofGroup.acquire(group, { caller, connection })
      return () => {
        releaseGroup()
        releaseOwn()
      }
    } catch (error) {
      releaseOwn()
      throw error
    }
  }
}
