import '../core/older-browsers'
import sqlite3InitModule, { type SAHPoolUtil } from '@sqlite.org/sqlite-wasm'
import type { DatabasePlan, PackedDatabase } from '../../shared/packed/databases'
import { StorageError } from './connection'
import { type DatabaseName, databasePlans } from './databases'
import { createEngine, type Engine, fullErrors } from './engine'
import { openInMemory } from './memory'
import type { WorkerMessage, WorkerReply } from './open'
import { fetchPacked, findPacked, forgetList } from './packed'
import { moveJournal } from './safe-connection'
import { Sharing } from './sharing'

const say = (reply: WorkerReply) => postMessage(reply)
const loading = loadSqlite()
loading.catch(() => {}) // The error is handled where `loading` is awaited.
let pool: SAHPoolUtil | undefined

const sharing = new Sharing(
  {
    async open() {
      if (pool) await unpause(pool)
      else pool = await openPool()
      await makePlaces(pool)
      // The journal is read while the databases open.
      catchUpAgain().catch(console.warn)
    },
    close() {
      engine.closeAll()
      pool!.pauseVfs()
    },
  },
  news => {
    say({ news })
    if (news !== 'here') return
    catchingUp = undefined
    lookForChanges().catch(console.warn)
  },
)

/** Runs work while no other window has the files. */
async function withFiles<T>(work: (files: SAHPoolUtil) => T | Promise<T>): Promise<T> {
  await loading
  return sharing.use(() => work(pool!))
}

async function lookForChanges() {
  if (await engine.reopen()) say({ news: 'changed' })
}

/** Without private files, as in some private windows, everything is kept in memory. */
const areThereFiles = hasFiles()
void areThereFiles.then(areThere => {
  if (areThere) setInterval(touchFolder, touchMs)
  else say({ news: 'temporary' })
})

const databases = createEngine(loading, async plan => {
  if (!(await areThereFiles)) {
    return openInMemory(await loading, plan.packed && (await download(plan.file)))
  }
  if (plan.packed) await ensureInstalled(plan.file)
  return withFiles(files => new files.OpfsSAHPoolDb(placeOf(plan, files)))
})

/** Unset when the journal may have something new. */
let catchingUp: Promise<void> | undefined

/** Makes the changes that ended windows have left in the journal. Whoever gets the files does this first. */
const catchUp = () => withFiles(() => (catchingUp ??= moveJournal(databases)))

function catchUpAgain() {
  catchingUp = undefined
  return catchUp()
}

const isInJournal = async (name: DatabaseName) =>
  !('packed' in databasePlans[name]) && (await areThereFiles)

const engine: Engine = {
  ...databases,
  async read(name, sql, args) {
    if (await isInJournal(name)) await catchUp().catch(() => {})
    return databases.read(name, sql, args)
  },
  async write(name, changes, entry) {
    // On a full device, there may be room by now.
    if (await isInJournal(name)) await catchUp().catch(catchUpAgain)
    return databases.write(name, changes, entry)
  },
  keep: async isKept => (isKept ? sharing.hold() : sharing.release()),
}

self.onmessage = async ({ data }: MessageEvent<WorkerMessage>) => {
  if ('isVisible' in data) {
    // The download of SQLite must not keep the files from other windows.
    if ((await areThereFiles) && (await loading.catch(() => undefined)))
      sharing.show(data.isVisible, data.isLeft)
    return
  }
  const { id, method, args } = data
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

const openPool = () =>
  openFiles().catch(async error => {
    if (!fullErrors.test(String(error))) throw error
    say({ news: 'full' })
    // On a new device, there is no folder yet.
    await removeUnfinished().catch(console.warn)
    skipTest()
    return openFiles()
  })

const unpause = (files: SAHPoolUtil) =>
  files.unpauseVfs().catch(async error => {
    if (!fullErrors.test(String(error))) throw error
    await removeUnfinished()
    return files.unpauseVfs()
  })

/** Other editions at the same address keep their content here, too. A full device goes on with what it has. */
async function makePlaces(files: SAHPoolUtil) {
  try {
    await files.reserveMinimumCapacity(Math.max(12, files.getFileCount() + 6))
  } catch (error) {
    console.warn(error)
    files.pauseVfs()
    await removeUnfinished()
    await files.unpauseVfs()
  }
}

/** What SQLite writes to each of its files first. */
const headerSize = 4096

/**
 * There may have been room for a new file's name, but not for its header. SQLite would complete it at the next opening,
 * and give up all files if there still is no room.
 */
async function removeUnfinished() {
  let folder = await navigator.storage.getDirectory()
  for (const name of ['.opfs-sahpool', '.opaque']) folder = await folder.getDirectoryHandle(name)
  for await (const name of folder.keys()) {
    const file = await (await folder.getFileHandle(name)).getFile()
    if (file.size < headerSize) await folder.removeEntry(name)
  }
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

/** Downloads packed content on first use. Existing content is used at once, and renewed in the background. */
async function ensureInstalled(file: string) {
  if (await withFiles(files => installedOf(file, files))) {
    renew(file).catch(console.warn)
    return
  }
  say({ news: 'missing' })
  try {
    const latest = await findPacked(file, true)
    if (latest) await install(latest)
  } catch (error) {
    throw new StorageError('content', String(error))
  }
}

/** Where the packed content was when it was last opened. */
const places = new Map<string, string>()

function placeOf({ file, packed }: DatabasePlan, files: SAHPoolUtil): string {
  const place = (packed && installedOf(file, files)) || `/${file}`
  // Another window may have renewed it.
  if ((places.get(file) ?? place) !== place) say({ news: 'renewed' })
  places.set(file, place)
  return place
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

/** The other versions of packed content that are here. */
const othersIn = (files: SAHPoolUtil, latest: PackedDatabase) =>
  files.getFileNames().filter(path => path !== placeFor(latest) && path.endsWith(`/${latest.file}`))

const placeFor = ({ file, version }: PackedDatabase) => `/${version}/${file}`

/**
 * Installs each version under its own path, so that an interrupted installation doesn't damage the old
 * one. Another window may do the same.
 */
async function install(packed: PackedDatabase) {
  const path = placeFor(packed)
  const isThere = (files: SAHPoolUtil) => files.getFileNames().includes(path)
  if (await withFiles(isThere)) return
  await withFiles(files => checkRoom(packed, files))
  const bytes = await fetchPacked(packed)
  // With the complete file, since the pool could otherwise assign the same slot to another file in
  // between.
  await withFiles(async files => isThere(files) || (await files.importDb(path, bytes)))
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
async function renew(file: string) {
  const hasOther = async (latest: PackedDatabase) =>
    (await withFiles(files => othersIn(files, latest))).length > 0
  const listed = await findPacked(file, false)
  if (!listed || !(await hasOther(listed))) return
  // Another window may have installed a version that is newer than the list here.
  forgetList()
  const latest = await findPacked(file, false)
  if (!latest || !(await hasOther(latest))) return
  await install(latest)
  const path = placeFor(latest)
  await withFiles(async files => {
    const old = othersIn(files, latest)
    for (const other of old) outdated.add(other)
    await engine.close(file)
    for (const other of old) {
      files.unlink(other)
      files.unlink(`${other}-journal`)
      outdated.delete(other)
    }
    places.set(file, path)
  })
  say({ news: 'renewed' })
}
