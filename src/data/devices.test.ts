/*
 * Runs whole copies of the app as separate devices against one real server in memory, and checks
 * that they agree once they have exchanged what their learners did. `openApp` builds a device that
 * starts as an offline guest and returns the controls a test needs: play, mark, go online, lose
 * replies, leave. Tests mostly compare the result of `look`, a plain summary of what a learner
 * sees, between devices or before and after an event. The server and its accounts live through all
 * tests, so each test signs up under account names of its own. Where two devices must agree, the
 * first one synchronises twice, because the other's changes reach the service only after its first
 * exchange.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startServer } from '../../server/server'
import { newUserSetting } from '../model/settings'

const topicId = '5000000000000001'
const parentId = '5000000000000002'
/**
 * The sums stay below 2 ** 53, so the numbers are exact and the ids differ. Tests name a card by
 * its index here: card 3 is '6000000000000003'.
 */
const cardIds = Array.from({ length: 12 }, (_, index) => String(6000000000000000 + index))

/** Each device loads the whole app, which takes its time where many tests run at once. */
vi.setConfig({ testTimeout: 120_000 })

let server: Awaited<ReturnType<typeof startServer>>
// Port 0 lets the system pick a free port, which is why devices take their base from
// `server.address`. The database is in memory, so no accounts are left over from an earlier run.
beforeAll(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  server = await startServer({ port: 0, file: ':memory:', appFolder: '/nowhere' })
})
afterAll(() => server.close())

/** Numbers that are the same in each run. */
function createRandom(seed: number) {
  let state = seed
  return () => {
    // The product can exceed 2 ** 53 and be rounded, but in the same way each time, so a seed
    // still gives the same series. Results are at least 0 and below 1 for seeds that aren't
    // negative: seed 0 starts with 12345 / 2 ** 31, about 0.0000057.
    state = (state * 1103515245 + 12345) % 2 ** 31
    return state / 2 ** 31
  }
}

