/*
 * Follows content made by learners through approval, with several pages or devices acting as
 * different people on one server. Both tests share that server and its database, so account names
 * must differ between them. Administrator rights are written straight into the database through a
 * second store, after the account has been registered.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, type Page } from '@playwright/test'
import { startServer } from '../server/http/server'
import { openStore } from '../server/store/open-store'
import { appId, Device } from '../server/testing/device'
import { AppConstants } from '../shared/basics/constants'
import { TopicStatus } from '../shared/records/codes'
import { newLearner } from './accounts'
import { button, field, open, tapInTab, test } from './app'

const folder = mkdtempSync(join(tmpdir(), 'sets-'))
/**
 * The database is a file and not in memory, because the tests open it a second time beside the
 * running server.
 */
const database = join(folder, 'study.sqlite')
let server: Awaited<ReturnType<typeof startServer>>
test.beforeAll(async ({ appFolder }) => {
  server = await startServer({ port: 0, database, appFolder })
})
test.afterAll(async () => {
  // The server lets go of the database before its folder is removed.
  await server.close()
  rmSync(folder, { recursive: true })
})

const openMyData = async (page: Page) => {
  await open(page, server.address)
  await page.getByRole('tab', { name: 'My Data' }).tap()
}

async function importSet(page: Page, name: string) {
  await openMyData(page)
  await button(page, 'Import').tap()
  await page.getByRole('searchbox', { name: 'Keyword' }).fill(name)
  await page.keyboard.press('Enter')
  await page.getByRole('checkbox', { name, exact: true }).check()
  // The number in the label confirms that exactly one set is ticked.
  await button(page, 'Import (1)').tap()
  await expect(page.locator('app-topic-item', { hasText: name })).toBeVisible()
}

async function share(page: Page) {
  const offer = button(page, 'Share with all learners')
  // It comes once the service has the cards.
  await expect(async () => {
    await page.keyboard.press('Escape')
    await button(page, 'Edit').first().tap({ timeout: 5000 })
    await expect(offer).toBeVisible({ timeout: 2000 })
  }).toPass()
  await offer.tap()
  await expect(page.getByText('Waiting for approval')).toBeVisible()
}

/** Lets an administrator decide about the only set that waits. */
async function decide(page: Page, decision: 'Accept' | 'Reject') {
  await openMyData(page)
  await button(page, 'Import').tap()
  await button(page, /^Minerals/).tap()
  // The explanation of a card must be readable before the decision, which shows that an
  // administrator sees the content and not just the name.
  await expect(page.getByText('Its crystals have six sides')).toBeVisible()
  await button(page, decision).tap()
  // Either decision takes the set off this list, so a set shared again after a rejection can be
  // found here once more.
  await expect(button(page, /^Minerals/)).toHaveCount(0)
}

test('an administrator sees and decides what becomes public, and its teacher what a question is about', async ({
  browser,
}) => {
  // Triples the time limit, as three learners register and act in turn.
  test.slow()
  const newcomer = (name: string) =>
    newLearner(browser, `set-${name.toLowerCase()}`, name, server.address)
  const [tess, ada, ann] = [await newcomer('Tess'), await newcomer('Ada'), await newcomer('Ann')]
  const store = openStore(database)
  // The row exists only after registration, so this update has to follow it. Names are lowercased
  // for the account: Ada becomes `set-ada`.
  await store.run("UPDATE Account SET permissions = '[1]' WHERE account = 'set-ada'")
  await store.close()

  await openMyData(tess)
  await button(tess, 'Create a new topic').tap()
  await tess.getByLabel('Name of the topic').fill('Minerals')
  await tess.keyboard.press('Enter')
  await button(tess, 'Add card').last().tap()
  await field(tess, 'Question').fill('What is quartz?')
  await field(tess, 'Answer').fill('SiO2')
  await field(tess, 'Explanation').fill('Its crystals have six sides')
  await button(tess, 'Save').tap()
  // The emptied field shows that the card was taken and the form is ready for another, so going
  // back loses nothing.
  await expect(field(tess, 'Answer')).toHaveValue('')
  await button(tess, 'Back').last().tap()
  await share(tess)
  await decide(ada, 'Reject')
  await expect(tess.getByText('Not accepted')).toBeVisible()
  await share(tess)
  await decide(ada, 'Accept')
  await expect(tess.getByText('Waiting for approval')).toHaveCount(0)

  await importSet(ann, 'Minerals')
  const copy = ann.locator('app-topic-item', { hasText: 'Minerals' })
  await tapInTab(copy.getByRole('button', { name: 'See all' }))
  await ann.locator('app-question-row').getByRole('button', { name: 'Discussion' }).tap()
  await ann.getByRole('textbox', { name: 'Write a comment' }).fill('Why is that so?')
  await button(tess, /^Show more/).tap()
  // The deletion falls between the writing and the sending of the comment. The talk opened from
  // the notice must show the question's text even so.
  await button(tess, 'Delete').tap()
  // The search is limited to the alert, because the button that opened it bears the same name.
  await tess.locator('app-alert').getByRole('button', { name: 'Delete' }).tap()
  await button(ann, 'Send').tap()
  await openMyData(tess)
  await button(tess, 'Notifications: 1').tap()
  await button(tess, /Ann just commented/).tap()
  await expect(tess.locator('app-talk-subject')).toContainText('What is quartz?')
})

test('a text tells its author at once that it was not accepted', async ({ browser }) => {
  const writer = await newLearner(browser, 'text-tom', 'Tom', server.address)
  await writer.getByRole('tab', { name: 'English' }).tap()
  await tapInTab(button(writer, /^Writing/))
  await button(writer, 'Create Writing').tap()
  await field(writer, 'Title').fill('My summer')
  await field(writer, 'Content').fill('It was hot.')
  await button(writer, 'Save').tap()
  await expect(writer.getByText('Waiting for approval')).toBeVisible()

  const admin = new Device(server.address)
  await admin.signUp('text-admin')
  const store = openStore(database)
  await store.run("UPDATE Account SET permissions = '[1]' WHERE account = 'text-admin'")
  await store.close()
  const { writingRootId: folderId } = AppConstants
  const asked = { folderId, openedId: folderId, appId, before: -1 }
  const [text] = await admin.call('getTopicsWaitingStatus', asked)
  // One more than the stored value, for example 1001 after 1000, marks this record as the newer
  // one.
  const lastUpdate = text!.lastUpdate! + 1
  const records = [{ ...text!, status: TopicStatus.rejected, lastUpdate }]
  await admin.call('updateObjects', { records })
  // The writer's page is neither reloaded nor touched after saving, so the decision has to reach
  // it by itself.
  await expect(writer.getByText('Not accepted')).toBeVisible()
})
