import sqlite3InitModule from './index.mjs'

// Runs beside SQLite in a worker, while no page of the app has the databases open.
const sqlite3 = await sqlite3InitModule()
const files = await sqlite3.installOpfsSAHPoolVfs({ preserveOnInitFailure: true })
const database = new files.OpfsSAHPoolDb('/userdata.sqlite')
postMessage(
  database.selectValue(
    'SELECT total(answerNum) FROM CardUserStatistic WHERE CAST(topicId AS INTEGER) > 0',
  ),
)
