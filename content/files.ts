import { readdirSync, readFileSync } from 'node:fs'
import { join, relative } from 'node:path'

/** Path, with slashes and from the source folder on, and text of each file. */
export type Files = ReadonlyMap<string, string>

export const sourceFolder = join(import.meta.dirname, 'source')

export function readFiles(folder: string): Files {
  const entries = readdirSync(folder, { recursive: true, withFileTypes: true })
  const paths = entries
    .filter(entry => entry.isFile())
    .map(entry => join(entry.parentPath, entry.name))
  return new Map(
    paths
      .sort()
      .map(path => [relative(folder, path).replaceAll('\\', '/'), readFileSync(path, 'utf8')]),
  )
}
