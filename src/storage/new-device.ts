import sqliteUrl from '@sqlite.org/sqlite-wasm/sqlite3.wasm?url'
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
  const load = async (url: string) => {
    const response = await fetch(url, { priority: 'low' })
    if (!response.ok) throw new Error(`${url} answers ${response.status}`)
    await response.arrayBuffer()
  }
  await Promise.all([workerUrl, sqliteUrl].map(load))
}
