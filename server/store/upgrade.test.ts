/*
 * Checks what happens to a database that already holds data when a service starts on it. The tests
 * first make the present tables with `createTables`, then turn them back into an older state or
 * add further steps, and start again on the same database. Where Postgres is provided, two stores
 * on one database stand for two processes. Each test has a database of its own, which it removes
 * after closing its stores.
 */
import { randomBytes } from 'node:crypto'
import { expect, inject, test, vi } from 'vitest'
import { crc32 } from '../../shared/wire/types'
import { emptyDatabase } from '../testing/database'
import { openStore } from './open-store'
import { SearchIndex } from './search-index'
import type { Store } from './store'
import { createTables } from './tables'
import { upgrade, upgradeRows, upgrades } from './upgrades'

test('published upgrades never change: new ones come last, and their checksums here', () => {
  // Runs of white space count as one space, so SQL may be indented anew without a new checksum. A
  // step that is a function is known by its name alone, so a change of its body goes unnoticed
  // here.
  const checksums = upgrades.map(step =>
    typeof step === 'string' ? crc32(step.replace(/\s+/g, ' ')) : step.name,
  )
  expect(checksums).toEqual([3751729419])
})

/** The tables as the trial of the app named them, with what a learner has left there. */
const trial = `
  ALTER TABLE Attempt RENAME TO RecentAttempt;
  CREATE TABLE Attempt(name TEXT PRIMARY KEY);
  CREATE TABLE ScoreHistory(id TEXT PRIMARY KEY);
  ALTER TABLE RequestReply RENAME COLUMN owner TO session;
  ALTER TABLE RequestReply RENAME TO Answer;
  ALTER TABLE PushDevice RENAME TO Device;
  ALTER TABLE TrustedDevice RENAME TO KnownDevice;
  ALTER TABLE ServiceStart RENAME TO OwnerStart;
  ALTER TABLE GuestSession RENAME TO Guest;
  ALTER TABLE Notice RENAME TO Message;
  ALTER TABLE ConversationMember RENAME TO Member;
  ALTER TABLE CourseMember RENAME TO Membership;
  ALTER TABLE CardSetCopy RENAME TO ImportedSet;
  ALTER TABLE PublishedTopic RENAME TO Published;
  DROP INDEX RequestReplyOf; CREATE INDEX AnswerOf ON Answer(userId);
  DROP INDEX RequestReplyTime; CREATE INDEX AnswerTime ON Answer(time);
  DROP INDEX PushDeviceOf; CREATE INDEX DeviceOf ON Device(userId);
  DROP INDEX PushDeviceToken; CREATE INDEX DeviceToken ON Device(pushToken);
  DROP INDEX GuestSessionOf; CREATE INDEX GuestSession ON Guest(session);
  DROP INDEX ConversationMemberOf; CREATE INDEX MemberOf ON Member(userId);
  DROP INDEX CourseMemberOf; CREATE INDEX MembershipOf ON Membership(userId);
  DROP INDEX CourseMemberTime; CREATE INDEX MembershipTime ON Membership(courseId, since, userId);
  DROP INDEX NoticeReceiver; CREATE INDEX MessageReceiver ON Message(receiverId, sendTime);
  DROP INDEX NoticeUnseen; CREATE INDEX MessageUnseen ON Message(receiverId, appId) WHERE status = 0;
  DELETE FROM Upgrade;
  INSERT INTO Upgrade VALUES(21);
  INSERT INTO OwnerClock VALUES('ann', 100), ('bob', 200), ('new', 0), ('notices ann', 50), ('talk 7', 9);
  INSERT INTO OwnerStart VALUES('bob', 150, 'first');
  INSERT INTO Answer VALUES('ann', 'request', 'content', 'reply', 1, NULL);
`

