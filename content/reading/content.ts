import type { Id } from '../../shared/records/fields'
import { type Files, fileProblem } from '../files/files'
import { Mistakes } from '../files/mistakes'
import { idFile, readIds, writeIds } from '../ids/id-list'
import { keepIds, makeId } from '../ids/keep-ids'
import { warnOfLost } from '../ids/lost-questions'
import { itemsOf } from './items'
import { outlineFile } from './outline'
import { type ParsedContent, parseContent } from './parse-content'
import { checkRecordings } from './speech'

export interface Content extends ParsedContent {
  /** The id for a name; see `items.ts`. */
  idOf: (name: string) => Id
  /** The new list of ids, for the file beside the content. */
  ids: string
  /** What isn't wrong but should be looked at, with file and line. */
  warnings: readonly string[]
}

/** Reads and checks all source files. Throws a `SourceError` that lists every mistake. */
export function readContent(files: Files): Content {
  const mistakes = new Mistakes()
  checkReadable(files, mistakes)
  mistakes.throwIfAny()
  const parsed = parseContent(files, mistakes)
  mistakes.throwIfAny()

  const kept = keepIds(itemsOf(parsed), readIds(files.get(idFile) ?? ''))
  const ids = writeIds(kept.listed)
  warnOfLost(kept, ids, mistakes)
  checkRecordings(parsed, files, mistakes)
  const idOf = (name: string) => kept.ids.get(name) ?? makeId(name)
  return { ...parsed, idOf, ids, warnings: mistakes.warnings }
}

function checkReadable(files: Files, mistakes: Mistakes) {
  for (const [file, text] of files) {
    const problem = fileProblem(file, text)
    if (problem) mistakes.add(file, problem.line, problem.reason)
  }
  if (!files.get(outlineFile)?.trim()) {
    mistakes.add(outlineFile, 1, 'this file is missing or empty; it lists all topics')
  }
}
