/*
 * Checks who gets the draft of a form when the session changes between a guest and an account. The
 * tests type through `keep`, switch the session, and then compare what `keptForm` returns with
 * what the learner's database holds.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { KeptText, UserInfo } from '../../shared/records'
import { beginAsGuest, beginSession, userId } from '../core/session'
import { keepDraft, keptDraft } from '../data/people/unsent'
import { databases, useDatabases } from '../data/sync/databases'
import { openMemoryDatabases } from '../storage/memory'
import { dropForm, type Form, keptForm } from './kept-form'

vi.mock('../widgets/dialogs/text-form', () => ({}))

const open = () => keptForm('feedback', (): Form => ({}))
/**
 * Finds the drafts of all users, so leftovers under another id are noticed, too.
 */
const stored = () => databases().learner.store(KeptText).load("id LIKE 'draft %'")
const pause = (ms: number) => new Promise<undefined>(resolve => setTimeout(resolve, ms))
const ann = UserInfo.create({ id: 'ann', name: 'Ann', loggedIn: true })

beforeEach(async () => {
  useDatabases(await openMemoryDatabases())
  beginAsGuest('device')
})

test('what a guest has typed goes on with the account, and the next guest finds nothing', async () => {
  const form = await open()
  form.keep!(['Hello'])
  beginSession(ann)
  // The very same object, not just an equal draft.
  expect(await open()).toBe(form)
  // `keep` and `beginSession` aren't awaited, so the stored draft may appear later.
  await vi.waitFor(async () => expect(await keptDraft('ann', 'feedback')).toBe('["Hello"]'))
  await vi.waitFor(async () => expect(await stored()).toHaveLength(1))

  // After a reload.
  beginAsGuest()
  expect((await open()).draft).toBeUndefined()
  beginSession(ann)
  beginAsGuest()
  beginSession(UserInfo.create({ id: 'bob' }))
  // Neither the guest's text nor Ann's may reach another account.
  expect((await open()).draft).toBeUndefined()
})

test('a form that was begun as a guest and sent with an account is nowhere any more', async () => {
  const form = await open()
  form.keep!(['Hello', 'ann@example.org'])
  beginSession(ann)
  // Dropped under the account, though it was typed as a guest: both places must be empty
  // afterwards.
  dropForm('feedback')
  // A late change belongs to who typed it.
  beginAsGuest()
  expect(userId()).toBe('device')
  expect((await open()).draft).toBeUndefined()
  await vi.waitFor(async () => expect(await stored()).toEqual([]))
})

test('a form that the account has begun stays as it is there, whatever a guest has typed into it', async () => {
  await keepDraft('ann', 'feedback', '["by Ann"]')
  const form = await open()
  form.draft = ['by a guest']
  form.keep!(form.draft)
  beginSession(ann)
  expect((await open()).draft).toEqual(['by Ann'])
  expect(await keptDraft('ann', 'feedback')).toBe('["by Ann"]')
  // Ann's draft remains the only one; the guest's isn't stored beside it.
  await vi.waitFor(async () => expect(await stored()).toHaveLength(1))
})

test('a form opens also if somebody logs in while it is looked for twice', async () => {
  const opened = [open(), open()]
  beginSession(ann)
  // If the forms never open, the pause wins with undefined, and the test fails after a second
  // instead of hanging.
  expect(await Promise.race([Promise.all(opened), pause(1000)])).toHaveLength(2)
  expect(await Promise.race([open(), pause(1000)])).toBeDefined()
})
