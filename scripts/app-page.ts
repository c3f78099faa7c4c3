import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'
import { edition, editionName } from './edition.ts'

/** Other files that contain the app's name, with their types. */
const others = { 'manifest.webmanifest': 'application/manifest+json', 'back.html': 'text/html' }

const withName = (text: string) =>
  text.replaceAll('__APP_NAME__', edition.appName).replaceAll('__APP_ID__', edition.androidPackage)

const read = (name: string) => withName(readFileSync(join('scripts', name), 'utf8'))

/** Inserts the edition's name in the page and these files. */
export function appPage(): Plugin {
  return {
    name: 'app-page',
    config: () => ({ define: { __EDITION__: JSON.stringify(editionName) } }),
    transformIndexHtml: { order: 'pre', handler: withName },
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
