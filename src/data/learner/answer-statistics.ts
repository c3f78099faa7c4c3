import { groupBy } from '../../../shared/basics/group'
import { newUuid } from '../../../shared/basics/uuid'
import { withStatistics } from '../../../shared/learning/statistics'
import { CardUserStatistic, type Waiting } from '../../../shared/records'
import { SourceCode } from '../../../shared/records/codes'
import { fromJson, type Json, toJson } from '../../../shared/records/json'
import type { Owner } from '../sync/owner'
import { largestPush, SyncedTable } from '../sync/synced-table'
import { ownCardsAmong } from './own-tables'

/** The own cards' key in the lists of answered cards. */
const ownCode = String(SourceCode.own)

/**
 * How many questions the learner answered in each topic and skill. The table holds totals, but only
 * the differences are sent to the service, so the answers of all devices are counted exactly once.
 */
export class AnswerStatistics extends SyncedTable<CardUserStatistic> {
  constructor(owner: Owner) {
    super(owner, {
      type: CardUserStatistic,
      fetch: ({ ask, userId, appId }, since) =>
        ask('getCardUserStatistics', { userId, topicId: undefined, appId, since }),
      push: ({ ask }, counted, asking) => ask('updateCardUserStatistics', { counted }, asking),
    })
  }

  /**
   * `content` for the topics of the content, `skills` for listening, reading and the like. Deleted cards are left
   * out, but the answers to them still count.
   */
  async about(what: 'content' | 'skills'): Promise<CardUserStatistic[]> {
    const sign = what === 'content' ? '>' : '<'
    const where = `appId = ? AND CAST(topicId AS INTEGER) ${sign} 0`
    const rows = await this.load(where, [this.owner.appId])
    const own = rows.flatMap(({ correctIds, incorrectIds }) => [correctIds, incorrectIds])
    const ids = own.flatMap(byDatabase => byDatabase.get(ownCode) ?? [])
    const left = await ownCardsAmong(this.database, ids)
    for (const byDatabase of own) {
      const known = byDatabase.get(ownCode)?.filter(id => left.has(id))
      if (known) byDatabase.set(ownCode, known)
    }
    return rows
  }

  /** Adds these counts to the totals. Call within a turn. */
  async adding(counted: readonly CardUserStatistic[]) {
    const totals = await this.known(counted)
    const lastUpdate = Date.now()
    for (const count of counted) {
      const total = totals.get(this.keyOf(count))
      const next = total ? withStatistics(total, [count]) : count
      totals.set(this.keyOf(count), CardUserStatistic.copy(next, { lastUpdate }))
    }
    const waiting = counted.map(count => {
      const row = this.toWaiting(count, {
        content: JSON.stringify(toJson(CardUserStatistic, count)),
      })
      return { ...row, id: this.waitingId(newUuid()) }
    })
    return [...this.store.saving([...totals.values()]), ...this.savingWaiting(waiting)]
  }

  override receiving(counted: readonly CardUserStatistic[]) {
    return this.adding(counted)
  }

  /** Only the counts of this device, since the others send theirs. */
  protected override async allAsWaiting(): Promise<Waiting[]> {
    return []
  }

  /** Pushes first, so that the fetched totals include everything that was counted here. */
  protected override async exchange() {
    await this.beginExchange()
    await this.push()
    return this.pull()
  }

  protected override async merging(records: readonly CardUserStatistic[]) {
    const waiting = await this.loadWaiting()
    return this.store.saving(
      records.map(record =>
        withStatistics(
          record,
          waiting.filter(({ recordId }) => recordId === record.id).map(countOf),
        ),
      ),
    )
  }

  protected override async push() {
    const waiting = await this.name()
    for (const [request, counts] of groupBy(waiting, row => row.request)) {
      await this.sendCounts(request, counts)
    }
  }

  /**
   * Gives new counts a request id, some at a time. An unanswered request is repeated unchanged; later
   * counts go into the next one.
   */
  private name(): Promise<Waiting[]> {
    return this.owner.turns.take(async () => {
      let next = ''
      const waiting = (await this.loadWaiting()).map((row, index) => {
        if (index % largestPush === 0) next = newUuid()
        return { ...row, request: row.request || next }
      })
      await this.database.write(this.savingWaiting(waiting))
      return waiting
    })
  }

  private async sendCounts(request: string, waiting: readonly Waiting[]) {
    this.owner.signal.throwIfAborted()
    const isTaken = await this.deliver(waiting.map(countOf), { request })
    await this.database.write(this.settling(waiting, isTaken ? request : undefined))
  }
}

const countOf = ({ content }: Waiting) => fromJson(CardUserStatistic, JSON.parse(content) as Json)
