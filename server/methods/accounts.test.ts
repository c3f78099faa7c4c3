/*
 * Checks how changes to an account meet older data, taken names and repeated requests. The first
 * test runs the handler of `updateUserInfor` itself and reads the result back through the service;
 * the others send whole requests, where a fixed request header makes a second sign-up count as the
 * first one sent again.
 */
import { expect, test } from 'vitest'
import { newUuid } from '../../shared/basics/uuid'
import { UserInfo } from '../../shared/records'
import { withUnsent } from '../../shared/records/record'
import { requestHeader } from '../../shared/wire/headers'
import { Caller } from '../callers/caller'
import { openContext } from '../requests/open-context'
import { appId } from '../testing/device'
import { useService } from '../testing/service'
import { ownAccount } from './accounts'
import type { ServiceContext } from './context'

const { database, guest, learner } = useService()

/** As the service runs it for a request. */
const { run } = ownAccount.updateUserInfor as {
  /**
   * The outer promise covers the slow part, such as hashing; the function it gives makes the
   * change and returns the result code.
   */
  run(caller: Caller, args: object, context: ServiceContext): Promise<() => Promise<number>>
}

test('an app changes nothing of an account that it does not know', async () => {
  const ann = await learner('ann-smith')
  const { userId: id } = ann
  const settings = { database: database(), appFolder: '/nowhere', uploadFolder: '/nowhere' }
  const context = await openContext(settings)
  const caller = await Caller.of(context.store, { session: ann.session, address: '::1' })
  const save = async (user: UserInfo, fromEditor = false) => {
    const change = await run(caller, { user, fromEditor }, context)
    // The change has to run inside a write of the store, as its checks and its update belong
    // together.
    expect(await context.store.write(change)).toBe(0)
    return ann.call('getUserInfoForDevice', { userId: id, appId })
  }
  expect(await save(UserInfo.create({ id, privacy: 7 }))).toMatchObject({ privacy: 7 })
  // Marks `privacy` as a field the app didn't send, so `columnsOf` leaves it out and the 7 stays
  // instead of a default value.
  const earlier = withUnsent(UserInfo.create({ id, name: 'Ann' }), ['privacy'])
  expect(await save(earlier)).toMatchObject({ name: 'Ann', privacy: 7 })
  // Here `privacy` isn't marked as unsent; `fromEditor` alone keeps its default from being
  // written.
  const edited = UserInfo.create({ id, name: 'Ann Smith' })
  expect(await save(edited, true)).toMatchObject({ name: 'Ann Smith', privacy: 7 })
  await context.live.close()
  await context.store.close()
})

test('a sign-up that was refused succeeds with the same request once the name is free', async () => {
  const eve = await learner('eve-brown')
  const user = UserInfo.create({ account: 'eve-brown', password: 'mine', email: 'e@example.org' })
  const args = { session: `${newUuid()}.phone`, user, wasSignedIn: false, appId }
  const device = guest()
  const signUp = () => device.call('signUp', args, { [requestHeader]: 'sent again' })
  expect(await signUp()).toMatchObject({ loginResult: 1 })
  // A new account name needs a password with it, or the update is refused.
  const renamed = UserInfo.create({ id: eve.userId, account: 'eve-green', password: 'new' })
  expect(await eve.call('updateUserInfor', { user: renamed, fromEditor: true })).toBe(0)
  expect(await signUp()).toMatchObject({ loginResult: 0, account: 'eve-brown' })
})

test('after a new password, a repeated sign-up tells nothing of the account any more', async () => {
  const user = UserInfo.create({ account: 'bob-brown', password: 'old', email: 'b@example.org' })
  const args = { session: `${newUuid()}.phone`, user, wasSignedIn: false, appId }
  const device = guest()
  const signUp = () => device.call('signUp', args, { [requestHeader]: 'sent again' })
  const bob = await signUp()
  expect(bob).toMatchObject({ loginResult: 0, email: 'b@example.org' })
  expect(await signUp()).toEqual(bob)

  // Carries the session that the sign-up opened, so this device acts as the new account. The
  // password change spares this session and ends the others.
  const own = Object.assign(guest(), { session: args.session })
  const changed = UserInfo.create({ id: bob?.id, password: 'new' })
  expect(await own.call('updateUserInfor', { user: changed, fromEditor: true })).toBe(0)
  expect(await signUp()).toMatchObject({ loginResult: 1, email: '' })
})
