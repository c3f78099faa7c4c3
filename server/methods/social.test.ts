/*
 * Runs a real server against an imitated social network and an empty database, and plays several
 * devices that sign in and change accounts. The steps build on each other: later ones use the
 * accounts that bob, ann and mai got earlier, so their order matters.
 */
import { setTimeout } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { newUuid } from '../../shared/basics/uuid'
import { UserInfo } from '../../shared/records'
import { startServer } from '../http/server'
import { emptyDatabase } from '../testing/database'
import { appId, Device } from '../testing/device'
import { startSocialNetwork } from '../testing/social-network'

test('the network itself says who signs in, and who their friends are', async () => {
  const people = {
    ann: { name: 'Ann Smith', friendIds: ['leo', 'bob'] },
    bob: { name: 'Bob Brown', friendIds: [] },
    mai: { name: 'Mai Anh', friendIds: [] },
    elsewhere: { name: 'Eve Moss', friendIds: [] },
  }
  const network = await startSocialNetwork(people, 'ann')
  const data = await emptyDatabase()
  // Port 0 lets the system choose a free one, which the devices learn from server.address.
  const server = await startServer({ port: 0, database: data.database, social: network.settings })
  const signIn = async (facebookToken: string) => {
    const device = new Device(server.address)
    const session = `${newUuid()}.phone`
    // Every sign-in claims to be ann under a made-up name, so a right answer can only come from
    // the token.
    const user = UserInfo.create({ facebookToken, facebookId: 'ann', name: 'made up' })
    const known = await device.call('loginWith3RD', { session, user, friendIds: [], appId })
    return { known, device: Object.assign(device, { session, userId: known!.id }) }
  }
  try {
    const bob = await signIn('token of bob')
    expect(bob.known).toMatchObject({ name: 'Bob Brown', account: '', facebookId: 'bob' })
    expect((await signIn('token of bob')).known?.id).toBe(bob.known?.id)
    const ann = await signIn('token of ann')
    // Bob is found because he signed in before ann. Leo, her other friend in the network, has no
    // account here and is missing. The device itself sent an empty list of friends.
    expect(await ann.device.call('getUserSocial', { userId: ann.device.userId })).toMatchObject({
      friendIds: [],
      facebookFriendIds: [bob.known?.id],
    })
    // The token is also the message of expect, so a failure tells which one was let in.
    for (const token of ['', 'made up', 'token of nobody', 'token of elsewhere']) {
      await expect(signIn(token), token).rejects.toMatchObject({ code: 403 })
    }

    // Others at the same address can still sign in.
    for (let guess = 0; guess < 210; guess++) await signIn(`made up ${guess}`).catch(() => {})
    expect((await signIn('token of bob')).known?.id).toBe(bob.known?.id)

    // The account gets a name once, and another one connects with the network.
    const { userId: id } = ann.device
    const change = (device: Device, changes: Partial<UserInfo>, fromEditor = true) =>
      device.call('updateUserInfor', { user: UserInfo.create(changes), fromEditor })
    expect(await change(ann.device, { id, account: 'ann-smith' })).toBe(0)
    const mai = new Device(server.address)
    await mai.signUp('mai-anh')
    // Bob's identity already belongs to his own account, so the answer is 6 instead of 0, and mai
    // stays unconnected.
    expect(await change(mai, { id: mai.userId, facebookToken: 'token of bob' })).toBe(6)
    expect(await mai.call('getUserInfoForDevice', { userId: mai.userId, appId })).toMatchObject({
      facebookId: '',
    })
    // The network fills in what the account lacks.
    expect(await change(mai, { id: mai.userId, facebookToken: 'token of mai' })).toBe(0)
    expect(await mai.call('getUserInfoForDevice', { userId: mai.userId, appId })).toMatchObject({
      name: 'Mai Anh',
      email: 'a@example.org',
    })

    // What the app knew when it began to ask the network for friends brings back no earlier name or password.
    const goOn = network.pause()
    const known = { id: mai.userId, account: 'mai-anh', name: 'Mai Anh', privacy: 1 }
    // Not awaited: the request has to hang at the paused network while the account changes.
    const refresh = change(mai, { ...known, facebookToken: 'token of mai' }, false)
    // Gives the refresh time to reach the network first. If the change below overtook it, the test
    // would pass without showing anything.
    await setTimeout(300)
    const next = { account: 'mai-tran', name: 'Mai Tran', password: 'new one' }
    expect(await change(mai, { id: mai.userId, ...next })).toBe(0)
    goOn()
    expect(await refresh).toBe(0)
    const other = new Device(server.address)
    // Signing in with the new name and password proves that the late refresh didn't bring back the
    // old ones.
    expect(await other.signIn('mai-tran', 'new one')).toMatchObject({ name: 'Mai Tran' })
  } finally {
    // Runs after a failed expectation too. The server closes first, as it uses both the network
    // and the database.
    await server.close()
    await network.close()
    data.remove()
  }
})