/** A whole app of its own, as on another device: its modules share nothing with those of the others. */
async function openApp() {
  // This has to come before the imports: they then evaluate the modules anew instead of returning
  // those of the previous device. The registry is shared by the whole test file, so devices must
  // be opened one after the other; two calls at once could mix their modules.
  vi.resetModules()
  const [
    account,
    core,
    { useDatabases },
    { learner },
    { practice },
    { recordGame, recordLostGame },
  ] = await Promise.all([
    import('./account'),
    import('../core/session'),
    import('./databases'),
    import('./learner'),
    import('./practice'),
    import('../games/record'),
  ])
  const [
    { openMemoryDatabases },
    { connect },
    { network },
    { preferences, deviceId },
    { speakThrough },
  ] = await Promise.all([
    import('../storage/memory'),
    import('../remote'),
    import('../device/network'),
    import('../device/preferences'),
    import('../core/ui'),
  ])
  // Stands in for the preferences of one device. A key that was never set reads as an empty
  // string.
  const kept = new Map<string, string>()
  vi.spyOn(preferences, 'get').mockImplementation(async key => kept.get(key) ?? '')
  vi.spyOn(preferences, 'set').mockImplementation(async (key, value) => void kept.set(key, value))
  // A device starts without a network, so a test has to call `goOnline(true)` before it signs up
  // or in.
  const online = vi.spyOn(network, 'isOnline', 'get').mockReturnValue(false)
  let repliesLost = 0
  let underWay = 0
  connect({
    base: `${server.address}/`,
    async fetch(address, request) {
      underWay++
      try {
        const response = await fetch(address, request)
        // The request has already reached the server and been answered here; only the device
        // doesn't learn of it. The counter drops with each reply, also below 0, which loses
        // nothing: after `loseReplies(1)` the first reply breaks and the second gets through.
        if (repliesLost-- > 0) throw new TypeError('The connection broke')
        return response
      } finally {
        underWay--
      }
    },
  })

  const { settings } = await import('../core/settings')
  const { notifications } = await import('../device/notifications')
  let notices: { time: number; title: string }[] = []
  vi.spyOn(notifications, 'areHere', 'get').mockReturnValue(true)
  // Each call replaces the whole list, so `reminders` shows what is planned now and not what was
  // planned before.
  vi.spyOn(notifications, 'replaceAll').mockImplementation(async (_, next) => {
    notices = next
  })

  const said: string[] = []
  let answer = 0
  // Questions are answered at once with the button that `answerWith` chose, 0 at first. Their
  // titles land in `said` next to the toasts, which lets tests see whether a question was put.
  speakThrough({
    toast: text => said.push(text),
    ask: async ({ title, text }) => {
      said.push(title ?? text)
      return answer
    },
    loading: () => () => {},
  })

  const databases = await openMemoryDatabases()
  const { appId } = await import('../core/edition')
  const { Card, CardData, Topic } = await import('../model/records')
  // The content is one topic with twelve cards under one parent. It is written before the app
  // receives the databases, so no part of the app meets them without it.
  await databases.content.write(
    databases.content.store(Topic).saving([
      Topic.create({
        id: topicId,
        parentId: appId(),
        childrentIds: [parentId],
        totalCardNum: 12,
      }),
    ]),
    databases.content
      .store(CardData)
      .saving([CardData.create({ id: parentId, parentId, cardIds })]),
    databases.content.store(Card).saving(cardIds.map(id => Card.create({ id, parentId }))),
  )
  useDatabases(databases)
  core.beginAsGuest(await deviceId())
  await account.restoreUser()

  /** A game over some cards, right answers marked with 1. */
  const logOf = (answers: Record<number, 0 | 1>, time = Date.now()) => ({
    userId: core.userId(),
    appId: appId(),
    topicIds: [topicId],
    topicId,
    answers: Object.entries(answers).map(([card, right]) => ({
      cardId: cardIds[Number(card)]!,
      ...{ database: 2, topicId, parentId, gameType: 3, skill: '-100', time },
      right: right === 1,
      points: right ? 3 : 1,
    })),
  })

  return {
    ...account,
    databases,
    learner,
    said,
    answerWith: (button: number) => {
      answer = button
    },
    isGuest: () => core.isGuest(),
    /** The service carries out what it is asked, but its next answers don't arrive. */
    loseReplies: (count: number) => {
      repliesLost = count
    },
    /** Until nothing goes on in the background. */
    async rest() {
      // Ends after three turns of the event loop in a row without a request under way; a request
      // sets the count back to 0. One quiet turn wouldn't do, because a reply that has just
      // arrived may lead to another request.
      for (let calm = 0; calm < 3; calm = underWay ? 0 : calm + 1) {
        await new Promise(resolve => setImmediate(resolve))
      }
    },
    /** Another person takes the device at once, whatever is still on its way. */
    leave: () => void core.beginAsGuest(),
    hour: () => settings().hourPush,
    /** What closing and opening the app does: nothing but the databases stays. */
    reload: () => void core.beginSession(core.currentUser()),
    // Changes only what the app reads about the network. The `fetch` above works either way, so it
    // is up to the app to ask nothing while offline.
    goOnline: (isOnline: boolean) => online.mockReturnValue(isOnline),
    // Without a time, `undefined` is passed on and the default of `logOf` applies: the present, or
    // the faked date.
    async play(answers: Record<number, 0 | 1>, time?: number) {
      await recordGame(logOf(answers, time))
    },
    /** A game that doesn't come to its end. */
    playOn: (answers: Record<number, 0 | 1>) => practice.keepLog(logOf(answers)),
    recordLostGame,
    async mark(card: number, mark: 'bookmarked' | 'ignored') {
      // A second call with the same mark takes it away again, which the tests use to remove
      // bookmarks.
      await learner().boxes.toggle(mark, cardIds[card]!, parentId, 2)
    },
    /** The reminders that are still to come: on which day from today, at which hour, and what they say. */
    reminders: () =>
      notices.map(({ time, title }) => [
        new Date(time).getDate() - new Date().getDate(),
        new Date(time).getHours(),
        title,
      ]),
    /** What the stored progress says, read without the app's own tables. */
    async readProgress() {
      const rows = await databases.learner.query(
        `SELECT cardId, boxNum, reviewDate FROM CardProgress WHERE userId = '${core.userId()}'`,
      )
      // A card without a stored row has never been answered and counts as box 0.
      const boxes = cardIds.map(id => rows.find(({ cardId }) => cardId === id)?.boxNum ?? 0)
      const today = new Date().setHours(0, 0, 0, 0)
      const days = new Map<number, number>()
      for (const { reviewDate } of rows) {
        // Overdue reviews count for today, as the calendar shows them. With two cards due
        // yesterday, one today and one tomorrow, `due` is [3, 1].
        const day = Math.max(Number(reviewDate), today)
        days.set(day, (days.get(day) ?? 0) + 1)
      }
      return { boxes, due: [...days].sort(([a], [b]) => a - b).map(([, count]) => count) }
    },
    /** Everything that the learner can see of the topic. */
    async look() {
      const data = learner()
      const [boxes] = await data.boxes.sort([{ parentId, cardIds, database: 2 }])
      const days = await data.days.between(0, Date.now() + 200 * 86_400_000)
      // Ids become card indexes in ascending order, so that two devices can be compared whatever
      // order their boxes have.
      const numbersOf = (ids: string[]) => ids.map(id => cardIds.indexOf(id)).sort((a, b) => a - b)
      // The position in `boxes` is the number of the box, with the last two lists joined as box 5.
      // `due` holds only counts, by date, and leaves out days on which nothing is due.
      return {
        boxes: [
          boxes!.cardBox0,
          boxes!.cardBox1,
          boxes!.cardBox2,
          boxes!.cardBox3,
          boxes!.cardBox4,
          [...boxes!.cardBoxn, ...boxes!.cardBoxm],
        ].map(numbersOf),
        bookmarks: numbersOf(boxes!.cardBookmarks),
        ignored: numbersOf(boxes!.cardIgnores),
        due: days.flatMap(({ cardNums }) => cardNums || []),
        answered: (await data.statistics.about('content')).map(({ answerNum, correctNum }) => [
          answerNum,
          correctNum,
        ]),
        points: (await data.profiles.current())?.experience,
        scores: (await data.histories.ofTopic(topicId)).length,
      }
    },
  }
}

