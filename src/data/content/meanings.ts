import { plainForms, singularForms } from '../../../shared/basics/words'
import { LanguageId } from '../../../shared/records/codes'
import { among } from '../../storage/store'
import { databases } from '../sync/databases'
import { findPackedWord } from './vocabulary'

/** Loads the dictionary, so that it also works offline. Only learners who look words up need it. */
export const fetchDictionary = async () => void (await baseFormsOf([]))

/**
 * Translates a word with the app's own word list. A word without an entry gets the translations of its
 * base forms. From other languages than English, only the words for pictures are known.
 */
export async function findMeanings(
  word: string,
  languageId: number,
  from: number = LanguageId.english,
): Promise<string[]> {
  if (from !== LanguageId.english) {
    const lower = word.toLowerCase()
    const capital = lower.charAt(0).toUpperCase() + lower.slice(1)
    return findPackedWord([lower, capital], languageId, from)
  }
  const [own = '', ...plain] = plainForms(word)
  const listed = await baseFormsOf([own]).catch(() => [])
  // Abbreviations are listed in capitals: "AD" is no "ad".
  const candidates = [[word], [own], listed, ...plain.map(form => [form])]
  const words = candidates.flat()
  const meanings = await load(words, languageId).catch(() => new Map<string, string[]>())
  const known = candidates.find(forms => forms.some(form => meanings.has(form)))
  if (known) return [...new Set(known.flatMap(form => meanings.get(form) ?? []))]
  // These words are names of things, so verbs aren't among them: nobody is "watching" a wristwatch.
  return findPackedWord([...singularForms(word), ...listed], languageId)
}

/** Finds the base forms of words. There may be several: `leaves` is a form of both `leaf` and `leave`. */
async function baseFormsOf(forms: readonly string[]): Promise<string[]> {
  const rows = await databases().dictionary.query(`SELECT word FROM Form WHERE ${among('form')}`, [
    forms,
  ])
  return rows.map(({ word }) => String(word))
}

async function load(words: readonly string[], languageId: number): Promise<Map<string, string[]>> {
  const rows = await databases().dictionary.query(
    `SELECT word, meanings FROM Meaning WHERE languageId = ? AND ${among('word')}`,
    [languageId, words],
  )
  return new Map(rows.map(({ word, meanings }) => [String(word), JSON.parse(String(meanings))]))
}
