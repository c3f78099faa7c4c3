import { createHash } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import { join, sep } from 'node:path'
import { afterBuild } from './after-build.ts'

/** Not stored by the service worker: databases and recordings, which the app stores itself, and licences. */
const keptElsewhere = /^\/((content|media)\/|service-worker\.js$|licences\.md$)|\/LICENSE$/

/**
 * Stored last, since no screen needs these immediately: formulas, printable pages, flags, emoticons,
 * and pictures of the tutorial and the vocabulary.
 */
const later =
  /^\/(mathjax\/|documents\/|images\/(emoticons\/|language\/|tutorials\/|topics\/words-))/

/** Stored only when used: rare characters in formulas, and parts that only phone apps need. */
const whenUsed = /^\/(assets\/ad-service|mathjax\/font\/svg\/dynamic\/(latin|monospace|sans-serif))/

const batchOf = (path: string) =>
  whenUsed.test(path) ? 'whenUsed' : later.test(path) ? 'later' : 'first'

export const hashOf = (content: string | Buffer) =>
  createHash('sha256').update(content).digest('hex').slice(0, 8)

/**
 * Generates the service worker with the list of all files and a version that depends on their content.
 * Workbox's would delete the files that open pages of the version before still need.
 */
export const offline = () =>
  afterBuild('offline', (folder, paths) => {
    const files = { first: [], later: [], whenUsed: [] } as Record<string, string[]>
    const kept = paths
      .map(path => `/${path.split(sep).join('/')}`)
      .filter(path => !keptElsewhere.test(path))
      .sort()
    for (const path of kept) {
      const hash = path.startsWith('/assets/') ? '' : `?${hashOf(readFileSync(join(folder, path)))}`
      files[batchOf(path)]?.push(path.replace('/index.html', '/') + hash)
    }
    const list = JSON.stringify(files)
    const template = readFileSync(join(import.meta.dirname, 'service-worker.js'), 'utf8')
    const script = template.replace('__VERSION__', hashOf(list)).replace('__FILES__', list)
    writeFileSync(join(folder, 'service-worker.js'), script)
  })
