import { Unavailable } from './refused'

interface Lane {
  used: number
  readonly waiting: { readonly size: number; readonly begin: () => void }[]
}

/** Limits how much runs at the same time under each name. The rest waits in line. */
export class Line {
  private readonly lanes = new Map<string, Lane>()

  constructor(
    private readonly room: number,
    private readonly mostWaiting = 1000,
  ) {}

  /** Resolves once there is room, with a function that frees it. What is larger than the whole room runs alone. */
  async enter(name: string, size = 1): Promise<() => void> {
    const lane = this.lanes.get(name) ?? { used: 0, waiting: [] }
    this.lanes.set(name, lane)
    // Those who wait take memory too.
    if (lane.waiting.length >= this.mostWaiting) throw new Unavailable('Too much waits in line')
    if (lane.waiting.length || !this.fits(lane, size)) {
      await new Promise<void>(begin => lane.waiting.push({ size, begin }))
    } else {
      lane.used += size
    }
    let isInside = true
    return () => {
      if (!isInside) return
      isInside = false
      lane.used -= size
      this.letIn(lane)
      if (!lane.used) this.lanes.delete(name)
    }
  }

  async run<T>(name: string, work: () => Promise<T>): Promise<T> {
    const leave = await this.enter(name)
    try {
      return await work()
    } finally {
      leave()
    }
  }

  private fits({ used }: Lane, size: number) {
    return !used || used + size <= this.room
  }

  private letIn(lane: Lane) {
    for (let next = lane.waiting[0]; next && this.fits(lane, next.size); next = lane.waiting[0]) {
      lane.waiting.shift()
      // Counted here, since the one who waited runs later.
      lane.used += next.size
      next.begin()
    }
  }
}

/** Ends a turn at once if it was short. After a long one, the others go first for as long as it took. */
export function endTurn(leave: () => void, start: number) {
  const ms = performance.now() - start
  if (ms < shortMs) leave()
  else setTimeout(leave, ms)
}
const shortMs = 50

/** One line for each caller, and one for all at the same address. */
export class Lines {
  private readonly each: Line
  private readonly there: Line

  constructor(roomOfEach: number, roomThere: number) {
    this.each = new Line(roomOfEach)
    this.there = new Line(roomThere)
  }

  /** Resolves once there is room in both, with a function that frees it. */
  async enter(caller: string, network: string, size = 1): Promise<() => void> {
    const leaveOwn = await this.each.enter(caller, size)
    try {
      const leaveShared = await this.there.enter(network, size)
      return () => {
        leaveShared()
        leaveOwn()
      }
    } catch (error) {
      leaveOwn()
      throw error
    }
  }
}
