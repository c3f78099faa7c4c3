/*
 * Holds fixed data to known values: the order, length and flag files of the language list, some
 * rows of a score table, and which pairs of edition and topic have advice. The flag check reads
 * the disk by a relative path, so the tests have to run from the folder that holds `public`.
 */
import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { scoreTable } from '../model/learning/exam-scores'
import { languages } from './languages'
import { pictureAddress } from './pictures'
import { tipsPage } from './tips'

test('offered languages stand in code-unit order and each has its flag', () => {
  const names = languages.map(language => language.languageName)
  expect(names.slice(0, 3)).toEqual(['Afrikaans', 'Azərbaycanca', 'Bahasa Melayu'])
  expect(names.slice(-3)).toEqual(['台湾', '日本語', '한국어'])
  expect(names).toHaveLength(50)
  // Keeps the languages whose flag file is missing, so a failure names them instead of giving a
  // bare count.
  expect(
    languages.filter(language => !existsSync(`public${pictureAddress(language.image)}`)),
  ).toEqual([])
})

test('exam scores follow the exam, other editions have none', () => {
  const table = scoreTable('5702387421413376')
  const scores = [0, 1, 2, 3, 96, 97, 100].map(correct => {
    const row = table.get(correct)!
    return [row.listeningScore, row.readingScore]
  })
  expect(scores).toEqual([
    [5, 5],
    [15, 10],
    [20, 10],
    [25, 10],
    [490, 475],
    [495, 480],
    [495, 495],
  ])
  // The table ends at 100 correct answers, and an edition without scores gives an empty table, not
  // undefined.
  expect(table.has(101)).toBe(false)
  expect(scoreTable('4782475343560704').size).toBe(0)
})

test('addresses of other places are left alone', () => {
  expect(pictureAddress('https://example.org/images/a.png')).toBe(
    'https://example.org/images/a.png',
  )
})

test('exam advice belongs to the topics of its own edition', async () => {
  const toeic = '5702387421413376'
  const singlePassages = '6613790621696000'
  const page = await tipsPage(toeic, singlePassages)
  // The dot doesn't match a line break, so the coloured heading has to end on its first line.
  expect(page).toMatch(/^<p><b style="color:#000080.*single passages<\/b><\/p>\n<p><b/)
  expect(await tipsPage(toeic, '1')).toBeUndefined()
  expect(await tipsPage('6307075185442816', singlePassages)).toBeUndefined()
  expect(await tipsPage('4782475343560704', singlePassages)).toBeUndefined()
})
