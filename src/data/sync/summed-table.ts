import { newUuid } from '../../../shared/basics/uuid'
import { Waiting } from '../../../shared/records'
import { fromJson, type Json, toJson } from '../../../shared/records/json'
import { refusals } from '../../../shared/wire/refusals'
import type { Change } from '../../storage/connection'
import type { MissingRequests } from './recovery'
import { codeOf, type Owned, SyncedTable } from './synced-table'

/**
 * Records with a number that all of the learner's devices add to. Each gain is stored separately until
 * it is sent.
 */
export abstract class SummedTable<T extends Owned> extends SyncedTable<T> {
  protected abstract sumOf(record: T): number

  /** Returns the record with the gain added and a later time. */
  protected abstract plus(record: T, gain: number): T

  /** The changes that store a record which already includes this gain. */
  protected adding(record: T, gain: number) {
    const row = this.toWaiting(record, { content: String(gain) })
    return [
      ...this.store.saving([record]),
      ...this.savingWaiting([{ ...row, id: `${row.id} ${newUuid()}` }]),
    ]
  }

  override async receiving(records: readonly T[]) {
    const known = await this.known(records)
    return records.flatMap(record => {
      const gain = this.sumOf(record)
      const existing = known.get(this.keyOf(record))
      return this.adding(existing ? this.plus(existing, gain) : record, gain)
    })
  }

  protected override async merging(records: readonly T[]) {
    const waiting = await this.loadWaiting()
    const known = await this.known(records)
    return records.flatMap(theirs => {
      if (!waiting.some(({ recordId }) => recordId === theirs.id))
        return this.store.saving([theirs])
      const mine = known.get(this.keyOf(theirs)) ?? theirs
      const { lastUpdate } = theirs
      const next = this.plus(
        this.options.type.copy(mine, { lastUpdate } as Partial<T>),
        this.sumOf(theirs) - this.sumOf(mine) + gainOf(waiting, theirs),
      )
      return this.store.saving([next])
    })
  }

  /** Repeats an unanswered request first, to know which gains the service's sums include. */
  protected override async beginExchange() {
    await super.beginExchange()
    await this.finishPush()
  }

  protected override async allAsWaiting(): Promise<Waiting[]> {
    return []
  }

  /**
   * After a restore of the service, the sums here are only what still waits. The next exchange fetches the
   * service's and adds them up.
   */
  protected override async startingAgain(
    waiting: readonly Waiting[],
    missing: MissingRequests,
  ): Promise<Change[]> {
    const records = await this.stored(waiting)
    const [push] = await this.waiting.load('id = ?', [this.pushKey.id])
    const isLost = push && missing.unanswered.has(push.request)
    return [
      ...this.knownMarks.removing('id = ?', [this.markId]),
      ...(isLost ? this.settling([push]) : []),
      ...this.store.saving(
        records.map(record => this.plus(record, gainOf(waiting, record) - this.sumOf(record))),
      ),
    ]
  }

  /** Asks the service for records between two synchronisations, when no push is unanswered. */
  protected betweenPushes<R>(ask: () => Promise<R>): Promise<R> {
    return this.exchanges.take(async () => {
      await this.beginExchange()
      return ask()
    })
  }

  /**
   * Sums are sent in one request, which is stored until it is answered. The service carries out a repeated
   * request only once, and refuses one that is based on outdated sums.
   */
  protected override async pushAll() {
    const push = await this.owner.turns.take(async () => {
      const waiting = await this.loadWaiting()
      if (!waiting.length) return undefined
      const records = await this.stored(waiting)
      const made = Waiting.create({
        ...this.pushKey,
        content: JSON.stringify(records.map(record => toJson(this.options.type, record))),
        request: newUuid(),
        time: await this.knownMark(),
      })
      const named = waiting.map(row => ({ ...row, request: made.request }))
      await this.database.write(this.savingWaiting([...named, made]))
      return made
    })
    if (push) await this.sendPush(push)
  }

  private async finishPush() {
    const [push] = await this.waiting.load('id = ?', [this.pushKey.id])
    if (!push) return
    try {
      await this.sendPush(push)
    } catch (error) {
      // The service refused the request since its sums were outdated. Nothing was added, so the gains are
      // sent again.
      if (codeOf(error) !== refusals.changedMeanwhile) throw error
    }
  }

  private async sendPush(push: Waiting) {
    const { content, request, time: mark } = push
    const records = (JSON.parse(content) as Json[]).map(json => fromJson(this.options.type, json))
    this.owner.signal.throwIfAborted()
    const isTaken = await this.deliver(records, { request, mark })
    const told = (await this.loadWaiting()).filter(row => row.request === request)
    await this.database.write(
      this.settling([push]),
      this.settling(told, isTaken ? request : undefined),
    )
  }

  /** Devices have stored pushes under this name, so "letter" stays. */
  private get pushKey() {
    const { userId } = this.owner
    return { id: `${this.kind} letter ${userId}`, kind: `${this.kind} letter`, userId }
  }
}

/** What a record gained since the service's sum. */
const gainOf = (waiting: readonly Waiting[], record: Owned) =>
  waiting
    .filter(({ recordId }) => recordId === record.id)
    .reduce((sum, { content }) => sum + Number(content), 0)
