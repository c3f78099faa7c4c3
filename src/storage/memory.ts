import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import { createEngine } from './engine'
import { Databases } from './store'

/**
 * Databases in memory, for tests and for use without a browser. They are empty, except for those whose
 * files are given by name.
 */
export async function openMemoryDatabases(
  files: ReadonlyMap<string, Uint8Array> = new Map(),
): Promise<Databases> {
  const { capi, oo1, wasm } = await sqlite()
  const open = async ({ file }: { file: string }) => {
    const database = new oo1.DB(':memory:')
    const bytes = new Uint8Array(files.get(file) ?? [])
    if (!bytes.length) return database
    const flags = capi.SQLITE_DESERIALIZE_FREEONCLOSE | capi.SQLITE_DESERIALIZE_RESIZEABLE
    const place = wasm.allocFromTypedArray(bytes)
    capi.sqlite3_deserialize(database, 'main', place, bytes.length, bytes.length, flags)
    return database
  }
  return new Databases(createEngine(open))
}

let loading: ReturnType<typeof sqlite3InitModule> | undefined
const sqlite = () => (loading ??= sqlite3InitModule())
