import { createInterface } from 'node:readline/promises'
import { readSettings } from './basics/settings'
import type { Account } from './callers/caller'
import { accountNamed } from './methods/accounts'
import { deleteEntries, deleteLearner } from './operating/delete-learner'
import { renewPassword } from './operating/new-password'
import { fileOf, uploadsOf } from './store/data-file'
import { openStore } from './store/open-store'
import { createTables } from './store/tables'

// What whoever runs the service does for a learner, also while it runs: `account.ts password ann-smith`.

const [command = '', name = ''] = process.argv.slice(2)
const settings = readSettings(process.env, console.warn)
const database = settings.DATABASE_URL ?? fileOf(settings)
const store = openStore(database)
const tables = await createTables(store)

const commands: Readonly<Record<string, (account: Account) => Promise<string>>> = {
  async password(account) {
    return `The new password of ${account.account} is ${await renewPassword(account, store)}`
  },
  async 'delete-texts'({ account, id }) {
    await ask(`This deletes all comments, posts and messages of ${account}.`, account)
    await deleteEntries(id, store)
    return 'They are deleted.'
  },
  async delete(account) {
    const { account: name, email } = account
    await ask(
      `This deletes the account ${name} (${account.name}, ${email}) and all its data.`,
      name,
    )
    const uploadFolder = uploadsOf(database, settings)
    await deleteLearner(account, { store, tables, uploadFolder })
    return 'They are deleted.'
  },
}

try {
  const run = commands[command]
  if (!run) throw new Error(`The first word must be one of: ${Object.keys(commands).join(', ')}`)
  const account = await accountNamed(store, name)
  if (!account) throw new Error(`There is no account "${name}"`)
  console.log(await run(account))
} catch (error) {
  console.error((error as Error).message)
  process.exitCode = 1
} finally {
  await store.close()
}

/** Nobody can bring back what is deleted, and names are easily mixed up. */
async function ask(text: string, account: string) {
  const input = createInterface(process.stdin, process.stdout)
  const answer = await input.question(`${text}\nType the account's name again to go on: `)
  input.close()
  if (answer.trim() !== account) throw new Error('Nothing was deleted')
}
