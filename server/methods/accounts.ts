import { randomUUID } from 'node:crypto'
import { isEmail, isUserName, longestName, tidyName } from '../../shared/people/checks'
import { UserInfo } from '../../shared/records'
import { AccountResult } from '../../shared/records/codes'
import { unsentFields } from '../../shared/records/record'
import { Refused } from '../basics/refused'
import {
  type Account,
  type Caller,
  everyone,
  isAccountId,
  isTaken,
  learners,
  nameOf,
  needsAccount,
  newSession,
} from '../callers/caller'
import { isRightPassword } from '../callers/guesses'
import { withPasswords } from '../callers/passwords'
import type { SocialPerson } from '../outside/social-network'
import type { Store } from '../store/store'
import type { OtherServices, ServiceContext } from './context'
import { defineMethods } from './method'
import { endOthers, endSession, openSession, toUser } from './sessions'

const { badName, done, nameTaken, socialAccountTaken, unknownName, wrongPassword } = AccountResult

/** New accounts from one address: enough for a school on its first morning, also if somebody makes many more. */
const mostNew = 3000
const newPeriodMs = 150 * 60_000
/** Sign-ins of one person with the social network, in a quarter of an hour. */
const mostSocial = 50
/** New passwords of one account. */
const mostChanges = 10

const longestDevice = 5000

/** A locked account can learn that it is locked, log out, and use another account. */
const evenLocked = [...everyone, 'locked'] as const
/** A session that was ended by a new password can only sign in again; it isn't treated as a guest. */
const evenEnded = [...everyone, 'ended'] as const
const anybody = [...everyone, 'locked', 'ended'] as const

/** Opening and leaving an account. */
export const signingIn = defineMethods({
  signUp: {
    way: 'slowOnce',
    callers: anybody,
    storesMore: false,
    async run(caller, { session: next = '', user, wasSignedIn }, context) {
      const { rateLimits, store } = context
      const session = newSession(next)
      const { account, password, email } = user
      if (!isUserName(account) || account.length < 6) return () => refusedUser(badName)
      if (!password || !isEmail(email) || user.name.length > longestName) {
        throw new Refused('impossible', 'The new account needs a password and an e-mail address')
      }
      const name = tidyName(user.name)
      if (await accountNamed(store, account)) return () => refusedUser(nameTaken)
      const made = `new accounts from ${caller.network}`
      await rateLimits.check([{ name: made, most: mostNew, periodMs: newPeriodMs }])
      const hash = await withPasswords(caller, passwords => passwords.hash(password))
      // Only now, so that others needn't wait for this before their passwords are hashed.
      await rateLimits.count(made, mostNew, newPeriodMs)
      return async () => {
        if (await accountNamed(store, account)) return refusedUser(nameTaken)
        const id = (wasSignedIn && (await lostId(store, user.id))) || randomUUID()
        await open({ id, account, name, email, password: hash }, context)
        return openSession(caller, id, session, context)
      }
    },
  },
  signIn: {
    way: 'slowWrite',
    callers: anybody,
    storesMore: false,
    async run(caller, { session: next = '', account = '', password = '' }, context) {
      const { store } = context
      const session = newSession(next)
      const name = account.trim().toLowerCase()
      const found = await accountNamed(store, name)
      // Not counted, or invented names would keep out the others at the address.
      if (!found) return () => refusedUser(unknownName)
      const signIn = { account: found, password, session }
      const isRight = await isRightPassword(signIn, caller, context)
      return async () => {
        // A new password has ended the sessions of all who knew this one.
        const now = isRight ? await accountNamed(store, name) : undefined
        return now?.password.equals(found.password)
          ? openSession(caller, found.id, session, context)
          : refusedUser(wrongPassword)
      }
    },
  },
  loginWith3RD: {
    way: 'slowWrite',
    callers: evenEnded,
    storesMore: true,
    asksOtherServices: true,
    async run(caller, { session: next = '', user }, context) {
      const { people } = context
      const session = newSession(next)
      const person = await askSocialNetwork(context, user.facebookToken)
      // A random password: until its owner chooses one, only the social network opens the account.
      const password = await withPasswords(caller, ({ hash }) => hash(randomUUID()))
      return async () => {
        const known = await people.social.userOf(person.id)
        const id = known ?? randomUUID()
        if (!known) {
          const name = tidyName(person.name).slice(0, longestName) || 'Learner'
          const email = isEmail(person.email) ? person.email : ''
          await open({ id, account: id, name, email, password }, context)
        }
        await people.social.connect(id, person)
        return openSession(caller, id, session, context)
      }
    },
  },
  /** Refused, since the service can't check who signed in there. */
  loginWithProvider: {
    way: 'read',
    callers: evenEnded,
    run() {
      throw new Refused('notOffered', 'Signing in with this network is not available')
    },
  },
  logOut: {
    way: 'write',
    callers: anybody,
    storesMore: false,
    async run({ account, hasEnded, session }, { userId }, { store }) {
      if (hasEnded || (account && account.id === userId)) await endSession(store, session)
    },
  },
})

