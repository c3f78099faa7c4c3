import sqlite3InitModule from './sqlite/index.mjs'

// The least that the start of the app has to wait for: SQLite, and the databases open.
const sqlite3 = await sqlite3InitModule()
const files = await sqlite3.installOpfsSAHPoolVfs({ preserveOnInitFailure: true })
const databases = files.getFileNames().filter(name => !name.endsWith('-journal'))
for (const name of databases) new files.OpfsSAHPoolDb(name).selectValue('PRAGMA user_version')
postMessage('open')
