import { existsSync, mkdirSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import Database from 'better-sqlite3'
import { edition, editionName } from '../../shared/editions/chosen'
import { makePrivate } from '../basics/private'
import { SettingsError } from '../basics/settings'
import { isInUse } from './sqlite-store'

const folder = join(import.meta.dirname, '../../data')

type Settings = Readonly<Record<string, string | undefined>>

/** The SQLite file, where no PostgreSQL is set. */
export const fileOf = ({ DATA_FILE }: Settings) =>
  DATA_FILE ? resolve(DATA_FILE) : usualFile(folder)

const isFile = (database: string) => !/^(postgres(ql)?|:memory):/.test(database)

/** Where files of learners lie: beside the data, where these are a file. */
export const uploadsOf = (database: string, { UPLOAD_FOLDER }: Settings = {}) =>
  resolve(UPLOAD_FOLDER ?? join(isFile(database) ? dirname(database) : folder, 'uploads'))

/** The SQLite file of the chosen edition below a folder. All editions had the same one before. */
export function usualFile(folder: string, name = editionName, { appId } = edition) {
  const common = join(folder, 'study.sqlite')
  if (name === 'general') return common
  const own = join(folder, name, 'study.sqlite')
  return !existsSync(own) && hasLearnersOf(appId, common) ? common : own
}

function hasLearnersOf(appId: string, file: string) {
  if (!existsSync(file)) return false
  const database = new Database(file, { readonly: true })
  try {
    return database.prepare('SELECT 1 FROM Profile WHERE topicId = ?').get(appId) !== undefined
  } catch {
    // It has no tables yet, or is damaged, which the edition that it belongs to will tell.
    return false
  } finally {
    database.close()
  }
}

/** For a process that is still shutting down. */
const patienceMs = 10_000

const claimed: Database.Database[] = []

/**
 * Keeps the file for this process, since news reach only the pages of the process that has written them. The system
 * gives it free when the process ends in any way.
 */
export function claimFile(file: string, timeout = patienceMs) {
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
