import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join, resolve, sep } from 'node:path'
import type { Plugin } from 'vite'

/** The ready-made databases are kept elsewhere; licences are read on the network. */
const keptElsewhere = /^\/(content\/|service-worker\.js$|licences\.md$)|\/LICENSE$/

/**
 * What no screen needs at once: formulas, pages to print, the signs of languages, emoticons, the pictures
 * of the tutorial.
 */
const later = /^\/(mathjax|documents|images\/(emoticons|language|tutorials))\//

/** Large letters that formulas hardly ever ask for. */
const whenUsed = /^\/mathjax\/font\/svg\/dynamic\/(latin|monospace|sans-serif)/

const batchOf = (path: string) =>
  whenUsed.test(path) ? 'whenUsed' : later.test(path) ? 'later' : 'first'

/** Writes the service worker, with the list of all files of the build and a version of their content. */
export function offline(): Plugin {
  let folder = ''
  return {
    name: 'offline',
    apply: 'build',
    configResolved(config) {
      folder = resolve(config.root, config.build.outDir)
    },
    closeBundle: {
      order: 'post',
      handler() {
        const version = createHash('sha256')
        const files = { first: [], later: [], whenUsed: [] } as Record<string, string[]>
        const paths = readdirSync(folder, { recursive: true, encoding: 'utf8' })
          .filter(path => statSync(join(folder, path)).isFile())
          .map(path => `/${path.split(sep).join('/')}`)
          .filter(path => !keptElsewhere.test(path))
          .sort()
        for (const path of paths) {
          version.update(path).update(readFileSync(join(folder, path)))
          files[batchOf(path)]?.push(path.replace('/index.html', '/'))
        }
        const template = readFileSync(join(import.meta.dirname, 'service-worker.js'), 'utf8')
        const script = template
          .replace('__VERSION__', version.digest('hex').slice(0, 16))
          .replace('__FILES__', JSON.stringify(files))
        writeFileSync(join(folder, 'service-worker.js'), script)
      },
    },
  }
}
