import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'
import { edition, editionName } from '../shared/editions/chosen.ts'
import { buildTime } from './build-time.ts'

/** Other files that contain the app's name, with their types. */
const others = {
  'manifest.webmanifest': 'application/manifest+json',
  'back.html': 'text/html',
  'old-phone.html': 'text/html',
}

const withName = (text: string) =>
  text.replaceAll('__APP_NAME__', edition.appName).replaceAll('__APP_ID__', edition.androidPackage)

const read = (name: string) => withName(readFileSync(join('scripts', name), 'utf8'))

/** The script is part of the page, so that it is there first. The page's policy allows it by its hash. */
function withFirstScript(page: string) {
  const source = readFileSync(join('scripts', 'before-app.js'), 'utf8')
  const script = source.replace(/^ *\/\/.*\n/gm, '').replace(/\n\s*/g, '\n')
  const hash = createHash('sha256').update(script).digest('base64')
  return page
    .replace('__BEFORE_APP_HASH__', `'sha256-${hash}'`)
    .replace('__BEFORE_APP__', () => script)
}

/** Inserts the edition's name in the page and these files, and the time of the build in the page. */
export function appPage(): Plugin {
  return {
    name: 'app-page',
    config: () => ({ define: { __EDITION__: JSON.stringify(editionName) } }),
    transformIndexHtml: {
      order: 'pre',
      handler: page => ({
        html: withFirstScript(withName(page)),
        tags: [{ tag: 'meta', attrs: { name: 'build-time', content: buildTime() } }],
      }),
    },
    configureServer(server) {
      for (const [name, type] of Object.entries(others)) {
        server.middlewares.use(`/${name}`, (_request, response) => {
          response.setHeader('Content-Type', type)
          response.end(read(name))
        })
      }
    },
    generateBundle() {
      for (const fileName of Object.keys(others)) {
        this.emitFile({ type: 'asset', fileName, source: read(fileName) })
      }
    },
  }
}
