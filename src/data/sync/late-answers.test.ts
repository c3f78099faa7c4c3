/*
 * Plays answers on simulated devices whose dates and connections the tests control, then checks
 * what each device or the service holds. Most tests go through `openBoth`, which leaves two
 * devices signed in to one account and offline. They then play under a chosen date and call `meet`
 * to exchange the results. One server with an in-memory database lasts for the whole run, so each
 * test signs up under an account name of its own. The faked clock is shared by all devices, so the
 * order of `setSystemTime` and `play` decides which device seems to have answered when.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { startServer } from '../../../server/http/server'
import { Day } from '../../../shared/basics/day'
import type { Edition } from '../../../shared/editions/edition'
import { listening } from '../../../shared/editions/listening'
import { cardIds, form, openDevice } from '../testing/device'

/** Each device loads the whole app, which is slow when many tests run at once. */
vi.setConfig({ testTimeout: 600_000 })

let server: Awaited<ReturnType<typeof startServer>>
beforeAll(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Port 0 lets the system pick a free port, so devices must take the address from
  // `server.address`.
  server = await startServer({ port: 0, database: ':memory:', appFolder: '/nowhere' })
})
afterAll(() => server.close())
// Only `Date` is faked. Real timers keep running, which requests, `setTimeout` and `vi.waitFor`
// need, while the date stands still until a test sets it, so times can be compared exactly.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: on(0) }))
afterEach(() => void vi.useRealTimers())

/** A time in a week that begins on a Monday. */
const on = (day: number, hour = 9) => new Date(2026, 2, 9 + day, hour).getTime()
const topicId = '5000000000000001'
const parentId = '5000000000000002'

/**
 * Cards are named by their position in `cardIds`, not by id.
 */
type Cards = readonly number[]
const all: Cards = cardIds.map((_, card) => card)
/**
 * Maps card positions to results, so `{ ...right(0, 1), ...wrong(3) }` becomes `{ 0: 1, 1: 1, 3: 0
 * }`: 1 is right, 0 is wrong.
 */
const answers = (result: 0 | 1, cards: Cards) =>
  Object.fromEntries(cards.map(card => [card, result]))
const wrong = (...cards: Cards) => answers(0, cards)
const right = (...cards: Cards) => answers(1, cards)

/**
 * Opens one device and adds helpers that read or change its state. The app's modules are imported
 * here, after `openDevice`, and not at the top, because each device loads the app for itself.
 * Without a sign-up the device has no account.
 */
async function openApp(edition?: Edition) {
  const device = await openDevice(server.address, undefined, edition)
  const [
    { Card, CardData, Topic },
    { loadTopics },
    { examScores },
    { followContent },
    { updateStoredProgress },
    { on: listen },
  ] = await Promise.all([
    import('../../../shared/records'),
    import('../content/topics'),
    import('../study/exam'),
    import('../study/reviews'),
    import('../study/stored-progress'),
    import('../../core/events'),
  ])
  // As from the start of the app on.
  listen('LearnerDataChangedEvent', followContent, new AbortController().signal)
  const { databases, learner } = device
  return {
    ...device,
    async percent() {
      const [topic] = await loadTopics([topicId])
      return topic?.progress?.progress
    },
    /** The lists of Statistics: what was last answered right, and wrong. */
    async lastAnswers() {
      const { right, wrong } = await learner().progress.lastAnswers()
      // Each entry pairs something with a list of card ids; only the ids matter here. The numeric
      // comparison is needed because a plain sort would put 10 before 2.
      const numbersOf = (lists: typeof right) =>
        lists.flatMap(([, ids]) => ids.map(id => cardIds.indexOf(id))).sort((a, b) => a - b)
      return { right: numbersOf(right), wrong: numbersOf(wrong) }
    },
    /** New content arrives that has only these cards. */
    async haveOnly(cards: Cards) {
      const { content } = databases
      const ids = cards.map(card => cardIds[card]!)
      const [topic] = await content.store(Topic).load('id = ?', [topicId])
      // The removal comes first, as it deletes all cards, including those saved next. The topic
      // was loaded before, so that its copy keeps the other fields and changes only the counts. An
      // edition gets 4 exam cards, otherwise there are none.
      await content.write(
        content.store(Card).removing('true'),
        content.store(Card).saving(ids.map(id => Card.create({ id, parentId }))),
        content
          .store(CardData)
          .saving(
            [topicId, parentId].map(id => CardData.create({ id, parentId: id, cardIds: ids })),
          ),
        content
          .store(Topic)
          .saving([Topic.copy(topic!, { totalCardNum: ids.length, examCardNum: edition ? 4 : 0 })]),
      )
      await followContent()
      await updateStoredProgress()
    },
    updateStoredProgress,
    examScore: async () => (await examScores())?.score.score,
  }
}

