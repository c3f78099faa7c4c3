import type { Waiting } from '../model/records'
import { newUuid } from '../model/uuid'
import { type Learners, SyncedTable } from './synced-table'

/** Records with a number that all of the learner's devices add to, so each gain waits by itself. */
export abstract class SummedTable<T extends Learners> extends SyncedTable<T> {
  protected abstract sumOf(record: T): number

  /** The record after a gain, as a later change. */
  protected abstract plus(record: T, gain: number): T

  /** The changes that store a record which a gain is part of already. */
  protected adding(record: T, gain: number) {
    const note = this.note(record, { content: String(gain) })
    return [
      ...this.store.saving([record]),
      ...this.noting([{ ...note, id: `${note.id} ${newUuid()}` }]),
    ]
  }

  override async receiving(records: readonly T[]) {
    const known = await this.known(records)
    return records.flatMap(record => {
      const gain = this.sumOf(record)
      const existing = known.get(record.id)
      return this.adding(existing ? this.plus(existing, gain) : record, gain)
    })
  }

  protected override async merging(records: readonly T[]) {
    const notes = await this.loadNotes()
    const known = await this.known(records)
    return records.flatMap(theirs => {
      const gains = notes.filter(({ recordId }) => recordId === theirs.id)
      // Some gains may be in it already, when only the answer got lost.
      const waiting = gains.filter(({ request }) => request !== String(this.sumOf(theirs)))
      const arrived = this.settling(gains.filter(gain => !waiting.includes(gain)))
      if (!waiting.length) return [...this.store.saving([theirs]), ...arrived]
      const gained = waiting.reduce((sum, { content }) => sum + Number(content), 0)
      const mine = known.get(theirs.id) ?? theirs
      const { lastUpdate } = theirs
      const next = this.plus(
        this.subject.type.copy(mine, { lastUpdate } as Partial<T>),
        this.sumOf(theirs) - this.sumOf(mine) + gained,
      )
      return [...this.store.saving([next]), ...arrived]
    })
  }

  /** Each note says with which sum its gain went up. */
  protected override async push() {
    await this.owner.turns.take(async () => {
      const notes = await this.loadNotes()
      const sums = new Map(
        (await this.stored(notes)).map(record => [this.keyOf(record), this.sumOf(record)]),
      )
      const sent = notes.map(note => ({ ...note, request: String(sums.get(note.recordId)) }))
      await this.database.write(this.noting(sent))
    })
    await super.push()
  }

  protected override recordsOf(notes: readonly Waiting[]) {
    return this.stored(notes)
  }

  protected async known(records: readonly T[]): Promise<Map<string | undefined, T>> {
    return new Map((await this.find(records)).map(record => [record.id, record]))
  }
}
