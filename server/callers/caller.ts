import { createHash, createHmac } from 'node:crypto'
import type { IncomingHttpHeaders } from 'node:http'
import type { FastifyRequest } from 'fastify'
import { dayMs } from '../../shared/basics/day'
import { isPlainName, isUserName } from '../../shared/people/checks'
import { AccountStatus, PermissionCode } from '../../shared/records/codes'
import { fieldsHeader, markHeader, requestHeader, sessionHeader } from '../../shared/wire/headers'
import { noConnection, type RequestConnection } from '../basics/connection'
import { Refused } from '../basics/refused'
import type { Store } from '../store/store'
import { networkHashOf, networkOf, RateLimits } from './rate-limits'

export interface Account {
  readonly id: string
  readonly account: string
  readonly name: string
  readonly email: string
  readonly password: Buffer
  readonly privacy: number
  readonly userType: number
  /** -1 is a locked account. */
  readonly status: number
  /** The numbers of its rights as JSON; 1 is an administrator. */
  readonly permissions: string
  /** When it was opened; 0 if nobody knows. */
  readonly since: number
}

/** An account with what the request needs to know of it. */
type MarkedAccount = Account & {
  /** The mark of its rows' newest change when the request came; null if it has none. */
  readonly newestMark: number | null
  /** The latest process that had changed them by then. */
  readonly newestStart: string | null
  /** When the session was last used, to the day. */
  readonly usedAt: number
}

/** Whether it has the form of `randomUUID`. Devices name their guests in another way. */
export const isAccountId = (id: string) => /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/.test(id)

/**
 * Whether an account has this id, or had it: one that was deleted has left its data here, and its clock. An account
 * that a restore from a backup has lost left nothing, so its learner can take the id back.
 */
export async function isTaken(store: Store, id: string): Promise<boolean> {
  const sql =
    'SELECT id FROM Account WHERE id = ? UNION ALL SELECT owner FROM OwnerClock WHERE owner = ?'
  return (await store.first(sql, id, id)) !== undefined
}

/** Whose sessions those of a deleted account are, so that its devices hear of it. */
export const deletedOwner = 'deleted'

/** Refuses changes for an account that is being deleted, and lets this only begin after the transaction. */
export async function mustStay(store: Store, userId: string) {
  const sql = 'SELECT status FROM Account WHERE id = ?'
  const account = await store.locked<Pick<Account, 'status'>>(sql, true, userId)
  if (!account || account.status === AccountStatus.locked) throw isLocked()
}

/** The name that others see. */
export const nameOf = ({ account, name }: Pick<Account, 'account' | 'name'>) => name || account

/**
 * The name in notices, where the app itself speaks. A name that reads like a message isn't repeated there, but that of
 * the account can't hold one. Empty if the learner came from a social network and has neither.
 */
export function noticeNameOf({ account, name }: Pick<Account, 'account' | 'name'>) {
  if (name && isPlainName(name)) return name
  return isUserName(account) ? account : ''
}

/** The same as `nameOf` in SQL. */
export const shownName = "coalesce(nullif(name, ''), account)"

/** What the headers of a request say. */
export interface RequestHeaders {
  readonly session: string
  readonly request?: string
  readonly mark?: string
  /** The additional fields of records that the app knows. */
  readonly fields?: string
  readonly address: string
}

export const headersOf = ({ headers, ip }: FastifyRequest): RequestHeaders => ({
  session: headerOf(headers, sessionHeader) ?? '',
  request: headerOf(headers, requestHeader),
  mark: headerOf(headers, markHeader),
  fields: headerOf(headers, fieldsHeader),
  address: ip,
})

function headerOf(headers: IncomingHttpHeaders, name: string) {
  const value = headers[name.toLowerCase()]
  return typeof value === 'string' ? value : undefined
}

/** The hash by which the tables name a session: reading it doesn't let anybody in. */
function nameOfSession(session: string) {
  if (session.length < 16 || session.length > 200) {
    throw new Refused('impossible', 'The request names no session')
  }
  return createHash('sha256').update(session).digest('base64url')
}

/** A session that a device proposes, as the tables name it. */
export interface NewSession {
  readonly id: string
  readonly device: string
}

/** A session ends with the name of its device, which stays when the session changes. */
export function newSession(session: string): NewSession {
  const [, name] = session.split('.')
  if (!name) throw new Refused('impossible', 'The session names no device')
  return {
    id: nameOfSession(session),
    device: createHash('sha256').update(name).digest('base64url'),
  }
}

export const permissionsOf = ({ permissions }: Account) => JSON.parse(permissions) as number[]

/**
 * What a caller may do. `ended` is a session that a new password has ended, `locked` an account that whoever
 * runs the service has locked or deleted: the app logs out of it.
 */
export type Role = 'guest' | 'learner' | 'administrator' | 'locked' | 'ended'

/** Callers without and with an account. */
export const everyone: readonly Role[] = ['guest', 'learner', 'administrator']
export const learners: readonly Role[] = ['learner', 'administrator']

/** Until an account counts as one that was there before: longer than most who want to disturb others plan ahead. */
const newForMs = 7 * dayMs

/** New guests whose ratings and likes are kept, from one address in a quarter of an hour. */
const mostGuests = 100

/** Who sent a request: the account of its session, or a guest. */
export class Caller {
  /** The mark up to which the reply tells all changes of a table. */
  mark: number | undefined
  /** The latest start of the service by then, if the mark is that of the caller's own rows. */
  start: string | undefined
  /** The account that this call has opened. */
  entered: string | undefined

  private constructor(
    private readonly store: Store,
    readonly headers: RequestHeaders,
    readonly connection: RequestConnection,
    /** As the tables name it. */
    readonly session: string,
    readonly account: MarkedAccount | undefined,
    /** Whether the session had an account until a new password ended it, or the account was deleted. */
    readonly hasEnded: boolean,
    private readonly isDeleted: boolean,
  ) {}

