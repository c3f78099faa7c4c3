/*
 * Lets several devices talk to one server in memory, and checks what a learner can do before all
 * progress has arrived. In each test a phone sends progress made by `answersOfYears`, and a tablet
 * with the same account has to fetch it while something is in the way: held requests, a cut
 * network or a database without room. Cards start in box 2; a right answer moves them up by one, a
 * wrong one puts them in box 1, and the expected boxes follow from that. The tests share the
 * server, so each signs up an account of its own.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startServer } from '../../../server/http/server'
import { Day } from '../../../shared/basics/day'
import { cardProgressId } from '../../../shared/learning/review'
import { CardProgress } from '../../../shared/records'
import { CardType } from '../../../shared/records/codes'
import { partLength } from '../../../shared/wire/limits'
import { cardIds, form, openDevice } from '../testing/device'

// Some tests wait for several steps in turn, with up to a minute for each, which is far more than
// the default timeout of a test.
vi.setConfig({ testTimeout: 600_000 })

let server: Awaited<ReturnType<typeof startServer>>
beforeAll(async () => {
  // Requests that fail on purpose would otherwise fill the output, since `Exchange.send` warns
  // about what it could not send.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  server = await startServer({ port: 0, database: ':memory:', appFolder: '/nowhere' })
})
afterAll(() => server.close())

test('a new device begins with today, and goes on where it was closed', async () => {
  const phone = await openDevice(server.address)
  phone.goOnline(true)
  expect(await phone.signUp(form)).toBe(true)
  await phone.learner().progress.save(...answersOfYears(phone.learner().owner))
  await phone.learner().synchronise()
  await phone.learner().progress.rest()

  // The requests are held only from here on, after the phone has sent everything and before the
  // tablet asks for anything.
  const parts = holdParts()
  const tablet = await openDevice(server.address)
  tablet.goOnline(true)
  // The learner doesn't wait for as long as possible, but until today's reviews are here.
  const { setTimeout } = globalThis
  // A timer of 5000 ms never fires here, so entering can't succeed just because that time is over.
  // Other timers go to the real function, which was read before the spy replaced it; otherwise the
  // mock would call itself.
  const endless = vi.spyOn(globalThis, 'setTimeout')
  endless.mockImplementation(((act: () => void, ms: number) =>
    ms === 5000 ? 0 : setTimeout(act, ms)) as typeof setTimeout)
  const entered = vi.fn()
  void tablet.enter(form.account, form.password).then(entered)
  await vi.waitFor(() => expect(entered).toHaveBeenCalledWith(true), { timeout: 60_000 })
  endless.mockRestore()
  const { learner } = tablet
  // Not awaited, because it can't end while the first part is held.
  void learner().synchronise()
  await vi.waitFor(() => expect(parts.asked).toBe(1), { timeout: 60_000 })
  expect(learner().hasDue).toBe(true)
  // The limit is the start of tomorrow. The first three cards are due today, yesterday and the day
  // before, and the others in 100 days.
  const due = await learner().due.cards(Day.add(Day.start(Date.now()), 1))
  expect(due.map(({ cardId }) => cardId).sort()).toEqual(cardIds.slice(0, 3))
  expect(await learner().progress.fetchOf(cardIds.slice(0, 5))).toBe(true)
  // The three due cards and the two others that `fetchOf` has just requested. The first part is
  // still held, so nothing else can be here.
  expect((await learner().progress.learnt(cardIds)).size).toBe(5)

  parts.letPass(1)
  await vi.waitFor(() => expect(parts.asked).toBe(2), { timeout: 60_000 })
  const countAll = async () => (await learner().progress.load()).length
  // The second part is requested before the first one is stored, so two requests don't prove that
  // anything was saved. Only a count above the five cards from before shows that the reload has
  // something to go on from.
  await vi.waitFor(async () => expect(await countAll()).toBeGreaterThan(5), { timeout: 60_000 })
  tablet.reload()
  expect(await learner().isIncomplete()).toBe(true)

  parts.letPass(Infinity)
  await learner().synchronise()
  expect(await learner().isIncomplete()).toBe(false)
  expect(await countAll()).toBe(years)
  // The last part, which the closed app had asked for, and once more with the rest.
  expect(parts.asked).toBe(4)
})

test('a practice before the rest has arrived goes on from the boxes of other devices', async () => {
  const phone = await openDevice(server.address)
  phone.goOnline(true)
  const other = { ...form, account: 'lan_again', email: 'again@example.org' }
  expect(await phone.signUp(other)).toBe(true)
  await phone.learner().progress.save(...answersOfYears(phone.learner().owner, cardIds.length))
  // This answer puts card 11 in box 3, which the tablet can only learn from the service.
  await phone.play({ 11: 1 })
  await phone.learner().synchronise()

  const parts = holdParts()
  const tablet = await openDevice(server.address)
  tablet.goOnline(true)
  expect(await tablet.enter(other.account, form.password)).toBe(true)
  const { learner } = tablet
  const synchronised = learner().synchronise()
  await vi.waitFor(() => expect(parts.asked).toBe(1))
  await tablet.play({ 0: 1, 5: 1 })
  // The topic's progress has to be right while the first part is still held, so it can't be
  // counted from complete records on the tablet.
  expect(await learner().topics.load()).toMatchObject([{ progress: 75 }])
  parts.letPass(Infinity)
  await synchronised
  // Cards 0 and 5 went from box 2 to 3 on the tablet, though their records had not arrived with a
  // part, and card 11 did so on the phone.
  expect((await tablet.readProgress()).boxes).toEqual([3, 2, 2, 2, 2, 3, 2, 2, 2, 2, 2, 3])
})

test('answers given offline before any progress had arrived go on from it', async () => {
  const phone = await openDevice(server.address)
  phone.goOnline(true)
  const other = { ...form, account: 'lan_travels', email: 'travels@example.org' }
  expect(await phone.signUp(other)).toBe(true)
  await phone.learner().progress.save(...answersOfYears(phone.learner().owner, cardIds.length))
  await phone.play({ 8: 1 })
  await phone.learner().synchronise()

  const { fetch } = globalThis
  let isCut = true
  vi.stubGlobal('fetch', async (address: string, request: RequestInit) => {
    // Leaving out the first letter matches both `Progress` and `progress`. Other requests pass, so
    // the tablet can still enter the account. A `TypeError` is what `fetch` throws without a
    // network.
    if (isCut && String(request.body).includes('rogress')) throw new TypeError('No network')
    return fetch(address, request)
  })
  const tablet = await openDevice(server.address)
  tablet.goOnline(true)
  expect(await tablet.enter(other.account, form.password)).toBe(true)
  await tablet.learner().synchronise()
  await tablet.play({ 5: 1, 6: 0, 7: 1 })
  await tablet.play({ 5: 1 })
  // Without earlier progress the cards count from 0: a first right answer leads to box 2, the next
  // to 3, and a wrong one to 1.
  expect((await tablet.readProgress()).boxes).toEqual([0, 0, 0, 0, 0, 3, 1, 2, 0, 0, 0, 0])
  tablet.reload()

  isCut = false
  // Comes after the tablet's right answer to the same card, so the wrong one has to win although
  // the tablet sends its answer later.
  await phone.play({ 7: 0 })
  await phone.learner().synchronise()
  await tablet.learner().synchronise()
  await phone.learner().synchronise()
  for (const device of [tablet, phone]) {
    // Card 5 goes from 2 through 3 to 4, and card 6 falls to 1. Card 7 rises to 3 with the
    // tablet's answer, then falls to 1 with the phone's later one. Card 8 has the phone's first
    // answer.
    expect((await device.readProgress()).boxes).toEqual([2, 2, 2, 2, 2, 4, 1, 1, 3, 2, 2, 2])
    const answered = await device.learner().progress.ofCards([cardIds[5]!, cardIds[6]!])
    expect([...answered.values()].map(({ history }) => history)).toEqual([
      [1, 1, 1],
      [1, 0],
    ])
    expect(await device.learner().topics.load()).toMatchObject([{ progress: 64 }])
  }
  expect(await tablet.databases.learner.query('SELECT id FROM Waiting')).toEqual([])
})

test('a due passage counts by its questions from the start', async () => {
  const phone = await openDevice(server.address)
  phone.goOnline(true)
  const other = { ...form, account: 'lan_reads', email: 'reads@example.org' }
  expect(await phone.signUp(other)).toBe(true)
  const [passage, ...parts] = answersOfYears(phone.learner().owner, 4)
  const realParentId = passage!.cardId
  await phone
    .learner()
    .progress.save(
      { ...passage!, cardType: CardType.passage },
      ...parts.map(part => ({ ...part, cardType: CardType.part, realParentId, reviewDate: -1 })),
    )
  await phone.learner().synchronise()

  const held = holdParts()
  const tablet = await openDevice(server.address)
  const sql = 'UPDATE Card SET parentId = ? WHERE id = ?'
  // A parent and a card for each of the three parts, in the order of the placeholders.
  const values = parts.flatMap(({ cardId }) => [realParentId!, cardId!])
  await tablet.databases.content.write([{ sql, values }])
  tablet.goOnline(true)
  expect(await tablet.enter(other.account, form.password)).toBe(true)
  const synchronised = tablet.learner().synchronise()
  await vi.waitFor(() => expect(held.asked).toBe(1))
  // The passage is a single due record, but counts as its three parts, even before their records
  // arrive.
  expect((await tablet.learner().days.today()).due).toBe(3)
  held.letPass(Infinity)
  await synchronised
})

test('a device without room asks for the progress after longer pauses, and still sends answers', async () => {
  const phone = await openDevice(server.address)
  phone.goOnline(true)
  const other = { ...form, account: 'lan_full', email: 'full@example.org' }
  expect(await phone.signUp(other)).toBe(true)
  await phone.learner().progress.save(...answersOfYears(phone.learner().owner, cardIds.length))
  await phone.learner().synchronise()

  const tablet = await openDevice(server.address)
  const { Retry } = await import('./retry')
  const plan = vi.spyOn(Retry.prototype, 'planAfterFailure')
  // Has to come before the tablet goes online, or the progress would be stored while there is
  // still room.
  await fill(tablet)
  tablet.goOnline(true)
  expect(await tablet.enter(other.account, form.password)).toBe(true)
  await tablet.learner().synchronise()
  expect(await tablet.learner().isIncomplete()).toBe(true)
  expect(plan).toHaveBeenCalled()
  await tablet.play({ 5: 1 })
  await tablet.learner().synchronise()
  await phone.learner().synchronise()
  expect((await phone.readProgress()).boxes).toEqual([2, 2, 2, 2, 2, 3, 2, 2, 2, 2, 2, 2])
})

test('a full device still sends answers after an update that fetches all progress again', async () => {
  const [phone, tablet] = [await openDevice(server.address), await openDevice(server.address)]
  for (const device of [phone, tablet]) device.goOnline(true)
  const other = { ...form, account: 'lan_updated', email: 'updated@example.org' }
  expect(await phone.signUp(other)).toBe(true)
  await phone.learner().progress.save(...answersOfYears(phone.learner().owner, cardIds.length))
  await phone.learner().synchronise()
  await tablet.signIn(other.account, form.password)
  // With a mark of 0, the next synchronisation asks for all progress again, and `fill` then keeps
  // it from being stored.
  await tablet.databases.learner.write([{ sql: 'UPDATE KnownMark SET mark = 0', values: [] }])
  await fill(tablet)
  await phone.play({ 5: 1 })
  await phone.learner().synchronise()
  await tablet.play({ 5: 1, 6: 0 })
  await tablet.learner().synchronise()
  await phone.learner().synchronise()
  // Card 5 was answered on both devices, each starting from box 2. Box 4 shows that both answers
  // count; if one had replaced the other, it would be 3.
  expect((await phone.readProgress()).boxes).toEqual([2, 2, 2, 2, 2, 4, 1, 2, 2, 2, 2, 2])
})

/** Leaves a device no room for many answers at once. */
async function fill({ databases }: Awaited<ReturnType<typeof openDevice>>) {
  const { StorageError } = await import('../../storage/connection')
  const { learner } = databases
  const { write } = learner
  // Rejects the whole call, so nothing written together with the records, such as a mark, is
  // stored without them. A single answer has few enough values to pass.
  vi.spyOn(learner, 'write').mockImplementation((...changes) =>
    changes
      .flat()
      .some(({ sql, values }) => sql.includes('INTO CardProgress') && values.length > 100)
      ? Promise.reject(new StorageError('full', 'no room'))
      : write.apply(learner, changes),
  )
}

