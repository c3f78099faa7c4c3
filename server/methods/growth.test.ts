/*
 * Checks what the service keeps, drops and counts as rows pile up and time passes. The tests call
 * the methods as devices do, but write old or numerous rows straight into the database through a
 * store of their own. Long waits are played by moving stored times back or by faking the date. All
 * tests share one setup of the service, so each signs up learners with names of its own.
 */
import { afterAll, expect, test, vi } from 'vitest'
import { addTable } from '../../content/packing/database'
import { Card, CardUserStatistic, Discussion, SystemLog } from '../../shared/records'
import { refusals } from '../../shared/wire/refusals'
import { openStore } from '../store/open-store'
import type { Store } from '../store/store'
import { appId } from '../testing/device'
import { allDelivered } from '../testing/notices'
import { useService } from '../testing/service'

/** The cards whose answers are counted. */
const cardIds = ['311', ...Array.from({ length: 30 }, (_, index) => String(8000 + index))]
const cards = cardIds.map(id => Card.create({ id }))
const { database, guest, learner } = useService(content => addTable(content, 'Card', Card, cards))
const dayMs = 86_400_000
// Runs even if the test with the fake date fails halfway, so the clock doesn't stay changed.
afterAll(() => void vi.useRealTimers())

/**
 * Opens a second store on the service's database for one piece of work, and closes it also when
 * the work fails.
 */
async function withStore<T>(work: (store: Store) => Promise<T>) {
  const store = openStore(database())
  return work(store).finally(() => store.close())
}

test('only the activities that are shown are kept', async () => {
  const ann = await learner('ann-active')
  const { userId } = ann
  const save = (time: number) => {
    const log = SystemLog.create({ appId, userId, message: `No. ${time}`, time })
    return ann.call('updateObjects', { records: [log] })
  }
  // The last one saved is the oldest. It must not push out a newer one, so of the eight times 5 to
  // 9 remain.
  for (const time of [3, 4, 5, 6, 7, 8, 9, 2]) await save(time)
  const shown = await ann.call('getFriendsActivities', { friendId: userId, appId })
  expect(shown.map(({ time }) => time)).toEqual([9, 8, 7, 6, 5])
  // Reads the table itself, since the method's answer alone wouldn't tell whether older rows were
  // deleted or just not shown.
  const sql = 'SELECT time FROM Activity WHERE userId = ? ORDER BY time'
  const kept = await withStore(store => store.all<{ time: number }>(sql, userId))
  expect(kept.map(({ time }) => time)).toEqual([5, 6, 7, 8, 9])
})

test('notices of a year are kept, and a hundred before', async () => {
  const [ann, bob] = [await learner('ann-noticed'), await learner('bob-noticing')]
  const { userId: receiverId } = ann
  const now = Date.now()
  await withStore(store =>
    store.write(async () => {
      const row = { appId, receiverId, senderId: bob.userId, objectId: '', content: '', kind: 1 }
      // Makes 180 notices, aged 300.5 to 479.5 days. The half days keep each of them clear of the
      // limit of a year while the test runs. The 65 up to 364.5 days are within the year, the next
      // hundred reach to 464.5 days, and the last 15 must go.
      for (let age = 300.5; age < 480; age++) {
        const time = now - age * dayMs
        await store.put('Notice', { ...row, id: `m${age}`, sendTime: time, sentAt: time })
      }
    }),
  )
  await bob.call('addFriends', { userId: bob.userId, friendId: receiverId })
  // The new notice has to be delivered before the rows are counted, or the count could come too
  // early.
  await allDelivered(database())
  const sql = 'SELECT count(*) AS count, min(sendTime) AS oldest FROM Notice WHERE receiverId = ?'
  const kept = await withStore(store => store.first(sql, receiverId))
  // 65 are younger than a year, beside the new one.
  expect(kept).toEqual({ count: 166, oldest: now - 464.5 * dayMs })
})

test('whoever has no room for another friend is told so, and not that this one is gone', async () => {
  const [ann, bob] = [await learner('ann-popular'), await learner('bob-late')]
  const add = (friendId: string) => ann.call('addFriends', { userId: ann.userId, friendId })
  await withStore(store =>
    store.write(async () => {
      // Fills the list exactly to the limit of `addFriends`. The rows are written directly,
      // because the method would refuse ids without an account.
      for (let friend = 0; friend < 5000; friend++) {
        await store.put('Friend', { userId: ann.userId, friendId: `friend ${friend}`, since: 1 })
      }
    }),
  )
  await expect(add(bob.userId)).rejects.toMatchObject({ code: refusals.noRoom })
  // The list is still full here, but a missing account is reported first.
  await expect(add('nobody')).rejects.toMatchObject({ code: refusals.impossible })
})

