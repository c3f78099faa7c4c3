/*
 * Checks how readDictionary parses word lines, explains the words of names and reports mistakes,
 * using small files held in memory. The last test reads the real dictionary instead.
 */
import { expect, test } from 'vitest'
import { readDictionary } from './dictionary'

const read = (files: Record<string, string>) =>
  readDictionary(new Map(Object.entries({ 'forms.txt': '', 'names.txt': '', ...files })))

test('each word of a name is found, unless the language has its own for it', () => {
  const { translations } = read({
    'names.txt': 'Buenos Aires = city\nParis = city',
    'fr.txt': 'city = ville, cité\nair = air (que l’on respire, chaud)\naires = aires',
  })
  // "aires" keeps its own entry, while "buenos" gets the whole name with the first translation of
  // its kind, "ville". The comma inside the brackets doesn't split the meaning of "air".
  expect(translations.map(({ entries }) => Object.fromEntries(entries))).toEqual([
    {
      city: ['ville', 'cité'],
      air: ['air (que l’on respire, chaud)'],
      aires: ['aires'],
      buenos: ['Buenos Aires (ville)'],
      paris: ['Paris (ville)'],
    },
  ])
})

test('an abbreviation has its own meaning beside a word with the same letters', () => {
  const { translations } = read({ 'fr.txt': 'Ad = annonce\nAD = après Jésus-Christ' })
  expect([...translations[0]!.entries]).toEqual([
    ['ad', ['annonce']],
    ['AD', ['après Jésus-Christ']],
  ])
})

test.each([
  ['fr.txt', 'word', 'fr.txt:1'],
  ['fr.txt', 'one = un\nOne = une', 'fr.txt:2'],
  ['fr.txt', 'BC = un\nBC = une', 'fr.txt:2'],
  ['fr.txt', 'one = un, , une', 'fr.txt:1'],
  ['names.txt', 'Mali = country', 'names.txt:1'],
  ['french.txt', 'one = un', 'french.txt:1'],
])('mistakes in %s are named with their line: %s', (file, text, place) => {
  // The row for names.txt keeps this fr.txt, which lacks "country", so the mistake is reported at
  // the line of the name.
  expect(() => read({ 'fr.txt': 'two = deux', [file]: text })).toThrow(place)
})

test('a word with "not" never means its opposite', () => {
  const { forms, translations } = readDictionary()
  const isNegative = (word: string) => /n't$|^cannot$/.test(word)
  const negative = forms.flatMap(({ word, values }) => (values.some(isNegative) ? word : []))
  // Without this line, the next check would also pass on an empty list.
  expect(negative).toContain("don't")
  expect(negative.every(isNegative)).toBe(true)
  for (const { entries, language } of translations) {
    expect(
      negative.filter(word => !entries.has(word)),
      language.languageName,
    ).toEqual([])
  }
})
