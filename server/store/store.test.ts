/*
 * Checks what callers may expect of a Store: transactions, marks, ids, bounded reads and news.
 * With PostgreSQL, `one` and `other` are two stores on the same database; otherwise they are the
 * same store, and the same tests still hold. Many tests share this database, so the rows that one
 * leaves are there for the next. Where the order of events matters, `deferred` holds a transaction
 * open until the test lets it go on.
 */
import { setTimeout } from 'node:timers/promises'
import { afterAll, beforeAll, expect, inject, test, vi } from 'vitest'
import { noConnection } from '../basics/connection'
import { emptyDatabase } from '../testing/database'
import { openStore } from './open-store'
import type { Store } from './store'
import { createTables } from './tables'

let data: Awaited<ReturnType<typeof emptyDatabase>>
/** As in two processes where the engine allows that. */
let stores: [Store, Store]

beforeAll(async () => {
  data = await emptyDatabase()
  const store = openStore(data.database)
  stores = [store, inject('postgres') ? openStore(data.database) : store]
  // The set has a single store if both are the same. Two stores create the tables of one database
  // at the same time.
  await Promise.all([...new Set(stores)].map(createTables))
})
afterAll(async () => {
  for (const store of new Set(stores)) await store.close()
  data.remove()
})

/**
 * A promise that is settled from outside. The function given to a Promise runs at once, so
 * `resolve` is already the real one when it is returned.
 */
function deferred() {
  let resolve = () => {}
  const promise = new Promise<void>(done => {
    resolve = done
  })
  return { promise, resolve }
}

test('no mark passes over a change that is still being written', async () => {
  const [one, other] = stores
  const known = await one.write(() => one.nextMark('ann'))
  const { promise: finished, resolve: finish } = deferred()
  const { promise: begun, resolve: begin } = deferred()
  const slow = one.write(async () => {
    const mark = await one.nextMark('ann')
    begin()
    await finished
    return mark
  })
  await begun
  const later = other.write(() => other.nextMark('ann'))
  await setTimeout(100)
  // The later write has had time to try, but no new mark may show yet. Whoever asked on from a
  // later one would miss the change of `slow`.
  expect(await other.mark('ann')).toBe(known)
  finish()
  const first = await slow
  expect(first).toBeGreaterThan(known)
  expect(await later).toBeGreaterThan(first)
})

test.runIf(inject('postgres'))('who waits for a mark keeps no later one from others', async () => {
  const [one, other] = stores
  const { promise: begun, resolve: begin } = deferred()
  const { waiting } = await one.write(async () => {
    await one.nextMark('first')
    // This transaction holds the mark of `second` while it waits for `first`, which the outer one
    // has. If it kept others from `second`, the outer one would wait for it below, and neither
    // could end.
    const waiting = other.write(async () => {
      await other.nextMark('second')
      begin()
      return other.nextMark('first')
    })
    await begun
    await other.write(() => other.nextMark('second'))
    // Within an object, the promise isn't awaited by the outer transaction, which would otherwise
    // wait for one that waits for its own end.
    return { waiting }
  })
  expect(await waiting).toBe(await one.mark('first'))
})

