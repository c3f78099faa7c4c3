/*
 * Checks what a device can find out and bring back after the service has lost data. A device sends
 * changes under request ids, asks which ids are missing, and may then restore records and even its
 * account under their old ids, within limits. Most tests share one running service and therefore
 * use different account names. The test with the wrong clock has a server, database and upload
 * folder of its own, which it removes at the end.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { AppConstants } from '../../shared/basics/constants'
import { Card, Topic, UserInfo } from '../../shared/records'
import { requestHeader, sessionHeader } from '../../shared/wire/headers'
import { Service } from '../requests/service'
import { openStore } from '../store/open-store'
import { emptyDatabase } from '../testing/database'
import { appId, Device } from '../testing/device'
import { useService } from '../testing/service'
import { startServer } from './server'

const service = useService()

/**
 * Gives the parsed answer, or the bare status if the request failed, so that tests can compare
 * either directly.
 */
async function syncStatus({ address, session }: Device, body: unknown) {
  const headers = { [sessionHeader]: session }
  const request = { method: 'POST', headers, body: JSON.stringify(body) }
  const answer = await fetch(`${address}/tavrin/memory`, request)
  return answer.ok ? answer.json() : answer.status
}

test('a learner hears which requests never came, and nobody else does', async () => {
  const ann = await service.learner('ann_smith')
  // Taken before the call, since `mark` is compared with it as a time in milliseconds.
  const before = Date.now()
  const records = [ann.progress('7')]
  await ann.call('updateCardProgress', { records }, { [requestHeader]: 'sent' })
  const { missing, mark } = await syncStatus(ann, ['sent', 'lost'])
  expect(missing).toEqual(['lost'])
  expect(mark).toBeGreaterThanOrEqual(before)
  const ben = await service.learner('ben_jones')
  // Ann's id counts as missing for Ben: what is remembered belongs to one learner.
  expect((await syncStatus(ben, ['sent'])).missing).toEqual(['sent'])
  expect(await syncStatus(service.guest(), ['sent'])).toBe(401)
  // All four are valid JSON, even the bare string, so they get past the parser and fail the check
  // for an array of strings.
  for (const nonsense of [{}, 'sent', [1], null]) expect(await syncStatus(ann, nonsense)).toBe(400)
})

test('requests are remembered that came while the clock was a year behind', async () => {
  const { database, remove } = await emptyDatabase()
  const uploadFolder = mkdtempSync(join(tmpdir(), 'uploads-'))
  const start = () => Service.open({ database, appFolder: '', uploadFolder })
  // Opens the database once under the right clock, so that it has already been in use when the
  // clock goes back.
  await (await start()).close()

  // Only `Date` is faked. Real timers go on, which the server and its connections need, and the
  // server sees the false date since it runs in this process.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 365 * 86_400_000 })
  const server = await startServer({ port: 0, database, uploadFolder })
  const eve = new Device(server.address)
  await eve.signUp('eve_early')
  await eve.call(
    'updateCardProgress',
    { records: [eve.progress('7')] },
    { [requestHeader]: 'sent' },
  )
  vi.useRealTimers()
  // A second service cleans the same database under the right clock, by which Eve's request seems
  // 365 days old. Her id must outlive that.
  const other = await start()
  await other.deleteOld()
  await other.close()
  expect((await syncStatus(eve, ['sent'])).missing).toEqual([])
  await server.close()
  remove()
  rmSync(uploadFolder, { recursive: true })
})

test('a device brings back topics and cards that a restore has lost, under their ids', async () => {
  const ann = await service.learner('ann_brown')
  const { userId } = ann
  const parentId = AppConstants.myDataRootId
  const topic = Topic.create({ name: 'Mine', appId, userId, parentId })
  const { id } = (await ann.call('addNewTopicServer', { topic }))!
  const later = (by: number) => String(BigInt(id!) + BigInt(by))
  // Both ids lie below one that the service has just given. If that were 10000, the topic would
  // get 5000 and the card 6000, while `later(5)` would be 10005, which hasn't been given yet and
  // is refused.
  const [lostTopic, lostCard] = [String(BigInt(id!) - 5000n), String(BigInt(id!) - 4000n)]
  const card = Card.create({ id: lostCard, parentId: lostTopic, userId, frontText: 'lost' })
  // The topic goes first, since the card names it as its parent.
  await ann.call('updateObjects', { records: [Topic.create({ ...topic, id: lostTopic })] })
  await ann.call('updateObjects', { records: [card] })
  const found = await ann.call('getCards', { parentId: lostTopic, since: -1, limit: -1 })
  expect(found).toMatchObject([{ id: lostCard, frontText: 'lost' }])

  const ben = await service.learner('ben_brown')
  await expect(ben.call('updateObjects', { records: [card] })).rejects.toMatchObject({ code: 403 })
  // This id may still be given to others.
  const future = Topic.create({ ...topic, id: later(5) })
  await expect(ann.call('updateObjects', { records: [future] })).rejects.toMatchObject({
    code: 400,
  })
  const next = await ann.call('addNewTopicServer', { topic })
  expect(BigInt(next!.id!)).toBeGreaterThan(BigInt(id!))
})

test('a lost account keeps its id when its learner registers again, and nobody takes the id of another', async () => {
  // Registers from a new guest device and returns the id that the account really got, which may
  // differ from the one it asked for.
  const signUp = async (account: string, id: string, wasSignedIn = true) => {
    const device = service.guest()
    const known = { account, password: 'secret', email: 'a@example.org' }
    const user = UserInfo.create({ ...known, id })
    const session = `${crypto.randomUUID()}.${device.id}`
    return (await device.call('signUp', { session, user, wasSignedIn, appId }))?.id
  }
  const lost = crypto.randomUUID()
  // The order matters. The first call gets another id as it wasn't signed in before, so `lost` is
  // still free for the second, and taken for the third.
  expect(await signUp('mai_lost', lost, false)).not.toBe(lost)
  expect(await signUp('mai_again', lost)).toBe(lost)
  expect(await signUp('mai_thief', lost)).not.toBe(lost)
  expect(await signUp('mai_odd', 'admin')).not.toBe('admin')

  // Nobody votes as a guest with such an id, or its learner couldn't take it back.
  const vote = { stars: 4, itemId: '4600000000000001', userId: crypto.randomUUID() }
  await expect(service.guest().call('rate', vote)).rejects.toMatchObject({ code: 401 })

  const deleted = await service.learner('mai_deleted')
  await deleted.call('updateCardProgress', { records: [deleted.progress('7')] })
  const store = openStore(service.database())
  // Removes the account behind the service's back, after progress was saved under its id. Unlike
  // `lost`, this id has been used here, so a newcomer must not get it.
  await store.run('DELETE FROM Account WHERE id = ?', deleted.userId)
  await store.close()
  expect(await signUp('mai_thief_2', deleted.userId)).not.toBe(deleted.userId)
})
