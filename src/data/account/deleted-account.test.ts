/*
 * Follows a learner from sign-up to the deletion of the account, and checks that the device then
 * keeps nothing of theirs but everything of others. The phone first collects rows, some of them
 * unsent, and the account is then deleted directly in the service's database. Cached files of
 * several owners are set up before the phone goes online again and is locked out, which starts the
 * erasing.
 */
import { expect, test, vi } from 'vitest'
import { accountNamed } from '../../../server/methods/accounts'
import { deleteLearner } from '../../../server/operating/delete-learner'
import { openStore } from '../../../server/store/open-store'
import { createTables } from '../../../server/store/tables'
import { allDelivered } from '../../../server/testing/notices'
import { Card } from '../../../shared/records'
import { en } from '../../../shared/texts/en'
import { cardIds, form, openDevice } from '../testing/device'
import { useRestorableService } from '../testing/restorable-service'

vi.setConfig({ testTimeout: 600_000 })

const { address, database } = useRestorableService()

test('a deleted account leaves nothing on its device', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const phone = await openDevice(address())
  phone.goOnline(true)
  await phone.signUp({ ...form, name: 'Zebulon' })
  const userId = phone.learner().owner.userId
  await phone.play({ 0: 1, 1: 0 })
  await phone.learner().notes.write(cardIds[0]!, 'by Zebulon')
  const topic = await phone.createTopic('Of Zebulon')
  await phone.addCard(topic, Card.create({ frontText: 'Zebulon' }))
  await phone.learner().synchronise()
  // The next answers are given offline, so erasing also has to cover what was played without a
  // network.
  phone.goOnline(false)
  await phone.play({ 3: 1 })

  // The device has modules of its own.
  const { databasePlans } = await import('../../storage/databases')
  // Returns the types whose rows contain the learner's id or name anywhere, even within a longer
  // text.
  const traces = async () => {
    const found = []
    for (const name of ['learner', 'account'] as const) {
      for (const type of Object.values(databasePlans[name].tables)) {
        const rows = JSON.stringify(await phone.databases[name].store(type).load())
        if (rows.includes(userId) || rows.includes('Zebulon')) found.push(type.name)
      }
    }
    return found
  }
  // Without this, the empty result at the end could also mean that nothing had been stored or
  // found.
  expect((await traces()).length).toBeGreaterThan(5)

  await phone.rest()
  await allDelivered(database())
  const store = openStore(database())
  const tables = await createTables(store)
  const account = (await accountNamed(store, form.account))!
  await deleteLearner(account, { store, tables, uploadFolder: '/nowhere' })
  await store.close()

  const { mediaAddress } = await import('../../../shared/basics/media')
  const { mediaName } = await import('../media/files')
  const [others, theirs] = ['1', '2'].map(digit => `uploads/${digit.repeat(40)}.jpg`)
  const { learner } = phone.databases
  const { Card: cards } = databasePlans.learner.tables
  // A friend's card on the same device names the first upload, so that picture has to survive.
  const card = cards.create({ id: '7', userId: 'a-friend', frontImage: others })
  await learner.write(learner.store(cards).saving([card]))
  const pictures = ['a/1.png', others!, theirs!].map(path => mediaName(mediaAddress(path)))
  // The order matters for the check below: the first three stay, being a friend's recording, a
  // picture outside the uploads and the upload that the friend's card names. The upload that no
  // remaining row names and the learner's own recording go.
  const files = ['recordings/a-friend/7', ...pictures, `recordings/${userId}/7`]
  const kept = new Set(files.map(name => `https://media.invalid/${name}`))
  const cache = {
    keys: async () => [...kept].map(url => ({ url })),
    delete: async ({ url }: Request) => kept.delete(url),
  }
  // Stands in for the browser's cache, with `kept` showing what is left after removal.
  vi.stubGlobal('caches', { open: async () => cache })

  phone.goOnline(true)
  await phone.lockOut()
  await phone.rest()
  // The last two were the learner's.
  expect([...kept]).toEqual(files.slice(0, 3).map(name => `https://media.invalid/${name}`))
  expect(phone.isGuest()).toBe(true)
  expect(phone.said).toContain(en.accountDeleted)
  expect(await traces()).toEqual([])
})
