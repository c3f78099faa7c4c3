import type { CallFailure } from '../../remote'

/** One page of a list. */
export interface Page<T, C> {
  items: readonly T[]
  /** The cursor of the next page, in the service's own format; missing on the last page. */
  next?: C
  /** The mark up to which the first page is complete. */
  mark?: number
}

/** The changes of a list since a mark. */
export interface Changes<T> {
  /** New and changed items. */
  items: readonly T[]
  /** The ids of deleted items. */
  gone?: readonly unknown[]
  mark: number
}

interface ListingSource<T, C> {
  /** Loads the first page when there is no cursor. */
  load(cursor?: C): Promise<Page<T, C>>
  /** Loads the changes since a mark. Returns nothing if the list must be loaded again. */
  loadChanges?(since: number): Promise<Changes<T> | undefined>
  idOf(item: T): unknown
  /**
   * The time by which the items are sorted, the latest first. Without it they keep the order of the
   * pages.
   */
  timeOf?(item: T): number
  /** Changes the order or leaves out items. */
  arrange?(items: readonly T[]): readonly T[]
  /**
   * Items that the service doesn't have yet, such as an entry being sent. They are kept when the list
   * is reloaded.
   */
  isLocal?(item: T): boolean
}

type Step = 'reload' | 'catchUp' | 'more'
type Change<T> = (items: readonly T[]) => readonly T[]

/**
 * A list that is stored only at the service, the newest items first. It is loaded page by page, with
 * one request at a time and without duplicates. A failed request doesn't throw: it sets `failed`, and
 * `retry` repeats it. `<app-listing>` displays the list.
 */
export class Listing<T, C = unknown> {
  items: readonly T[] = []
  /** False once the last page is loaded. */
  hasMore = true
  failed?: Step
  /** Set with `failed` if there was no connection to the service. */
  isUnreachable = false
  running?: Step

  private cursor?: C
  /**
   * The mark up to which the list is complete. It can't be derived from the items, since the learner's
   * own ones are added at any time.
   */
  private mark?: number
  /** The time of the oldest loaded item. Older ones are on later pages. */
  private border = 0
  private work?: Promise<void>
  private readonly next = new Map<Step, Promise<void>>()
  /** Changes made during a request. They are applied again to its response, which may not contain them. */
  private changes: Change<T>[] = []
  /** The first ids of items that got another one, by their new id. */
  private readonly firstIds = new Map<unknown, unknown>()
  private readonly listeners = new EventTarget()

  constructor(private readonly source: ListingSource<T, C>) {}

  get idOf() {
    return this.source.idOf
  }

  /** Identifies an item's row, which must not be made anew when the item gets another id. */
  readonly keyOf = (item: T) => {
    const id = this.idOf(item)
    return this.firstIds.get(id) ?? id
  }

  async loadMore() {
    if (this.hasMore) await (this.work ?? this.run('more'))
  }

  /** Starts again with the first page. The current items stay until it has loaded. */
  reload() {
    return this.runNext('reload')
  }

  /**
   * Applies all changes since the last update. If the service can't return them, the list is loaded
   * again.
   */
  catchUp() {
    return this.runNext('catchUp')
  }

  async retry() {
    if (this.failed) await (this.work ?? this.run(this.failed))
  }

  /**
   * Adds an item at the top, or replaces the one with the same id or with the id `instead`, which is
   * used when an entry that was sent gets its id from the service.
   */
  put(item: T, instead = this.idOf(item)) {
    const ids = [this.idOf(item), instead]
    if (instead !== ids[0]) this.firstIds.set(ids[0], instead)
    const isSame = (other: T) => ids.includes(this.idOf(other))
    this.change(items => {
      const position = Math.max(items.findIndex(isSame), 0)
      return items.filter(other => !isSame(other)).toSpliced(position, 0, item)
    })
  }

  /** Changes an item if it is still in the list. */
  update(id: unknown, change: (item: T) => T) {
    this.change(items => items.map(item => (this.idOf(item) === id ? change(item) : item)))
  }

  remove(id: unknown) {
    this.change(items => items.filter(item => this.idOf(item) !== id))
  }

  /** Calls the listener after each change until the signal is aborted. */
  onChange(listener: () => void, signal: AbortSignal) {
    this.listeners.addEventListener('change', listener, { signal })
  }

  private change(change: Change<T>) {
    if (this.running) this.changes.push(change)
    this.show(change(this.items))
  }

  /** Runs a step after the current one. Calls for the same step share one request. */
  private runNext(step: Step) {
    if (!this.work) return this.run(step)
    // The first page is already being loaded.
    if (step === 'reload' && this.cursor === undefined) return this.work
    const planned = this.next.get(step) ?? this.runLater(step)
    this.next.set(step, planned)
    return planned
  }

  private async runLater(step: Step) {
    while (this.work) await this.work
    this.next.delete(step)
    // While the connection hangs, this would only keep the learner waiting as long again.
    if (!this.failed || !this.isUnreachable) await this.run(step)
  }

  private run(step: Step) {
    this.running = step
    this.failed = undefined
    this.changes = []
    this.work = this.load(step).finally(() => {
      this.work = this.running = undefined
      this.tell()
    })
    this.tell()
    return this.work
  }

  private async load(step: Step) {
    const { changes, mark, source } = this
    const before = this.items
    try {
      const news =
        step === 'catchUp' && mark !== undefined ? await source.loadChanges?.(mark) : undefined
      const items = news ? this.renew(before, news) : await this.loadPage(step, before)
      this.show(changes.reduce((changed, change) => change(changed), items))
    } catch (error) {
      console.warn('A list was not loaded:', error)
      this.failed = step
      this.isUnreachable = (error as Partial<CallFailure>).problem === 'network'
    }
  }

  private async loadPage(step: Step, before: readonly T[]): Promise<readonly T[]> {
    const { isLocal = () => false, load, timeOf = () => 0 } = this.source
    const from = step === 'more' ? this.cursor : undefined
    const { items, next, mark } = await load(from)
    if (from === undefined) this.mark = mark
    const last = items.at(-1)
    if (last) this.border = timeOf(last)
    // The same cursor again would cause an endless loop.
    this.hasMore = next !== undefined && next !== from
    this.cursor = next
    return [...(step === 'more' ? before : before.filter(isLocal)), ...items]
  }

  private renew(before: readonly T[], { items, gone = [], mark }: Changes<T>): readonly T[] {
    const { idOf, timeOf = () => 0 } = this.source
    this.mark = mark
    const left = new Set(gone)
    const changed = new Map(items.map(item => [idOf(item), item]))
    const kept = before
      .filter(item => !left.has(idOf(item)))
      .map(item => changed.get(idOf(item)) ?? item)
    const known = new Set(kept)
    const isHere = (item: T) => !this.hasMore || timeOf(item) > this.border
    return [...items.filter(item => !known.has(item) && isHere(item)), ...kept]
  }

  private show(items: readonly T[]) {
    const ids = new Set<unknown>()
    const each = items.filter(item => {
      const id = this.idOf(item)
      return !ids.has(id) && ids.add(id)
    })
    const { arrange = (all: readonly T[]) => all, timeOf } = this.source
    this.items = arrange(timeOf ? each.toSorted((a, b) => timeOf(b) - timeOf(a)) : each)
    this.tell()
  }

  private tell() {
    this.listeners.dispatchEvent(new Event('change'))
  }
}
