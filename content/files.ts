import { readdirSync, readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { EditionConfig } from '../src/model/edition'
import { general } from '../src/model/editions/general'

/** The text of each file, by its path relative to the source folder, with slashes. */
export type Files = ReadonlyMap<string, string>

export const sharedFolder = join(import.meta.dirname, general.contentFolder)
/** The source folder of the edition that is being built. */
export const sourceFolder = join(import.meta.dirname, EditionConfig.contentFolder)

export const listFiles = (folder: string): string[] =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(entry => relative(folder, join(entry.parentPath, entry.name)).replaceAll('\\', '/'))
    .sort()

export const readFiles = (folder: string): Files =>
  new Map(listFiles(folder).map(path => [path, readFileSync(join(folder, path), 'utf8')]))
