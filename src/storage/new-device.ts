import sqliteUrl from '@sqlite.org/sqlite-wasm/sqlite3.wasm?url'
import type { Connection, Rows } from './connection'
import type { DatabaseName } from './databases'
import workerUrl from './worker?worker&url'

/** Whether nothing was ever stored on this device. Returns false if the browser can't tell. */
export async function isNewDevice(): Promise<boolean> {
  try {
    const folder = await navigator.storage.getDirectory()
    return Boolean((await folder.keys().next()).done)
  } catch {
    return false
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

const nothing: Rows = { columns: [], values: [] }

/**
 * Answers requests on a new device before the databases are open: reading returns nothing, unless
 * something was written to the table.
 */
export function answerEarly(later: Promise<Connection>): Connection {
  const empty = new Set<DatabaseName>(['learner', 'account'])
  const written: { name: DatabaseName; table: string }[] = []
  const opened = later.then(async connection => {
    await Promise.all([...empty].map(name => connection.open(name)))
    empty.clear()
  })
  opened.catch(() => {}) // The error is handled where `later` is awaited.
  return {
    open: async name => (await later).open(name),
    async read(name, sql, args) {
      const isEmpty =
        empty.has(name) && !written.some(one => one.name === name && sql.includes(one.table))
      return isEmpty ? nothing : (await later).read(name, sql, args)
    },
    async write(name, changes) {
      for (const { sql } of changes) {
        written.push({ name, table: /INTO (\w+)/.exec(sql)?.[1] ?? '' })
      }
      return (await later).write(name, changes)
    },
  }
}