/** Two devices of a learner, which are offline from then on. */
async function openBoth(account: string) {
  // The account must exist before the second device can sign in, so the phone signs up first, and
  // both are online until that is done.
  const [phone, tablet] = [await openApp(), await openApp()]
  for (const device of [phone, tablet]) device.goOnline(true)
  await phone.signUp({ ...form, account })
  await tablet.signIn(account, form.password)
  for (const device of [phone, tablet]) device.goOnline(false)
  return [phone, tablet] as const
}

/**
 * Synchronises the devices in the given order and then the first one again, since it went before
 * the others had sent their answers: phone, tablet, phone. The devices stay online afterwards, so
 * a test that wants them apart again has to switch them off.
 */
async function meet(...devices: Awaited<ReturnType<typeof openBoth>>) {
  for (const device of [...devices, devices[0]]) {
    device.goOnline(true)
    await device.rest()
    await device.learner().synchronise()
  }
}

test('a game that was left open takes no crown that was won on another device meanwhile', async () => {
  const [phone, tablet] = await openBoth('left_open')
  const begun = on(0)
  for (const day of [1, 2]) {
    vi.setSystemTime(on(day))
    await tablet.play(right(...all))
  }
  vi.setSystemTime(on(3))
  await meet(phone, tablet)
  // The game ends on Thursday but carries Monday's start. The phone already knows the tablet's
  // answers of Tuesday and Wednesday, so the seven wrong ones must not move any card out of box 3.
  await phone.play(wrong(0, 1, 2, 3, 4, 5, 6), begun)
  await meet(phone, tablet)
  for (const device of [phone, tablet]) {
    expect(await device.percent()).toBe(100)
    expect((await device.look()).boxes).toEqual([[], [], [], all, [], []])
  }
})

test('what was missed on one device and known later on another one counts as known', async () => {
  const [phone, tablet] = await openBoth('known_later')
  await phone.play(wrong(0, 1, 2))
  vi.setSystemTime(on(1))
  await tablet.play({ ...right(0, 1), ...wrong(3) })
  vi.setSystemTime(on(2))
  // The tablet goes first, so the service receives the later answers before the earlier ones.
  // Cards 0 and 1 must still end as right, although the phone's wrong answers arrive last.
  await meet(tablet, phone)
  for (const device of [phone, tablet]) {
    expect(await device.lastAnswers()).toEqual({ right: [0, 1], wrong: [2, 3] })
  }
})

test('questions that were reviewed on two devices count once for the day', async () => {
  const [phone, tablet] = await openBoth('reviewed_twice')
  // Wrong answers on the first day make all cards due on the next, and the meeting gives both
  // devices the same starting point.
  await phone.play(wrong(...all))
  await meet(phone, tablet)
  for (const device of [phone, tablet]) device.goOnline(false)
  vi.setSystemTime(on(1))
  await phone.play(right(...all))
  vi.setSystemTime(on(1, 10))
  await tablet.play(right(...all))
  await meet(phone, tablet)
  for (const { learner } of [phone, tablet]) {
    // Both devices reviewed the same 12 cards an hour apart, so the day counts 12 and not 24.
    expect(await learner().days.today()).toMatchObject({ reviewed: 12, practised: 12, due: 0 })
  }
})

test('an answer from a clock that was a year ahead counts as given when it was sent', async () => {
  const [phone, tablet] = await openBoth('year_ahead')
  vi.setSystemTime(on(365))
  await phone.play(wrong(0, 1))
  // The clock is set right before anything is sent, so the service receives answers dated a year
  // ahead. If they kept that date, the right answers of the following days would seem older than
  // they are.
  vi.setSystemTime(on(0, 10))
  await meet(phone, tablet)
  for (const day of [1, 3]) {
    vi.setSystemTime(on(day))
    for (const device of [phone, tablet]) device.goOnline(false)
    await tablet.play(right(0))
    vi.setSystemTime(on(day, 10))
    await phone.play(right(1))
    await meet(phone, tablet)
  }
  for (const device of [phone, tablet]) {
    // The slice shows boxes 1 to 3. Two right answers after the wrong one bring both cards to box
    // 3.
    expect((await device.look()).boxes.slice(1, 4)).toEqual([[], [], [0, 1]])
    const due = await device.learner().due.count(on(30))
    // Exactly one due day may lie within the 30 days, and it must come no later than two weeks
    // after the start. A date left in the next year would give an empty list.
    expect([...due].map(([day]) => day <= on(14))).toEqual([true])
  }
})

