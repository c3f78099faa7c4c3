import sqlite3InitModule, { type SAHPoolUtil } from '@sqlite.org/sqlite-wasm'
import { StorageError } from './connection'
import type { DatabasePlan } from './databases'
import { createEngine } from './engine'
import type { Message, Reply } from './open'
import { findPacked, type PackedDatabase, unpack } from './packed'

const say = (reply: Reply) => postMessage(reply)
const pool = openPool()
pool.catch(() => {}) // Whoever opens a database hears of it.

const engine = createEngine(async plan => {
  const files = await pool
  return new files.OpfsSAHPoolDb(await placeOf(plan, files))
})

self.onmessage = async ({ data: { id, method, args } }: MessageEvent<Message>) => {
  try {
    const run = engine[method] as (...args: readonly unknown[]) => Promise<unknown>
    say({ id, result: await run(...args) })
  } catch (error) {
    const { problem, message } = toStorageError(error)
    say({ id, problem, reason: message })
  }
}

function toStorageError(error: unknown) {
  const message = error instanceof Error ? error.message : String(error)
  if (isFull.test(String(error))) return new StorageError('full', message)
  return error instanceof StorageError ? error : new StorageError('unsupported', String(error))
}

/** The browser's own word for it, and what SQLite says when a write fails. */
const isFull = /QuotaExceeded|SQLITE_FULL|SQLITE_IOERR/

/** The files are open for one tab only; the lock tells a second tab from a page that is just closing. */
async function openPool(): Promise<SAHPoolUtil> {
  const sqlite3 = sqlite3InitModule()
  await holdLock()
  const files = await patiently(async () =>
    (await sqlite3).installOpfsSAHPoolVfs({
      // Without this, a failed start would delete the learner's data.
      preserveOnInitFailure: true,
      forceReinitIfPreviouslyFailed: true,
    } as object),
  )
  await files.reserveMinimumCapacity(12)
  return files
}

function holdLock() {
  return new Promise<void>((resolve, reject) => {
    const hold = () => {
      resolve()
      return new Promise(() => {})
    }
    navigator.locks
      .request('databases', { signal: AbortSignal.timeout(1500) }, hold)
      .catch(() => reject(new StorageError('in use', 'Another tab has the databases open')))
  })
}

/** A closed page may keep its files for a moment longer than its lock. */
async function patiently<T>(run: () => Promise<T>): Promise<T> {
  for (let triesLeft = 10; ; triesLeft--) {
    try {
      return await run()
    } catch (error) {
      if (!isLocked(error)) throw error
      if (triesLeft === 0) throw new StorageError('in use', 'Another page has the files open')
      await new Promise(resolve => setTimeout(resolve, 100))
    }
  }
}

const isLocked = (error: unknown) =>
  error instanceof DOMException && error.name === 'NoModificationAllowedError'

/** Where the database lies, after new content has been put there. */
async function placeOf({ file, packed }: DatabasePlan, files: SAHPoolUtil): Promise<string> {
  if (!packed) return `/${file}`
  const installed = files.getFileNames().find(path => path.endsWith(`/${file}`))
  try {
    const latest = await findPacked(file, !installed)
    return latest ? await install(latest, files) : (installed ?? `/${file}`)
  } catch (error) {
    // Older content serves a learner without a network better than none.
    if (installed) return installed
    throw new StorageError('content', String(error))
  }
}

/** Each version has a path of its own, so that a broken start leaves the old one whole. */
async function install(packed: PackedDatabase, files: SAHPoolUtil): Promise<string> {
  const path = `/${packed.version}/${packed.file}`
  if (files.getFileNames().includes(path)) return path
  const bytes = await unpack(packed, progress => say({ progress }))
  // In one go: while it waits for more, the pool might give the same place to another file.
  await files.importDb(path, bytes)
  for (const other of files.getFileNames()) {
    if (other !== path && other.includes(`/${packed.file}`)) files.unlink(other)
  }
  return path
}
