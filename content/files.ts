import { readdirSync, readFileSync } from 'node:fs'
import { join, relative } from 'node:path'

/** Path, with slashes and from the source folder on, and text of each file. */
export type Files = ReadonlyMap<string, string>

export const sourceFolder = join(import.meta.dirname, 'source')

export const listFiles = (folder: string): string[] =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(entry => relative(folder, join(entry.parentPath, entry.name)).replaceAll('\\', '/'))
    .sort()

export const readFiles = (folder: string): Files =>
  new Map(listFiles(folder).map(path => [path, readFileSync(join(folder, path), 'utf8')]))
