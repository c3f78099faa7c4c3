import { readdir, rename, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { Id } from '../../shared/records/fields'
import { among } from '../store/sql'
import type { Store } from '../store/store'
import type { Tables } from '../store/tables'

const dayMs = 86_400_000
/** A device may have been without a network for months, with texts that name a file which it had sent before. */
const keptMs = 365 * dayMs
/** All texts are searched for the names, so this isn't done each day. */
const restMs = 30 * dayMs
const mostAtOnce = 10_000
/** In place of the time when a file was last named, once the text was deleted for which it was sent. */
const released = 0
/** A file that is being deleted. It can't be found any more, but still be brought back. */
const hidden = '.unused-'
const anyName = /(?<![0-9a-f])[0-9a-f]{40}\.[a-z0-9]+/g

/** A table whose texts may name files, and the column by which it is read in steps. */
type Texts = readonly [table: string, key: string, ...columns: readonly string[]]

const otherTables: readonly Texts[] = [
  ['Challenge', 'id', 'dataJson'],
  ['ChallengePair', 'id', 'answers'],
  ['Discussion', 'id', 'content', 'image'],
  ['Feedback', 'id', 'text'],
  ['Notice', 'id', 'content'],
]

export function textsWithFiles({ cards, notes, profiles, settings, topics }: Tables): Texts[] {
  return [
    ...[cards, topics].map((table): Texts => [table.name, 'id', ...table.texts]),
    ...[notes, profiles, settings].map((table): Texts => [table.name, 'userId', ...table.texts]),
    ...otherTables,
  ]
}

/** Finds the files of learners that nothing has named for a year, and deletes them. */
export class UnusedFiles {
  constructor(
    private readonly store: Store,
    private readonly tables: Tables,
    private readonly folder: string,
  ) {}

  /** `pause` is called after each small step, so that others get their turn. */
  async delete(pause: () => Promise<unknown>) {
    await this.finishEarlier()
    const sql = `SELECT min(time) AS time FROM Upload WHERE time > ${released}`
    const { time: oldest } = (await this.store.first<{ time: number | null }>(sql))!
    const now = Date.now()
    if (!oldest || oldest > now - keptMs - restMs) return
    await this.deleteUnnamed(now - keptMs, pause)
  }

  /** Deletes the files that went with a post or a learner, unless a text that is still there names them. */
  deleteReleased(pause: () => Promise<unknown>) {
    return this.deleteUnnamed(released + 1, pause)
  }

  /** Deletes the files that nobody has sent since, and that no text names. */
  private async deleteUnnamed(time: number, pause: () => Promise<unknown>) {
    const { store } = this
    const unused = await this.lastNamedBefore(time)
    if (!unused.size) return
    for await (const text of this.texts(pause)) {
      const named = (text.match(anyName) ?? []).filter(name => unused.delete(name))
      if (named.length) await noteNamed(store, named)
    }
    for (const name of unused) {
      await this.remove(name, time)
      await pause()
    }
  }

  private async lastNamedBefore(time: number) {
    const sql = `SELECT DISTINCT name FROM Upload WHERE time < ? AND NOT EXISTS (
      SELECT 1 FROM Upload other WHERE other.name = Upload.name AND other.time >= ?) LIMIT ${mostAtOnce}`
    const found = await this.store.all<{ name: string }>(sql, time, time)
    return new Set(found.map(({ name }) => name))
  }

  /** All texts that may name files. */
  private async *texts(pause: () => Promise<unknown>) {
    const { store, tables } = this
    for (const [table, key, ...columns] of textsWithFiles(tables)) {
      const next = `SELECT max(${key}) AS last FROM (
        SELECT ${key} FROM ${table} WHERE ${key} > ? ORDER BY ${key} LIMIT 100) AS step`
      const isFound = columns.map(column => `${column} LIKE '%uploads%'`).join(' OR ')
      const sql = `SELECT ${columns} FROM ${table} WHERE ${key} > ? AND ${key} <= ? AND (${isFound})`
      for (let from = ''; ; await pause()) {
        const { last } = (await store.first<{ last: string | null }>(next, from))!
        if (last === null) break
        for (const row of await store.lists(sql, from, last)) yield row.join(' ')
        from = last
      }
    }
  }

  private async remove(name: string, before: number) {
    const { folder, store } = this
    const [file, gone] = [join(folder, name), join(folder, hidden + name)]
    await rename(file, gone).catch(ignoreMissing)
    const isUsed = await store.write(async () => {
      // Somebody may have sent or named it in the meantime.
      const sql = 'SELECT 1 FROM Upload WHERE name = ? AND time >= ?'
      if (await store.first(sql, name, before)) return true
      await store.run('DELETE FROM Upload WHERE name = ?', name)
      return false
    })
    if (isUsed) await rename(gone, file).catch(ignoreMissing)
    else await rm(gone, { force: true })
  }

  /** Brings back what was being deleted when the service ended, and deletes files that were never complete. */
  private async finishEarlier() {
    const { folder } = this
    for (const name of await readdir(folder)) {
      if (!name.startsWith('.')) continue
      const path = join(folder, name)
      const changed = await stat(path).catch(ignoreMissing)
      // It may be the work of another process.
      if (!changed || changed.ctimeMs > Date.now() - dayMs) continue
      if (name.startsWith(hidden)) await rename(path, join(folder, name.slice(hidden.length)))
      else await rm(path, { force: true })
    }
  }
}

/** Keeps files for another year from now on. */
export async function noteNamed(store: Store, names: readonly string[]) {
  const now = Date.now()
  const [isOne, values] = among('name', names)
  const sql = `UPDATE Upload SET time = ? WHERE ${isOne} AND time < ?`
  await store.run(sql, now, values, now - restMs)
}

/** Lets the pictures of posts and messages go that are being deleted. */
export async function releaseImages(store: Store, condition: string, id: Id) {
  // In private messages, a picture is the text.
  const sql = `SELECT userId, concat(content, ' ', image) AS text FROM Discussion WHERE ${condition}`
  const found = await store.all<{ userId: string; text: string }>(sql, id)
  const release = `UPDATE Upload SET time = ${released} WHERE userId = ? AND name = ?`
  const rows = found.flatMap(({ text, userId }) => filesIn(text).map(name => [userId, name]))
  if (rows.length) await store.runAll(release, rows)
}

/** Lets all files of a learner go. What others have copied with their texts belongs to nobody from then on. */
export async function releaseFiles(store: Store, userId: string) {
  const sql = `INSERT INTO Upload(name, userId, bucket, size, time)
    SELECT name, '', bucket, size, ${released} FROM Upload WHERE userId = ?
    ON CONFLICT(userId, name) DO UPDATE SET time = excluded.time`
  await store.run(sql, userId)
  await store.run('DELETE FROM Upload WHERE userId = ?', userId)
}

/** The names of files in a text, such as a request. */
export const filesIn = (text: string) =>
  text.includes('uploads') ? (text.match(anyName) ?? []) : []

function ignoreMissing(error: NodeJS.ErrnoException) {
  if (error.code !== 'ENOENT') throw error
}
