import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'
import { edition, editionName } from './edition.ts'

/** Files beside the page that name the app too, with their types. */
const others = { 'manifest.webmanifest': 'application/manifest+json', 'back.html': 'text/html' }

const withName = (text: string) =>
  text.replaceAll('__APP_NAME__', edition.appName).replaceAll('__APP_ID__', edition.androidPackage)

const read = (name: string) => withName(readFileSync(join('scripts', name), 'utf8'))

/** Gives the page the name of its edition, also where the browser installs it and other services lead back. */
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
