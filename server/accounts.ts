import { randomUUID } from 'node:crypto'
import { isEmail, isUserName, longestName } from '../src/model/people/checks'
import { Permission, Profile, UserInfo } from '../src/model/records'
import { Attempts, networkOf } from './attempts'
import {
  type Account,
  type Caller,
  type NewSession,
  nameOf,
  newSession,
  permissionsOf,
} from './caller'
import { adoptVotes } from './guests'
import { addMemberships } from './memberships'
import { reads, type ServiceContext, slow, slowOnce, writes } from './methods'
import { hashPassword, isPassword } from './passwords'
import { Refused } from './refused'
import type { SocialPerson } from './social-network'

/** Why a sign-in or a change of the account failed, as `loginResult` or as the result. */
const taken = 1
const unknown = 2
const wrongPassword = 3
const badName = 4
const socialTaken = 6

/** Wrong passwords for one account from one address: its owner can still sign in from another. */
const perAccountThere = 10
/** New passwords of one account. */
const mostChanges = 10
/** The same from all addresses, since somebody may have many. */
const perAccount = 100
/** Failures only, since many learners may share the address of a school. */
const perAddress = 200
/** New sessions of one account. */
const mostSessions = 100
/** New accounts from one address. */
const mostNew = 300

const longestDevice = 5000

/** An account made through a social network has no name until its owner chooses one. */
const hasNoName = ({ account, id }: Account) => account === id

