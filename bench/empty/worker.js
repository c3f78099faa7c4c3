import sqlite3InitModule from './sqlite/index.mjs'

// The minimum for the app's start: loading SQLite and opening the databases.
const sqlite3 = await sqlite3InitModule()
const files = await sqlite3.installOpfsSAHPoolVfs({ preserveOnInitFailure: true })
const databases = files.getFileNames().filter(name => !name.endsWith('-journal'))
for (const name of databases) new files.OpfsSAHPoolDb(name).selectValue('PRAGMA user_version')
postMessage('open')