const form = {
  account: 'lan_anh',
  password: 'geheim12',
  confirmation: 'geheim12',
  name: 'Lan Anh',
  email: 'lan@example.org',
}

test('a guest practises offline, signs up, and meets the other device with everything', async () => {
  const phone = await openApp()
  await phone.play({ 0: 1, 1: 1, 2: 0 })
  await phone.mark(3, 'bookmarked')
  await phone.mark(4, 'ignored')
  await phone.learner().notes.write(cardIds[0]!, 'remember')
  const asGuest = await phone.look()
  // Right answers put cards 0 and 1 in box 2, the wrong one puts card 2 in box 1, and the ignored
  // card 4 is in no box. The wrong card is due first, hence [1, 2]. Points are 3 for a right
  // answer and 1 for a wrong one: 3 + 3 + 1 = 7.
  expect(asGuest).toMatchObject({
    boxes: [[3, 5, 6, 7, 8, 9, 10, 11], [2], [0, 1], [], [], []],
    answered: [[3, 2]],
    due: [1, 2],
    points: 7,
  })

  phone.goOnline(true)
  expect(await phone.signUp(form)).toBe(true)
  await phone.learner().synchronise()
  expect(await phone.look()).toEqual(asGuest)
  expect(phone.isGuest()).toBe(false)

  const tablet = await openApp()
  tablet.goOnline(true)
  expect(await tablet.signIn('Lan_Anh', 'wrong1')).toBe(false)
  // The account was created as 'lan_anh': the case of its name doesn't matter.
  expect(await tablet.signIn('Lan_Anh', 'geheim12')).toBe(true)
  expect(await tablet.look()).toEqual(asGuest)
  // Notes aren't part of `look`, and are asked for by card.
  await tablet.learner().notes.refresh(cardIds[0]!)
  expect(await tablet.learner().notes.ofCard(cardIds[0]!)).toMatchObject({
    noteContent: 'remember',
  })

  // Both practise without a network: card 0 on both, the others on one.
  phone.goOnline(false)
  tablet.goOnline(false)
  // One base for both devices fixes which answer to card 0 is the later one. Otherwise the
  // expected box would depend on how fast the test runs.
  const now = Date.now()
  await phone.play({ 0: 0, 5: 1 }, now + 1)
  await tablet.play({ 0: 1, 1: 0, 6: 1 }, now + 2)
  // Card 3 was bookmarked before, so this removes the bookmark, as the tablet's last call makes
  // card 4 no longer ignored.
  await phone.mark(3, 'bookmarked')
  await phone.mark(7, 'bookmarked')
  await tablet.mark(8, 'bookmarked')
  await tablet.mark(4, 'ignored')

  phone.goOnline(true)
  tablet.goOnline(true)
  await phone.learner().synchronise()
  await tablet.learner().synchronise()
  await phone.learner().synchronise()

  const met = await phone.look()
  expect(await tablet.look()).toEqual(met)
  // The totals add up over both devices: 3 + 2 + 3 answers, of which 2 + 1 + 2 are right. The
  // phone's new game gives 1 + 3 points, the tablet's 3 + 1 + 3.
  expect(met).toMatchObject({
    // The tablet answered card 0 later: it moved on from box 2.
    boxes: [[3, 4, 7, 8, 9, 10, 11], [1, 2], [5, 6], [0], [], []],
    bookmarks: [7, 8],
    ignored: [],
    answered: [[8, 5]],
    points: asGuest.points! + 4 + 7,
    scores: 3,
  })
})

