/*
 * After a build, puts a Brotli and a gzip version beside each file that is worth it. Results are
 * kept in a cache under the hash of the file's bytes, so unchanged content is compressed only
 * once, even if its file is renamed. Each run ends by removing the cached files that it didn't
 * need.
 */
import { createHash } from 'node:crypto'
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'
import { afterBuild } from './after-build.ts'
import { progress } from './progress.ts'

/** Caches compressed files, since the best compression is slow. */
const cache = '.cache/compressed'

const { BROTLI_PARAM_LGWIN, BROTLI_PARAM_QUALITY, BROTLI_PARAM_SIZE_HINT } = constants

/**
 * The keys are the endings of the written files: `app.js` gets `app.js.br` and `app.js.gz`. Names
 * in the cache tell nothing about the settings, so clear it after changing these.
 */
const forms = {
  br: (bytes: Buffer) =>
    promisify(brotliCompress)(bytes, {
      params: {
        [BROTLI_PARAM_QUALITY]: 11,
        [BROTLI_PARAM_LGWIN]: 24,
        [BROTLI_PARAM_SIZE_HINT]: bytes.length,
      },
    }),
  gz: (bytes: Buffer) => promisify(gzip)(bytes, { level: 9 }),
}

const isWorthIt = (path: string) =>
  /\.(html|css|js|json|webmanifest|svg|wasm|sqlite|db|md)$/.test(path) && statSync(path).size > 500

/** Writes compressed versions next to each file, for the service and other web servers. */
export const compress = () =>
  afterBuild('compress', async (folder, paths) => {
    mkdirSync(cache, { recursive: true })
    const files = paths.map(path => join(folder, path)).filter(isWorthIt)
    let done = 0
    const all = files.map(async path => {
      const names = await writeForms(path)
      progress.step(`compressing its files, ${Math.floor((++done / files.length) * 100)} %`)
      return names
    })
    // The names must be complete before the cache is cleaned, or files that are still needed would
    // be deleted.
    const used = new Set((await Promise.all(all)).flat())
    for (const name of readdirSync(cache)) if (!used.has(name)) rmSync(join(cache, name))
  })

/** Returns the paths of the compressed versions in the cache. */
async function writeForms(path: string) {
  const bytes = readFileSync(path)
  const hash = createHash('sha256').update(bytes).digest('hex')
  const names = Object.keys(forms).map(ending => `${hash}.${ending}`)
  for (const [ending, toForm] of Object.entries(forms)) {
    const kept = join(cache, `${hash}.${ending}`)
    if (!existsSync(kept)) writeFileSync(kept, await toForm(bytes))
    writeFileSync(`${path}.${ending}`, readFileSync(kept))
  }
  return names
}
