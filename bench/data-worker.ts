/*
 * Runs SQL jobs on its own SQLite database, with little more than a message around them, as a
 * baseline for the app's storage. The database is opened once, with the tables and indexes that
 * the app plans, and each job awaits that promise, so early messages simply wait. Each finished
 * job gets one reply.
 */
import sqlite3InitModule from '@sqlite.org/sqlite-wasm'
import { createTable, type Value } from '../shared/records/row'
import { databasePlans } from '../src/storage/databases'

/** Either statements with the values of their rows, in one transaction, or single queries. */
export type Job = { write: [sql: string, rows: Value[][]][] } | { read: [string, Value[]][] }

const opened = sqlite3InitModule()
  .then(sqlite3 => sqlite3.installOpfsSAHPoolVfs({ name: 'bare-data' }))
  .then(files => {
    const database = new files.OpfsSAHPoolDb('/bare.sqlite')
    const { account, learner } = databasePlans
    const { indexes } = learner
    for (const [name, type] of Object.entries({ ...learner.tables, ...account.tables })) {
      database.exec(createTable(name, type))
    }
    for (const [name, on] of Object.entries(indexes)) {
      database.exec(`CREATE INDEX IF NOT EXISTS ${name} ON ${on}`)
    }
    return database
  })

self.onmessage = async ({ data: job }: MessageEvent<Job>) => {
  const database = await opened
  if ('read' in job) {
    postMessage(job.read.map(([sql, values]) => database.selectObjects(sql, values)))
    return
  }
  // Each statement is prepared once and reset after each row, and an error in any row rolls back
  // the whole job.
  database.transaction(() => {
    for (const [sql, rows] of job.write) {
      const statement = database.prepare(sql)
      for (const row of rows) statement.bind(row).stepReset()
      statement.finalize()
    }
  })
  postMessage('written')
}
