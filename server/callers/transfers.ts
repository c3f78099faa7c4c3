import { groupBy } from '../../shared/basics/group'
import type { RequestConnection } from '../basics/connection'
import { Unavailable } from '../basics/refused'
import type { GroupMember } from './queue'

interface Transfer {
  readonly caller: string
  readonly group: string
  readonly bytes: number
  readonly connection: RequestConnection
}

/**
 * The long requests and replies that are in memory while the network carries them. Nobody waits for these, since
 * others may keep them for as long as they like: where there is no room left, whoever has the most gives up one.
 */
export class Transfers {
  private readonly running = new Set<Transfer>()

  constructor(
    /** In bytes, for all callers of a group. */
    private readonly most: number,
  ) {}

  /** Counts a transfer until its connection closes. */
  add({ id: caller, group, connection }: GroupMember, bytes: number) {
    if (connection.closed) return
    const { running } = this
    const own: Transfer = { caller, group, bytes, connection }
    running.add(own)
    connection.once('close', () => running.delete(own))
    for (;;) {
      // Those who began last have the least to lose.
      const there = [...running].filter(other => other.group === group).reverse()
      if (sizeOf(there) <= this.most) return
      const callers = [...groupBy(there, other => other.caller).values()]
      const largest = callers.reduce((one, other) => (sizeOf(other) > sizeOf(one) ? other : one))
      const [last] = largest
      running.delete(last!)
      if (last === own) throw new Unavailable('Too many long requests and responses at once')
      last!.connection.destroy()
    }
  }
}

const sizeOf = (transfers: readonly Transfer[]) =>
  transfers.reduce((sum, { bytes }) => sum + bytes, 0)
