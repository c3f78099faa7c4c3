import { type Connection, type Requests, StorageError, type StorageProblem } from './connection'
import type { DatabaseName } from './databases'
import { answerEarly } from './new-device'
import { Databases } from './store'
import workerUrl from './worker?worker&url'

/** What the page asks of the worker. */
export interface WorkerMessage {
  readonly id: number
  readonly method: keyof Requests
  readonly args: readonly unknown[]
}

/** What the worker says: that content has to be fetched, that newer content is in place, or the answer to one message. */
export type WorkerReply =
  | { readonly news: ContentNews }
  | { readonly id: number; readonly result: unknown }
  | { readonly id: number; readonly problem: StorageProblem; readonly reason: string }

export type ContentNews = 'missing' | 'renewed'

/** The databases of this device while they open; whoever reads or writes waits until they are. */
export interface Opening {
  readonly databases: Databases
  /** Opens one, or fails with a `StorageError`; calling it again is the way to retry. */
  open(name: DatabaseName): Promise<void>
}

/** A new device waits for the `engine` to be fetched, and answers meanwhile what it can. */
export function beginOpening(
  onNews: (news: ContentNews) => void = () => {},
  engine?: Promise<void>,
): Opening {
  const connection = engine
    ? answerEarly(engine.then(() => connect(startWorker(), onNews)))
    : connect(startWorker(), onNews)
  return { databases: new Databases(connection), open: connection.open }
}

/** Opens all that the app needs, or throws a `StorageError`. */
export async function openDatabases(): Promise<Databases> {
  const { databases, open } = beginOpening()
  await Promise.all((['learner', 'account', 'content'] as const).map(open))
  return databases
}

const startWorker = () => new Worker(workerUrl, { type: 'module' })

function connect(worker: Worker, onNews: (news: ContentNews) => void): Connection {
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
    failure = new StorageError('unsupported', event.message ?? 'The worker did not start')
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
  return { open: ask('open'), read: ask('read'), write: ask('write') }
}
