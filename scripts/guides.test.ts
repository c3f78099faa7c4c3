/*
 * Keeps the guides in step with the code. The second test collects links, paths and names in
 * backquotes from each guide and compares them with the files on disk and the words in the code.
 * It gathers all that is missing in one list, so a single failure shows every mistake.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { version } from '../package.json'

const read = (file: string) => readFileSync(file, 'utf8')
const folders = [
  'bench',
  'content',
  'docs',
  'phone',
  'public',
  'scripts',
  'server',
  'shared',
  'src',
  'tests',
]
/**
 * The slash in front lets `data/sync.ts` match the end of `/src/data/sync.ts`, but not of
 * `/src/metadata/sync.ts`.
 */
const files = folders.flatMap(folder =>
  readdirSync(folder, { recursive: true }).map(file =>
    join('/', folder, String(file)).replaceAll('\\', '/'),
  ),
)
const guides = ['README.md', 'CHANGELOG.md', 'server/README.md', 'content/README.md'].concat(
  readdirSync('docs').flatMap(file => (file.endsWith('.md') ? `docs/${file}` : [])),
)

test('the newest version is described', () => {
  const [, newest] = /^## (\S+)/m.exec(read('CHANGELOG.md'))!
  expect(newest).toBe(version)
})

/** The address of a heading on its page. */
const anchorOf = (heading: string) =>
  heading
    .toLowerCase()
    .replace(/[^\w\- ]/g, '')
    .replaceAll(' ', '-')

/**
 * A link such as `#setup` has an empty path and means the guide itself. Without an anchor, it's
 * enough that the file exists.
 */
const isThere = (guide: string, link: string) => {
  const [path, anchor] = link.split('#')
  const file = path ? join(dirname(guide), path) : guide
  if (!existsSync(file)) return false
  return (
    !anchor ||
    [...read(file).matchAll(/^#+ (.+)$/gm)].some(([, heading]) => anchorOf(heading!) === anchor)
  )
}

/** What the guides tell to add. */
const examples = /joke|estimate|music|<family>/

test('guides name only what exists', () => {
  const code = files
    .filter(file => /\.(ts|m?js|json|css|html)$/.test(file))
    .map(file => read(`.${file}`))
  const names = new Set(code.join('\n').match(/\w+/g))
  const missing = guides.flatMap(guide => {
    // Blocks of code go first, since their backquotes would upset the pairing of those around
    // single words.
    const text = read(guide).replace(/^ *```.*?^ *```$/gms, '')
    const links = [...text.matchAll(/\]\((?!https?:)([^)\s]+)\)/g)].map(([, link]) => link!)
    const quoted = [...text.matchAll(/`([^`\n]+)`/g)]
      .map(([, words]) => words!)
      .filter(words => !examples.test(words))
    const paths = quoted.filter(words => /^[\w-]+(\/[\w-]+)*\/[\w-]+\.(ts|js|html)$/.test(words))
    // Only words with a capital inside, such as `readFileSync`, are looked up; plain words could
    // be ordinary English.
    const words = quoted.flatMap(words => words.match(/\b[a-z]+[A-Z]\w+/g) ?? [])
    return [
      ...links.filter(link => !isThere(guide, link)),
      ...paths.filter(path => !files.some(file => file.endsWith(`/${path}`))),
      ...words.filter(word => !names.has(word)),
    ].map(name => `${guide}: ${name}`)
  })
  expect(missing).toEqual([])
})
