import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { packForApp } from './build'
import { listFiles, readFiles, sourceFolder } from './files'
import { SourceError } from './mistakes'
import { shrinkPhotographs } from './photographs'

// Checks the content and, if a folder is given, writes the packed files to it: npx tsx content/pack.ts
// [folder]
const folder = process.argv[2]

function write(path: string, bytes: Buffer) {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, bytes)
}

try {
  const packed = packForApp(await shrinkPhotographs(readFiles(sourceFolder)))
  for (const [name, bytes] of packed) {
    if (folder) write(join(folder, name), bytes)
    console.log(`${name}: ${Math.ceil(bytes.length / 1024)} KB`)
  }
  // Removes files of earlier content.
  for (const name of folder ? listFiles(folder) : []) {
    if (!packed.has(name)) rmSync(join(folder!, name), { force: true })
  }
} catch (error) {
  if (!(error instanceof SourceError)) throw error
  console.error(`The content has mistakes:\n${error.message}`)
  process.exit(1)
}
