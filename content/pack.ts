import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { packForApp } from './build'
import { readFiles, sourceFolder } from './files'
import { SourceError } from './mistakes'

// Checks the content, and packs it into a folder if one is named: npx tsx content/pack.ts [folder]
const folder = process.argv[2]

try {
  const packed = packForApp(readFiles(sourceFolder))
  if (folder) mkdirSync(folder, { recursive: true })
  for (const [name, bytes] of packed) {
    if (folder) writeFileSync(join(folder, name), bytes)
    console.log(`${name}: ${Math.ceil(bytes.length / 1024)} KB`)
  }
} catch (error) {
  if (!(error instanceof SourceError)) throw error
  console.error(`The content has mistakes:\n${error.message}`)
  process.exit(1)
}
