import '../core/older-browsers'
import sqlite3InitModule, { type SAHPoolUtil } from '@sqlite.org/sqlite-wasm'
import type { DatabasePlan, PackedDatabase } from '../../shared/packed/databases'
import { StorageError } from './connection'
import { createEngine, fullErrors } from './engine'
import { openInMemory } from './memory'
import type { WorkerMessage, WorkerReply } from './open'
import { fetchPacked, findPacked } from './packed'

const say = (reply: WorkerReply) => postMessage(reply)
const loading = loadSqlite()
const pool = openPool()
pool.catch(() => {}) // The error is handled where `pool` is awaited.

const engine = createEngine(loading, async plan => {
  const files = await pool
  if (files) return new files.OpfsSAHPoolDb(await placeOf(plan, files))
  return openInMemory(await loading, plan.packed && (await download(plan.file)))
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
  if (fullErrors.test(String(error))) return new StorageError('full', message)
  return error instanceof StorageError ? error : new StorageError('unsupported', String(error))
}

async function loadSqlite() {
  try {
    return await sqlite3InitModule()
  } catch (error) {
    throw new StorageError(isOffline.test(String(error)) ? 'content' : 'unsupported', String(error))
  }
}

/** What the browsers say when a file can't be downloaded. */
const isOffline = /fetch|network|load failed/i

/**
 * Only one tab can open the files. The lock shows whether another tab is using them or is just closing.
 * Returns nothing if the browser has no private files, as in some private windows; then everything is
 * kept in memory.
 */
async function openPool(): Promise<SAHPoolUtil | undefined> {
  if (!(await hasFiles())) {
    say({ news: 'temporary' })
    return undefined
  }
  await holdLock()
  setInterval(touchFolder, touchMs)
  const files = await patiently(openFiles).catch(error => {
    if (!fullErrors.test(String(error))) throw error
    say({ news: 'full' })
    return patiently(() => {
      skipTest()
      return openFiles()
    })
  })
  await files.reserveMinimumCapacity(12)
  // Other editions at the same address keep their content here, too. A full device goes on with what it has.
  await files.reserveMinimumCapacity(files.getFileCount() + 6).catch(console.warn)
  return files
}

const openFiles = async () =>
  (await loading).installOpfsSAHPoolVfs({
    // Without this, a failed start would delete the learner's data.
    preserveOnInitFailure: true,
    forceReinitIfPreviouslyFailed: true,
  } as object)

/**
 * SQLite tests the browser with a new file before it opens its own. A full device has no room for it, but its data can
 * still be read. So the next folder that SQLite asks for only pretends to make a file.
 */
function skipTest() {
  const { storage } = navigator
  const file = { createSyncAccessHandle: async () => ({ close() {} }) }
  const folder = { getFileHandle: async () => file, removeEntry: async () => {} }
  storage.getDirectory = async () => {
    Reflect.deleteProperty(storage, 'getDirectory')
    return folder as unknown as FileSystemDirectoryHandle
  }
}

/**
 * In private windows and guest sessions, Chromium forgets all files after ten minutes in which none was
 * opened or listed. What SQLite reads and writes in open files doesn't count.
 */
const touchMs = 3 * 60_000

async function touchFolder() {
  try {
    await (await navigator.storage.getDirectory()).keys().next()
  } catch (error) {
    console.warn(error)
  }
}

async function hasFiles() {
  try {
    await navigator.storage.getDirectory()
    return 'createSyncAccessHandle' in FileSystemFileHandle.prototype
  } catch (error) {
    console.warn(error)
    return false
  }
}

function holdLock() {
  return new Promise<void>((resolve, reject) => {
    const waiting = new AbortController()
    let isOurs = false
    const hold = () => {
      isOurs = true
      resolve()
      return new Promise(() => {})
    }
    const look = async () => {
      const { held = [] } = await navigator.locks.query()
      // A busy device may take this long although the lock is free, and this page may have got it just now.
      if (isOurs) return
      if (!held.some(({ name }) => name === 'databases')) return lookLater()
      reject(new StorageError('in use', 'Another tab has the databases open'))
      waiting.abort()
    }
    const lookLater = () => void setTimeout(() => look().catch(reject), 1500)
    // If the browser has no locks, the files themselves tell whether they are in use.
    navigator.locks.request('databases', { signal: waiting.signal }, hold).catch(() => resolve())
    lookLater()
  })
}

/**
 * After a page is closed, its files may stay locked longer than the lock itself, on a busy device for seconds. The page
 * says when it takes too long.
 */
async function patiently<T>(run: () => Promise<T>): Promise<T> {
  for (;;) {
    try {
      return await run()
    } catch (error) {
      if (!isLocked(error)) throw error
      await new Promise(resolve => setTimeout(resolve, 100))
    }
  }
}

const isLocked = (error: unknown) =>
  error instanceof DOMException && error.name === 'NoModificationAllowedError'

/**
 * The path of the database. Existing content is used at once, and replaced in the background when
 * there is a newer version.
 */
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

async function download(file: string): Promise<Uint8Array | undefined> {
  say({ news: 'missing' })
  try {
    const latest = await findPacked(file, true)
    return latest && (await fetchPacked(latest))
  } catch (error) {
    throw new StorageError('content', String(error))
  }
}

/** Files that are being replaced. */
const outdated = new Set<string>()

const installedOf = (file: string, files: SAHPoolUtil) =>
  files.getFileNames().find(path => path.endsWith(`/${file}`) && !outdated.has(path))

/**
 * Installs each version under its own path, so that an interrupted installation doesn't damage the old
 * one.
 */
async function install(packed: PackedDatabase, files: SAHPoolUtil): Promise<string> {
  const path = `/${packed.version}/${packed.file}`
  await checkRoom(packed, files)
  const bytes = await fetchPacked(packed)
  // With the complete file, since the pool could otherwise assign the same slot to another file in
  // between.
  await files.importDb(path, bytes)
  return path
}

/** Throws if the device is full. Otherwise each try would download the whole file for nothing. */
async function checkRoom({ file, size }: PackedDatabase, files: SAHPoolUtil) {
  const path = `/room for ${file}`
  const bytes = new Uint8Array(size)
  bytes.set(new TextEncoder().encode('SQLite format 3'))
  await files.importDb(path, bytes)
  files.unlink(path)
}

/** Replaces the content if there is a newer version, and then notifies the page. */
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
