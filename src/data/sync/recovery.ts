import { inParts } from '../../../shared/basics/group'
import { KnownMark, Sent, Waiting } from '../../../shared/records'
import { requestsKeptMs } from '../../../shared/wire/limits'
import type { Reply } from '../../remote'
import { askSyncStatus, type SyncStatus } from '../../remote/sync-status'
import { among, type Database } from '../../storage/store'
import type { Owner } from './owner'
import { findWaiting } from './waiting'

/**
 * The requests that the service doesn't know. Unanswered ones may have been on their way when it was asked, so
 * they aren't lost if they were answered since.
 */
export interface MissingRequests {
  readonly answered: ReadonlySet<string>
  readonly unanswered: ReadonlySet<string>
  /** The mark after which the service lacks changes that came from any device; `Infinity` if none is known. */
  readonly since: number
}

/** What can send something again that the service has lost. */
export interface Recoverable {
  /** Lets everything wait again that the service lacks. */
  sendAgain(missing: MissingRequests): Promise<void>
}

/** A backup that lacks an older request lacks the latest ones, too, so only these are asked about. */
const asked = 20
const mostAtOnce = 1000
/** Requests that the service may have forgotten would seem to be lost. */
const keptMs = requestsKeptMs / 2
const oldest = () => String(Date.now() - keptMs)

/**
 * After a restore from a backup, the service lacks what was sent since then. A device notices it by its own requests
 * that the service doesn't know, and by the marks of other devices' changes (`lostSince`). It then sends everything
 * again.
 */
export class Recovery {
  private checking?: Promise<void>
  /** What the service has told at the last check: the learner's mark and the latest start. */
  private checked?: Reply<unknown>

  constructor(
    private readonly owner: Owner,
    private readonly parts: () => readonly Recoverable[],
    /** Called with the service's time, before anything is sent. */
    private readonly correctTimes: (now: () => number) => Promise<void>,
  ) {}

  /** Finds out whether the service lacks something that was sent. Callers at the same time share one request. */
  check(): Promise<void> {
    this.checking ??= this.compare().finally(() => {
      this.checking = undefined
    })
    return this.checking
  }

  /** The service may have been restored since the last check, while requests were waiting for it. */
  async checkReply({ mark = 0, start }: Reply<unknown>): Promise<void> {
    const { checked } = this
    if (start !== checked?.start || mark < (checked?.mark ?? 0)) await this.check()
  }

  private get databases() {
    const { account, learner } = this.owner.databases
    return [learner, account]
  }

  private async compare() {
    const { signal } = this.owner
    const [latest, marks, known] = await Promise.all([
      this.latest(),
      this.knownMarks(),
      this.latestMark(),
    ])
    // Even the first answers that are sent may have wrong times.
    const isFirst = !latest.flat().length && !marks.length
    if (isFirst && !(await findWaiting(this.owner)).length) return
    const askedAt = Date.now()
    const status = await askSyncStatus(latest.flat().slice(0, mostAtOnce))
    if (signal.aborted) return
    const { mark, now, starts } = status
    // Marks are times, so the clock of a service that tells an earlier one is behind.
    const told = Math.max(now, mark, known)
    // The device may sleep before it has read the reply, and its clock may be set right meanwhile.
    await this.correctTimes(() => told + Math.max(0, Date.now() - askedAt))
    this.checked = { result: undefined, mark, start: starts.at(-1)?.[0] }
    const since = Math.min(...marks.map(each => lostSince(each, status)))
    if (!status.missing.length && since === Infinity) return this.forget(latest)
    console.warn('The service was restored from a backup')
    await this.sendAgain(since)
  }

  /** Lets everything wait again that the service lacks. */
  async sendAgain(since = Infinity) {
    const { signal, mutex } = this.owner
    const missing = { ...(await this.missing()), since }
    await mutex.runExclusive(async () => {
      signal.throwIfAborted()
      for (const part of this.parts()) await part.sendAgain(missing)
      const latest = KnownMark.create({ id: this.beforeRestore, mark: await this.latestMark() })
      await this.owner.databases.learner.store(KnownMark).save([latest])
      // These marks belong to what is lost, so everything is fetched again.
      for (const database of this.databases) {
        const marks = await this.marksIn(database)
        await database
          .store(KnownMark)
          .save(marks.map(({ id, isPart }) => KnownMark.create({ id, isPart, mark: 0 })))
      }
    })
  }

