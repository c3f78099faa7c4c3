import { newUuid } from '../../../shared/basics/uuid'
import { Waiting } from '../../../shared/records'
import { fromJson, toJson } from '../../../shared/records/json'
import { refusals } from '../../../shared/wire/refusals'
import type { Change } from '../../storage/connection'
import { codeOf, type Exchange, type Merging } from './exchange'
import type { LocalTable, Owned } from './local-table'
import type { MissingRequests } from './recovery'
import { readChange, type WaitingChange } from './waiting-change'

/**
 * For records with a number that all of the learner's devices add to. Each gain is stored separately until it is
 * sent.
 */
export class Sums<T extends Owned> implements Merging<T> {
  readonly waits = 'gain'
  readonly addsUp = true

  constructor(
    private readonly sumOf: (record: T) => number,
    /** Returns the record with the gain added and a later time. */
    readonly plus: (record: T, gain: number) => T,
  ) {}

  /** The changes that store a record which already includes this gain. */
  adding(here: LocalTable<T>, record: T, gain: number): Change[] {
    const row = here.toWaiting(record, { is: 'gain', value: gain })
    return [
      ...here.store.saving([record]),
      ...here.savingWaiting([{ ...row, id: `${row.id} ${newUuid()}` }]),
    ]
  }

  async merge(here: LocalTable<T>, records: readonly T[]) {
    const waiting = await here.loadWaiting()
    const known = await here.known(records)
    return records.flatMap(theirs => {
      if (!waiting.some(({ recordId }) => recordId === theirs.id))
        return here.store.saving([theirs])
      const mine = known.get(here.keyOf(theirs)) ?? theirs
      const { lastUpdate } = theirs
      const next = this.plus(
        here.type.copy(mine, { lastUpdate } as Partial<T>),
        this.sumOf(theirs) - this.sumOf(mine) + gainOf(waiting, theirs),
      )
      return here.store.saving([next])
    })
  }

  async receive(here: LocalTable<T>, records: readonly T[]) {
    const known = await here.known(records)
    return records.flatMap(record => {
      const gain = this.sumOf(record)
      const existing = known.get(here.keyOf(record))
      return this.adding(here, existing ? this.plus(existing, gain) : record, gain)
    })
  }

  /** Repeats an unanswered request first, to know which gains the service's sums include. */
  async pushFirst(exchange: Exchange<T>) {
    const push = await loadPush(exchange.here)
    if (!push) return
    try {
      await sendPush(exchange, push)
    } catch (error) {
      // The service refused the request since its sums were outdated. Nothing was added, so the gains are
      // sent again.
      if (codeOf(error) !== refusals.changedMeanwhile) throw error
    }
  }

  /**
   * Sums are sent in one request, which is stored until it is answered. The service carries out a repeated
   * request only once, and refuses one that is based on outdated sums.
   */
  async push(exchange: Exchange<T>) {
    const { here } = exchange
    const push = await here.owner.turns.take(async () => {
      const waiting = await here.loadWaiting()
      if (!waiting.length) return undefined
      const records = await here.stored(waiting)
      const row = { ...pushKey(here), request: newUuid(), time: await here.knownMark() }
      const value = records.map(record => toJson(here.type, record))
      const made: WaitingChange = { ...Waiting.create(row), content: { is: 'request', value } }
      const named = waiting.map(row => ({ ...row, request: made.request }))
      await here.database.write(here.savingWaiting([...named, made]))
      // As it is repeated: the service refuses a known request with other content.
      return loadPush(here)
    })
    if (push) await sendPush(exchange, push)
  }

  /** The gains of other devices come from these. */
  async waitAgain() {
    return []
  }

  /**
   * After a restore of the service, the sums here are only what still waits. The next exchange fetches the
   * service's and adds them up.
   */
  async startAgain(
    here: LocalTable<T>,
    waiting: readonly WaitingChange[],
    missing: MissingRequests,
  ) {
    const records = await here.stored(waiting)
    const push = await loadPush(here)
    const isLost = push && missing.unanswered.has(push.request)
    return [
      ...here.forgettingMark(),
      ...(isLost ? here.settling([push]) : []),
      ...here.store.saving(
        records.map(record => this.plus(record, gainOf(waiting, record) - this.sumOf(record))),
      ),
    ]
  }
}

/** What a record gained since the service's sum. */
const gainOf = (waiting: readonly WaitingChange[], record: Owned) =>
  waiting
    .filter(({ recordId }) => recordId === record.id)
    .reduce((sum, { content }) => sum + (content.is === 'gain' ? content.value : 0), 0)

/** Devices have stored pushes under this name, so "letter" stays. */
const pushKey = <T extends Owned>({ kind, owner: { userId } }: LocalTable<T>) => ({
  id: `${kind} letter ${userId}`,
  kind: `${kind} letter`,
  userId,
})

async function loadPush<T extends Owned>(here: LocalTable<T>) {
  const [row] = await here.waiting.load('id = ?', [pushKey(here).id])
  return row && readChange('request', row)
}

async function sendPush<T extends Owned>(exchange: Exchange<T>, push: WaitingChange) {
  const { here } = exchange
  const { content, request, time: mark } = push
  const sent = content.is === 'request' ? content.value : []
  here.owner.signal.throwIfAborted()
  const records = sent.map(json => fromJson(here.type, json))
  const isTaken = await exchange.deliver(records, { request, mark })
  const told = (await here.loadWaiting()).filter(row => row.request === request)
  await here.database.write(
    here.settling([push]),
    here.settling(told, isTaken ? request : undefined),
  )
}
