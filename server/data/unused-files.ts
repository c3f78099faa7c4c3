import { readdir, rename, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { dayMs } from '../../shared/basics/day'
import { inParts } from '../../shared/basics/group'
import type { Id } from '../../shared/records/fields'
import { filesIn } from '../store/file-places'
import { among } from '../store/sql'
import type { Store } from '../store/store'
import type { Tables } from '../store/tables'

/** A device may have been without a network for months, with texts that name a file which it had sent before. */
const keptMs = 365 * dayMs
/** How often the time of a file is renewed that is named each day. */
const renewalMs = 30 * dayMs
const mostAtOnce = 10_000
const mostNoted = 1000
/** In place of the time when a file was last named, once the text was deleted for which it was sent. */
const released = 0
/** A file that is being deleted. It can't be found any more, but still be brought back. */
const hidden = '.unused-'

/** A table whose texts may name files, and the column by which its rows are found. */
type Texts = readonly [table: string, key: string, ...columns: readonly string[]]

const otherTables: readonly Texts[] = [
  ['Challenge', 'id', 'dataJson'],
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
  private readonly texts: readonly Texts[]

  constructor(
    private readonly store: Store,
    tables: Tables,
    private readonly folder: string,
  ) {
    this.texts = textsWithFiles(tables)
  }

  /** `pause` is called after each small step, so that calls of learners go on. */
  async delete(pause: () => Promise<unknown>) {
    await this.finishEarlier()
    await this.noteUnknown(pause)
    await this.deleteUnnamed(Date.now() - keptMs, pause)
  }

  /** Deletes the files that went with a post or a learner, unless a text that is still there names them. */
  deleteReleased(pause: () => Promise<unknown>) {
    return this.deleteUnnamed(released + 1, pause)
  }

  /**
   * After a restore from a backup, the database lacks the files that came since. Devices don't send these again, only the
   * texts that name them, and maybe after months. So they belong to nobody, and have a year from now. A file that is being
   * uploaded is in the database first.
   */
  private async noteUnknown(pause: () => Promise<unknown>) {
    const visible = (await readdir(this.folder)).filter(name => !name.startsWith('.'))
    const sql = `INSERT INTO Upload(name, userId, bucket, size, time)
      SELECT value, '', '', 0, CAST(? AS INTEGER) FROM json_each(?)
      WHERE NOT EXISTS (SELECT 1 FROM Upload WHERE name = value) ON CONFLICT DO NOTHING`
    for (const names of inParts(visible, mostNoted)) {
      await this.store.run(sql, Date.now(), filesIn(`uploads ${names.join(' ')}`))
      await pause()
    }
  }

  /** Deletes the files that nobody has sent since, and that no text names. */
  private async deleteUnnamed(time: number, pause: () => Promise<unknown>) {
    for (const name of await this.lastNamedBefore(time)) {
      if (await this.isNamed(name)) await noteNamed(this.store, [name])
      else await this.remove(name, time)
      await pause()
    }
  }

  private async lastNamedBefore(time: number) {
    const sql = `SELECT DISTINCT name FROM Upload WHERE time < ? AND NOT EXISTS (
      SELECT 1 FROM Upload other WHERE other.name = Upload.name AND other.time >= ?) ORDER BY name LIMIT ${mostAtOnce}`
    const found = await this.store.all<{ name: string }>(sql, time, time)
    return found.map(({ name }) => name)
  }

  /** Whether one of the rows that have named the file still does. */
  private async isNamed(name: string) {
    const sql = 'SELECT tableName, rowKey FROM FilePlace WHERE file = ?'
    const places = await this.store.all<{ tableName: string; rowKey: string }>(sql, name)
    for (const { rowKey, tableName } of places) {
      const texts = this.texts.find(([table]) => table === tableName)
      // Nobody sees a file in other tables, such as in the id of a day.
      if (!texts) continue
      const [, key, ...columns] = texts
      const text = `concat_ws(' ', ${columns})`
      const found = `SELECT 1 FROM ${tableName} WHERE ${key} = ? AND ${text} LIKE ? LIMIT 1`
      if (await this.store.first(found, rowKey, `%${name}%`)) return true
    }
    return false
  }

  private async remove(name: string, before: number) {
    const { folder, store } = this
    const [file, gone] = [join(folder, name), join(folder, hidden + name)]
    await rename(file, gone).catch(ignoreMissing)
    const isUsed = await store.write(async () => {
      // Somebody may have sent or named it in the meantime.
      const sql = 'SELECT 1 FROM Upload WHERE name = ? AND time >= ?'
      if ((await store.first(sql, name, before)) || (await this.isNamed(name))) return true
      await store.run('DELETE FROM Upload WHERE name = ?', name)
      await store.run('DELETE FROM FilePlace WHERE file = ?', name)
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
  await store.run(sql, now, values, now - renewalMs)
}

/** Lets the pictures of posts and messages go that are being deleted. */
export async function releaseImages(store: Store, condition: string, id: Id) {
  // In private messages, a picture is the text.
  const sql = `SELECT userId, concat(content, ' ', image) AS text FROM Discussion WHERE ${condition}`
  const found = await store.all<{ userId: string; text: string }>(sql, id)
  const release = `UPDATE Upload SET time = ${released} WHERE userId = ? AND name = ?`
  const rows = found.flatMap(({ text, userId }) =>
    filesIn(text).map(name => [userId, name] as const),
  )
  if (!rows.length) return
  await store.runAll(release, rows)
  await releaseUnowned(
    store,
    rows.map(([, name]) => name),
  )
}

/**
 * Lets files go that came between a backup and its restore. They belong to nobody, and may not have been noted yet by
 * `noteUnknown`. What somebody else has sent stays.
 */
async function releaseUnowned(store: Store, names: readonly string[]) {
  const sql = `INSERT INTO Upload(name, userId, bucket, size, time)
    SELECT DISTINCT value, '', '', 0, ${released} FROM json_each(?) WHERE true
    ON CONFLICT(userId, name) DO UPDATE SET time = excluded.time`
  await store.run(sql, names)
}

/**
 * Lets all files of a learner go. What others have copied with their texts belongs to nobody from then on. Call this as
 * long as the learner's own texts are there: they tell which files are theirs that belong to nobody since a restore.
 */
export async function releaseFiles(store: Store, userId: string) {
  const named = `SELECT file FROM FilePlace WHERE rowKey = ? OR rowKey IN (
    SELECT id FROM Card WHERE userId = ? UNION SELECT id FROM Topic WHERE userId = ?)`
  const places = await store.all<{ file: string }>(named, userId, userId, userId)
  await releaseUnowned(
    store,
    places.map(({ file }) => file),
  )
  const sql = `INSERT INTO Upload(name, userId, bucket, size, time)
    SELECT name, '', bucket, size, ${released} FROM Upload WHERE userId = ?
    ON CONFLICT(userId, name) DO UPDATE SET time = excluded.time`
  await store.run(sql, userId)
  await store.run('DELETE FROM Upload WHERE userId = ?', userId)
}

function ignoreMissing(error: NodeJS.ErrnoException) {
  if (error.code !== 'ENOENT') throw error
}
