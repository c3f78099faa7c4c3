import { readdirSync, readFileSync, statSync } from 'node:fs'
import { dirname, join, normalize, relative } from 'node:path'

/** Each folder may import from the folders below its own line, and all from the last line. */
const floors = [
  ['start'],
  ['screens'],
  ['games'],
  ['frame'],
  ['widgets'],
  ['data'],
  ['remote', 'storage', 'device'],
  ['core'],
  ['model', 'texts'],
]

const floorOf = (folder: string) => floors.findIndex(floor => floor.includes(folder))

/** What only tests use may import anything. */
const isChecked = (path: string) => /\.ts$/.test(path) && !/\.test\.ts$|\/testing\//.test(path)

function files(folder: string): string[] {
  return readdirSync(folder).flatMap(name => {
    const path = join(folder, name)
    if (statSync(path).isDirectory()) return files(path)
    return isChecked(path) ? [path] : []
  })
}

/** The first folder below src that a path lies in. */
const folderOf = (path: string) => relative('src', path).split('/')[0] ?? ''

const mistakes = files('src').flatMap(file => {
  const folder = folderOf(file)
  const floor = floorOf(folder)
  if (floor < 0) return [`${file}: the folder "${folder}" has no place in the house`]
  const imports = readFileSync(file, 'utf8').matchAll(/(?:from|import)\s*\(?\s*'(\.[^']+)'/g)
  return [...imports].flatMap(([, path = '']) => {
    const target = normalize(join(dirname(file), path))
    if (!target.startsWith('src/')) return [`${file}: imports ${path} from outside src`]
    const other = folderOf(target)
    const allowed = other === folder || floorOf(other) > floor
    return allowed ? [] : [`${file}: "${folder}" may not use "${other}" (${path})`]
  })
})

for (const mistake of mistakes) console.error(mistake)
console.log(mistakes.length ? `${mistakes.length} wrong imports` : 'Imports go the right way')
process.exit(mistakes.length ? 1 : 0)
