import { relative } from 'node:path/posix'
import { filesIn, importsOf } from './imports'

// Checks that imports go the right way. dependency-cruiser could do it too, but it needs a newer Node.js than the
// app, 43 packages, and a pattern for each layer in place of these tables.

/**
 * The subfolders of each folder, by layer. Each may only import from the layers below its own. A dot
 * stands for the files directly in the folder.
 */
const house: Readonly<Record<string, readonly (readonly string[])[]>> = {
  shared: [
    ['questions', 'packed'],
    ['wire', 'learning', 'people'],
    ['basics'],
    ['texts'],
    ['editions'],
    ['records'],
  ],
  'shared/questions': [['.'], ['kinds'], ['parts']],
  src: [
    ['start', 'kit'],
    ['screens'],
    ['games'],
    ['frame'],
    ['widgets'],
    ['data'],
    ['remote', 'storage', 'device'],
    ['core'],
  ],
  server: [
    ['.'],
    // For the demo.
    ['testing'],
    ['http'],
    ['requests', 'operating'],
    ['methods'],
    ['data'],
    ['callers', 'outside'],
    ['store'],
    ['basics'],
  ],
  content: [
    ['.'],
    ['packing'],
    ['reading'],
    ['generators'],
    ['questions', 'words', 'ids'],
    ['files'],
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
  ],
  'src/widgets': [
    ['people', 'topics', 'media'],
    ['dialogs'],
    ['layout'],
    ['controls'],
    ['signs'],
    ['.'],
  ],
}

/** What each folder may import from other ones. Tests and benchmarks may import anything. */
const allowed: Readonly<Record<string, readonly string[]>> = {
  shared: [],
  src: ['shared', 'package.json'],
  server: ['shared'],
  content: ['shared'],
  phone: ['shared', 'scripts', 'package.json'],
  scripts: ['shared', 'content', 'server', 'tests/app.ts', 'tests/accounts.ts'],
}

/** Tests and their helpers may import anything. */
const isChecked = (path: string) => !/\.test\.ts$|\/testing\//.test(path)

const files = (folder: string) => filesIn(folder).filter(isChecked)

/** The subfolder that contains a file, or a dot. */
function roomOf(path: string, folder: string) {
  const [room = '', ...rest] = relative(folder, path).split('/')
  return rest.length ? room : '.'
}

const isIn = (path: string, place: string) => path === place || path.startsWith(`${place}/`)

const outside = Object.entries(allowed).flatMap(([folder, others]) =>
  files(folder).flatMap(file =>
    importsOf(file)
      .filter(target => ![folder, ...others].some(place => isIn(target, place)))
      .map(target => `${file}: "${folder}" may not use ${target}`),
  ),
)

const upwards = Object.entries(house).flatMap(([folder, floors]) => {
  const floorOf = (room: string) => floors.findIndex(floor => floor.includes(room))
  return files(folder).flatMap(file => {
    const room = roomOf(file, folder)
    if (floorOf(room) < 0) return [`${file}: "${room}" has no place in ${folder}`]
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