test('what a guest did goes to an unused account only when the learner agrees', async () => {
  const tablet = await openApp()
  tablet.goOnline(true)
  await tablet.signUp({ ...form, account: 'second' })

  const phone = await openApp()
  await phone.play({ 0: 1, 1: 0 })
  const asGuest = await phone.look()
  phone.goOnline(true)
  // The question may come only after `signIn` has resolved, so it has to be waited for.
  const question = () => vi.waitFor(() => expect(phone.said.join()).toContain('Warning'))

  // Button 1 declines: the account stays without the guest's points, and logging out brings the
  // guest back with everything. Button 0, further down, agrees, and then nothing remains with the
  // guest.
  phone.answerWith(1)
  await phone.signIn('second', form.password)
  await question()
  expect((await phone.look()).points).not.toBe(asGuest.points)
  await phone.logOut()
  expect(await phone.look()).toEqual(asGuest)

  // Who said no isn't asked again.
  phone.said.length = 0
  await phone.signIn('second', form.password)
  // That something doesn't happen can't be waited for, so the question gets a fixed time in which
  // it could appear.
  await new Promise(resolve => setTimeout(resolve, 100))
  expect(phone.said).not.toContain('Warning')
  await phone.logOut()

  await tablet.signUp({ ...form, account: 'another' })
  phone.answerWith(0)
  await phone.signIn('another', form.password)
  await question()
  await vi.waitFor(async () => expect(await phone.look()).toEqual(asGuest))
  await phone.logOut()
  expect((await phone.look()).answered).toEqual([])
})

test('a game that the app ended in waits for its learner', async () => {
  const phone = await openApp()
  phone.goOnline(true)
  await phone.signUp({ ...form, account: 'waiting' })
  await phone.playOn({ 0: 1, 1: 0 })
  await phone.logOut()
  await phone.playOn({ 2: 1 })
  await phone.recordLostGame()
  // Boxes 1 and 2 only. The guest gets card 2 from their own game, while the unfinished game of
  // the account stays untouched until its learner signs in below.
  expect((await phone.look()).boxes.slice(1, 3)).toEqual([[], [2]])

  await phone.signIn('waiting', form.password)
  await phone.recordLostGame()
  expect((await phone.look()).boxes.slice(1, 3)).toEqual([[1], [0]])
})

test('a day counts the reviews of all devices', async () => {
  // Only `Date` is faked. Timers stay real, as the server and the requests need them.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 9, 24, 9) })
  const [phone, tablet] = [await openApp(), await openApp()]
  for (const device of [phone, tablet]) device.goOnline(true)
  await phone.signUp({ ...form, account: 'reviewing' })
  await phone.play({ 0: 0, 1: 0, 2: 0 })
  await phone.learner().synchronise()
  await tablet.signIn('reviewing', form.password)

  // Midnight of the next day is 25 hours before the one that follows where clocks change.
  vi.setSystemTime(new Date(2026, 9, 25, 9))
  for (const device of [phone, tablet]) device.goOnline(false)
  await phone.play({ 0: 1, 1: 1 })
  await tablet.play({ 2: 0 })
  for (const device of [phone, tablet, phone]) {
    device.goOnline(true)
    await device.learner().synchronise()
  }
  const today = new Date(2026, 9, 25).getTime()
  for (const { learner } of [phone, tablet]) {
    await learner().days.refresh(today, today)
    // Two reviews on the phone and one on the tablet make 3. `cardNums` is 0 because no card is
    // due today any more: even card 2, answered wrongly, has moved to a later day.
    expect(await learner().days.today()).toMatchObject({ cardNumsStudied: 3, cardNums: 0 })
  }
  vi.useRealTimers()
})

