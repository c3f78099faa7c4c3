import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync } from 'node:fs'
import { rename, rm, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { uploadOf } from '../../shared/basics/upload-kind'
import { makePrivate } from '../basics/private'
import { Refused } from '../basics/refused'
import { mustStay } from '../callers/caller'
import type { Store } from '../store/store'
import { isTooLarge } from './picture-size'

/** A picture and a recording for each of a teacher's 5000 cards, with room for more, and little enough for a disk. */
const mostFiles = 12_000
const mostBytes = 500 * 1024 * 1024

/** Pictures and recordings of learners, as files in a folder that all processes share. */
export class Uploads {
  constructor(
    private readonly store: Store,
    readonly folder: string,
  ) {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    makePrivate(folder)
  }

  /** Returns the path by which everybody finds the file, and whether nobody has stored it before. */
  async keep(userId: string, content: Buffer, bucket: string) {
    const kind = uploadOf(content)
    if (!kind) throw new Refused('impossible', 'This is neither a picture nor a recording')
    if (isTooLarge(content)) throw new Refused('impossible', 'The picture has too many pixels')
    const name = basename(kind.path)
    await this.count({ name, userId, bucket, size: content.length, time: this.store.now() })
    const file = join(this.folder, name)
    if (existsSync(file)) return { path: kind.path, isNew: false }
    // Readers find all of the file or nothing.
    const draft = join(this.folder, `.${randomUUID()}`)
    try {
      await writeFile(draft, content, { flush: true, mode: 0o600 })
      await rename(draft, file)
    } catch (error) {
      await rm(draft, { force: true })
      throw error
    }
    return { path: kind.path, isNew: true }
  }

  private count(
    row: Record<'name' | 'userId' | 'bucket', string> & Record<'size' | 'time', number>,
  ) {
    return this.store.write(async () => {
      await mustStay(this.store, row.userId)
      await this.store.put('Upload', row, 'userId', 'name')
      const sql = 'SELECT count(*) AS files, sum(size) AS bytes FROM Upload WHERE userId = ?'
      const used = (await this.store.first<{ files: number; bytes: number }>(sql, row.userId))!
      if (used.files > mostFiles || used.bytes > mostBytes) {
        throw new Refused('noRoom', 'The account has no room for more files')
      }
    })
  }
}
