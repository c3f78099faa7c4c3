import { expect, test } from 'vitest'
import { checkSql, toPostgres } from './sql'

test('a statement is translated, but for the texts in it', () => {
  const sql = "SELECT count(*) FROM Card WHERE parentId = ? AND frontText = 'INTEGER ?' AND id = ?"
  expect(toPostgres(sql)).toBe(
    `SELECT count(*) FROM "Card" WHERE "parentId" = $1 AND "frontText" = 'INTEGER ?' AND id = $2`,
  )
})

test.each([
  ['SELECT id FROM Card WHERE frontText GLOB ?', 'GLOB'],
  ['INSERT OR REPLACE INTO Card(id) VALUES(?)', 'REPLACE'],
  ["SELECT group_concat(id) FROM Card WHERE id <> ' GLOB '", 'group_concat'],
  ['SELECT max(time, ?) FROM Card', 'max(time,'],
  ['SELECT id || ? FROM Card', '|'],
  ['SELECT "id" FROM Card', '"'],
])('%s is refused on any database', (sql, part) => {
  expect(() => checkSql(sql)).toThrow(`"${part}"`)
})
