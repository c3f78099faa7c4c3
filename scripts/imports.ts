import { existsSync, readdirSync, readFileSync } from 'node:fs'
// On Windows, too, the checks compare paths with slashes.
import { dirname, join, normalize } from 'node:path/posix'

/** The paths of all TypeScript files in a folder. */
export const filesIn = (folder: string) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter(name => name.endsWith('.ts'))
    .map(name => join(folder, name.replaceAll('\\', '/')))

/** The files that a file imports, without those of packages. */
export const importsOf = (file: string, text = readFileSync(file, 'utf8')) =>
  [...text.matchAll(/(?:from|import)\s*\(?\s*'(\.[^']+)'/g)].map(([, path = '']) => {
    const target = normalize(join(dirname(file), path))
    return [`${target}.ts`, join(target, 'index.ts')].find(existsSync) ?? target
  })
