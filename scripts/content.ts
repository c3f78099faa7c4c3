import { execFileSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { extname, join, sep } from 'node:path'
import type { Plugin } from 'vite'
import { edition, editionName } from './edition.ts'

const folder = `.cache/content/${editionName}`
/** Printable pages, which open outside the app. */
const documents = join('content', edition.contentFolder, 'documents')

/** The virtual module with the content for the first question. */
const firstContent = 'virtual:first-content'

/** Runs in its own process, since Vite's configuration can't load the packer's modules. */
function pack() {
  packedAt = Date.now()
  execFileSync(process.execPath, ['--import', 'tsx', 'content/pack.ts', folder], {
    stdio: ['ignore', 'ignore', 'inherit'],
  })
}

let packedAt = 0

const isEdited = () =>
  readdirSync('content', { recursive: true, encoding: 'utf8' }).some(
    file => statSync(join('content', file)).mtimeMs > packedAt,
  )

const types: Record<string, string> = {
  '.json': 'application/json',
  '.m4a': 'audio/mp4',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
}

/**
 * Packs the content and serves it under `content/`, and recordings under `media/`. The content for the
 * first question becomes a module.
 */
export function content(): Plugin {
  let hasServiceElsewhere = false
  return {
    name: 'content',
    configResolved({ env }) {
      hasServiceElsewhere = Boolean(env.VITE_SERVICE_URL)
    },
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        const document = request.url?.match(/^\/documents\/([\w-]+\.html)$/)?.[1]
        if (document && existsSync(join(documents, document))) {
          response.setHeader('Content-Type', 'text/html')
          return response.end(readFileSync(join(documents, document)))
        }
        const path = request.url?.match(/^\/((content|media)\/[\w./-]+)/)?.[1]
        if (!path || path.includes('..')) return next()
        // The page requests the manifest first, so a reload shows edited content.
        if (path === 'content/manifest.json' && isEdited()) pack()
        const file = join(folder, path)
        if (!existsSync(file)) return next()
        response.setHeader('Content-Type', types[extname(path)] ?? 'application/octet-stream')
        response.end(readFileSync(file))
      })
    },
    buildStart() {
      pack()
    },
    resolveId: id => (id === firstContent ? `\0${id}` : undefined),
    load(id) {
      if (id !== `\0${firstContent}`) return
      const json = readFileSync(join(folder, 'first.json'), 'utf8')
      return `export default JSON.parse(${JSON.stringify(json)})`
    },
    generateBundle() {
      for (const path of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
        const fileName = path.split(sep).join('/')
        // If the service has another address, recordings are loaded from there, which makes the app
        // smaller.
        const isWanted =
          /^content\//.test(fileName) || (/^media\//.test(fileName) && !hasServiceElsewhere)
        if (!isWanted || statSync(join(folder, path)).isDirectory()) continue
        this.emitFile({ type: 'asset', fileName, source: readFileSync(join(folder, path)) })
      }
      for (const name of existsSync(documents) ? readdirSync(documents) : []) {
        const source = readFileSync(join(documents, name))
        this.emitFile({ type: 'asset', fileName: `documents/${name}`, source })
      }
    },
  }
}
