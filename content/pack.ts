import { rmSync } from 'node:fs'
import { join, relative } from 'node:path'
import { groupBy } from '../shared/basics/group'
import {
  type Files,
  listFiles,
  readDocuments,
  readFiles,
  sourceFolder,
  writeFile,
} from './files/files'
import { SourceError } from './files/mistakes'
import { shrinkPhotographs } from './files/photographs'
import { idFile } from './ids/id-list'
import { packForApp } from './packing/app-files'
import { type Content, readContent } from './reading/content'
import { checkFormulas } from './reading/formulas'
import { isEdited, withPublishedIds } from './reading/history'
import { outlineFile, withAllBelow } from './reading/outline'

// Checks the content and, if a folder is given, writes the packed files to it: npx tsx content/pack.ts
// [folder]. With --strict, it also fails if there is something that could be better.
const [folder] = process.argv.slice(2).filter(each => each !== '--strict')
const isStrict = process.argv.includes('--strict')

/** In bytes. The first screen of a new learner waits for the cards of the first topic. */
const largestStart = 500 * 1024

try {
  const files = await shrinkPhotographs(readFiles(sourceFolder))
  const content = readContent(withPublishedIds(files, sourceFolder))
  await checkFormulas(content)
  const packed = new Map([...packForApp(content, files), ...readDocuments(sourceFolder)])
  for (const [folder, all] of groupBy(packed, ([name]) => name.split('/')[0])) {
    const size = all.reduce((sum, [, { length }]) => sum + length, 0)
    console.log(`${folder}: ${Math.ceil(size / 1024)} KB`)
  }
  if (folder) replaceFiles(folder, packed)
  updateIds(content, files)
  const warnings = [...content.warnings, ...warnOfStart(content, packed)]
  if (warnings.length) console.error(`This could be better:\n${warnings.join('\n')}`)
  if (isStrict && warnings.length) process.exit(1)
} catch (error) {
  if (!(error instanceof SourceError)) throw error
  console.error(`The content has mistakes:\n${error.message}`)
  process.exit(1)
}

/** Writes the files, and removes those of earlier content. */
function replaceFiles(folder: string, packed: ReadonlyMap<string, Buffer>) {
  for (const [name, bytes] of packed) writeFile(join(folder, name), bytes)
  for (const name of listFiles(folder)) {
    if (!packed.has(name)) rmSync(join(folder, name), { force: true })
  }
}

/** Only who edits the content needs the new list of ids. */
function updateIds({ ids }: Content, files: Files) {
  if (ids === (files.get(idFile) ?? '')) return
  const path = join(sourceFolder, idFile)
  const name = relative('.', path)
  if (!folder || isEdited(sourceFolder)) {
    writeFile(path, ids)
    console.error(`${name} is up to date again. Commit it together with your changes.`)
  } else {
    console.error(`${name} isn't up to date. Run "npx tsx content/pack.ts" and commit it.`)
  }
}

function warnOfStart({ tabs }: Content, packed: ReadonlyMap<string, Buffer>) {
  const first = withAllBelow(tabs).find(({ source }) => source)
  if (!first || packed.get('first.json')!.length <= largestStart) return []
  const reason = 'new learners wait for the photographs of this topic; begin with another one'
  return [`${outlineFile}:${first.line}: ${reason}`]
}