  static async of(store: Store, headers: RequestHeaders, connection = noConnection) {
    const session = nameOfSession(headers.session)
    // Most calls ask for the mark, so it comes with the account.
    const found = await store.first<MarkedAccount & { readonly owner: string }>(
      `SELECT Account.*, usedAt, userId AS owner, (SELECT mark FROM OwnerClock WHERE owner = Account.id) AS newestMark,
        (SELECT start FROM ServiceStart WHERE owner = Account.id ORDER BY mark DESC LIMIT 1) AS newestStart
      FROM Session LEFT JOIN Account ON Account.id = userId WHERE Session.id = ?`,
      session,
    )
    const account = found?.id ? found : undefined
    const now = Date.now()
    if (account && account.usedAt < now - dayMs) {
      // Where nothing can be written, such as on a full disk, learners can still read.
      await store.run('UPDATE Session SET usedAt = ? WHERE id = ?', now, session).catch(() => {})
    }
    const hasEnded = found !== undefined && !account
    const isDeleted = hasEnded && Boolean(found.owner)
    return new Caller(store, headers, connection, session, account, hasEnded, isDeleted)
  }

  /** By which the caller is counted. */
  get id() {
    return this.account?.id ?? this.session
  }

  /**
   * With whom the caller shares what there is for one address. Anybody can be many guests and open many accounts, so
   * both are counted apart from learners who were there before.
   */
  get group() {
    const { account, network } = this
    if (!account) return `guests at ${network}`
    // A time ahead of now comes from a clock that was wrong.
    const isNew = Math.abs(Date.now() - account.since) < newForMs
    return `${isNew ? 'new learners' : 'learners'} at ${network}`
  }

  get network() {
    return networkOf(this.headers.address)
  }

  get role(): Role {
    const { account, hasEnded, isDeleted } = this
    if (isDeleted || account?.status === AccountStatus.locked) return 'locked'
    if (!account) return hasEnded ? 'ended' : 'guest'
    return permissionsOf(account).includes(PermissionCode.administrator)
      ? 'administrator'
      : 'learner'
  }

  get isAdmin() {
    return this.role === 'administrator'
  }

  /** Refuses the caller unless it has one of these roles. */
  mustBe(allowed: readonly Role[]) {
    const { role } = this
    if (allowed.includes(role)) return
    if (role === 'locked') throw isLocked()
    if (role === 'guest' || role === 'ended') throw needsAccount()
    throw new Refused('notAllowed', 'Only administrators can do this')
  }

  /** The newest mark that the device knows of the rows which it sends, if these build on the service's. */
  get knownMark() {
    const { mark } = this.headers
    return mark === undefined ? undefined : Number(mark) || 0
  }

  /** The caller's account, for what guests can't do. */
  signedIn(userId?: string): Account {
    if (!this.account) throw this.isDeleted ? isLocked() : needsAccount()
    if (userId !== undefined && userId !== this.account.id) throw notYours()
    return this.account
  }

  /** The id, if it is the caller's own: that of the account or, for a guest, of the device. */
  async own(userId: string | undefined): Promise<string> {
    if (!userId || userId.length > 100) throw notYours()
    if (userId === this.account?.id) return userId
    const guest = await this.store.first<{ session: string }>(
      'SELECT session FROM GuestSession WHERE id = ?',
      userId,
    )
    if (guest ? guest.session === this.session : !(await isTaken(this.store, userId))) return userId
    throw notYours()
  }

  /** The mark of somebody's newest change, from before the rows are read. */
  markOf(owner: string): number | Promise<number> {
    const { account, store } = this
    if (account?.id !== owner) return store.mark(owner)
    this.start = account.newestStart ?? undefined
    return account.newestMark ?? 0
  }

  /** Lets the reply tell the mark of a change that the call itself has made. */
  async tellChange() {
    const { id } = this.signedIn()
    this.mark = await this.store.mark(id)
    this.start = (await this.store.startsOf(id)).at(-1)?.[0]
  }

  /**
   * The same, for something that will be stored under the id. From then on a guest's id belongs to this
   * session. Somebody with an account has no other id: what the app began as a guest's counts as theirs.
   */
  async ownToKeep(userId: string | undefined): Promise<string> {
    const own = await this.own(userId)
    if (this.account) return this.account.id
    // A restore from a backup has lost the account, whose learner can take the id back.
    if (isAccountId(own)) throw needsAccount()
    const known = await this.store.first('SELECT 1 FROM GuestSession WHERE id = ?', own)
    if (known) return own
    await new RateLimits(this.store).count(`guests from ${this.network}`, mostGuests)
    await this.store.put('GuestSession', {
      id: own,
      session: this.session,
      network: this.networkHash,
    })
    return own
  }

  /** The guest's network, as it is stored. */
  get networkHash() {
    return networkHashOf(this.headers.address)
  }

  /**
   * To whom the stored response to a request belongs, and the request's fingerprint. It belongs to the account, since
   * requests that a log-out left unanswered are sent again after the next sign-in. Where a request has a password, it
   * belongs to the session, without whose secret nobody can guess the password from the fingerprint.
   */
  receiptFor(text: string, hasPassword: boolean) {
    const { account, headers, session } = this
    const [owner, secret] =
      account && !hasPassword ? [account.id, account.id] : [session, headers.session]
    return { owner, content: createHmac('sha256', secret).update(text).digest('base64url') }
  }
}

export const needsAccount = () => new Refused('needsAccount', 'You must login to use this feature')

const isLocked = () => new Refused('locked', 'Your account has been locked')

const notYours = () => new Refused('notAllowed', 'These data belong to another user')
