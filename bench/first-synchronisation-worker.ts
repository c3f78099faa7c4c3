/*
 * Inserts the rows of each message into a fresh table in one transaction and replies when it is
 * written, as the baseline for a first synchronisation.
 */
import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import { CardProgress } from '../shared/records'
import { createTable, type Value } from '../shared/records/row'
import { databasePlans } from '../src/storage/databases'

const opened = sqlite3InitModule()
  .then(sqlite3 => sqlite3.installOpfsSAHPoolVfs({ name: 'bare-years' }))
  .then(files => new files.OpfsSAHPoolDb('/bare.sqlite'))

/** Inserts sorted rows into a new table, and makes its indexes afterwards. */
self.onmessage = async ({ data }: MessageEvent<{ sql: string; rows: Value[][] }>) => {
  const database = await opened
  database.exec('DROP TABLE IF EXISTS CardProgress')
  database.transaction(() => {
    database.exec(createTable('CardProgress', CardProgress))
    const statement = database.prepare(data.sql)
    for (const row of data.rows) statement.bind(row).stepReset()
    statement.finalize()
    for (const [name, on] of Object.entries(databasePlans.learner.indexes)) {
      // The plan also has indexes of other tables, which don't exist here. Dropping the table
      // dropped its old indexes too, so their names are free again.
      if (on.startsWith('CardProgress(')) database.exec(`CREATE INDEX ${name} ON ${on}`)
    }
  })
  postMessage('written')
}
