/** A part of a list as the service gives it. */
export interface Page<T, C> {
  items: readonly T[]
  /** Where the next page begins, in whatever way the service counts; missing at the end. */
  next?: C
}

interface Source<T, C> {
  /** Without a cursor it is the first page. */
  load(cursor?: C): Promise<Page<T, C>>
  idOf(item: T): unknown
  /** Puts the list in order, where that isn't the order of the pages. */
  arrange?(items: readonly T[]): readonly T[]
  /** What the service doesn't have yet, such as an entry that is being sent, outlives each loading. */
  isLocal?(item: T): boolean
}

type Step = 'reload' | 'catchUp' | 'more'
type Change<T> = (items: readonly T[]) => readonly T[]

/**
 * A list that only the service holds, from the newest on. It is loaded page by page, one request at a
 * time, and holds each record once. A failed request is no error of the caller: the list says so
 * (`failed`) and can `retry`. `<app-listing>` draws it.
 */
export class Listing<T, C = unknown> {
  items: readonly T[] = []
  /** False once the last page is here. */
  hasMore = true
  failed?: Step
  running?: Step

  private cursor?: C
  private work?: Promise<void>
  /** Changes during a request, made again to what the reply says: it can't know of them. */
  private changes: Change<T>[] = []
  private readonly listeners = new EventTarget()

  constructor(private readonly source: Source<T, C>) {}

  get idOf() {
    return this.source.idOf
  }

  /** Adds the next page. */
  async loadMore() {
    if (this.hasMore) await (this.work ?? this.run('more'))
  }

  /** Begins anew with the first page. What is here stays until that has come. */
  reload() {
    return this.runNext('reload')
  }

  /** Adds what is new, and keeps the older pages. */
  catchUp() {
    return this.runNext('catchUp')
  }

  async retry() {
    if (this.failed) await (this.work ?? this.run(this.failed))
  }

  /**
   * Adds a record as the newest, or in the place of the one that has its id, or the given one: an
   * entry that was sent gets its id from the service.
   */
  put(item: T, instead = this.idOf(item)) {
    const ids = [this.idOf(item), instead]
    const isSame = (other: T) => ids.includes(this.idOf(other))
    this.change(items => {
      const position = Math.max(items.findIndex(isSame), 0)
      return items.filter(other => !isSame(other)).toSpliced(position, 0, item)
    })
  }

  remove(id: unknown) {
    this.change(items => items.filter(item => this.idOf(item) !== id))
  }

  /** Calls the listener after each change until the signal ends. */
  onChange(listener: () => void, signal: AbortSignal) {
    this.listeners.addEventListener('change', listener, { signal })
  }

  private change(change: Change<T>) {
    if (this.running) this.changes.push(change)
    this.show(change(this.items))
  }

  private async runNext(step: Step) {
    // The first page is on its way already.
    if (this.work && this.cursor === undefined) return this.work
    while (this.work) await this.work
    await this.run(step)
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
    const before = this.items
    const from = step === 'more' ? this.cursor : undefined
    try {
      const items = this.join(step, before, await this.source.load(from), from)
      this.show(this.changes.reduce((changed, change) => change(changed), items))
    } catch (error) {
      console.warn('A list was not loaded:', error)
      this.failed = step
    }
  }

  private join(
    step: Step,
    before: readonly T[],
    { items, next }: Page<T, C>,
    from?: C,
  ): readonly T[] {
    const { idOf, isLocal = () => false } = this.source
    const local = before.filter(isLocal)
    if (step === 'catchUp') {
      const loaded = new Map(items.map(item => [idOf(item), item]))
      const known = before.filter(item => loaded.has(idOf(item)))
      if (known.length) {
        const fresh = items.filter(item => !known.some(other => idOf(other) === idOf(item)))
        return [...local, ...fresh, ...before.map(item => loaded.get(idOf(item)) ?? item)]
      }
    }
    // A page that leads to itself would be asked for without an end.
    this.hasMore = next !== undefined && next !== from
    this.cursor = next
    return [...(step === 'more' ? before : local), ...items]
  }

  private show(items: readonly T[]) {
    const ids = new Set<unknown>()
    const each = items.filter(item => {
      const id = this.idOf(item)
      return !ids.has(id) && ids.add(id)
    })
    this.items = this.source.arrange?.(each) ?? each
    this.tell()
  }

  private tell() {
    this.listeners.dispatchEvent(new Event('change'))
  }
}
