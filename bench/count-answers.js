import sqlite3InitModule from './index.mjs'

// Runs beside SQLite in a worker, while no page of the app has the databases open.
const sqlite3 = await sqlite3InitModule()
const files = await openFiles()
const database = new files.OpfsSAHPoolDb('/userdata.sqlite')
// The first page may have gone before it made a table.
const isEmpty = !database.selectValue("SELECT 1 FROM sqlite_schema WHERE name = 'GivenAnswer'")
postMessage(isEmpty ? 0 : countAnswers())

/** The page that was left may hold them for another moment. */
async function openFiles(triesLeft = 20) {
  try {
    return await sqlite3.installOpfsSAHPoolVfs({
      preserveOnInitFailure: true,
      forceReinitIfPreviouslyFailed: true,
    })
  } catch (error) {
    if (!triesLeft) throw error
    await new Promise(resolve => setTimeout(resolve, 100))
    return openFiles(triesLeft - 1)
  }
}

/** Answers of a learner whom the app no longer knows are lost too. */
function countAnswers() {
  const most = database.selectValue(
    `SELECT total(answerNum) AS answers FROM CardUserStatistic WHERE CAST(topicId AS INTEGER) > 0
     GROUP BY userId ORDER BY answers DESC`,
  )
  return most ?? 0
}
