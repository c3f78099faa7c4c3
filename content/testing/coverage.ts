import { wordForm } from '../../shared/basics/words'
import { findMeanings } from '../../src/data/content/meanings'
import { useDatabases } from '../../src/data/sync/databases'
import { openMemoryDatabases } from '../../src/storage/memory'
import { readFiles, sourceFolder } from '../files/files'
import { packAll } from '../packing/app-files'
import { withParts } from '../questions/question'
import { readContent } from '../reading/content'
import { readDictionary } from '../words/dictionary'

// Reports how many of the words in questions, answers and explanations are in the offline dictionary. With
// a language code, lists the missing ones: npx tsx content/testing/coverage.ts fr

const shortest = 4

const files = readFiles(sourceFolder)

const texts = [...readContent(files).topics.values()]
  .flatMap(({ questions }) => withParts(questions))
  .flatMap(({ text, answers, wrong, explanation = '' }) => [
    text,
    ...answers,
    ...wrong,
    explanation,
  ])

const isFormula = /\$[^$]*\\[^$]*\$/g

const counts = new Map<string, number>()
for (const text of texts) {
  for (const [word] of text.replace(isFormula, ' ').matchAll(wordForm)) {
    if (word.length >= shortest) counts.set(word, (counts.get(word) ?? 0) + 1)
  }
}

const sum = (numbers: Iterable<number>) => [...numbers].reduce((total, count) => total + count, 0)
const total = sum(counts.values())

useDatabases(await openMemoryDatabases(packAll(files)))
for (const { language } of readDictionary().translations) {
  const missing = new Map<string, number>()
  for (const [word, count] of counts) {
    if (!(await findMeanings(word, language.languageId)).length) missing.set(word, count)
  }
  const share = ((1 - sum(missing.values()) / total) * 100).toFixed(1)
  console.log(`${language.shortLanguageCode}: ${share} % of ${total} words`)
  if (process.argv[2] !== language.shortLanguageCode) continue
  const often = [...missing].sort((a, b) => b[1] - a[1])
  console.log(often.map(([word, count]) => `${count} ${word}`).join('\n'))
}