// The first `createTables` makes the present tables, `trial` gives them their former names and
// sets the last upgrade to 21, and the second `createTables` has to bring everything over.
test('the tables of the trial go on with the names and values of these', async () => {
  const data = await emptyDatabase()
  const store = openStore(data.database)
  await createTables(store)
  await store.define(trial)
  // All rows share `lastUpdate` 70, by which times that are ahead are recognised, and box 3, which
  // sets the days until a review. A `reviewDate` of 0 stands for a review that has ended.
  const progress = (id: string, history: string, answerTimes: string | null, reviewDate: number) =>
    store.put('CardProgress', {
      ...{ userId: 'ann', id, mark: 1, lastUpdate: 70, boxNum: 3 },
      ...{ history, answerTimes, reviewDate },
    })
  await progress('none', '[1,0,1]', '[]', 80)
  await progress('unknown', '[1,0]', null, 0)
  await progress('some', '[1,0,1]', '["0","0","60"]', 80)
  await progress('fewer', '[1,0,1]', '["50","60"]', 80)
  await progress('all', '[1]', '["60"]', 80)
  // Its history `[]` is only two characters long, so neither the times nor the review of this row
  // are touched, though its `reviewDate` is 0 too.
  await progress('looked up', '[]', '[]', 0)
  // With `lastUpdate` 70, a time above 86400070 counts as ahead. The last two therefore become 70
  // - 1 = 69 and 70 - 0 = 70, which keeps their order, while 50 stays.
  await progress('wrong clock', '[1,0,1]', '["50","90000000","90000001"]', 80)
  const notice = { id: '1', senderId: 'bob', receiverId: 'ann', objectId: '', content: '', kind: 1 }
  // Still under the table's former name. Its time 90 is later than the 50 of the clock `notices
  // ann`, so that clock has to move on to 90.
  await store.put('Message', { ...notice, sendTime: 90, sentAt: 90 })
  const account = { id: 'ann', account: 'ann', email: '', password: Buffer.from('') }
  await store.put('Account', { ...account, name: 'さくら田中' })
  // The whole name is stored as one word, so a search for its second half finds nothing until the
  // words are taken apart again. Only ids that already have a row here are gone through.
  await store.put('SearchWord', { kind: 'account', word: 'さくら田中', id: 'ann' })
  const file = `${'0123456789'.repeat(4)}.png`
  // Somebody may have written any nonsense that looks like a name.
  const endless = `${'9876543210'.repeat(4)}.${randomBytes(2500).toString('hex')}`
  // Both parts look like uploads, but only the first may end up in `FilePlace`; the other has an
  // ending of 5000 characters.
  const text = `See /uploads/${file} and /uploads/${endless}`
  await store.put('Feedback', { id: '7', text, time: 1 })

  await createTables(store)
  const answers = 'SELECT id, answerTimes, reviewDate FROM CardProgress ORDER BY id'
  // Missing times and zeros give way to the place of the answer, counted from 1: `fewer` has no
  // third time and gets 3, and `some` gets 1 and 2 before its own 60.
  expect(await store.lists(answers)).toEqual([
    ['all', '["60"]', 80],
    ['fewer', '["50","60","3"]', 80],
    ['looked up', '[]', 0],
    ['none', '["1","2","3"]', 80],
    ['some', '["1","2","60"]', 80],
    // Ten days after the last answer, which was on the day before the midnight of the others.
    ['unknown', '["1","2"]', 80 + 9 * 86_400_000],
    ['wrong clock', '["50","69","70"]', 80],
  ])
  const starts = await Promise.all(['ann', 'bob', 'new', 'talk 7'].map(id => store.startsOf(id)))
  // Ann's clock stands above 0 and has no start, so she gets `none` at mark 0. Bob keeps the start
  // he has, `new` is left out for its mark 0, and `talk 7` for the space in its name.
  expect(starts).toEqual([[['none', 0]], [['first', 150]], [], []])
  expect(await store.mark('notices ann')).toBe(90)
  // The value was saved in the column `session`, which is called `owner` again.
  expect(await store.lists('SELECT owner, reply FROM RequestReply')).toEqual([['ann', 'reply']])
  expect(await store.lists('SELECT * FROM FilePlace')).toEqual([[file, 'Feedback', '7']])
  expect(await new SearchIndex(store).find('account', '田中', 9, 'true')).toEqual(['ann'])
  await store.close()
  data.remove()
})

test('data from before the trial end the start with what to do', async () => {
  const data = await emptyDatabase()
  const store = openStore(data.database)
  await createTables(store)
  // First a number just below the 21 that is needed, then no number at all. In the second case the
  // columns of `Account` show that the database isn't a new one.
  for (const number of [20, undefined]) {
    await store.run('DELETE FROM Upgrade')
    if (number) await store.put('Upgrade', { number })
    await expect(createTables(store)).rejects.toThrow('the commit 2be722ed. Start')
  }
  await store.close()
  data.remove()
})

test('an upgrade runs once, also when two processes begin together, and others go on', async () => {
  const data = await emptyDatabase()
  const first = openStore(data.database)
  // SQLite gets by with a single store here, so what concerns two processes is tried with Postgres
  // only.
  const stores = inject('postgres') ? [first, openStore(data.database)] : [first]
  await createTables(first)
  const account = { id: 'ann', account: 'ann', name: '', email: '', password: Buffer.from('') }
  await first.put('Account', account)
  // The same statement runs before and after the columns change, so a connection may still hold a
  // plan made for the old ones.
  const read = () => Promise.all(stores.map(store => store.first('SELECT * FROM Account')))
  for (const row of await read()) expect(row).toMatchObject({ id: 'ann', privacy: 1 })

  const next = [
    ...upgrades,
    'ALTER TABLE Account ADD COLUMN likesTea INTEGER NOT NULL DEFAULT 1',
    'UPDATE Account SET privacy = privacy + 1',
  ]
  // `first` is in the list twice, so that even a single store has two runs at once. If both
  // applied the steps, the column would be added twice or `privacy` would go from 1 to 3 instead
  // of 2.
  await Promise.all([...stores, first].map(store => store.setUp(() => upgrade(store, next))))
  // Within a transaction too, since some of the statements were planned before.
  for (const store of stores) await store.write(read)
  for (const row of await read()) expect(row).toMatchObject({ id: 'ann', privacy: 2, likesTea: 1 })

  // If a transaction around the whole step still held the row, the update by another store would
  // wait for the step, and the step for that update.
  const changeRows = vi.fn(async (store: Store) => {
    await store.write(() => store.run('UPDATE Account SET likesTea = 2'))
    // Somebody else saves something before it is over.
    for (const other of stores) await other.run("UPDATE Account SET name = 'Ann'")
  })
  // The stores take turns, so the second one comes when the step is done and must not call it
  // again.
  for (const store of stores) await upgradeRows(store, [...next, changeRows])
  expect(changeRows).toHaveBeenCalledOnce()
  for (const row of await read()) expect(row).toMatchObject({ name: 'Ann', likesTea: 2 })
  for (const store of stores) await store.close()
  data.remove()
})

// Needs two transactions side by side, which SQLite doesn't offer.
test.runIf(inject('postgres'))('a process that starts waits for nobody who saves', async () => {
  const data = await emptyDatabase()
  const [running, starting] = [openStore(data.database), openStore(data.database)]
  await createTables(running)
  // The start is awaited while this transaction is open. If it needed a lock that conflicts with
  // the new row in `Card`, each would wait for the other and the test would never get to its end.
  await running.write(async () => {
    await running.put('Card', { id: '1', mark: 1 })
    // Whoever wants to save something next would have to wait behind it.
    await createTables(starting)
  })
  for (const store of [running, starting]) await store.close()
  data.remove()
})
