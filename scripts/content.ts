import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { extname, join, sep } from 'node:path'
import type { Plugin } from 'vite'
import { editionName } from '../shared/editions/chosen.ts'
import { progress } from './progress.ts'

const folder = `.cache/content/${editionName}`

/** The virtual module with the content for the first question. */
const firstContent = 'virtual:first-content'

/**
 * Runs in its own process, since Vite's configuration can't load the packer's modules. Returns the
 * mistakes in the content, if there are any.
 */
function pack() {
  packedAt = Date.now()
  const args = ['--import', 'tsx', 'content/pack.ts', folder]
  const { status, stderr } = spawnSync(process.execPath, args, {
    stdio: ['ignore', 'ignore', 'pipe'],
    encoding: 'utf8',
  })
  if (stderr) progress.end()
  process.stderr.write(stderr)
  return status === 0 ? '' : stderr
}

let packedAt = 0

/** The packer itself changes the list of ids. */
const isEdited = () =>
  readdirSync('content', { recursive: true, encoding: 'utf8' })
    .filter(file => !file.endsWith('ids.txt'))
    .map(file => statSync(join('content', file), { throwIfNoEntry: false })?.mtimeMs ?? 0)
    .some(time => time > packedAt)

/**
 * What the packer writes for the app: databases, recordings, pictures of topics, and pages that open
 * outside the app.
 */
const isServed = /^(content|documents|images|media)\//
const isRecording = (path: string) => path.startsWith('media/')

const types: Record<string, string> = {
  '.css': 'text/css',
  '.html': 'text/html',
  '.jpg': 'image/jpeg',
  '.json': 'application/json',
  '.m4a': 'audio/mp4',
  '.mp3': 'audio/mpeg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.wav': 'audio/wav',
}

/**
 * Packs the content and serves it under `content/`, recordings under `media/`, and the pictures of topics.
 * The content for the first question becomes a module.
 */
export function content(): Plugin {
  let hasServiceElsewhere = false
  let isBuild = false
  return {
    name: 'content',
    configResolved({ command, env }) {
      isBuild = command === 'build'
      hasServiceElsewhere = Boolean(env.VITE_SERVICE_URL)
    },
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        const { pathname } = new URL(request.url ?? '', 'http://localhost')
        const path = decodeURIComponent(pathname).slice(1)
        if (!isServed.test(path) || path.includes('..')) return next()
        // The page requests the manifest first, so a reload shows edited content.
        if (path === 'content/manifest.json' && isEdited()) {
          const message = pack()
          if (message) server.ws.send({ type: 'error', err: { message, stack: '' } })
        }
        const file = join(folder, path)
        if (!existsSync(file)) return next()
        response.setHeader('Content-Type', types[extname(path)] ?? 'application/octet-stream')
        response.end(readFileSync(file))
      })
    },
    buildStart() {
      if (isBuild) progress.step('packing the questions')
      // The message about the mistakes is better than an error with a stack trace.
      if (pack()) process.exit(1)
      if (isBuild) progress.step('joining the scripts')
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
        const isWanted = isServed.test(fileName) && !(hasServiceElsewhere && isRecording(fileName))
        if (!isWanted || statSync(join(folder, path)).isDirectory()) continue
        this.emitFile({ type: 'asset', fileName, source: readFileSync(join(folder, path)) })
      }
    },
  }
}
