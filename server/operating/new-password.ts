import { randomInt } from 'node:crypto'
import { passwordValue } from '../../shared/wire/password'
import type { Account } from '../callers/caller'
import { hash } from '../callers/passwords'
import { endOthers } from '../methods/sessions'
import type { Store } from '../store/store'

/** Without those that people mix up when they read them aloud or copy them. */
const letters = 'abcdefghijkmnpqrstuvwxyz23456789'
const length = 10

/** Gives an account a random password and returns it. All devices have to sign in again. */
export async function renewPassword({ account, id }: Account, store: Store): Promise<string> {
  const password = Array.from({ length }, () => letters[randomInt(letters.length)]).join('')
  const stored = await hash(passwordValue(account, password))
  await store.write(async () => {
    await store.run('UPDATE Account SET password = ? WHERE id = ?', stored, id)
    await endOthers(store, id)
    // The learner has tried some passwords, and would have to wait.
    await store.run('DELETE FROM Attempt WHERE name LIKE ?', `passwords of ${id}%`)
  })
  return password
}