test('an answer that gets lost on its way counts nothing twice', async () => {
  const phone = await openApp()
  await phone.play({ 0: 1, 1: 0 })
  const asGuest = await phone.look()
  phone.goOnline(true)

  phone.loseReplies(1)
  // The service has created the account, but the device can't know and remains a guest. The same
  // sign-up must then succeed instead of failing because the name is taken.
  expect(await phone.signUp({ ...form, account: 'unlucky' })).toBe(false)
  expect(phone.isGuest()).toBe(true)
  expect(await phone.signUp({ ...form, account: 'unlucky' })).toBe(true)

  // Ever fewer replies get lost, so the exchange breaks at different points and is taken up again.
  // Each round sets the counter anew, whatever was left of it.
  for (const lost of [40, 20, 10, 3]) {
    phone.loseReplies(lost)
    await phone.learner().synchronise()
  }
  phone.loseReplies(0)
  await phone.learner().synchronise()
  expect(await phone.look()).toEqual(asGuest)

  // A new device has only what the service counted, so it would reveal a game that was added twice
  // there.
  const tablet = await openApp()
  tablet.goOnline(true)
  await tablet.signIn('unlucky', form.password)
  expect(await tablet.look()).toEqual(asGuest)
})

test('what arrives after a log-out changes nothing', async () => {
  const [phone, tablet] = [await openApp(), await openApp()]
  for (const device of [phone, tablet]) device.goOnline(true)
  await phone.signUp({ ...form, account: 'leaving' })
  await tablet.signIn('leaving', form.password)
  await tablet.learner().settings.save({ ...newUserSetting('', false), hourPush: 21 })
  await tablet.play({ 0: 1 })
  await tablet.learner().synchronise()

  // Both are taken before the learner leaves, since `phone.learner()` answers for the guest
  // afterwards. Taken out of its object, the method needs `call` to keep its `this`.
  const { owner, synchronise } = phone.learner()
  const late = synchronise.call(phone.learner())
  // Nothing is awaited between the start of the exchange and this line, so the replies are bound
  // to arrive after the change of person.
  phone.leave()
  await late
  expect(owner.signal.aborted).toBe(true)
  // 7 is the default. The 21 that the tablet saved was on its way and must not reach the guest.
  expect(phone.hour()).toBe(7)
  expect(await phone.databases.learner.query('SELECT * FROM CardProgress')).toEqual([])
})

test('nobody goes on with the settings of another', async () => {
  const phone = await openApp()
  phone.goOnline(true)
  await phone.signUp({ ...form, account: 'early_bird' })
  await phone.learner().settings.save({ ...newUserSetting('', false), hourPush: 5 })
  await phone.logOut()
  expect(phone.hour()).toBe(7)
  await phone.signUp({ ...form, account: 'sleeper' })
  expect(phone.hour()).toBe(7)
  await phone.logOut()
  await phone.signIn('early_bird', form.password)
  expect(phone.hour()).toBe(5)
})

test('reminders follow what is due, and whom the app serves', async () => {
  // A date well inside a month, because `reminders` subtracts days of the month: the 14th less the
  // 11th gives 3.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2027, 0, 11, 8) })
  const phone = await openApp()
  // Reminders are planned in the background, so this waits for them. It compares the whole list:
  // `see()` without arguments expects none at all.
  const see = (...reminders: [number, number, string][]) =>
    vi.waitFor(() => expect(phone.reminders()).toEqual(reminders))
  const due = (count: number) => `${count} questions need your review today`

  await phone.play({ 0: 0, 1: 0, 2: 1 })
  await see([1, 7, due(2)], [3, 7, due(1)])
  // The only card of the third day is due tomorrow now.
  await phone.play({ 2: 0 })
  await see([1, 7, due(3)])

  const { settings } = phone.learner()
  const setting = newUserSetting('', false)
  await settings.save({ ...setting, hourPush: 20 })
  await see([1, 20, due(3)])
  await settings.save({ ...setting, pushSetting: 1 })
  await see()
  await settings.save(setting)
  await see([1, 7, due(3)])

  phone.goOnline(true)
  await phone.signUp({ ...form, account: 'reminded' })
  await see([1, 7, due(3)])
  await phone.logOut()
  await see()
  vi.useRealTimers()
})

/**
 * A failing run can be repeated by passing the seed from the test's title as SEED. If that is
 * unset or empty, the clock gives one below 100,000.
 */
const seed = Number(process.env.SEED || Date.now() % 100_000)

