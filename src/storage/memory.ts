import sqlite3InitModule, { type Database, type Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import type { Connection } from './connection'
import { createEngine } from './engine'
import { Databases } from './store'

/** Opens a database in memory, with the content of a file if there is one. */
export function openInMemory({ capi, oo1, wasm }: Sqlite3Static, bytes?: Uint8Array): Database {
  const database = new oo1.DB(':memory:')
  if (!bytes?.length) return database
  const flags = capi.SQLITE_DESERIALIZE_FREEONCLOSE | capi.SQLITE_DESERIALIZE_RESIZEABLE
  const place = wasm.allocFromTypedArray(bytes)
  capi.sqlite3_deserialize(database, 'main', place, bytes.length, bytes.length, flags)
  return database
}

/**
 * Databases in memory, for tests and for use without a browser. They are empty, except for those whose
 * files are given by name.
 */
export const openMemoryDatabases = async (files?: ReadonlyMap<string, Uint8Array>) =>
  new Databases(await connectToMemory(files))

export async function connectToMemory(
  files: ReadonlyMap<string, Uint8Array> = new Map(),
): Promise<Connection> {
  const sqlite3 = await sqlite()
  // Node.js reads files as its own type of array, which SQLite doesn't take.
  const bytesOf = (file: string) => new Uint8Array(files.get(file) ?? [])
  return createEngine(sqlite3, async ({ file }) => openInMemory(sqlite3, bytesOf(file)))
}

let loading: ReturnType<typeof sqlite3InitModule> | undefined
const sqlite = () => (loading ??= sqlite3InitModule())
