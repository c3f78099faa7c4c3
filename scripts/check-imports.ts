import { readdirSync, readFileSync, statSync } from 'node:fs'
import { dirname, join, normalize, relative } from 'node:path'

/** The subfolders of each folder, by layer. Each may only import from the layers below its own. */
const house: Readonly<Record<string, readonly (readonly string[])[]>> = {
  src: [
    ['start', 'kit'],
    ['screens'],
    ['games'],
    ['frame'],
    ['widgets'],
    ['data'],
    ['remote', 'storage', 'device'],
    ['core'],
    ['model', 'texts'],
  ],
  'src/data': [
    ['account', 'study', 'challenges', 'ads'],
    ['content', 'people'],
    ['learner'],
    ['media'],
    ['sync'],
  ],
  'src/games': [
    ['challenges'],
    ['browsing'],
    ['asking', 'playing', 'feedback'],
    ['kinds'],
    ['parts'],
    ['engine'],
  ],
  'src/model': [['wire', 'learning', 'people'], ['basics'], ['editions'], ['records']],
  'src/widgets': [['people', 'topics', 'media'], ['dialogs'], ['layout'], ['controls'], ['signs']],
}

/** Tests and their helpers may import anything. */
const isChecked = (path: string) => /\.ts$/.test(path) && !/\.test\.ts$|\/testing\//.test(path)

function files(folder: string): string[] {
  return readdirSync(folder).flatMap(name => {
    const path = join(folder, name)
    if (statSync(path).isDirectory()) return files(path)
    return isChecked(path) ? [path] : []
  })
}

/** The subfolder that contains a path. Returns nothing for files directly in the folder. */
function roomOf(path: string, folder: string) {
  const [room, ...rest] = relative(folder, path).split('/')
  return rest.length ? room : undefined
}

const importsOf = (file: string) =>
  [...readFileSync(file, 'utf8').matchAll(/(?:from|import)\s*\(?\s*'(\.[^']+)'/g)].map(
    ([, path = '']) => normalize(join(dirname(file), path)),
  )

const outside = files('src').flatMap(file =>
  importsOf(file)
    .filter(target => !target.startsWith('src/'))
    .map(target => `${file}: imports ${target} from outside src`),
)

const upwards = Object.entries(house).flatMap(([folder, floors]) => {
  const floorOf = (room: string) => floors.findIndex(floor => floor.includes(room))
  return files(folder).flatMap(file => {
    const room = roomOf(file, folder)
    if (!room) return []
    if (floorOf(room) < 0) return [`${file}: the folder "${room}" has no place in ${folder}`]
    return importsOf(file).flatMap(target => {
      const other = target.startsWith(`${folder}/`) && roomOf(target, folder)
      const isAllowed = !other || other === room || floorOf(other) > floorOf(room)
      return isAllowed ? [] : [`${file}: "${room}" may not use "${other}" of ${folder} (${target})`]
    })
  })
})

const mistakes = [...outside, ...upwards]
for (const mistake of mistakes) console.error(mistake)
console.log(mistakes.length ? `${mistakes.length} wrong imports` : 'Imports go the right way')
process.exit(mistakes.length ? 1 : 0)
