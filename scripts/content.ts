import { execFileSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'
import type { Manifest } from '../src/storage/packed.ts'

const folder = '.cache/content'
/** Pages to print, which open beside the app. */
const documents = 'content/source/documents'

/** The module with what the first question needs. */
const firstContent = 'virtual:first-content'

/** A process of its own, because the packer's modules are more than the build's settings may load. */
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

/** Packs the topics and questions, and gives them to the page under `content/`, the first ones as a module. */
export function content(): Plugin {
  return {
    name: 'content',
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        const document = request.url?.match(/^\/documents\/([\w-]+\.html)$/)?.[1]
        if (document && existsSync(join(documents, document))) {
          response.setHeader('Content-Type', 'text/html')
          return response.end(readFileSync(join(documents, document)))
        }
        const name = request.url?.match(/^\/content\/([\w.]+)/)?.[1]
        if (!name) return next()
        // The page asks for the list first, so a reload shows what was edited.
        if (name === 'manifest.json' && isEdited()) pack()
        const file = join(folder, name)
        if (!existsSync(file)) return next()
        const type = name.endsWith('.json') ? 'application/json' : 'application/octet-stream'
        response.setHeader('Content-Type', type)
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
      const { databases }: Manifest = JSON.parse(
        readFileSync(join(folder, 'manifest.json'), 'utf8'),
      )
      for (const name of ['manifest.json', ...databases.map(({ file }) => file)]) {
        this.emitFile({
          type: 'asset',
          fileName: `content/${name}`,
          source: readFileSync(join(folder, name)),
        })
      }
      for (const name of readdirSync(documents)) {
        const source = readFileSync(join(documents, name))
        this.emitFile({ type: 'asset', fileName: `documents/${name}`, source })
      }
    },
  }
}
