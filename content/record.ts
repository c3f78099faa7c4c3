import { rmSync } from 'node:fs'
import { join } from 'node:path'
import * as editions from '../shared/editions/editions'
import { editionFolder, readFiles, writeFile } from './files/files'
import { SourceError } from './files/mistakes'
import { record } from './files/voice'
import { readContent } from './reading/content'
import { type Speech, speechByPath, unusedSpeech } from './reading/speech'

// Records new texts for devices without an English voice, and removes the recordings of texts that are gone.
// With a word, it also records the texts with this word again: npx tsx content/record.ts [word]
const [word] = process.argv.slice(2)

try {
  for (const edition of Object.values(editions)) {
    const folder = editionFolder(edition)
    const files = readFiles(folder)
    const speech = speechByPath(readContent(files), files)
    const isWanted = ([path, { text }]: [string, Speech]) =>
      !files.has(path) || (word !== undefined && text.toLowerCase().includes(word.toLowerCase()))
    const wanted = [...speech].filter(isWanted)
    for (const [path, { text }] of wanted) writeFile(join(folder, path), await record(text))
    const unused = unusedSpeech(files, speech)
    for (const path of unused) rmSync(join(folder, path))
    const counts = `${wanted.length} recorded, ${unused.length} removed`
    console.log(`${edition.contentFolder}: ${counts}`)
  }
} catch (error) {
  if (!(error instanceof SourceError)) throw error
  console.error(`The content has mistakes:\n${error.message}`)
  process.exit(1)
}
