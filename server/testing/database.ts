/*
 * Makes a new database for tests, as a file in a temporary folder or, if vitest provides an
 * address, on that PostgreSQL server.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { inject } from 'vitest'
import { openStore } from '../store/open-store'

/** An empty database of the engine that the tests run on. */
export async function emptyDatabase() {
  const postgres = inject('postgres')
  if (!postgres) {
    const folder = mkdtempSync(join(tmpdir(), 'service-'))
    return {
      database: join(folder, 'study.sqlite'),
      remove: () => rmSync(folder, { recursive: true }),
    }
  }
  // A name without quotes can't contain hyphens in SQL, so the UUID loses them.
  const name = `study_${crypto.randomUUID().replaceAll('-', '')}`
  const store = openStore(postgres)
  await store.define(`CREATE DATABASE ${name}`)
  await store.close()
  return { database: new URL(name, postgres).href, remove: () => {} }
}
