import { randomUUID } from 'node:crypto'
import { isEmail, isUserName } from '../src/model/checks'
import { Permission, Profile, UserInfo } from '../src/model/records'
import { Attempts, networkOf } from './attempts'
import { type Account, type Caller, nameOfSession, permissionsOf } from './caller'
import { type Desk, reads, slow, writes } from './methods'
import { hashPassword, isPassword } from './passwords'
import { Refused } from './refused'

/** What a sign-in says when it isn't done, and a change of the account likewise. */
const taken = 1
const unknown = 2
const wrongPassword = 3
const badName = 4

/** Wrong passwords for one account from one address, so that nobody locks out others from theirs. */
const perAccountThere = 10
/** The same from all addresses, since somebody may have many. */
const perAccount = 100
/** Many learners may share the address of a school. */
const perAddress = 200

export function accounts({ store, tables }: Desk) {
  const attempts = new Attempts()

  const accountNamed = (name: string) =>
    store.first<Account>('SELECT * FROM Account WHERE account = ?', name)

  /** From here on the device goes by another session: whoever read the one before has nothing. */
  function open(caller: Caller, id: string, session: string) {
    end(caller.session)
    store.run('INSERT OR REPLACE INTO Session VALUES(?, ?)', session, id)
    return toUser(store.first<Account>('SELECT * FROM Account WHERE id = ?', id)!)
  }

  function end(session: string) {
    store.run('DELETE FROM Session WHERE id = ?', session)
    for (const table of ['Device', 'Guest']) {
      store.run(`DELETE FROM ${table} WHERE session = ?`, session)
    }
  }

  function toUser(account: Account) {
    const { id, status } = account
    const user = UserInfo.create({ id, account: account.account, status, loggedIn: true })
    // The app shows that the account is locked and logs out; it needs no more for that.
    if (status === -1) return user
    user.name = account.name
    user.email = account.email
    user.privacy = account.privacy
    user.userType = account.userType
    user.permission = Permission.create({ id, codes: permissionsOf(account) })
    for (const profile of tables.profiles.select('userId = ?', id)) {
      if (profile.topicId) user.profiles.set(profile.topicId, Profile.copy(profile))
    }
    return user
  }

  function countAddress(caller: Caller) {
    const network = networkOf(caller.letterhead.address)
    attempts.count(`address ${network}`, perAddress)
    return network
  }

  const refusedUser = (loginResult: number) => UserInfo.create({ loginResult })

  return {
    ...slow({
      async signIn(caller, { session: next = '', account = '', password = '' }) {
        const session = nameOfSession(next)
        const name = account.trim().toLowerCase()
        const network = countAddress(caller)
        const found = accountNamed(name)
        if (!found) return () => refusedUser(unknown)
        const there = `account ${name} from ${network}`
        attempts.count(there, perAccountThere)
        attempts.count(`account ${name}`, perAccount)
        if (!(await isPassword(password, found.password))) return () => refusedUser(wrongPassword)
        attempts.forget(there)
        attempts.forget(`account ${name}`)
        return () => open(caller, found.id, session)
      },

      async signUp(caller, { session: next = '', user }) {
        const session = nameOfSession(next)
        const { account, password, name, email } = user
        if (!isUserName(account) || account.length < 6) return () => refusedUser(badName)
        if (!password || !isEmail(email) || name.length > 100) {
          throw new Refused('impossible', 'The new account needs a password and an e-mail address')
        }
        countAddress(caller)
        if (accountNamed(account)) return () => refusedUser(taken)
        const hash = await hashPassword(password)
        return () => {
          if (accountNamed(account)) return refusedUser(taken)
          const id = randomUUID()
          store.run(
            'INSERT INTO Account(id, account, name, email, password) VALUES(?, ?, ?, ?, ?)',
            ...[id, account, name, email, hash],
          )
          return open(caller, id, session)
        }
      },

      async updateUserInfor(caller, { user, fromEditor }) {
        const before = caller.signedIn(user.id)
        const account = user.account || before.account
        const isRenamed = account.toLowerCase() !== before.account.toLowerCase()
        // The app enciphers the password with the account's name, so the old one would fit no longer.
        if ((isRenamed && !(isUserName(account) && user.password)) || user.name.length > 100) {
          throw new Refused('impossible', 'The account can not have this name')
        }
        const hash = user.password ? await hashPassword(user.password) : before.password
        return () => {
          if (isRenamed && accountNamed(account)) return taken
          const name = user.name || before.name
          const email = isEmail(user.email) ? user.email : before.email
          // The editor doesn't know the privacy that the settings hold.
          const privacy = fromEditor ? before.privacy : user.privacy
          store.run(
            'UPDATE Account SET account = ?, name = ?, email = ?, privacy = ?, password = ? WHERE id = ?',
            ...[account, name, email, privacy, hash, before.id],
          )
          // Whoever else knew the old password, or has a lost device, is out.
          if (hash !== before.password) {
            store.run('DELETE FROM Session WHERE userId = ? AND id <> ?', before.id, caller.session)
          }
          return 0
        }
      },
    }),

    ...reads({
      getUserInfoForDevice: (caller, { userId }) => toUser(caller.signedIn(userId)),
    }),

    ...writes({
      logOut(caller, { userId }) {
        if (caller.account && caller.account.id === userId) end(caller.session)
      },
      updateDeviceInfo(caller, { device }) {
        const { userId, deviceId, clientPlatform, appVersion, pushToken } = device
        const values = [caller.session, caller.own(userId), deviceId, clientPlatform, appVersion]
        store.run('INSERT OR REPLACE INTO Device VALUES(?, ?, ?, ?, ?, ?)', ...values, pushToken)
      },
    }),
  }
}
