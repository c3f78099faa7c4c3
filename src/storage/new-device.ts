import sqliteUrl from '@sqlite.org/sqlite-wasm/sqlite3.wasm?url'
import { download } from '../core/download'
import workerUrl from './worker?worker&url'

/** Whether nothing was ever stored on this device, or can't be, as in some private windows. */
export async function isNewDevice(): Promise<boolean> {
  try {
    const folder = await navigator.storage.getDirectory()
    return Boolean((await folder.keys().next()).done)
  } catch {
    return true
  }
}

/** Loads the files for the worker in advance, so that it gets them from the browser's cache. */
export async function fetchEngine(): Promise<void> {
  const options = { priority: 'low', timeoutMs: 30_000 } as const
  await Promise.all([workerUrl, sqliteUrl].map(url => download(url, options)))
}
