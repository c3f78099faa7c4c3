/*
 * Checks that names and placeholders are translated outside of quotes, while a quoted INTEGER or
 * question mark stays and isn't counted.
 */
import { expect, test } from 'vitest'
import { toPostgres } from './sql'

test('a statement is translated, but for the texts in it', () => {
  const sql = "SELECT count(*) FROM Card WHERE parentId = ? AND frontText = 'INTEGER ?' AND id = ?"
  expect(toPostgres(sql)).toBe(
    `SELECT count(*) FROM "Card" WHERE "parentId" = $1 AND "frontText" = 'INTEGER ?' AND id = $2`,
  )
})
