import { mkdirSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import Database from 'better-sqlite3'
import { editionName } from '../../shared/editions/chosen'
import { makePrivate } from '../basics/private'
import { SettingsError } from '../basics/settings'
import { isInUse } from './sqlite-store'

const folder = join(import.meta.dirname, '../../data')

type Settings = Readonly<Record<string, string | undefined>>

/** The SQLite file, where no PostgreSQL is set. Each edition has its own. */
export const fileOf = ({ DATA_FILE }: Settings) =>
  DATA_FILE
    ? resolve(DATA_FILE)
    : join(folder, editionName === 'general' ? '' : editionName, 'study.sqlite')

const isFile = (database: string) => !/^(postgres(ql)?|:memory):/.test(database)

/** Where files of learners lie: beside the data, where these are a file. */
export const uploadsOf = (database: string, { UPLOAD_FOLDER }: Settings = {}) =>
  resolve(UPLOAD_FOLDER ?? join(isFile(database) ? dirname(database) : folder, 'uploads'))

/** For a process that is still shutting down. */
const timeoutMs = 10_000

const claimed: Database.Database[] = []

/**
 * Keeps the file for this process, since news reach only the pages of the process that has written them. The system
 * gives it free when the process ends in any way.
 */
export function lockFile(file: string, timeout = timeoutMs) {
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 })
  const path = `${file}-lock`
  const lock = new Database(path, { timeout })
  makePrivate(path)
  try {
    lock.exec('BEGIN EXCLUSIVE')
  } catch (error) {
    if (!isInUse(error)) throw error
    throw new SettingsError(
      `Another process of the service uses ${file}. End that one, or set DATA_FILE to another file.`,
    )
  }
  // Without a reference, it would be closed.
  claimed.push(lock)
}
