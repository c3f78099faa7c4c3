import sqlite3InitModule from './index.mjs'

// Runs with SQLite in a worker. No page of the app may have the databases open.
const sqlite3 = await sqlite3InitModule()
const files = await openFiles()
const database = new files.OpfsSAHPoolDb('/userdata.sqlite')
// The page may have been killed before it created the table.
const isEmpty = !database.selectValue("SELECT 1 FROM sqlite_schema WHERE name = 'GivenAnswer'")
postMessage(isEmpty ? 0 : countAnswers())

/** The killed page may keep the files locked for a moment. */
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

/** Answers of a learner who is no longer known to the app count as lost. */
function countAnswers() {
  const most = database.selectValue(
    `SELECT total(answerNum) AS answers FROM CardUserStatistic WHERE CAST(topicId AS INTEGER) > 0
     GROUP BY userId ORDER BY answers DESC`,
  )
  return most ?? 0
}
