import sqlite3InitModule, { type SAHPoolUtil } from '@sqlite.org/sqlite-wasm'
import { StorageError } from './connection'
import type { DatabasePlan } from './databases'
import { createEngine } from './engine'
import type { WorkerMessage, WorkerReply } from './open'
import { fetchPacked, findPacked, type PackedDatabase } from './packed'

const say = (reply: WorkerReply) => postMessage(reply)
const pool = openPool()
pool.catch(() => {}) // Whoever opens a database hears of it.

const engine = createEngine(async plan => {
  const files = await pool
  return new files.OpfsSAHPoolDb(await placeOf(plan, files))
})

self.onmessage = async ({ data: { id, method, args } }: MessageEvent<WorkerMessage>) => {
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

/** Where the database lies. What is there serves at once, and newer content takes its place later. */
async function placeOf({ file, packed }: DatabasePlan, files: SAHPoolUtil): Promise<string> {
  if (!packed) return `/${file}`
  const installed = installedOf(file, files)
  if (installed) {
    renew(file, files).catch(console.warn)
    return installed
  }
  say({ news: 'missing' })
  try {
    const latest = await findPacked(file, true)
    return latest ? await install(latest, files) : `/${file}`
  } catch (error) {
    throw new StorageError('content', String(error))
  }
}

/** Files that newer ones take the place of. */
const outdated = new Set<string>()

const installedOf = (file: string, files: SAHPoolUtil) =>
  files.getFileNames().find(path => path.endsWith(`/${file}`) && !outdated.has(path))

/** Each version has a path of its own, so that a broken start leaves the old one whole. */
async function install(packed: PackedDatabase, files: SAHPoolUtil): Promise<string> {
  const path = `/${packed.version}/${packed.file}`
  const bytes = await fetchPacked(packed)
  // In one go: while it waits for more, the pool might give the same place to another file.
  await files.importDb(path, bytes)
  return path
}

/** Looks for newer content, and tells when it has taken the place of the old one. */
async function renew(file: string, files: SAHPoolUtil) {
  const latest = await findPacked(file, false)
  if (!latest) return
  const path = `/${latest.version}/${file}`
  const isThere = files.getFileNames().includes(path)
  const old = files.getFileNames().filter(other => other !== path && other.endsWith(`/${file}`))
  if (!old.length) return
  if (!isThere) await install(latest, files)
  for (const other of old) outdated.add(other)
  await engine.close(file)
  for (const other of old) {
    files.unlink(other)
    files.unlink(`${other}-journal`)
  }
  say({ news: 'renewed' })
}