test(`whatever learners do, each card is in one place and each review on one day (SEED=${seed})`, async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 20, 9) })
  const random = createRandom(seed)
  const pick = (count: number) => Math.floor(random() * count)
  const [phone, tablet] = [await openApp(), await openApp()]
  for (const device of [phone, tablet]) device.goOnline(true)
  await phone.signUp({ ...form, account: 'random' })
  await tablet.signIn('random', form.password)
  const devices = [phone, tablet]
  let answers = 0
  let points = 0

  const steps = {
    play: async (device: typeof phone) => {
      const cards = Array.from({ length: 1 + pick(12) }, () => [pick(12), random() < 0.7 ? 1 : 0])
      // A card drawn twice keeps its last answer, so answers are counted from the finished game:
      // [4, 1], [4, 0], [7, 1] becomes two answers worth 1 + 3 points.
      const game = Object.fromEntries(cards)
      answers += Object.keys(game).length
      for (const right of Object.values(game)) points += right ? 3 : 1
      await device.play(game)
    },
    bookmark: (device: typeof phone) => device.mark(pick(12), 'bookmarked'),
    ignore: (device: typeof phone) => device.mark(pick(12), 'ignored'),
    reload: async (device: typeof phone) => {
      const before = await device.look()
      device.reload()
      expect(await device.look()).toEqual(before)
    },
    synchronise: (device: typeof phone) => device.learner().synchronise(),
    meet: async () => {
      for (const device of devices) device.goOnline(true)
      await Promise.all(devices.map(device => device.learner().synchronise()))
    },
    lose: async (device: typeof phone) => {
      device.goOnline(true)
      device.loseReplies(1 + pick(4))
      await device.learner().synchronise()
      device.loseReplies(0)
    },
    /** The app ends at any moment of an exchange, and opens again. */
    end: async (device: typeof phone) => {
      device.goOnline(true)
      const exchange = device.learner().synchronise()
      // Lets between 0 and 59 turns of the event loop pass, so the reload hits the exchange at
      // varying points. It is awaited afterwards so that it doesn't run on into the next step.
      for (let left = pick(60); left > 0; left--) await new Promise(setImmediate)
      device.reload()
      await exchange
    },
    /** Clocks are also set back. */
    sleep: async () => void vi.setSystemTime(Date.now() + 86_400_000 * (pick(6) - 1)),
  }
  const often = ['play', 'play', 'play', 'play', 'play', 'play', 'bookmark', 'ignore'] as const
  // Twelve of the 22 entries are games, two each are bookmarks and ignored cards, and the other
  // six steps have one each.
  const chances = [
    ...often,
    ...often,
    'reload',
    'synchronise',
    'meet',
    'lose',
    'end',
    'sleep',
  ] as const

  for (let step = 0; step < 600; step++) {
    vi.setSystemTime(Date.now() + 1000)
    const device = devices[pick(2)]!
    // Devices are mostly offline, so changes pile up on both sides before they meet. Some steps go
    // online by themselves.
    device.goOnline(random() < 0.1)
    await steps[chances[pick(chances.length)]!](device)
    // Work in the background could otherwise change the progress between `look` and
    // `readProgress`, which have to describe the same moment.
    for (const each of devices) await each.rest()

    const { boxes, due, ignored } = await device.look()
    const stored = await device.readProgress()
    // Lists every box in which a card shows. Exactly one entry is right: a card in boxes 1 and 3
    // would give [1, 3], a lost one an empty list, and neither matches the stored box.
    const places = cardIds.map((_, card) =>
      ignored.includes(card)
        ? ['ignored']
        : boxes.flatMap((box, at) => box.filter(c => c === card).map(() => at)),
    )
    expect(places).toEqual(
      stored.boxes.map((box, card) => [ignored.includes(card) ? 'ignored' : box]),
    )
    expect(due).toEqual(stored.due)
    // The places of an ignored card don't tell whether it is also in a box, so that is checked
    // here.
    expect(boxes.flat().some(card => ignored.includes(card))).toBe(false)
  }

  for (const device of [phone, tablet, phone]) {
    device.goOnline(true)
    await device.learner().synchronise()
  }
  const met = await phone.look()
  expect(await tablet.look()).toEqual(met)
  // The test kept its own count of answers and points. Equal totals show that no game was lost or
  // added twice through broken replies, reloads and changed clocks.
  expect([met.answered[0]?.[0], met.points]).toEqual([answers, points])
  vi.useRealTimers()
})
