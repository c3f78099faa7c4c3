/*
 * Runs one command on one account, both given on the command line. It opens the database that the
 * settings name, finds the command and then the account, and prints the text that the command
 * returns. Commands that delete call ask first, which throws unless the name is typed again. Every
 * error thrown by then ends up as a message and exit code 1.
 */
import { createInterface } from 'node:readline/promises'
import { readSettings } from './basics/settings'
import type { Account } from './callers/caller'
import { accountNamed } from './methods/accounts'
import { deleteLearner, deleteTexts } from './operating/delete-learner'
import { renewPassword } from './operating/new-password'
import { fileOf, uploadsOf } from './store/data-file'
import { openStore } from './store/open-store'
import { createTables } from './store/tables'

// What whoever runs the service does for a learner, also while it runs: `account.ts password ann-smith`.

const [command = '', name = ''] = process.argv.slice(2)
const settings = readSettings(process.env, console.warn)
/**
 * A database URL takes precedence over the data file.
 */
const database = settings.DATABASE_URL ?? fileOf(settings)
const store = openStore(database)
const tables = await createTables(store)
const data = { store, tables, uploadFolder: uploadsOf(database, settings) }

const commands: Readonly<Record<string, (account: Account) => Promise<string>>> = {
  async password(account) {
    return `The new password of ${account.account} is ${await renewPassword(account, store)}`
  },
  async 'delete-texts'({ account, id }) {
    const texts = 'comments, posts and messages, published texts and shared card sets'
    await ask(`This deletes all ${texts} of ${account}.`, account)
    await deleteTexts(id, data)
    return 'They are deleted.'
  },
  async delete(account) {
    // This name is the stored one and hides the one from the command line. It must be typed
    // exactly so, including capitals.
    const { account: name, email } = account
    await ask(
      `This deletes the account ${name} (${account.name}, ${email}) and all its data.`,
      name,
    )
    console.log('Deleting, which may take a minute …')
    await deleteLearner(account, data)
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
  // Only sets the code, since process.exit would end the process before the store is closed.
  process.exitCode = 1
} finally {
  await store.close()
}

/** Nobody can bring back what is deleted, and names are easily mixed up. */
async function ask(text: string, account: string) {
  const input = createInterface(process.stdin, process.stdout)
  const answer = await input.question(`${text}\nType the account's name again to go on: `)
  // An open interface would keep the process waiting for input.
  input.close()
  // Thrown before the caller gets to its deletion.
  if (answer.trim() !== account) throw new Error('Nothing was deleted')
}
