/*
 * Keeps cards in a bare SQLite database and answers each message once: `'read'` with all rows, a
 * list of rows with `'written'` after storing them.
 */
import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import { Card } from '../shared/records'
import { createTable, insertRow, selectRows, type Value } from '../shared/records/row'

/** The minimum for storing data: prepared statements with bound values, and rows read as plain objects. */
const opened = sqlite3InitModule()
  .then(sqlite3 => sqlite3.installOpfsSAHPoolVfs({ name: 'bare' }))
  .then(files => {
    const database = new files.OpfsSAHPoolDb('/bare.sqlite')
    database.exec(createTable('Card', Card))
    return database
  })

self.onmessage = async ({ data }: MessageEvent<'read' | Value[][]>) => {
  const database = await opened
  if (data === 'read') {
    postMessage(database.selectObjects(selectRows('Card', Card)))
    return
  }
  // One transaction for all rows, since SQLite would otherwise commit after each insert.
  database.transaction(() => {
    const statement = database.prepare(insertRow('Card', Card))
    // Resetting after each step lets the one prepared statement take the next row.
    for (const row of data) statement.bind(row).stepReset()
    statement.finalize()
  })
  postMessage('written')
}
