import { createHash } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import { join, sep } from 'node:path'
import { afterBuild } from './after-build.ts'

/** The ready-made databases and what is heard are kept elsewhere; licences are read on the network. */
const keptElsewhere = /^\/((content|media)\/|service-worker\.js$|licences\.md$)|\/LICENSE$/

/**
 * What no screen needs at once: formulas, pages to print, the signs of languages, emoticons, the pictures
 * of the tutorial.
 */
const later = /^\/(mathjax|documents|images\/(emoticons|language|tutorials))\//

/** Large letters that formulas hardly ever ask for, and what only phone apps show. */
const whenUsed = /^\/(assets\/ad-service|mathjax\/font\/svg\/dynamic\/(latin|monospace|sans-serif))/

const batchOf = (path: string) =>
  whenUsed.test(path) ? 'whenUsed' : later.test(path) ? 'later' : 'first'

/** Writes the service worker, with the list of all files of the build and a version of their content. */
export const offline = () =>
  afterBuild('offline', (folder, paths) => {
    const version = createHash('sha256')
    const files = { first: [], later: [], whenUsed: [] } as Record<string, string[]>
    const kept = paths
      .map(path => `/${path.split(sep).join('/')}`)
      .filter(path => !keptElsewhere.test(path))
      .sort()
    for (const path of kept) {
      version.update(path).update(readFileSync(join(folder, path)))
      files[batchOf(path)]?.push(path.replace('/index.html', '/'))
    }
    const template = readFileSync(join(import.meta.dirname, 'service-worker.js'), 'utf8')
    const script = template
      .replace('__VERSION__', version.digest('hex').slice(0, 16))
      .replace('__FILES__', JSON.stringify(files))
    writeFileSync(join(folder, 'service-worker.js'), script)
  })