export function accounts({ network, people, store, tables, words }: ServiceContext) {
  const attempts = new Attempts(store)

  const accountNamed = (name: string) =>
    store.first<Account>('SELECT * FROM Account WHERE lower(account) = lower(?)', name)

  /** Begins a new session and ends the one before, which somebody may have read on a shared device. */
  async function open(caller: Caller, id: string, { id: session, device }: NewSession) {
    await adoptVotes(store, caller.session, id)
    await end(caller.session)
    await attempts.count(`sessions of ${id}`, mostSessions)
    await store.put('Session', { id: session, userId: id }, 'id')
    await store.put('KnownDevice', { userId: id, device, time: Date.now() }, 'userId', 'device')
    const latest = 'SELECT device FROM KnownDevice WHERE userId = ? ORDER BY time DESC LIMIT 50'
    await store.run(
      `DELETE FROM KnownDevice WHERE userId = ? AND device NOT IN (${latest})`,
      id,
      id,
    )
    caller.entered = id
    return toUser((await store.first<Account>('SELECT * FROM Account WHERE id = ?', id))!)
  }

  async function end(session: string) {
    await store.run('DELETE FROM Session WHERE id = ?', session)
    for (const table of ['Device', 'Guest', 'SourceToken']) {
      await store.run(`DELETE FROM ${table} WHERE session = ?`, session)
    }
  }

  async function toUser(account: Account) {
    const { id, status } = account
    const name = hasNoName(account) ? '' : account.account
    const user = UserInfo.create({ id, account: name, status, loggedIn: true })
    // The app shows that the account is locked and logs out; it needs no more for that.
    if (status === -1) return user
    user.name = account.name
    user.email = account.email
    user.facebookId = (await people.social.idOf(id)) ?? ''
    user.privacy = account.privacy
    user.userType = account.userType
    user.permission = Permission.create({ id, codes: permissionsOf(account) })
    for (const profile of await tables.profiles.select('userId = ?', id)) {
      if (profile.topicId) user.profiles.set(profile.topicId, Profile.copy(profile))
    }
    return addMemberships(store, user)
  }

  /** Runs what may fail too often from one address. */
  async function tried<T>(caller: Caller, run: () => Promise<T>) {
    const address = `address ${networkOf(caller.headers.address)}`
    await attempts.count(address, perAddress)
    const result = await run()
    await attempts.forgive(address)
    return result
  }

  /** The counters of a sign-in and their limits. On a known device, failures elsewhere don't matter. */
  async function triesOf({ headers }: Caller, device: string, account: string, found?: Account) {
    const sql = 'SELECT 1 FROM KnownDevice WHERE userId = ? AND device = ?'
    if (found && (await store.first(sql, found.id, device))) {
      return [[`account ${account} on ${device}`, perAccountThere]] as const
    }
    const network = networkOf(headers.address)
    const everywhere = [`address ${network}`, perAddress] as const
    if (!found) return [everywhere]
    const there = [`account ${account} from ${network}`, perAccountThere] as const
    return [there, everywhere, [`account ${account}`, perAccount]] as const
  }

  /** Whose token it is, which the network alone can say. */
  async function askNetwork(token: string) {
    if (!network) {
      throw new Refused('notOffered', 'Signing in with a social network is not available')
    }
    return network.whoHas(token)
  }

  /** Connects an account only when the learner asked for it; otherwise it updates a connection that exists. */
  async function connect(userId: string, person: SocialPerson, isWished: boolean) {
    const owner = await people.social.userOf(person.id)
    if (owner ? owner !== userId : !isWished) return !isWished
    await people.social.connect(userId, person)
    return true
  }

  const refusedUser = (loginResult: number) => UserInfo.create({ loginResult })

  return {
    ...slowOnce({
      async signUp(caller, { session: next = '', user }) {
        const session = newSession(next, caller.headers)
        const { account, password, name, email } = user
        if (!isUserName(account) || account.length < 6) return () => refusedUser(badName)
        if (!password || !isEmail(email) || name.length > longestName) {
          throw new Refused('impossible', 'The new account needs a password and an e-mail address')
        }
        await attempts.count(`new accounts from ${networkOf(caller.headers.address)}`, mostNew)
        if (await accountNamed(account)) return () => refusedUser(taken)
        const hash = await hashPassword(password)
        return async () => {
          if (await accountNamed(account)) return refusedUser(taken)
          const id = randomUUID()
          await store.put('Account', { id, account, name, email, password: hash })
          await words.save('account', id, nameOf({ account, name }))
          return open(caller, id, session)
        }
      },
    }),

    ...slow({
      async signIn(caller, { session: next = '', account = '', password = '' }) {
        const session = newSession(next, caller.headers)
        const name = account.trim().toLowerCase()
        const found = await accountNamed(name)
        const [there, ...others] = await triesOf(caller, session.device, name, found)
        for (const [counted, most] of [there!, ...others]) await attempts.count(counted, most)
        if (!found) return () => refusedUser(unknown)
        if (!(await isPassword(password, found.password))) return () => refusedUser(wrongPassword)
        await attempts.forget(there![0])
        for (const [counted] of others) await attempts.forgive(counted)
        return () => open(caller, found.id, session)
      },

      async loginWith3RD(caller, { session: next = '', user }) {
        const session = newSession(next, caller.headers)
        const person = await tried(caller, () => askNetwork(user.facebookToken))
        // A random password: until its owner chooses one, only the network opens the account.
        const password = await hashPassword(randomUUID())
        return async () => {
          const known = await people.social.userOf(person.id)
          const id = known ?? randomUUID()
          if (!known) {
            const name = person.name.slice(0, longestName) || 'Learner'
            const email = isEmail(person.email) ? person.email : ''
            await store.put('Account', { id, account: id, name, email, password })
            await words.save('account', id, name)
          }
          await people.social.connect(id, person)
          return open(caller, id, session)
        }
      },

      async updateUserInfor(caller, { user, fromEditor }) {
        const before = caller.signedIn(user.id)
        const account = user.account || before.account
        const isRenamed = account.toLowerCase() !== before.account.toLowerCase()
        // The app enciphers the password with the account's name, so the old one would fit no longer.
        const isNamed = isUserName(account) && (hasNoName(before) || user.password)
        if ((isRenamed && !isNamed) || user.name.length > longestName) {
          throw new Refused('impossible', 'The account can not have this name')
        }
        if (user.password) await attempts.count(`password of ${before.id}`, mostChanges)
        const hash = user.password ? await hashPassword(user.password) : before.password
        const person = user.facebookToken ? await askNetwork(user.facebookToken) : undefined
        return async () => {
          if (isRenamed && (await accountNamed(account))) return taken
          if (person && !(await connect(before.id, person, fromEditor))) return socialTaken
          // Empty fields are filled from the social network.
          const name = user.name || before.name || (person?.name ?? '').slice(0, longestName)
          const email = [user.email, before.email, person?.email ?? ''].find(isEmail) ?? ''
          // The editor doesn't know the privacy that the settings hold.
          const privacy = fromEditor ? before.privacy : user.privacy
          await store.run(
            'UPDATE Account SET account = ?, name = ?, email = ?, privacy = ?, password = ? WHERE id = ?',
            account,
            name,
            email,
            privacy,
            hash,
            before.id,
          )
          await words.save('account', before.id, nameOf({ account, name }))
          // Ends the sessions of all who knew the old password, and of lost devices.
          if (hash !== before.password) {
            const { id } = before
            const others = 'userId = ? AND id <> ?'
            await store.run(`UPDATE Session SET userId = '' WHERE ${others}`, id, caller.session)
            // A repeated sign-in with the old password must not succeed.
            await store.run('DELETE FROM Answer WHERE userId = ?', id)
          }
          return 0
        }
      },
    }),

    ...reads({
      /** Refused, since the service can't check who signed in there. */
      loginWithProvider() {
        throw new Refused('notOffered', 'Signing in with this network is not available')
      },
      getUserInfoForDevice: (caller, { userId }) => toUser(caller.signedIn(userId)),
    }),

    ...writes({
      async logOut(caller, { userId }) {
        const { account, hasEnded, session } = caller
        if (hasEnded || (account && account.id === userId)) await end(session)
      },
      async updateDeviceInfo(caller, { device }) {
        const { deviceId, clientPlatform: platform, appVersion, pushToken } = device
        const userId = await caller.own(device.userId)
        // Guests get no push messages.
        if (!caller.account) return
        if ([deviceId, appVersion, pushToken].join('').length > longestDevice) {
          throw new Refused('impossible', 'There is no such device')
        }
        const row = { session: caller.session, userId, deviceId, platform, appVersion, pushToken }
        // The phone no longer gets messages for an account that used it before.
        await store.run(
          'DELETE FROM Device WHERE pushToken = ? AND session <> ?',
          pushToken,
          row.session,
        )
        await store.put('Device', row, 'session')
      },
    }),
  }
}
