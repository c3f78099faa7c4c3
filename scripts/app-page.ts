import { readFileSync } from 'node:fs'
import type { Plugin } from 'vite'
import { edition, editionName } from './edition.ts'

const manifest = 'scripts/manifest.webmanifest'
const withName = (text: string) => text.replaceAll('__APP_NAME__', edition.appName)

/** Gives the page the name of its edition, also where the browser installs it. */
export function appPage(): Plugin {
  return {
    name: 'app-page',
    config: () => ({ define: { __EDITION__: JSON.stringify(editionName) } }),
    transformIndexHtml: { order: 'pre', handler: withName },
    configureServer(server) {
      server.middlewares.use('/manifest.webmanifest', (_request, response) => {
        response.setHeader('Content-Type', 'application/manifest+json')
        response.end(withName(readFileSync(manifest, 'utf8')))
      })
    },
    generateBundle() {
      const source = withName(readFileSync(manifest, 'utf8'))
      this.emitFile({ type: 'asset', fileName: 'manifest.webmanifest', source })
    },
  }
}
