import { UserInfo } from '../model/records'
import { text } from '../texts'

/**
 * The time during which one person uses the app. Whatever belongs to that person is kept with
 * `perSession`: login and log-out begin a new session, and an answer that comes late for an old one
 * changes only what nobody reads any more.
 */
export class Session {
  private readonly owner = new AbortController()
  private readonly kept = new Map<object, unknown>()
  readonly signal = this.owner.signal
  /**
   * The service no longer takes this device for this person's, as after a new password on another one.
   * What is here stays and can be used; nothing reaches the account until the next login.
   */
  isRefused = false

  /** The service may send a fuller record of the same person later. */
  constructor(public user: UserInfo) {}

  keep<T>(key: object, make: () => T): T {
    if (!this.kept.has(key)) this.kept.set(key, make())
    return this.kept.get(key) as T
  }

  end() {
    this.owner.abort()
  }
}

let deviceId = ''
let current: Session | undefined
const listeners = new EventTarget()

/** Learners without an account are known by their device. */
export function beginAsGuest(id = deviceId) {
  deviceId = id
  return beginSession(UserInfo.create({ id }))
}

export function beginSession(user: UserInfo) {
  current?.end()
  current = new Session(user)
  listeners.dispatchEvent(new Event('begin'))
  return current
}

export const session = (): Session => current ?? beginAsGuest()
export const currentUser = () => session().user
export const userId = () => currentUser().id ?? ''

/** Runs at each login and log-out until the signal ends. */
export function onSession(listener: () => void, signal: AbortSignal) {
  listeners.addEventListener('begin', listener, { signal })
}

/**
 * A value that each session has of its own, made on first use: `const boxes = perSession(() => new Map())`.
 * Take it before you wait for something, and fill what you took.
 */
export function perSession<T>(make: () => T): () => T {
  return () => session().keep(make, make)
}

export const isGuest = (user = currentUser()) => user.id?.toLowerCase() === deviceId.toLowerCase()

/** Whether the learner uses an account that can be shown to others. */
export function isLoggedIn() {
  const user = currentUser()
  return Boolean(user.id) && !isGuest(user) && user.loggedIn && Boolean(user.name || user.account)
}

export const displayName = () => currentUser().name || currentUser().account || text('anonymous')
