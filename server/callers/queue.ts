import { noConnection, type RequestConnection } from '../basics/connection'
import { Unavailable } from '../basics/refused'

/** Work that needs a place in a queue. */
interface Turn {
  /** Whoever used the least time comes first. */
  readonly caller?: string
  /** When it closes, the turn is given up. */
  readonly connection?: RequestConnection
}

interface WaitingTurn extends Required<Turn> {
  readonly begin: () => void
}

/** The turns with the same key. */
interface Lane {
  /** The caller of each running turn. */
  readonly running: string[]
  /** The average duration of the latest turns. */
  averageMs: number
  /** The time that each caller used since somebody last had to wait. */
  readonly busyMs: Map<string, number>
  readonly waiting: WaitingTurn[]
}

/** For calls. Some wait in two queues, and the app gives up after thirty seconds. */
export const maxWaitMs = 5000
/** Those who wait need memory too. */
const maxWaiting = 1000

/**
 * Limits how much runs at the same time for each key, such as an account or an address. The rest waits. Queues
 * such as p-queue know neither who has used the least time, nor how long a call would wait.
 */
export class Queue {
  private readonly lanes = new Map<string, Lane>()
  /** Of all keys, for those without turns yet. */
  private averageMs = 0

  constructor(
    private readonly limit: number,
    /** Whoever would have to wait longer is refused at once, and can try again later. */
    private readonly maxWaitMs = Number.POSITIVE_INFINITY,
  ) {}

  /** Waits for a turn and returns the function that ends it. */
  async enter(
    key: string,
    { caller = '', connection = noConnection }: Turn = {},
  ): Promise<() => void> {
    if (connection.closed) throw new Unavailable('The caller has left')
    const lane = this.laneOf(key)
    if (lane.waiting.length || !this.fits(lane, caller)) {
      this.mustHaveTime(key, caller)
      this.lanes.set(key, lane)
      const begun = waitIn(lane, { caller, connection })
      this.beginWaiting(lane)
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
      this.beginWaiting(lane)
      if (!lane.running.length) this.lanes.delete(key)
    }
  }

  async run<T>(key: string, work: () => Promise<T>, turn?: Turn): Promise<T> {
    const leave = await this.enter(key, turn)
    try {
      return await work()
    } finally {
      leave()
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
   * Callers who have a turn, or used more time than most while others waited, leave a quarter of the places to the
   * others.
   */
  private fits({ busyMs, running }: Lane, caller: string) {
    const free = this.limit - running.length
    if (free <= 0 || free > Math.floor(this.limit / 4) || !caller) return free > 0
    const times = [...busyMs.values()]
    const average = times.reduce((sum, ms) => sum + ms, 0) / times.length
    return !running.includes(caller) && !((busyMs.get(caller) ?? 0) > average)
  }

  private beginWaiting(lane: Lane) {
    const { busyMs, waiting } = lane
    if (waiting.length > 1) {
      waiting.sort((a, b) => (busyMs.get(a.caller) ?? 0) - (busyMs.get(b.caller) ?? 0))
    }
    for (let at = 0; at < waiting.length && lane.running.length < this.limit; ) {
      const next = waiting[at]!
      if (this.fits(lane, next.caller)) {
        waiting.splice(at, 1)
        lane.running.push(next.caller)
        next.begin()
      } else at++
    }
    if (!waiting.length) busyMs.clear()
  }
}

/** Fails if the connection closes before the turn begins. */
function waitIn({ waiting }: Lane, turn: Required<Turn>) {
  return new Promise<void>((resolve, reject) => {
    const { connection } = turn
    const own = {
      ...turn,
      begin() {
        connection.off('close', giveUp)
        resolve()
      },
    }
    function giveUp() {
      waiting.splice(waiting.indexOf(own), 1)
      reject(new Unavailable('The caller has left'))
    }
    waiting.push(own)
    connection.once('close', giveUp)
  })
}

/** After a long turn, its place stays free for as long, so that callers with other keys get their turn. */
export function endTurn(leave: () => void, start: number) {
  const ms = performance.now() - start
  if (ms < shortMs) leave()
  else setTimeout(leave, ms)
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

  /** Waits for a turn and returns the function that ends it. */
  async enter({ id: caller, group, connection }: GroupMember): Promise<() => void> {
    const leaveOwn = await this.ofCaller.enter(caller, { connection })
    try {
      const leaveGroup = await this.ofGroup.enter(group, { caller, connection })
      return () => {
        leaveGroup()
        leaveOwn()
      }
    } catch (error) {
      leaveOwn()
      throw error
    }
  }
}
