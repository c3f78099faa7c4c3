/*
 * Simulates a browser inside Node.js, so that the built page and worker run against files, locks,
 * channels and a journal in memory. `buildApp` bundles the two entries into scripts, and
 * `Browser.open` runs them in the contexts of a new `Window`. Timers, messages and storage
 * requests do not act at once: they queue tasks with a simulated time, which `until` and `pass`
 * run one by one, letting promises settle in between. Disk, locks, journal and preferences belong
 * to the `Browser` and outlast a window, while contexts, channels and open handles belong to the
 * `Window`.
 */
import { readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { createContext, runInContext, Script } from 'node:vm'
import { build, type Plugin } from 'vite'

const root = join(import.meta.dirname, '../../..')
const address = 'https://app.example/'

/** How many bytes the name of a file takes. */
export const nameSize = 64

/** What the page of a window exports. */
export type Page = typeof import('./page')

/**
 * Work planned for the simulated time `at`. The window in `of` decides whether it may run: a
 * frozen window's tasks wait, an ended window's are dropped.
 */
interface Task {
  readonly at: number
  readonly of: Window
  run(): void
}

interface File {
  readonly kind: 'file'
  /**
   * Can be longer than the file. Only the first `size` bytes belong to it.
   */
  bytes: Uint8Array
  size: number
  /**
   * The window that holds the access handle. While it is set, the file can be neither opened again
   * nor removed.
   */
  openIn?: Window
}

interface Folder {
  readonly kind: 'directory'
  readonly entries: Map<string, File | Folder>
}

interface HeldLock {
  readonly name: string
  readonly of: Window
  lose(): void
}

interface WaitingLock {
  readonly name: string
  readonly of: Window
  grant(): void
}

/**
 * A browser with several windows of the app. They share one disk, and run the built page and worker, each window with
 * globals of its own. Time passes only while somebody waits with `until` or `pass`. So a window can be stopped, ended or
 * refused at any moment, and the same `seed` always brings the same order.
 */
export class Browser {
  private left = Number.POSITIVE_INFINITY
  /**
   * The upper limit for `left`, so that freed bytes cannot raise it above the room that was last
   * set.
   */
  private most = this.left
  /** What the browser calls the error when there is no room. */
  fullError = 'QuotaExceededError'
  /** Decides for each write to a file whether it fails. */
  fails = () => false
  /** The files that the app downloads, by their path. Without a network, there are none. */
  readonly served = new Map<string, Uint8Array>()
  isOnline = true
  /** The addresses that the app has asked for. */
  readonly asked: string[] = []
  readonly disk: Folder = { kind: 'directory', entries: new Map() }
  readonly locks: HeldLock[] = []
  readonly waiting: WaitingLock[] = []
  readonly journal = new Map<number, unknown>()
  readonly preferences = new Map<string, string>()
  readonly windows = new Set<Window>()
  now = 0
  lastKey = 0
  private tasks: Task[] = []
  private state: number

  constructor(seed = 1) {
    this.state = seed
  }

  /** The names of all files. */
  files({ entries } = this.disk): string[] {
    return [...entries].flatMap(([name, entry]) =>
      entry.kind === 'file' ? [name] : this.files(entry),
    )
  }

  /** How many bytes the app can still store. If it frees more, others take that at once. */
  set room(size: number) {
    this.most = this.left = size
  }

  /** Takes room on the disk, or gives it back. */
  take(size: number) {
    // Throws before anything changes. Callers take room first, so a full disk leaves their folder
    // or file as it was.
    if (size > 0 && size > this.left) throw new DOMException('No room', this.fullError)
    // With `room = 100`, taking 30 leaves 70, and giving back 50 then leaves min(120, 100) = 100.
    this.left = Math.min(this.left - size, this.most)
  }

  /**
   * The mask keeps the state from 0 to 0x7fffffff, so results lie between 0 and 1. Seed 1 gives
   * the state 1103527590 and a result of about 0.514. Each call moves the state on, so an extra
   * call changes the order of all that follows.
   */
  random() {
    this.state = (Math.imul(this.state, 1103515245) + 12345) & 0x7fffffff
    return this.state / 0x7fffffff
  }

  /** Opens the app in a new window and shows it. */
  open({ page, worker }: App) {
    for (const other of this.windows) other.show(false)
    const window = new Window(this, page, worker)
    this.windows.add(window)
    return window
  }

  /** Shows one window in place of the others. */
  switchTo(window: Window) {
    for (const other of this.windows) if (other !== window) other.show(false)
    window.isFrozen = false
    window.show(true)
  }

  /**
   * Without `ms`, the delay is random, up to 3 ms, so that the seed decides which of several tasks
   * comes first. A given `ms` uses up no random number.
   */
  plan(of: Window, run: () => void, ms = this.random() * 3) {
    const task = { at: this.now + ms, of, run }
    this.tasks.push(task)
    return task
  }

  cancel(task: unknown) {
    this.tasks = this.tasks.filter(other => other !== task)
  }

  /**
   * Promises that wait for these tasks stay unsettled, as nothing else resolves them.
   */
  forget(window: Window) {
    this.tasks = this.tasks.filter(({ of }) => of !== window)
  }

  /** Lets time pass until the work is done. Fails if that would take more than some minutes. */
  async until<T>(work: Promise<T>): Promise<T> {
    let isDone = false
    const done = () => {
      isDone = true
    }
    // A failure ends the wait too. Returning `work` then passes it on to the caller.
    work.then(done, done)
    for (const end = this.now + 600_000; ; ) {
      // Promise callbacks must run before the next task is chosen, since they may finish the work
      // or plan an earlier task.
      await settle()
      if (isDone) return work
      // Nothing is left to run, only frozen windows have tasks, or the next task lies beyond ten
      // simulated minutes.
      if (!this.runNext(end)) throw new Error('Nothing leads to the end of this')
    }
  }

  async pass(ms: number) {
    const end = this.now + ms
    do await settle()
    while (this.runNext(end))
    // The clock reaches the end even if the last task came sooner: `pass(100)` from 0 with one
    // task at 40 ends at 100.
    this.now = end
  }

  private runNext(end: number) {
    let next: Task | undefined
    for (const task of this.tasks) {
      // Of tasks with the same time, the one planned first wins. Messages with a fixed delay rely
      // on this for their order.
      if (!task.of.isFrozen && (!next || task.at < next.at)) next = task
    }
    if (!next || next.at > end) return false
    this.cancel(next)
    // A window that was frozen may have overdue tasks. One planned for 20 runs at 500 if that is
    // the time now, so the clock never goes back.
    this.now = Math.max(this.now, next.at)
    next.run()
    return true
  }

  /** Gives a lock to the window that has waited for it longest. */
  release(lock: HeldLock) {
    const at = this.locks.indexOf(lock)
    // A stolen lock, or one already released by `kill`, is no longer listed. When its work ends
    // later, it must not wake another waiting request.
    if (at < 0) return
    this.locks.splice(at, 1)
    const next = this.waiting.findIndex(({ name }) => name === lock.name)
    if (next >= 0) this.waiting.splice(next, 1)[0]!.grant()
  }
}

/** The built code of a version of the app. */
export interface App {
  readonly page: Script
  readonly worker: Script
}

/** Builds the app. With `change`, the worker is that of another version, whose files differ. */
export async function buildApp(change?: (code: string, file: string) => string): Promise<App> {
  const [page, worker] = await Promise.all([
    bundle('src/storage/testing/page.ts'),
    bundle('src/storage/worker.ts', change),
  ])
  // Compiled once, then run in the context of each window that opens this app.
  return { page: new Script(page), worker: new Script(worker) }
}

async function bundle(entry: string, change = (code: string, _file: string) => code) {
  const outside: Plugin = {
    name: 'outside',
    enforce: 'pre',
    // The page's import of the worker becomes the plain string `worker`, so the page's bundle does
    // not include the worker's code. The suffix stays in the new id, by which `load` recognises
    // it.
    resolveId: id => (id.endsWith('?worker&url') ? `\0${id}` : undefined),
    load: id => (id.endsWith('?worker&url') ? 'export default "worker"' : undefined),
    transform: (code, id) => (id.endsWith('.ts') ? change(code, basename(id)) : undefined),
  }
  // The bundle is one script that puts its exports into a global named `page`, where `Window`
  // finds them. Such a script has no `import.meta`, so its address is filled in as text.
  const built = await build({
    configFile: false,
    root,
    logLevel: 'silent',
    define: { 'import.meta.url': JSON.stringify(address) },
    plugins: [outside],
    build: {
      write: false,
      minify: false,
      target: 'esnext',
      rolldownOptions: {
        input: join(root, entry),
        preserveEntrySignatures: 'strict',
        output: { format: 'iife', name: 'page', codeSplitting: false },
      },
    },
  })
  const { output } = [built].flat()[0] as { output: { code?: string }[] }
  return output[0]!.code!
}

/**
 * Compiling is needed only once. Each worker makes an instance of its own from this module.
 */
const sqlite = new WebAssembly.Module(
  readFileSync(join(root, 'node_modules/@sqlite.org/sqlite-wasm/dist/sqlite3.wasm')),
)

/** Node.js reads its own type only later, while the browser's time stands still. */
class Pieces {
  constructor(private readonly pieces: Uint8Array[]) {}

  async arrayBuffer() {
    // Copies the pieces into one new buffer. The result needs no task, so a single `settle` is
    // enough for it.
    return Uint8Array.from(this.pieces.flatMap(piece => [...piece])).buffer
  }
}

/** Everything that follows without waiting. */
const settle = () => new Promise(resolve => setImmediate(resolve))

/** One window of the app: a page and its worker. */
export class Window {
  isFrozen = false
  readonly page: Page
  /** What the databases have told the page. */
  readonly news: string[] = []
  private readonly document: EventTarget & { hidden: boolean }
  /**
   * Holds the channels of both the page and its worker.
   */
  private readonly channels = new Set<{ onmessage?(event: object): void }>()
  /**
   * The files this window has open, so that `kill` can free them for others.
   */
  private readonly files = new Set<File>()
  private isAlive = true

  constructor(
    private readonly browser: Browser,
    page: Script,
    private readonly worker: Script,
  ) {
    this.document = Object.assign(new EventTarget(), { hidden: false })
    const scope = this.scope({
      document: this.document,
      localStorage: {
        getItem: (key: string) => browser.preferences.get(key) ?? null,
        setItem: (key: string, value: string) => browser.preferences.set(key, value),
      },
      Worker: this.workerType(),
    })
    // Runs the whole page script inside the constructor, so the document, storage and worker must
    // be in the scope before.
    page.runInContext(scope)
    this.page = scope.page as Page
  }

  show(isVisible: boolean) {
    // Without a change there is no event, and an ended page hears nothing more.
    if (this.document.hidden === !isVisible || !this.isAlive) return
    this.document.hidden = !isVisible
    this.document.dispatchEvent(new Event('visibilitychange'))
  }

  /** Stops a hidden page, as browsers do to save power. It goes on when it is shown again. */
  stop() {
    // A visible page is not stopped. The tasks of a stopped one stay queued until `switchTo`.
    this.isFrozen = this.document.hidden
  }

  /** Ends the page at once, as the browser's task manager does. */
  kill() {
    const { browser } = this
    // Comes first, so that code of this window that still runs can plan nothing new.
    this.isAlive = false
    browser.windows.delete(this)
    browser.forget(this)
    for (const file of this.files) file.openIn = undefined
    const isOwn = ({ of }: { of: Window }) => of === this
    // Waiting requests must go before the held locks are released. Otherwise `release` could grant
    // a lock to this same ended window.
    for (const lock of browser.waiting.filter(isOwn))
      browser.waiting.splice(browser.waiting.indexOf(lock), 1)
    for (const lock of browser.locks.filter(isOwn)) browser.release(lock)
  }

  /** Runs later, unless the window has ended by then. */
  private plan(run: () => void, ms?: number) {
    return this.isAlive ? this.browser.plan(this, run, ms) : undefined
  }

  /**
   * The work runs when its task does, not at the call, so it sees the disk and locks as they are
   * by then. What it throws rejects the promise.
   */
  private later = <T>(work: () => T) =>
    new Promise<T>((resolve, reject) => {
      this.plan(() => {
        try {
          resolve(work())
        } catch (error) {
          reject(error)
        }
      })
    })

  /** The globals of the page or the worker. */
  private scope(more: object): Record<string, unknown> {
    const { browser } = this
    const timers = new Map<number, unknown>()
    let lastTimer = 0
    const clear = (id: number) => {
      browser.cancel(timers.get(id))
      timers.delete(id)
    }
    // The least delay of 0.01 ms makes time move on even when a timer keeps starting itself anew
    // with 0, so `until` still reaches its limit.
    const setTimeout = (run: (...args: unknown[]) => void, ms = 0, ...args: unknown[]) => {
      const id = ++lastTimer
      timers.set(
        id,
        this.plan(() => run(...args), Math.max(ms, 0.01)),
      )
      return id
    }
    const scope: Record<string, unknown> = {
      console,
      crypto,
      TextDecoder,
      TextEncoder,
      URL,
      URLSearchParams,
      AbortController,
      AbortSignal,
      DOMException,
      Event,
      EventTarget,
      structuredClone,
      location: new URL(address),
      performance: { now: () => browser.now },
      queueMicrotask,
      setTimeout,
      clearTimeout: clear,
      // Intervals never fire here.
      setInterval: () => 0,
      clearInterval: () => {},
      addEventListener: () => {},
      fetch: (url: string) => this.fetch(new URL(url, address)),
      Blob: Pieces,
      navigator: {
        // Read on each access, so a change of `isOnline` reaches windows that are already open.
        get onLine() {
          return browser.isOnline
        },
        language: 'en',
        storage: Object.create({
          getDirectory: () => this.later(() => this.folder(browser.disk)),
        }),
        locks: this.locks(),
      },
      BroadcastChannel: this.channelType(),
      indexedDB: this.journal(),
      IDBKeyRange: { bound: (first: number, last: number) => [first, last] },
      ...more,
    }
    scope.globalThis = scope.self = scope
    return createContext(scope)
  }

  private async fetch({ pathname, search }: URL) {
    const { browser } = this
    browser.asked.push(pathname + search)
    // Whether there is a network counts when this task runs, not when the request was made.
    await this.later(() => {})
    // The WebAssembly file is answered even offline, and with no bytes, because
    // `instantiateStreaming` below ignores the response and uses the compiled module.
    const isCached = pathname.endsWith('.wasm')
    if (!browser.isOnline && !isCached) throw new TypeError('Failed to fetch')
    const bytes = isCached ? new Uint8Array() : browser.served.get(pathname)
    const pieces = bytes ? [bytes] : []
    return {
      ok: Boolean(bytes),
      status: bytes ? 200 : 404,
      headers: new Headers(),
      json: async () => JSON.parse(new TextDecoder().decode(bytes)),
      body: {
        getReader: () => ({
          // `done` is worked out before `pop`, so the first read brings all bytes and the second
          // reports the end.
          read: async () => ({ done: !pieces.length, value: pieces.pop() }),
        }),
      },
    }
  }

  private channelType() {
    const { browser, channels } = this
    return class {
      onmessage?: (event: object) => void
      constructor() {
        channels.add(this)
      }
      postMessage(data: unknown) {
        // Reaches every channel but the sender's own, including that of the worker in the same
        // window. The handler is looked up on delivery, so it may be set after the message was
        // sent.
        for (const other of browser.windows) {
          for (const channel of other.channels)
            if ((channel as unknown) !== this)
              browser.plan(other, () => channel.onmessage?.({ data }))
        }
      }
    }
  }

  private locks() {
    const { browser } = this
    type Work = (lock: object | null) => unknown
    type Options = { ifAvailable?: boolean; steal?: boolean }
    // The options may be left out, in which case the second argument is the work.
    const request = async (name: string, options: Options | Work, work = options as Work) => {
      const { ifAvailable, steal } = typeof options === 'function' ? ({} as Options) : options
      await this.later(() => {})
      const isHeld = () => browser.locks.find(lock => lock.name === name)
      if (steal) {
        const lost = isHeld()
        // Once it is off the list, the stolen lock counts as free, and the thief goes on without
        // waiting. The former holder's request is rejected, but its work is not interrupted.
        if (lost) browser.locks.splice(browser.locks.indexOf(lost), 1)
        lost?.lose()
      }
      if (isHeld()) {
        if (ifAvailable) return work(null)
        // Goes on when `release` picks this entry, the first in the queue with that name.
        await new Promise<void>(grant => browser.waiting.push({ name, of: this, grant }))
      }
      return new Promise((resolve, reject) => {
        const lose = () => reject(new DOMException('Stolen', 'AbortError'))
        const lock = { name, of: this, lose }
        // The window may have ended during the wait. It then takes no lock, and the request never
        // settles.
        if (!this.isAlive) return
        browser.locks.push(lock)
        Promise.resolve(work({ name })).then(
          result => {
            browser.release(lock)
            resolve(result)
          },
          error => {
            browser.release(lock)
            reject(error)
          },
        )
      })
    }
    const query = () => this.later(() => ({ held: browser.locks.map(({ name }) => ({ name })) }))
    return { request, query }
  }

  /** What `journal.ts` needs of an indexed database. */
  private journal() {
    const { browser } = this
    const store = {
      add: (entry: object) => {
        const key = ++browser.lastKey
        // The copy keeps later changes to the caller's object out of the journal.
        browser.journal.set(key, structuredClone({ ...entry, key }))
        return key
      },
      getAll: () =>
        [...browser.journal].sort(([a], [b]) => a - b).map(([, entry]) => structuredClone(entry)),
      // Both bounds are included: [2, 4] deletes the keys 2, 3 and 4.
      delete: ([first, last]: [number, number]) => {
        for (const key of browser.journal.keys())
          if (key >= first && key <= last) browser.journal.delete(key)
      },
    }
    const transaction = () => {
      // Calls on the object store are only noted here and run together in one task. A window that
      // ends before that task leaves nothing of the transaction behind.
      const asked: { result?: unknown; run(): unknown }[] = []
      const opened = {
        error: undefined as unknown,
        oncomplete: () => {},
        onabort: () => {},
        commit: () => {},
        objectStore: () =>
          Object.fromEntries(
            Object.entries(store).map(([name, run]) => [
              name,
              (...args: never[]) => {
                const request = { run: () => (run as (...args: never[]) => unknown)(...args) }
                asked.push(request)
                return request
              },
            ]),
          ),
      }
      this.plan(() => {
        try {
          // Refuses before the first request, so a failed transaction has changed nothing.
          if (browser.fails()) throw new DOMException('Refused', 'QuotaExceededError')
          // Requests have no events of their own. Their results are there once `oncomplete` is
          // called.
          for (const request of asked) request.result = request.run()
        } catch (error) {
          opened.error = error
          return this.plan(() => opened.onabort())
        }
        // The page hears of it a little later, and may be ended in between.
        this.plan(() => opened.oncomplete())
      }, 0.01)
      return opened
    }
    return {
      open: () => {
        const request = { result: { transaction }, onsuccess: () => {} }
        this.plan(() => request.onsuccess())
        return request
      },
    }
  }

  private workerType() {
    const start = () => {
      const scope = this.scope({
        WorkerGlobalScope: Object,
        SharedArrayBuffer: undefined,
        FileSystemHandle: Object,
        FileSystemDirectoryHandle: Object,
        FileSystemFileHandle: { prototype: { createSyncAccessHandle: true } },
        postMessage: (data: unknown) => {
          // Copied when sent, so the receiver does not see what the sender changes afterwards.
          const copy = structuredClone(data)
          this.plan(() => worker.onmessage?.({ data: copy }))
        },
      })
      // Without a wait of its own, during which the browser's time would go on.
      const own = runInContext('WebAssembly', scope) as typeof WebAssembly
      own.instantiateStreaming = async (_, imports) => ({
        module: sqlite,
        instance: new own.Instance(sqlite, imports),
      })
      this.worker.runInContext(scope)
      return scope as { onmessage?(event: object): void }
    }
    const worker: { onmessage?(event: object): void; postMessage(data: unknown): void } = {
      postMessage: data => {
        const copy = structuredClone(data)
        // Messages keep their order.
        this.plan(() => inside.onmessage?.({ data: copy }), 0.01)
      },
    }
    // The worker's script runs once for each window, before the page's own script.
    const inside = start()
    // A constructor that returns an object makes `new` give that object, so the page always gets
    // the one worker that is already running.
    return function Worker() {
      return worker
    }
  }

  private folder({ entries }: Folder) {
    const { browser } = this
    // Handles are made anew on each call, but share the entry. That is why the open state is kept
    // in the file and not in a handle.
    const handleOf = (name: string, entry: File | Folder) =>
      entry.kind === 'file' ? this.file(name, entry) : { name, ...this.folder(entry) }
    const get = (name: string, kind: 'file' | 'directory', isNew = false) =>
      this.later(() => {
        const known = entries.get(name)
        if (known) return handleOf(name, known)
        if (!isNew) throw new DOMException(name, 'NotFoundError')
        browser.take(nameSize)
        const made: File | Folder =
          kind === 'file'
            ? { kind, bytes: new Uint8Array(), size: 0 }
            : { kind, entries: new Map() }
        entries.set(name, made)
        return handleOf(name, made)
      })
    const list = async function* () {
      // Goes through a copy, so entries added or removed during the loop do not disturb it.
      for (const [name, entry] of [...entries]) yield [name, handleOf(name, entry)] as const
    }
    return {
      kind: 'directory',
      [Symbol.asyncIterator]: list,
      async *keys() {
        yield* [...entries.keys()]
      },
      getFileHandle: (name: string, { create = false } = {}) => get(name, 'file', create),
      getDirectoryHandle: (name: string, { create = false } = {}) => get(name, 'directory', create),
      removeEntry: (name: string) =>
        this.later(() => {
          const entry = entries.get(name)
          if (!entry) throw new DOMException(name, 'NotFoundError')
          if (entry.kind === 'file' && entry.openIn)
            throw new DOMException(name, 'NoModificationAllowedError')
          entries.delete(name)
          // Removing a file of 100 bytes gives back 164: its content and its name.
          browser.take(-nameSize - (entry.kind === 'file' ? entry.size : 0))
        }),
    }
  }

  private file(name: string, file: File) {
    const { browser, files } = this
    // The buffer gets twice the needed size, so that many small writes do not copy it each time:
    // growing to 100 makes room for 200. Bytes cut off are set to zero, so they do not reappear if
    // the file grows again.
    const resize = (size: number) => {
      browser.take(size - file.size)
      if (size > file.bytes.length) {
        const bytes = new Uint8Array(size * 2)
        bytes.set(file.bytes)
        file.bytes = bytes
      } else if (size < file.size) file.bytes.fill(0, size, file.size)
      file.size = size
    }
    const createSyncAccessHandle = () =>
      this.later(() => {
        if (file.openIn) throw new DOMException(name, 'NoModificationAllowedError')
        file.openIn = this
        files.add(file)
        return {
          getSize: () => file.size,
          read(into: Uint8Array, { at = 0 } = {}) {
            // Stops at the end of the file: of 10 bytes, reading 4 at position 8 gives 2. The rest
            // of `into` stays as it was.
            const found = file.bytes.subarray(at, Math.min(file.size, at + into.byteLength))
            new Uint8Array(into.buffer, into.byteOffset, into.byteLength).set(found)
            return found.length
          },
          write(from: Uint8Array, { at = 0 } = {}) {
            if (browser.fails()) throw new DOMException('Refused', 'InvalidStateError')
            const end = at + from.byteLength
            // Writing 4 bytes at position 20 of a file of 10 makes it 24 long, takes 14 bytes of
            // room and leaves zeros in the gap.
            if (end > file.size) resize(end)
            file.bytes.set(new Uint8Array(from.buffer, from.byteOffset, from.byteLength), at)
            return from.byteLength
          },
          truncate: resize,
          // Written bytes are on the shared disk at once and outlast `kill`, so nothing is left to
          // do.
          flush: () => {},
          close: () => {
            file.openIn = undefined
            files.delete(file)
          },
        }
      })
    return {
      kind: 'file',
      name,
      createSyncAccessHandle,
      getFile: () => this.later(() => ({ size: file.size })),
    }
  }
}