/** What a learner sees and changes of the own account. */
export const ownAccount = defineMethods({
  getUserInfoForDevice: {
    way: 'read',
    callers: evenLocked,
    run: (caller, { userId }, context) => toUser(caller.signedIn(userId), context),
  },
  updateUserInfor: {
    way: 'slowWrite',
    callers: learners,
    storesMore: false,
    asksOtherServices: true,
    async run(caller, { user, fromEditor }, context) {
      const { rateLimits, store } = context
      const before = caller.signedIn(user.id)
      // The app refreshes its friends in the social network, and sends the account as it was known there.
      const isRefresh = Boolean(user.facebookToken) && !fromEditor
      const { account, email, name, password } = isRefresh ? UserInfo.create() : user
      const isRenamed = account !== '' && account.toLowerCase() !== before.account.toLowerCase()
      // The app enciphers the password with the account's name, so the old one would fit no longer.
      const isNamed = isUserName(account) && (before.account === before.id || password)
      if ((isRenamed && !isNamed) || name.length > longestName) {
        throw new Refused('impossible', 'The account can not have this name')
      }
      const hash =
        password &&
        (await withPasswords(caller, async passwords => {
          await rateLimits.count(`password of ${before.id}`, mostChanges)
          return passwords.hash(password)
        }))
      const person = user.facebookToken
        ? await askSocialNetwork(context, user.facebookToken)
        : undefined
      return async () => {
        if (isRenamed && (await accountNamed(store, account))) return nameTaken
        if (person && !(await connect(context, before.id, person, fromEditor)))
          return socialAccountTaken
        // The editor knows only some fields, and sends default values for the rest.
        const others = fromEditor || isRefresh ? {} : columnsOf(user)
        const changes = {
          account,
          password: hash || undefined,
          name: tidyName(name),
          email: isEmail(email) ? email : '',
        }
        await save(caller, { ...others, ...filled(changes) }, person, context)
        return done
      }
    },
  },
  updateDeviceInfo: {
    way: 'write',
    callers: everyone,
    storesMore: true,
    async run(caller, { device }, { store }) {
      const { deviceId, clientPlatform: platform, appVersion, pushToken } = device
      const userId = await caller.own(device.userId)
      // Guests get no push messages.
      if (!caller.account) return
      if ([deviceId, appVersion, pushToken].join('').length > longestDevice) {
        throw new Refused('impossible', 'There is no such device')
      }
      const { session } = caller
      // The phone no longer gets messages for an account that used it before.
      const others = 'DELETE FROM PushDevice WHERE pushToken = ? AND session <> ?'
      await store.run(others, pushToken, session)
      const row = { session, userId, deviceId, platform, appVersion, pushToken }
      await store.put('PushDevice', row, 'session')
    },
  },
})

/** The id, if nobody has it: all devices of a learner whose account got lost have data under this id. */
const lostId = async (store: Store, id = '') =>
  isAccountId(id) && !(await isTaken(store, id)) ? id : undefined

type NewAccount = Pick<Account, 'id' | 'account' | 'name' | 'email' | 'password'>

async function open(account: NewAccount, { store, searchIndex }: ServiceContext) {
  const { id } = account
  await store.put('Account', { ...account, since: Date.now() })
  // From now on, the id is taken for good.
  await store.nextMark(id)
  await searchIndex.save('account', id, nameOf(account))
}

const refusedUser = (loginResult: number) => UserInfo.create({ loginResult })

export const accountNamed = (store: Store, name: string) =>
  store.first<Account>('SELECT * FROM Account WHERE lower(account) = lower(?)', name)

/** The columns that have the names of their fields, without those that the learner's app doesn't know yet. */
function columnsOf(user: UserInfo): Partial<Account> {
  const { privacy } = user
  const unsent = unsentFields(user)
  return Object.fromEntries(Object.entries({ privacy }).filter(([name]) => !unsent.includes(name)))
}

const filled = (fields: Partial<Account>): Partial<Account> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value))

/**
 * Writes only what the request changes, since the rest may have been changed while it waited. Empty fields are filled
 * from the social network.
 */
async function save(
  caller: Caller,
  changes: Partial<Account>,
  person: SocialPerson | undefined,
  { store, searchIndex }: ServiceContext,
) {
  const { id } = caller.signedIn()
  const now = await store.first<Account>('SELECT * FROM Account WHERE id = ?', id)
  if (!now) throw needsAccount()
  const found = filled({
    name: now.name ? '' : tidyName(person?.name ?? '').slice(0, longestName),
    email: person && !now.email && isEmail(person.email) ? person.email : '',
  })
  const all = { ...found, ...changes }
  const columns = Object.keys(all).map(column => `${column} = ?`)
  if (!columns.length) return
  await store.run(`UPDATE Account SET ${columns} WHERE id = ?`, ...Object.values(all), id)
  await searchIndex.save('account', id, nameOf({ ...now, ...all }))
  if (changes.password) await endOthers(store, id, caller.session)
}

/**
 * Whose token it is, which the social network alone can say. Wrong ones aren't counted, or they would keep out the others
 * at the address.
 */
async function askSocialNetwork(
  { rateLimits, socialNetwork }: Pick<ServiceContext, 'rateLimits'> & OtherServices,
  token: string,
) {
  if (!socialNetwork) {
    throw new Refused('notOffered', 'Signing in with a social network is not available')
  }
  return socialNetwork.whoHas(token, id => rateLimits.count(`social sign-ins of ${id}`, mostSocial))
}

/** Connects an account only when the learner asked for it; otherwise it updates a connection that exists. */
async function connect(
  { people }: ServiceContext,
  userId: string,
  person: SocialPerson,
  isWished: boolean,
) {
  const owner = await people.social.userOf(person.id)
  if (owner ? owner !== userId : !isWished) return !isWished
  await people.social.connect(userId, person)
  return true
}
