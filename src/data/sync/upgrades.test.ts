import { afterEach, expect, test, vi } from 'vitest'
import { openStore } from '../../../server/store/open-store'
import { upgrade, upgrades } from '../../../server/store/upgrades'
import { newUserSetting } from '../../../shared/learning/settings'
import { firstUpgrade } from '../../storage/upgrades'
import { form, openDevice } from '../testing/device'
import { useRestorableService } from '../testing/restorable-service'

/** Each device loads the whole app, which is slow when many tests run at once. */
vi.setConfig({ testTimeout: 600_000 })

const { address, database } = useRestorableService()

afterEach(() => void vi.doUnmock('../../storage/upgrades'))

/** It can be repeated, since its condition finds only the old form. */
const renaming = "UPDATE Topic SET name = replace(name, ' / ', ': ') WHERE name LIKE '% / %'"

async function upgradeService() {
  const store = openStore(database())
  await upgrade(store, [...upgrades, renaming])
  await store.close()
}

test.each([
  ['is undone when the service keeps the old form', async () => {}, 'Animals / Birds'],
  ['lasts when the service has it too', upgradeService, 'Animals: Birds'],
])('an upgrade of rows that devices synchronise %s', async (_, updateService, name) => {
  const old = await openDevice(address())
  old.goOnline(true)
  await old.signUp(form)
  await old.createTopic('Animals / Birds')
  await old.learner().synchronise()
  await old.rest()

  await updateService()
  vi.doMock('../../storage/upgrades', async importOriginal => {
    const own = await importOriginal<typeof import('../../storage/upgrades')>()
    return { ...own, learnerUpgrades: [...own.learnerUpgrades, renaming] }
  })
  const updated = await openDevice(address(), old.storage)
  const names = async () => {
    const topics = await updated.learner().ownTopics.load()
    return topics.map(topic => topic.name)
  }
  expect(await names()).toEqual(['Animals: Birds'])

  // As after an update with a new field, which fetches all rows again.
  await updated.databases.learner.write([{ sql: 'UPDATE KnownMark SET mark = 0', values: [] }])
  updated.goOnline(true)
  await updated.learner().synchronise()
  expect(await names()).toEqual([name])
})

test('after the trial, devices with the same answers agree on the next review', async () => {
  const [phone, tablet] = [await openDevice(address()), await openDevice(address())]
  for (const device of [phone, tablet]) device.goOnline(true)
  await phone.signUp(form)
  await phone.learner().settings.save({ ...newUserSetting('', false), box2Review: 5 })
  await phone.play({ 0: 1, 1: 0 })
  await tablet.signIn(form.account, form.password)
  for (let round = 0; round < 2; round++) {
    await phone.rest()
    await phone.learner().synchronise()
  }

  // As if the card had been deleted here, and changed there later.
  phone.storage.files
    .get('userdata.sqlite')!
    .exec(`UPDATE CardProgress SET reviewDate = '0'; UPDATE LatestVersion SET mark = 1;
    PRAGMA user_version = ${firstUpgrade - 1}; PRAGMA application_id = 1`)
  const updated = await openDevice(address(), phone.storage)
  updated.goOnline(true)
  await updated.learner().synchronise()
  const planned = ({ learner }: typeof phone) => learner().due.count(Date.now() + 30 * 86_400_000)
  expect(await planned(updated)).toEqual(await planned(tablet))
})
