/*
 * Works on real files in a temporary folder that each test gets anew, and checks that a data file
 * has one holder and that others can't read what is stored.
 */
import { chmodSync, mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { Uploads } from '../data/uploads'
import { lockFile } from './data-file'
import { SqliteStore } from './sqlite-store'

let folder: string
let file: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'file-'))
  file = join(folder, 'study.sqlite')
})
afterEach(() => rmSync(folder, { recursive: true }))

test('a file has only one process at a time', () => {
  lockFile(file)
  // SQLite's locks also hold between two connections of one process, so the second call fails
  // here, and without the default wait of ten seconds.
  expect(() => lockFile(file, 0)).toThrow(`Another process of the service uses ${file}`)
})

test.skipIf(process.platform === 'win32')(
  'only the own user reads what learners have',
  async () => {
    writeFileSync(file, '')
    chmodSync(file, 0o644)
    const uploads = join(folder, 'uploads')
    mkdirSync(uploads, { mode: 0o755 })
    const store = new SqliteStore(file)
    await store.define('CREATE TABLE Thing(id TEXT)')
    new Uploads(store, uploads)
    // The two files beside the database exist while it is open, so the modes are read before the
    // store closes.
    const paths = [file, `${file}-wal`, `${file}-shm`, uploads]
    const modes = paths.map(path => (statSync(path).mode & 0o777).toString(8))
    await store.close()
    expect(modes).toEqual(['600', '600', '600', '700'])
  },
)
