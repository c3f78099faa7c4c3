import { isLoggedIn, userId } from '../../core/session'
import { deviceId, preferences } from '../../device/preferences'
import { newUuid } from '../../model/basics/uuid'
import { KeptText, UserInfo, Waiting } from '../../model/records'
import { ask, type CallFailure, connect } from '../../remote'
import { connection } from '../../remote/connection'
import { databases } from '../sync/databases'

let rows: Promise<KeptText[]> | undefined
const texts = new Map<string, Promise<string>>()

/** A text that this device keeps, made on first use; both are read together, before anything is written. */
function kept(id: string, make: () => Promise<string>) {
  const text = texts.get(id) ?? load(id, make)
  texts.set(id, text)
  return text
}

async function load(id: string, make: () => Promise<string>) {
  const store = databases().account.store(KeptText)
  rows ??= store.load().catch((): KeptText[] => [])
  const known = (await rows).find(row => row.id === id)
  if (known) return known.content
  const content = await make()
  // A first start goes on before there are databases to write to.
  void store.save([KeptText.create({ id, content })]).catch(console.warn)
  return content
}

/** The id by which a guest is known. It lies beside the guest's data, which nobody finds without it. */
export const guestId = () => kept('guest', deviceId)

/**
 * Makes a secret for the next session. It ends with a name of the device that stays: where a learner signed
 * in before, they still can when strangers have tried too many passwords.
 */
export const newSession = async () => `${newUuid()}.${await kept('device', async () => newUuid())}`

/**
 * The secret by which the service knows this device, and after signing in its learner. It changes
 * whenever the learner does, so that nobody gets into an account with what they read here before.
 */
export const sessionId = () =>
  kept('session', async () => (await preferences.get('sessionId')) || newSession())

export const keepingSession = (content: string) =>
  databases()
    .account.store(KeptText)
    .saving([KeptText.create({ id: 'session', content })])

let mayHaveLeft = true
let ending: Promise<void> | undefined

/** Tells the service which sessions the learner has left; until it knows, it hears nothing else. */
export function endSessions(): Promise<void> {
  if (!mayHaveLeft && !ending) return Promise.resolve()
  ending ??= endAll()
    .catch(error => {
      mayHaveLeft = true
      throw error
    })
    .finally(() => {
      ending = undefined
    })
  return ending
}

async function endAll() {
  mayHaveLeft = false
  const store = databases().account.store(Waiting)
  const left = await store.load("kind = 'logOut'")
  for (const { id, content: session, userId } of left) {
    try {
      await ask('logOut', { session, userId }, { session })
    } catch (error) {
      if ((error as CallFailure).problem !== 'refused') throw error
    }
    await store.remove('id = ?', [id])
  }
}

/** Forgets the account here. Without a network the service hears of it later. */
export async function leaveSession() {
  const { account } = databases()
  const left = Waiting.create({
    id: `logOut ${connection.session}`,
    kind: 'logOut',
    userId: userId(),
    content: connection.session,
  })
  const next = await newSession()
  await account.write(
    account.store(UserInfo).removing('true'),
    account.store(Waiting).saving(isLoggedIn() ? [left] : []),
    keepingSession(next),
  )
  mayHaveLeft = true
  connect({ session: next })
}
