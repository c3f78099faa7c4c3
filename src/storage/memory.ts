import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import { createEngine } from './engine'
import { Databases } from './store'

/** Empty databases that live as long as the page or the test; they work outside a browser too. */
export async function openMemoryDatabases(): Promise<Databases> {
  const { oo1 } = await sqlite()
  return new Databases(createEngine(async () => new oo1.DB(':memory:')))
}

let loading: ReturnType<typeof sqlite3InitModule> | undefined
const sqlite = () => (loading ??= sqlite3InitModule())