  /** The requests since the last comparison and some before, by database, the latest first. */
  private latest(): Promise<string[][]> {
    // The device's clock may have been set back, so the order of the rows counts.
    const where = 'userId = ? AND id = request AND sentAt >= ? ORDER BY rowid DESC'
    const args = [this.owner.userId, oldest()]
    return Promise.all(
      this.databases.map(async database => {
        const rows = await database.store(Sent).load(where, args)
        return rows.map(({ request }) => request)
      }),
    )
  }

  /** The latest changes of the learner, by any device, that this one has seen. */
  private async knownMarks(): Promise<KnownMark[]> {
    return (await Promise.all(this.databases.map(each => this.marksIn(each)))).flat()
  }

  /** The latest of all marks that this device has seen, also before a restore. */
  private async latestMark(): Promise<number> {
    const { appId, databases, userId } = this.owner
    const sql = 'SELECT max(CAST(mark AS INTEGER)) FROM KnownMark WHERE id LIKE ? OR id = ?'
    const args = [`% ${userId} ${appId}`, this.beforeRestore]
    return Number((await databases.learner.read(sql, args)).values[0] ?? 0)
  }

  private get beforeRestore() {
    return `before ${this.owner.userId}`
  }

  private marksIn(database: Database) {
    const { appId, userId } = this.owner
    const where = 'id LIKE ? AND CAST(mark AS INTEGER) > 0'
    return database.store(KnownMark).load(where, [`% ${userId} ${appId}`])
  }

  /** Of all requests whose content is still here, and of those without an answer. */
  private async missing(): Promise<Omit<MissingRequests, 'since'>> {
    const { userId } = this.owner
    // In this order, so that a request which is answered meanwhile counts as unanswered.
    const unanswered = await this.missingOf(
      'SELECT DISTINCT request FROM Waiting WHERE userId = ?',
      [userId],
    )
    const sent = 'SELECT DISTINCT request FROM Sent WHERE userId = ? AND sentAt >= ?'
    const answered = await this.missingOf(sent, [userId, oldest()])
    return { answered, unanswered }
  }

  private async missingOf(sql: string, args: readonly string[]): Promise<ReadonlySet<string>> {
    const found = await Promise.all(this.databases.map(each => each.read(sql, args)))
    const requests = found.flatMap(({ values }) => values.map(String)).filter(Boolean)
    const missing = new Set<string>()
    for (const part of inParts(requests, mostAtOnce)) {
      const status = await askSyncStatus(part)
      for (const request of status.missing) missing.add(request)
    }
    return missing
  }

  private async forget(latest: readonly string[][]) {
    for (const [index, database] of this.databases.entries()) {
      const known = latest[index]!.slice(asked)
      if (known.length < asked) continue
      const sent = database.store(Sent)
      await database.write(
        sent.removing(`id = request AND ${among('id')}`, [known]),
        sent.removing('sentAt < ?', [oldest()]),
      )
    }
  }
}

/**
 * The mark up to which the service still has all changes that this device knows of, or `Infinity` if it has lost none.
 * A later mark at the service proves nothing, since marks also grow after a restore. But if the service has started
 * since with an earlier mark than this one, it was restored in between.
 */
function lostSince({ mark, start }: KnownMark, { mark: latest, starts }: SyncStatus) {
  if (mark > latest) return latest
  const later = starts.slice(starts.findIndex(([id]) => id === start) + 1)
  return later.findLast(([, began]) => began < mark)?.[1] ?? Infinity
}

/** The changes that remember what a request contained, as far as the records don't tell it. */
export function remembering(
  kind: string,
  userId: string,
  request: string,
  waiting: readonly Waiting[],
) {
  const sentAt = Date.now()
  const told = waiting.filter(({ content }) => content)
  return [
    Sent.create({ id: request, kind, userId, request, sentAt }),
    ...told.map(row => Sent.create({ ...row, request, sentAt })),
  ]
}

/** What was sent waits again. */
export const waitingAgain = ({ id, kind, recordId, userId, content, time }: Sent) =>
  Waiting.create({ id, kind, recordId, userId, content, time })
