import { createInterface } from 'node:readline/promises'
import { readSettings } from './basics/settings'
import { accountNamed } from './methods/accounts'
import { deleteLearner } from './operating/delete-learner'
import { renewPassword } from './operating/new-password'
import { fileOf, uploadsOf } from './store/data-file'
import { openStore } from './store/open-store'
import { createTables } from './store/tables'

// What whoever runs the service does for a learner, also while it runs: `account.ts password ann-smith`.

const [command, name = ''] = process.argv.slice(2)
const settings = readSettings(process.env, console.warn)
const database = settings.DATABASE_URL ?? fileOf(settings)
const store = openStore(database)
const tables = await createTables(store)
const account = await accountNamed(store, name)

if (!account) fail(`There is no account "${name}".`)
else if (command === 'password') {
  console.log(`The new password of ${account.account} is ${await renewPassword(account, store)}`)
} else if (command === 'delete') {
  console.log(`This deletes all data of ${account.account} (${account.name}, ${account.email}).`)
  if (await isSure(account.account)) {
    await deleteLearner(account, { store, tables, uploadFolder: uploadsOf(database, settings) })
    console.log('They are deleted.')
  } else fail('Nothing was deleted.')
} else fail('Use "password" or "delete", and the name of an account.')
await store.close()

function fail(text: string) {
  console.error(text)
  process.exitCode = 1
}

async function isSure(account: string) {
  const input = createInterface(process.stdin, process.stdout)
  const answer = await input.question("Type the account's name again to go on: ")
  input.close()
  return answer.trim() === account
}
