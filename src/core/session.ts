import { UserInfo } from '../../shared/records'
import { text } from '../../shared/texts'

/** Holds values by key, each created on first use. */
class Keeper {
  private readonly kept = new Map<object, unknown>()

  keep<T>(key: object, make: () => T): T {
    if (!this.kept.has(key)) this.kept.set(key, make())
    return this.kept.get(key) as T
  }
}

/**
 * The period in which one person uses the app. Data of that person is stored with `perSession`: a
 * login or log-out starts a new session, so a late response can only change the old session's data.
 */
export class Session extends Keeper {
  private readonly owner = new AbortController()
  readonly signal = this.owner.signal
  /**
   * The service no longer accepts this session, for instance after a password change on another
   * device. The data on this device remains usable, but nothing is synchronised until the next login.
   */
  isRefused = false
  /** The service was restored from a backup that is older than the learner's account. */
  isLost = false
  /** The lost account that the learner had on this device before signing in to this one. */
  lostId?: string

  /** `user` may be replaced later by a more complete record of the same person. */
  constructor(
    public user: UserInfo,
    /** The same in all sessions of one person. */
    readonly person = new Keeper(),
  ) {
    super()
  }

  end() {
    this.owner.abort()
  }
}

let deviceId = ''
let current: Session | undefined
const listeners = new EventTarget()

/** The id of a guest is that of the device. */
export function beginAsGuest(id = deviceId) {
  deviceId = id
  return beginSession(UserInfo.create({ id }))
}

export function beginSession(user: UserInfo) {
  const before = current
  before?.end()
  // A guest goes on with the account, and so does a learner whose session had ended.
  const isSame = before && (!before.user.id || isGuest(before.user) || before.user.id === user.id)
  const next = new Session(user, isSame ? before.person : undefined)
  current = next
  listeners.dispatchEvent(new Event('begin'))
  if (before && !isSame) listeners.dispatchEvent(new Event('other-person'))
  return next
}

export const session = (): Session => current ?? beginAsGuest()
export const currentUser = () => session().user
export const userId = () => currentUser().id ?? ''

/** Calls the listener at each login and log-out until the signal is aborted. */
export function onSession(listener: () => void, signal: AbortSignal) {
  listeners.addEventListener('begin', listener, { signal })
}

/** Calls the listener when somebody else uses the app from now on: another account, or a guest after a log-out. */
export function onOtherPerson(listener: () => void, signal: AbortSignal) {
  listeners.addEventListener('other-person', listener, { signal })
}

/**
 * Creates a separate value for each session, on first use: `const boxes = perSession(() => new
 * Map())`. Before an `await`, store the value in a variable, since the session may change meanwhile.
 */
export function perSession<T>(make: () => T): () => T {
  return () => session().keep(make, make)
}

/**
 * Like `perSession`, for what the learner is still writing: it remains after a sign-in, but nobody else
 * gets it.
 */
export function perPerson<T>(make: () => T): () => T {
  return () => session().person.keep(make, make)
}

export const isGuest = (user = currentUser()) => user.id?.toLowerCase() === deviceId.toLowerCase()

/** Whether the learner has an account with a name that others can see. */
export function isLoggedIn() {
  const user = currentUser()
  return Boolean(user.id) && !isGuest(user) && user.loggedIn && Boolean(user.name || user.account)
}

/** Why the learner has to log in again, or to register again. */
export const sessionEnding = () => text(session().isLost ? 'accountLost' : 'sessionEnded')

export const displayName = () => currentUser().name || currentUser().account || text('anonymous')