test('an answer counts after the known ones, also if the clock was reset or set right since', async () => {
  const phone = await openApp()
  const boxes = async () => (await phone.look()).boxes.slice(1, 4)
  await phone.play(right(0))
  // The clock falls back by years, so the wrong answer is dated before the right one. It must
  // still count as the later one and put card 0 in box 1.
  vi.setSystemTime(new Date(2020, 0, 1))
  await phone.play(wrong(0))
  expect(await boxes()).toEqual([[0], [], []])
  vi.setSystemTime(on(400))
  await phone.play(right(0))
  // The date jumps back from day 400 to day 2, yet the second right answer must build on the first
  // and take the card from box 1 to box 3.
  vi.setSystemTime(on(2))
  await phone.play(right(0))
  expect(await boxes()).toEqual([[], [], [0]])
  await phone.play(wrong(0))
  await phone.learner().synchronise()
  expect(await boxes()).toEqual([[0], [], []])
})

test('answers keep their times, however late the service’s time arrives', async () => {
  const [phone, tablet] = await openBoth('asleep')
  await phone.play(right(0))
  phone.goOnline(true)
  phone.delayReplies(1000)
  // The device sleeps before it has read the reply.
  const sent = phone.learner().synchronise()
  // Half a second of real time passes while the reply takes a whole one, so the date jumps by two
  // days in the middle of the request. That jump must not be taken for a wrong clock and shift the
  // time of the answer given next.
  await new Promise(resolve => setTimeout(resolve, 500))
  vi.setSystemTime(on(2))
  await phone.play(wrong(1))
  await sent
  phone.delayReplies(0)
  await meet(phone, tablet)
  // Reading from the tablet shows the time as it came through the service.
  const [answered] = await tablet.learner().progress.load('cardId = ?', [cardIds[1]!])
  expect(answered!.answerTimes).toEqual([on(2)])
})

test('friends see what is learnt of the questions that a topic has now', async () => {
  const [phone, tablet] = await openBoth('smaller_topic')
  for (const hour of [9, 10, 11]) {
    vi.setSystemTime(on(0, hour))
    await phone.play(right(0, 1, 2))
  }
  await meet(phone, tablet)
  // As at each start of the app.
  for (const device of [phone, tablet]) await device.updateStoredProgress()
  const friend = await openApp()
  friend.goOnline(true)
  await friend.signUp({ ...form, account: 'curious_friend' })
  const { ask } = friend.learner().owner
  const { userId } = phone.learner().owner
  const seen = async () => {
    const { result } = await ask('getTopicProgress', { userId })
    return result.filter(one => one.topicId === topicId).map(({ progress }) => progress)
  }
  // Three of 12 cards are learnt, which gives 25 percent. With only four cards left, the same
  // three give 75.
  expect(await seen()).toEqual([25])

  await phone.haveOnly([0, 1, 2, 3])
  await meet(phone, tablet)
  expect(await seen()).toEqual([75])
  // The other device still has the old questions. It doesn't correct what is true.
  await tablet.updateStoredProgress()
  await meet(tablet, phone)
  expect(await seen()).toEqual([75])
})

test('new questions in a test take nothing from the exam score', async () => {
  const phone = await openApp(listening)
  // The edition passed to `openApp` makes `haveOnly` set an exam of 4 cards.
  await phone.haveOnly([0, 1, 2, 3])
  await phone.play(right(0, 1, 2, 3))
  const score = await phone.examScore()
  expect(score).toBe(5 + 15)
  await phone.haveOnly(all)
  expect(await phone.examScore()).toBe(score)
  await phone.play(wrong(4, 5, 6))
  expect(await phone.examScore()).toBe(score)
  await phone.play(right(7))
  // Eight more cards and three wrong answers left the score at 20; a fifth right answer raises it
  // to 25.
  expect(await phone.examScore()).toBe(5 + 20)
})

test('a question that the content has lost is not due, also if another device has answered it since', async () => {
  const [phone, tablet] = await openBoth('lost_question')
  // The tablet loses card 0 before the phone's answer to it arrives.
  await tablet.haveOnly(all.slice(1))
  await phone.play(wrong(0, 1))
  await meet(phone, tablet)
  const tomorrow = Day.add(on(0), 1)
  const due = () => tablet.learner().due.count(Day.add(tomorrow, 1))
  // Both cards were missed, but the tablet may count only card 1 for tomorrow. The check is
  // repeated until it holds, as the count may settle only after the meeting.
  await vi.waitFor(async () => expect(await due()).toEqual(new Map([[tomorrow, 1]])))
})
