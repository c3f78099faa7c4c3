/**
 * The SQL that SQLite and PostgreSQL both understand, once it is translated. To use more,
 * add it here and test it on both.
 *
 * A query builder such as Kysely only writes quotes and placeholders for each database: types, `LIKE` and
 * lists of any length would still differ, and nothing would refuse on SQLite what PostgreSQL doesn't know.
 */
const words = new Set(
  `ADD ALL ALTER AND AS ASC BETWEEN BINARY BLOB BY CASE CAST COLLATE COLUMN CONFLICT CREATE DEFAULT DELETE
  DESC DISTINCT DO DROP ELSE END EXISTS FROM GROUP HAVING IF IN INDEX INSERT INTEGER INTO IS JOIN KEY LEFT
  LIKE LIMIT NOT NOTHING NULL OFFSET ON OR ORDER PRIMARY RECURSIVE RENAME RETURNING ROWID SELECT SET TABLE TEXT
  THEN TO UNION UNIQUE UPDATE VALUES WHEN WHERE WITH WITHOUT`.split(/\s+/),
)
/** Also `json_each(?)`, for the values of a list. */
const functions = new Set([
  'avg',
  'coalesce',
  'count',
  'json_each',
  'length',
  'lower',
  'max',
  'min',
  'nullif',
  'octet_length',
  'sum',
])
const signs = /^[\s\w?,.;()=<>+*-]*$/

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

/**
 * Refuses a statement that one of the databases would not understand, whichever the service runs on.
 * `own` are words that only this database has to know.
 */
export function checkSql(sql: string, own: readonly string[] = []) {
  const said = sql
    .split(quoted)
    .filter((_, index) => index % 2 === 0)
    .join(' ')
  const refuse = (part: string) => {
    throw new Error(`Not all databases understand "${part}" (see server/store/sql.ts): ${sql}`)
  }
  if (!signs.test(said)) refuse([...said].find(sign => !signs.test(sign))!)
  const ofTwo = /\b(max|min)\([^()]*,/.exec(said)
  if (ofTwo) refuse(ofTwo[0])
  const tables = new Set([...said.matchAll(/\bRECURSIVE (\w+)\(/g)].map(([, name]) => name))
  // Names of tables and columns have small letters, and words of the language none.
  for (const [word] of said.matchAll(/\b[A-Z][A-Z_]+\b/g)) {
    if (!words.has(word) && !own.includes(word)) refuse(word)
  }
  for (const [, name = ''] of said.matchAll(/\b([a-z][a-z_]*)\(/g)) {
    if (!functions.has(name) && !tables.has(name) && !own.includes(name)) refuse(name)
  }
}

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
