import { type Connection, type Requests, StorageError, type StorageProblem } from './connection'
import type { DatabaseName } from './databases'
import { Databases } from './store'

/** What the page asks of the worker. */
export interface Message {
  readonly id: number
  readonly method: keyof Requests
  readonly args: readonly unknown[]
}

/** What the worker says: how much new content is in place, or the answer to one message. */
export type Reply =
  | { readonly progress: number }
  | { readonly id: number; readonly result: unknown }
  | { readonly id: number; readonly problem: StorageProblem; readonly reason: string }

/**
 * Opens the databases of this device, or throws a `StorageError`; calling it again is the way to retry.
 * `onProgress` hears, from 0 to 1, how much of new content is in place.
 */
export async function openDatabases(onProgress?: (part: number) => void): Promise<Databases> {
  const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' })
  const connection = connect(worker, onProgress)
  const atStart: DatabaseName[] = ['learner', 'account', 'content']
  try {
    await Promise.all(atStart.map(name => connection.open(name)))
  } catch (error) {
    worker.terminate()
    throw error
  }
  return new Databases(connection)
}

function connect(worker: Worker, onProgress?: (part: number) => void): Connection {
  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
  let lastId = 0
  let failure: StorageError | undefined

  worker.onmessage = ({ data: reply }: MessageEvent<Reply>) => {
    if ('progress' in reply) return onProgress?.(reply.progress)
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
        const message: Message = { id: ++lastId, method, args }
        waiting.set(message.id, { resolve: resolve as (value: unknown) => void, reject })
        worker.postMessage(message)
      })
  return { open: ask('open'), read: ask('read'), write: ask('write') }
}
