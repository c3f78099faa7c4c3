// Statements are SQLite's, as far as PostgreSQL understands them too once they are translated. All tests run on both.

/** What PostgreSQL says in another way than SQLite. */
const otherWords: readonly (readonly [RegExp, string])[] = [
  [/\bINTEGER\b/g, 'BIGINT'],
  [/\bBLOB\b/g, 'BYTEA'],
  [/ WITHOUT ROWID/g, ''],
  // SQLite's ignores the case of letters, too.
  [/\bLIKE\b/g, 'ILIKE'],
  [/\bCOLLATE BINARY\b/g, 'COLLATE "C"'],
  [/\bIN \(SELECT value FROM json_each\(\?\)\)/g, '= ANY(CAST(? AS TEXT[]))'],
  [/\bjson_each\(\?\)/g, 'unnest(CAST(? AS TEXT[])) AS each(value)'],
  // PostgreSQL turns names without quotes into small letters.
  [/\b(?=\w*[a-z])(?=\w*[A-Z])\w+\b/g, '"$&"'],
]

/** Texts between quotes stay as they are. */
const quoted = /('[^']*')/

/** The same statement for PostgreSQL. */
export function toPostgres(sql: string) {
  let count = 0
  const parts = sql.split(quoted).map((part, index) => {
    if (index % 2) return part
    const translated = otherWords.reduce((said, [theirs, ours]) => said.replace(theirs, ours), part)
    return translated.replace(/\?/g, () => `$${++count}`)
  })
  return parts.join('')
}

/** An SQL condition that a column holds one of some values. */
export const among = (column: string, values: readonly (string | undefined)[]) =>
  [`${column} IN (SELECT value FROM json_each(?))`, values] as const