test('a device stays signed in for months without a network, and is told when that was too long', async () => {
  const phone = await learner('nomad-nina')
  const { userId } = phone
  const sessions = () =>
    withStore(store =>
      store.all<{ userId: string; usedAt: number }>(
        "SELECT userId, usedAt FROM Session WHERE userId IN (?, '') ORDER BY usedAt",
        userId,
      ),
    )
  // Plays a break of some days by moving back the last use of the sessions that `sessions` lists.
  const restFor = (days: number) => {
    const sql = "UPDATE Session SET usedAt = ? WHERE userId IN (?, '')"
    return withStore(store => store.run(sql, Date.now() - days * dayMs, userId))
  }
  const signInElsewhere = () => guest().signIn('nomad-nina')
  const open = () => phone.call('getUserInfoForDevice', { userId, appId })

  await restFor(200)
  await signInElsewhere()
  expect(await open()).toMatchObject({ id: userId })
  // The rows are sorted by their last use, so if the first is recent, all are: the call renewed
  // the phone's session, which had rested for 200 days.
  expect((await sessions())[0]!.usedAt).toBeGreaterThan(Date.now() - dayMs)

  await restFor(500)
  await phone.signIn('nomad-nina')
  await restFor(500)
  // Signing in on another device comes before the phone's next call, so the phone finds its
  // session as that sign-in left it. After 500 days it is refused with `needsAccount`.
  await signInElsewhere()
  await expect(open()).rejects.toMatchObject({ code: refusals.needsAccount })
  expect((await sessions()).map(session => session.userId)).toContain('')
  await restFor(500)
  await signInElsewhere()
  // After yet another 500 days and a sign-in, no row from before the break may be left.
  expect((await sessions()).filter(({ usedAt }) => usedAt < Date.now() - dayMs)).toEqual([])
})

test('once a clock that was far ahead is right again, what is new has its time and counts', async () => {
  const ann = await learner('ann-on-time')
  const { userId } = ann
  const parentId = '4600000000000301'
  // Returns the time that the service gave the new entry, read back with a second call, since
  // `insert` returns just the id.
  const write = async () => {
    const entry = { appId, parentId, userId, content: 'x', type: 2 }
    const id = await ann.call('insert', { discussion: Discussion.create(entry) })
    return (await ann.call('getDiscussion', { id }))!.createdTime!
  }
  // Reports one more correct answer for card 311, and returns the card's total as the service then
  // tells it.
  const count = async () => {
    const counts = { userId, appId, topicId: '71', answerNum: 1, correctNum: 1 }
    const correctIds = new Map([['0', ['311']]])
    await ann.call('updateCardUserStatistics', {
      counted: [CardUserStatistic.create({ ...counts, correctIds })],
    })
    return (await ann.call('getCardStatistics', { cardIds: ['311'] }))[0]?.corrects
  }
  const start = Date.now()
  // Only `Date` is replaced. Real timers go on running, so requests and waits inside the service
  // still finish.
  vi.useFakeTimers({ toFake: ['Date'], now: start + 500 * dayMs })
  // Signing up now leaves an account dated 500 days ahead, beside the entry and the answer written
  // below.
  await learner('early-emma')
  expect([await write(), await count()]).toEqual([expect.any(Number), 1])
  vi.useRealTimers()
  // Leaves a day of tolerance after the present, which is far less than the 500 days that the
  // clock was wrong.
  const isNow = expect.toSatisfy((time: number) => time >= start && time <= Date.now() + dayMs)
  const times = [await write(), await write()]
  expect(times).toEqual([isNow, isNow])
  // Strictly later, even if both entries were written within the same millisecond.
  expect(times[1]).toBeGreaterThan(times[0]!)
  // One answer was counted while the clock was ahead and one after it was right, and neither may
  // be lost.
  expect(await count()).toBe(2)
  const { userId: id } = await learner('late-lena')
  const sql = 'SELECT since FROM Account WHERE id = ?'
  expect(await withStore(store => store.first(sql, id))).toEqual({ since: isNow })
})

test('answers in many topics count, also where nobody has answered before', async () => {
  let device = await learner('long-away')
  // Those with a later name than the topics' clocks take them out of order.
  for (let n = 1; device.userId < 'b'; n++) device = await learner(`long-away-${n}`)
  const { userId } = device
  const topicIds = Array.from({ length: 30 }, (_, index) => String(8000 + index))
  // Reports one correct answer in each of 30 topics within a single request. Each topic has the id
  // of the card answered, so every card must end with exactly one.
  const counted = topicIds.map(topicId => {
    const correctIds = new Map([['0', [topicId]]])
    return CardUserStatistic.create({ userId, appId, topicId, answerNum: 1, correctIds })
  })
  await device.call('updateCardUserStatistics', { counted })
  const found = await device.call('getCardStatistics', { cardIds: topicIds })
  // Comparing whole lists also shows that no card is missing from the result.
  expect(found.map(({ corrects }) => corrects)).toEqual(topicIds.map(() => 1))
  // Each start of the service would leave a row for each topic.
  const sql = "SELECT owner FROM ServiceStart WHERE owner LIKE '% %'"
  expect(await withStore(store => store.all(sql))).toEqual([])
})

test('very many comments are counted once, and right after each change', async () => {
  const ann = await learner('ann-chatty')
  const { userId } = ann
  const row = { appId, userId, parentId: appId, content: 'x', image: '' }
  await withStore(store =>
    store.write(async () => {
      for (let index = 0; index < 1100; index++) {
        // Posts of the edition have the same parent, but aren't comments.
        const type = index < 1050 ? 1 : 3
        await store.put('Discussion', { ...row, id: `d${index}`, type, createdTime: index })
      }
    }),
  )
  const count = () => ann.call('getDiscussionsNumber', { parentId: appId })
  // Of the 1100 rows, the 1050 with type 1 count and the 50 with type 3 don't.
  expect(await count()).toBe(1050)
  const write = (type: number) =>
    ann.call('insert', { discussion: Discussion.create({ ...row, type }) })
  const id = await write(1)
  await write(3)
  expect(await count()).toBe(1051)
  await ann.call('deleteDiscussion', { id: id! })
  // The second deletion of the same comment must not lower the number again: 1051 becomes 1050,
  // not 1049.
  await ann.call('deleteDiscussion', { id: id! })
  expect(await count()).toBe(1050)
})
