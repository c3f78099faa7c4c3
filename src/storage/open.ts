import { type Connection, type Requests, StorageError, type StorageProblem } from './connection'
import type { DatabaseName } from './databases'
import { connectSafely } from './safe-connection'
import type { SharingNews } from './sharing'
import { Databases } from './store'
import workerUrl from './worker?worker&url'

/** A request to the worker, or whether the learner sees this window, or is leaving its page. */
export type WorkerMessage =
  | { readonly id: number; readonly method: keyof Requests; readonly args: readonly unknown[] }
  | { readonly isVisible: boolean; readonly isLeft: boolean }

/** A message from the worker: the response to a request, or news about the databases. */
export type WorkerReply =
  | { readonly news: StorageNews }
  | { readonly id: number; readonly result: unknown }
  | { readonly id: number; readonly problem: StorageProblem; readonly reason: string }

/**
 * The content must be downloaded or was replaced, the device has no room for new files, the browser keeps none, so that
 * all data is lost when the page is closed, or another window has changed the learner's data.
 */
export type StorageNews = 'missing' | 'renewed' | 'full' | 'temporary' | 'changed' | SharingNews

/** The databases of this device. Requests wait until the databases are open. */
export interface Opening {
  readonly databases: Databases
  /** Opens a database. Throws a `StorageError`; call it again to retry. */
  open(name: DatabaseName): Promise<void>
  /** Takes the databases from the other window that is in use. */
  useHere(): void
}

/**
 * Starts to open the databases. On a new device, `engine` is the download of the files for the worker;
 * until it has finished, requests are answered as far as possible.
 */
export function beginOpening(
  onNews: (news: StorageNews) => void = () => {},
  engine?: Promise<void>,
): Opening {
  let show = (_isLeft = false) => {}
  const start = () => {
    const worker = startWorker()
    show = (isLeft = false) => {
      const message: WorkerMessage = { isVisible: !document.hidden && !isLeft, isLeft }
      worker.postMessage(message)
    }
    show()
    return connect(worker, onNews)
  }
  document.addEventListener('visibilitychange', () => show())
  addEventListener('pagehide', () => show(true))
  // The learner has come back to a page that the browser has kept.
  addEventListener('pageshow', ({ persisted }) => persisted && show())
  const connection = connectSafely(engine ? engine.then(start) : Promise.resolve(start()), !!engine)
  return { databases: new Databases(connection), open: connection.open, useHere: () => show() }
}

const startWorker = () => new Worker(workerUrl, { type: 'module' })

function connect(worker: Worker, onNews: (news: StorageNews) => void): Connection {
  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
  let lastId = 0
  let failure: StorageError | undefined

  worker.onmessage = ({ data: reply }: MessageEvent<WorkerReply>) => {
    if ('news' in reply) return onNews(reply.news)
    const caller = waiting.get(reply.id)
    waiting.delete(reply.id)
    if ('problem' in reply) caller?.reject(new StorageError(reply.problem, reply.reason))
    else caller?.resolve(reply.result)
  }
  worker.onerror = event => {
    // Without a message, the worker's file couldn't be loaded.
    const { message } = event
    failure = new StorageError(message ? 'unsupported' : 'content', message ?? 'No worker')
    for (const { reject } of waiting.values()) reject(failure)
    waiting.clear()
  }

  const ask =
    <K extends keyof Requests>(method: K) =>
    (...args: Parameters<Requests[K]>) =>
      new Promise<ReturnType<Requests[K]>>((resolve, reject) => {
        if (failure) return reject(failure)
        const message: WorkerMessage = { id: ++lastId, method, args }
        waiting.set(message.id, { resolve: resolve as (value: unknown) => void, reject })
        worker.postMessage(message)
      })
  return { open: ask('open'), read: ask('read'), write: ask('write'), keep: ask('keep') }
}
