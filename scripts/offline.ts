import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join, resolve, sep } from 'node:path'
import type { Plugin } from 'vite'

/** The ready-made databases are unpacked once and kept elsewhere. */
const keptElsewhere = /^\/content\//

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
        const files = readdirSync(folder, { recursive: true, encoding: 'utf8' })
          .filter(path => statSync(join(folder, path)).isFile())
          .map(path => `/${path.split(sep).join('/')}`)
          .filter(path => !keptElsewhere.test(path) && path !== '/service-worker.js')
          .sort()
        for (const path of files) version.update(path).update(readFileSync(join(folder, path)))
        const template = readFileSync(join(import.meta.dirname, 'service-worker.js'), 'utf8')
        const script = template
          .replace('__VERSION__', version.digest('hex').slice(0, 16))
          .replace('__FILES__', JSON.stringify(files.map(path => path.replace('/index.html', '/'))))
        writeFileSync(join(folder, 'service-worker.js'), script)
      },
    },
  }
}
