import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { listFiles, readDocuments, readFiles, sourceFolder } from './files/files'
import { SourceError } from './files/mistakes'
import { shrinkPhotographs } from './files/photographs'
import { idFile, writeIds } from './ids/id-list'
import { packForApp } from './packing/app-files'
import { readContent } from './reading/content'
import { checkFormulas } from './reading/formulas'
import { committedIds, isEdited } from './reading/history'
import { withAllBelow } from './reading/outline'

// Checks the content and, if a folder is given, writes the packed files to it: npx tsx content/pack.ts
// [folder]. With --strict, it also fails if there is something that could be better.
const [folder] = process.argv.slice(2).filter(each => each !== '--strict')
const isStrict = process.argv.includes('--strict')

/** In bytes. The first screen of a new learner waits for the cards of the first topic. */
const largestStart = 500 * 1024

const idPath = join(sourceFolder, idFile)

try {
  const files = await shrinkPhotographs(readFiles(sourceFolder))
  const listed = files.get(idFile) ?? ''
  // What was published counts more than the file, which may have been written for a draft. If the file was
  // deleted, the content begins anew, and the next list has none of the published ids.
  const published = committedIds(sourceFolder)
  const kept = published.filter(({ id }) => listed.includes(id))
  const ids = kept.length > published.length / 2 ? writeIds(published) + listed : listed
  const content = readContent(new Map([...files, [idFile, ids]]))
  await checkFormulas(content)
  const packed = new Map([...packForApp(content, files), ...readDocuments(sourceFolder)])
  for (const [name, bytes] of packed) {
    if (folder) write(join(folder, name), bytes)
    console.log(`${name}: ${Math.ceil(bytes.length / 1024)} KB`)
  }
  // Removes files of earlier content.
  for (const name of folder ? listFiles(folder) : []) {
    if (!packed.has(name)) rmSync(join(folder!, name), { force: true })
  }
  const warnings = [...content.warnings]
  const [first] = content.tabs.flatMap(withAllBelow).filter(({ source }) => source)
  if (first && packed.get('first.json')!.length > largestStart) {
    const problem = 'new learners wait for the photographs of this topic; begin with another one'
    warnings.push(`outline.md:${first.line}: ${problem}`)
  }
  if (content.ids !== listed) {
    const name = relative('.', idPath)
    if (!folder || isEdited(sourceFolder)) {
      write(idPath, Buffer.from(content.ids))
      console.error(`${name} is up to date again. Commit it together with your changes.`)
    } else {
      console.error(`${name} isn't up to date. Run "npx tsx content/pack.ts" and commit it.`)
    }
  }
  if (warnings.length) console.error(`This could be better:\n${warnings.join('\n')}`)
  if (isStrict && warnings.length) process.exit(1)
} catch (error) {
  if (!(error instanceof SourceError)) throw error
  console.error(`The content has mistakes:\n${error.message}`)
  process.exit(1)
}

function write(path: string, bytes: Buffer) {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, bytes)
}
