import { groupBy } from '../../../shared/basics/group'
import { newUuid } from '../../../shared/basics/uuid'
import { withStatistics } from '../../../shared/learning/statistics'
import { CardUserStatistic } from '../../../shared/records'
import { fromJson, toJson } from '../../../shared/records/json'
import { type Exchange, largestPush, type Merging } from '../sync/exchange'
import type { LocalTable } from '../sync/local-table'
import type { Owner } from '../sync/owner'
import { SyncedTable } from '../sync/synced-table'
import type { WaitingChange } from '../sync/waiting-change'

/** How many questions the learner answered in each topic and skill. */
export class AnswerStatistics extends SyncedTable<CardUserStatistic> {
  constructor(owner: Owner) {
    super(owner, {
      type: CardUserStatistic,
      merging: differences,
      fetch: ({ ask, userId, appId }, since) =>
        ask('getCardUserStatistics', { userId, topicId: undefined, appId, since }),
      push: ({ ask }, counted, asking) => ask('updateCardUserStatistics', { counted }, asking),
    })
  }

  /** `content` for the topics of the content, `skills` for listening, reading and the like. */
  about(what: 'content' | 'skills'): Promise<CardUserStatistic[]> {
    const sign = what === 'content' ? '>' : '<'
    return this.load(`appId = ? AND CAST(topicId AS INTEGER) ${sign} 0`, [this.owner.appId])
  }

  /** Adds these counts to the totals. Call while holding `owner.mutex`. */
  adding(counted: readonly CardUserStatistic[]) {
    return this.receiving(counted)
  }
}

/**
 * The table holds totals, but only the differences are sent to the service, so the answers of all devices are counted
 * exactly once.
 */
const differences: Merging<CardUserStatistic> = {
  waits: 'count',

  async merge(here, records) {
    const waiting = await here.loadWaiting()
    return here.store.saving(
      records.map(record =>
        withStatistics(record, countsIn(waiting.filter(({ recordId }) => recordId === record.id))),
      ),
    )
  },

  async receive(here, counted) {
    const totals = await here.known(counted)
    const lastUpdate = Date.now()
    for (const count of counted) {
      const total = totals.get(here.keyOf(count))
      const next = total ? withStatistics(total, [count]) : count
      totals.set(here.keyOf(count), CardUserStatistic.copy(next, { lastUpdate }))
    }
    const waiting = counted.map(count => {
      const value = toJson(CardUserStatistic, count)
      return { ...here.toWaiting(count, { is: 'count', value }), id: here.waitingId(newUuid()) }
    })
    return [...here.store.saving([...totals.values()]), ...here.savingWaiting(waiting)]
  },

  /** So the fetched totals include everything that was counted here. */
  async pushFirst(exchange) {
    const waiting = await name(exchange.here)
    for (const [request, counts] of groupBy(waiting, row => row.request)) {
      await sendCounts(exchange, request, counts)
    }
  },

  /** What is counted from then on is sent with the next exchange. */
  async push() {},

  /** Other devices send their own counts. */
  async waitAgain() {
    return []
  },
}

/**
 * Gives new counts a request id, some at a time. An unanswered request is repeated unchanged; later
 * counts go into the next one.
 */
const name = (here: LocalTable<CardUserStatistic>): Promise<WaitingChange[]> =>
  here.owner.mutex.runExclusive(async () => {
    let next = ''
    const waiting = (await here.loadWaiting()).map((row, index) => {
      if (index % largestPush === 0) next = newUuid()
      return { ...row, request: row.request || next }
    })
    await here.database.write(here.savingWaiting(waiting))
    return waiting
  })

async function sendCounts(
  exchange: Exchange<CardUserStatistic>,
  request: string,
  waiting: readonly WaitingChange[],
) {
  const { here } = exchange
  here.owner.signal.throwIfAborted()
  const isTaken = await exchange.deliver(countsIn(waiting), { request })
  await here.database.write(here.settling(waiting, isTaken ? request : undefined))
}

const countsIn = (waiting: readonly WaitingChange[]) =>
  waiting.flatMap(({ content }) =>
    content.is === 'count' ? fromJson(CardUserStatistic, content.value) : [],
  )