/**
 * More than two full parts, so the first synchronisation needs several requests and can be
 * interrupted between them.
 */
const years = 2 * partLength + 1000

/** Some cards of the topic, of which three are due, and many others. */
const answersOfYears = ({ userId, appId }: { userId: string; appId: string }, length = years) =>
  Array.from({ length }, (_, index) => {
    // The made-up ids stay below the largest safe integer, so adding the index is exact and no two
    // are the same.
    const cardId = cardIds[index] ?? String(7_000_000_000_000_000 + index)
    return CardProgress.create({
      id: cardProgressId(userId, appId, cardId),
      userId,
      appId,
      cardId,
      boxNum: 2,
      history: [1],
      reviewDate: Day.add(Day.start(Date.now()), index < 3 ? -index : 100),
      lastUpdate: Date.now(),
    })
  })

/** Holds the requests for the progress of years until they may pass. */
function holdParts() {
  const { fetch } = globalThis
  const held: (() => void)[] = []
  const parts = {
    asked: 0,
    allowed: 0,
    // Raises the limit for later requests too, not just for those held now. After `letPass(1)` the
    // first request goes on and the second is held; after `letPass(Infinity)` nothing is held any
    // more.
    letPass(count: number) {
      parts.allowed += count
      for (const goOn of held.splice(0, count)) goOn()
    },
  }
  // Counts a request before deciding whether to hold it, so `asked` includes the held ones.
  // Requests with `List` after the name are neither counted nor held, and the rest of the app goes
  // on working meanwhile.
  vi.stubGlobal('fetch', async (address: string, request: RequestInit) => {
    if (
      /\|getCardsProgress\|(?!.*List)/.test(String(request.body)) &&
      ++parts.asked > parts.allowed
    )
      await new Promise<void>(resolve => void held.push(resolve))
    return fetch(address, request)
  })
  return parts
}
