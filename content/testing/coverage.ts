/*
 * Counts the words of each edition once, then looks up each different word in every language of
 * the dictionary. The databases have to be in place before the first lookup, so they are packed
 * from the source folder and opened in memory at the start. The editions share them, while the
 * counts start afresh for each.
 */
import { wordForm } from '../../shared/basics/words'
import * as editions from '../../shared/editions/editions'
import { findMeanings } from '../../src/data/content/meanings'
import { useDatabases } from '../../src/data/sync/databases'
import { openMemoryDatabases } from '../../src/storage/memory'
import { editionFolder, readFiles, sourceFolder } from '../files/files'
import { packAll } from '../packing/app-files'
import { withParts } from '../questions/question'
import { readContent } from '../reading/content'
import { readDictionary } from '../words/dictionary'

// Reports how many of the words in questions, answers and explanations are in the offline dictionary. With
// a language code, lists the missing ones: npx tsx content/testing/coverage.ts fr

const isFormula = /\$[^$]*\\[^$]*\$/g
/** What has digits, or is a single letter, is no word. */
const isWord = /^\P{N}{2,}$/u

const sum = (numbers: Iterable<number>) => [...numbers].reduce((total, count) => total + count, 0)

useDatabases(await openMemoryDatabases(packAll(readFiles(sourceFolder))))
for (const edition of Object.values(editions)) {
  const texts = [...readContent(readFiles(editionFolder(edition))).topics.values()]
    .flatMap(({ questions }) => withParts(questions))
    .flatMap(({ text, answers, wrong, explanation = '' }) => [
      text,
      ...answers,
      ...wrong,
      explanation,
    ])
  const counts = new Map<string, number>()
  for (const text of texts) {
    // Formulas with a backslash go first, or commands such as "frac" would count as words. The
    // blank in their place keeps the words on both sides apart.
    for (const [word] of text.replace(isFormula, ' ').matchAll(wordForm)) {
      // Capitals are kept, so "The" and "the" are counted and looked up separately.
      if (isWord.test(word)) counts.set(word, (counts.get(word) ?? 0) + 1)
    }
  }
  const total = sum(counts.values())

  for (const { language } of readDictionary().translations) {
    const missing = new Map<string, number>()
    for (const [word, count] of counts) {
      if (!(await findMeanings(word, language.languageId)).length) missing.set(word, count)
    }
    // Weighted by how often words occur: if two missing words occur 3 and 5 times among 200, the
    // share is 96.0.
    const share = ((1 - sum(missing.values()) / total) * 100).toFixed(1)
    const { shortLanguageCode } = language
    console.log(`${edition.contentFolder}, ${shortLanguageCode}: ${share} % of ${total} words`)
    // Without a language code the argument is undefined, which equals no code, so only the shares
    // are printed.
    if (process.argv[2] !== shortLanguageCode) continue
    const often = [...missing].sort((a, b) => b[1] - a[1])
    console.log(often.map(([word, count]) => `${count} ${word}`).join('\n'))
  }
}