test('transactions that are written together fail alone', async () => {
  const [store] = stores
  const put = (id: string) => store.put('GuestSession', { id, session: 'together' })
  // Asked for in one go, these can share a commit in SQLite. The second has already written its
  // row when it fails, and only that row may be undone.
  const outcomes = await Promise.allSettled([
    store.write(() => put('first')),
    store.write(async () => {
      await put('half')
      throw new Error('refused')
    }),
    store.write(() => put('last')),
  ])
  expect(outcomes.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled'])
  const sql = "SELECT id FROM GuestSession WHERE session = 'together' ORDER BY id"
  expect(await store.all(sql)).toEqual([{ id: 'first' }, { id: 'last' }])
})

test('a database in memory shows nothing of an unfinished transaction', async () => {
  const store = openStore(':memory:')
  await createTables(store)
  const { promise: begun, resolve: begin } = deferred()
  const write = store.write(async () => {
    const mark = await store.nextMark('ann')
    begin()
    // Keeps the transaction open while the mark is asked for. The read has to wait for the commit,
    // and so gets the new mark.
    await setTimeout(10)
    return mark
  })
  await begun
  expect(await store.mark('ann')).toBe(await write)
  await store.close()
})

test('writers side by side lose nothing, and what fails leaves nothing', async () => {
  // The statements below have no condition, so this has to be the only rating. The test that adds
  // many more must come later.
  await stores[0].put('Rating', { itemId: '1', userId: 'ann', stars: 0 })
  const add = (store: Store) =>
    store.write(async () => {
      // The mark comes first, since it makes the others wait. If the stars were read before it,
      // two transactions could add to the same number, and the sum would stay below 40.
      await store.nextMark('ann')
      const { stars } = (await store.first<{ stars: number }>('SELECT stars FROM Rating'))!
      await store.run('UPDATE Rating SET stars = ?', stars + 1)
    })
  await Promise.all(Array.from({ length: 40 }, (_, index) => add(stores[index % 2 ? 1 : 0])))
  const failing = stores[0].write(async () => {
    await stores[0].run('UPDATE Rating SET stars = 0')
    throw new Error('no')
  })
  await expect(failing).rejects.toThrow('no')
  expect(await stores[1].first('SELECT stars FROM Rating')).toEqual({ stars: 40 })
  // 40 calls for 3 ids each, from both stores in turn, must give 120 different ones.
  const ids = await Promise.all(
    Array.from({ length: 40 }, (_, index) => stores[index % 2 ? 1 : 0].newIds(3)),
  )
  expect(new Set(ids.flat()).size).toBe(120)
})

test('what is written while a long list is read can be read at once', async () => {
  const [store] = stores
  await store.run(`INSERT INTO Rating(itemId, userId, stars)
    WITH RECURSIVE counted(number) AS (
      SELECT 1 UNION ALL SELECT number + 1 FROM counted WHERE number < 100000
    ) SELECT CAST(number AS TEXT), 'bob', 1 FROM counted`)
  let isRead = false
  // Not awaited here, so that the loop below writes and reads while the list is still on its way.
  // The flag ends that loop.
  const list = store.lists("SELECT itemId FROM Rating WHERE userId = 'bob'").then(rows => {
    isRead = true
    return rows
  })
  // Each round replaces the same row and must see its own number at once. The row is Carl's, so
  // the list of Bob's keeps its length.
  for (let stars = 2; !isRead; stars++) {
    await store.put('Rating', { itemId: 'new', userId: 'carl', stars }, 'itemId', 'userId')
    const written = await store.first("SELECT stars FROM Rating WHERE userId = 'carl'")
    expect(written).toEqual({ stars })
  }
  expect(await list).toHaveLength(100_000)
})

/**
 * The recursion has no condition to end it, so it may only be read within `bounded`.
 */
const endless = `WITH RECURSIVE counted(number) AS (SELECT 1 UNION ALL SELECT number + 1 FROM counted)
  SELECT CAST(number AS TEXT) AS text FROM counted`

test('a list that never ends is refused once it is too much, and everybody else goes on', async () => {
  const store = openStore(data.database)
  const little = "SELECT 'little' AS text"
  for (const read of [store.all, store.lists]) {
    // The short read shares the call, and thus the limit, with the endless one.
    const asked = () => Promise.all([read.call(store, endless), store.all(little)])
    const bounded = <T>(run: () => T) => store.bounded(10_000, noConnection, run)
    // More than there are connections.
    const calls = Array.from({ length: 10 }, () =>
      expect(bounded(asked)).rejects.toThrow('too much'),
    )
    await Promise.all(calls)
    // Within a transaction, the refusal must also set the writing connection free. The last write
    // of each round would fail or hang otherwise.
    await expect(bounded(() => store.write(asked))).rejects.toThrow('too much')
    // These take connections that a refused call has opened.
    const others = await Promise.all(Array.from({ length: 10 }, () => store.all(little)))
    expect(others.flat()).toHaveLength(10)
    await store.write(() => store.all(little))
  }
  await store.close()
})

test('whoever has waited for a connection comes before those who ask later, also after refused lists', async () => {
  const store = openStore(data.database)
  const read = () => store.all(endless)
  const refused = (run: () => Promise<unknown>) =>
    expect(store.bounded(10_000, noConnection, run)).rejects.toThrow('too much')
  const [little, write] = [() => store.all("SELECT 'little' AS text"), store.write.bind(store)]
  // The second pair does the same with transactions, of which SQLite runs one at a time.
  for (const [greedy, modest] of [
    [read, little],
    [() => write(read), () => write(little)],
  ] as const) {
    let isWaiting = true
    // More than there are connections.
    const calls = Array.from({ length: 12 }, async () => {
      // Each call asks again as soon as it is refused, so there is always a crowd. Without a fair
      // order, the modest reads could wait forever.
      while (isWaiting) await refused(greedy)
    })
    for (let call = 0; call < 3; call++) expect(await modest()).toHaveLength(1)
    isWaiting = false
    // The calls still under way have to end before the store is closed.
    await Promise.all(calls)
  }
  await store.close()
})

test('a statement that is left behind by its transaction is a mistake, and no database that is away', async () => {
  const [store] = stores
  const { promise: committed, resolve: commit } = deferred()
  // The object keeps `write` from waiting for `late`, whose statement is asked for after the
  // commit though it was begun within the transaction.
  const { late } = await store.write(async () => ({
    late: committed.then(() => store.all('SELECT 1')),
  }))
  commit()
  await expect(late).rejects.toThrow(/^The transaction is over/)
})

test('news reach who listens at any process, once they are true', async () => {
  const [one, other] = stores
  const ending = new AbortController()
  const heard: string[] = []
  await other.subscribe('chat 1', text => heard.push(text), ending.signal)
  const undone = one.write(async () => {
    one.publish('chat 1', 'never')
    throw new Error('no')
  })
  await expect(undone).rejects.toThrow('no')
  // The quote and the emoji must arrive unchanged, also on the way through another process.
  await one.write(async () => one.publish('chat 1', "it's 😀"))
  one.publish('chat 2', 'for others')
  // News may take a moment. The exact list also shows that neither the undone text nor the one for
  // the other chat came through.
  await vi.waitFor(() => expect(heard).toEqual(["it's 😀"]))
  ending.abort()
  one.publish('chat 1', 'too late')
  // Time enough for a text to arrive that shouldn't.
  await setTimeout(50)
  expect(heard).toHaveLength(1)
})

test.runIf(!inject('postgres'))(
  'few but long rows keep nobody waiting, and end when they are too much',
  async () => {
    const [store] = stores
    await store.write(async () => {
      for (let id = 0; id < 25; id++) {
        await store.put('Feedback', { id: String(id), text: 'x'.repeat(1_000_000), time: 1 })
      }
    })
    const sql = 'SELECT text FROM Feedback'
    let rounds = 0
    let isReading = true
    // Counts how often the event loop comes round during the read. If the 25 rows were read
    // without a pause, it would hardly get beyond the first round.
    const countRounds = () => {
      rounds++
      if (isReading) setImmediate(countRounds)
    }
    countRounds()
    expect(await store.lists(sql)).toHaveLength(25)
    isReading = false
    expect(rounds).toBeGreaterThan(5)

    // The rows have 25 million characters together, so the limit is passed about a third of the
    // way.
    const bounded = () => store.bounded(8_000_000, noConnection, () => store.lists(sql))
    await expect(bounded()).rejects.toThrow('too much')
    // In a transaction the list is read without pauses, so the limit has to be checked row by row
    // there, too.
    await expect(store.write(bounded)).rejects.toThrow('too much')
  },
)
