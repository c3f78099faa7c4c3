import sqlite3InitModule from './index.mjs'

// Runs beside SQLite in a worker, while no page of the app has the databases open.
const sqlite3 = await sqlite3InitModule()
const files = await sqlite3.installOpfsSAHPoolVfs({ preserveOnInitFailure: true })
const database = new files.OpfsSAHPoolDb('/userdata.sqlite')
// Answers of a learner whom the app no longer knows are lost too.
const count = database.selectValue(
  `SELECT total(answerNum) AS answers FROM CardUserStatistic WHERE CAST(topicId AS INTEGER) > 0
   GROUP BY userId ORDER BY answers DESC`,
)
postMessage(count ?? 0)
