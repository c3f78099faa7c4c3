import { newUuid } from '../../../shared/basics/uuid'
import { KeptText, UserInfo, Waiting } from '../../../shared/records'
import { isLoggedIn, userId } from '../../core/session'
import { deviceId, preferences } from '../../device/preferences'
import { ask, type CallFailure, connect } from '../../remote'
import { connection } from '../../remote/connection'
import { databases } from '../sync/databases'

let rows: Promise<KeptText[] | undefined> | undefined
const texts = new Map<string, Promise<string>>()

/**
 * Returns a text that is stored on this device, or creates it on first use. All stored texts are read
 * at once.
 */
function kept(id: string, make: () => Promise<string>) {
  const text = texts.get(id) ?? load(id, make)
  texts.set(id, text)
  return text
}

/** Another window of the app may have stored others. */
export function readAgain() {
  rows = undefined
  texts.clear()
}

async function load(id: string, make: () => Promise<string>) {
  const store = databases().account.store(KeptText)
  rows ??= store.load().catch(() => undefined)
  const stored = await rows
  const known = stored?.find(row => row.id === id)
  if (known) return known.content
  const content = await make()
  // What can't be read now may still be there, and would be lost.
  if (!stored) return content
  // Not awaited: at the first start the databases may not be open yet.
  void store.save([KeptText.create({ id, content })]).catch(console.warn)
  return content
}

/** The guest's id. It is stored with the guest's data, which can't be found without it. */
export const guestId = () => kept('guest', deviceId)

/**
 * Creates the secret for the next session. It ends with a fixed id of this device, so that learners
 * can still sign in on a device they know when strangers have tried too many passwords.
 */
export const newSession = async () => `${newUuid()}.${await kept('device', async () => newUuid())}`

/**
 * The secret that identifies this device, and after sign-in its learner, to the service. It changes
 * with each sign-in and log-out, so a secret that was read here earlier opens no account.
 */
export const sessionId = () =>
  kept('session', async () => (await preferences.get('sessionId')) || newSession())

const sessionText = (content: string) => KeptText.create({ id: 'session', content })

export const keepingSession = (content: string) =>
  databases()
    .account.store(KeptText)
    .saving([sessionText(content)])

let mayHaveLeft = true
let ending: Promise<void> | undefined

/** Tells the service which sessions were logged out. Other requests wait until this is done. */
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
  for (const row of left) {
    await endSession(row)
    await store.remove('id = ?', [row.id])
  }
}

async function endSession({ content: session, userId }: Waiting) {
  try {
    await ask('logOut', { session, userId }, { session })
  } catch (error) {
    if ((error as CallFailure).problem !== 'refused') throw error
  }
}

/** Whether the learner has left an account that this device had no room to remove. */
export const hasLeft = async () => (await preferences.get('leftSession')) === connection.session

/**
 * Removes the account from this device. The service is told as soon as there is a network. A full device refuses
 * the change, but still takes a short text, so the account is then removed at a later start.
 */
export async function leaveSession() {
  const { account } = databases()
  const left = Waiting.create({
    id: `logOut ${connection.session}`,
    kind: 'logOut',
    userId: userId(),
    content: connection.session,
  })
  const next = await newSession()
  // This may have waited for a window in which somebody else has logged in since.
  const isOther = "EXISTS (SELECT 1 FROM Kept WHERE id = 'session' AND content <> ?)"
  const own = [connection.session]
  try {
    await account.write(
      account.store(UserInfo).removing(`NOT ${isOther}`, own),
      account.store(Waiting).saving(isLoggedIn() ? [left] : []),
      account.store(KeptText).savingUnless(isOther, [sessionText(next)], () => own),
    )
  } catch {
    await preferences.set('leftSession', connection.session)
    if (isLoggedIn()) endSession(left).catch(console.warn)
  }
  mayHaveLeft = true
  connect({ session: next })
}
