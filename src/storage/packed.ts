import type { Manifest, PackedDatabase } from '../../shared/packed/databases'
import { download } from '../core/download'

/** Nobody waits for a database that isn't here yet, but without an end, it would never be asked for again. */
const timeoutMs = 30_000

let manifest: Promise<Manifest> | undefined

/**
 * Finds a database in the manifest. A device without content has nothing else to show, however slow its connection is.
 */
export async function findPacked(
  file: string,
  isFirst: boolean,
): Promise<PackedDatabase | undefined> {
  manifest ??= loadManifest(isFirst ? 60_000 : 5000)
  manifest.catch(forgetList)
  return (await manifest).databases.find(packed => packed.file === file)
}

/** The service is asked again. */
export function forgetList() {
  manifest = undefined
}

const manifestUrl = () =>
  new URL(`${import.meta.env.BASE_URL}content/manifest.json`, location.origin)

async function loadManifest(timeoutMs: number): Promise<Manifest> {
  const response = await fetch(manifestUrl(), {
    cache: 'no-cache',
    signal: AbortSignal.timeout(timeoutMs),
  })
  if (!response.ok) throw new Error(`The list of databases answers ${response.status}`)
  return response.json()
}

export async function fetchPacked({ file, size, version }: PackedDatabase): Promise<Uint8Array> {
  try {
    const { href } = new URL(`${file}?${version}`, manifestUrl())
    const packed = await download(href, { timeoutMs })
    const bytes = new Uint8Array(await packed.arrayBuffer())
    if (bytes.length !== size)
      throw new Error(`${file} has ${bytes.length} bytes in place of ${size}`)
    return bytes
  } catch (error) {
    // The service may have been updated since it sent the list.
    forgetList()
    throw error
  }
}
