/*
 * Runs whole devices against a test service while their clocks disagree, and checks that each
 * answer counts exactly once. One faked time underlies everything, and `pass` moves it; `Date`
 * adds the offset of whichever clock the running code belongs to. `openApp` ties a device to its
 * own clock, which works just for code started through `act`; everything else reads the service's
 * clock. A typical test lets devices play, changes offsets, lets them exchange answers with
 * `meet`, and compares `results`, where a lost or doubled answer shows as a shorter or longer
 * string.
 */
import { AsyncLocalStorage } from 'node:async_hooks'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { seeded } from '../../games/testing/fixtures'
import { cardIds, form, openDevice } from '../testing/device'
import { useRestorableService } from '../testing/restorable-service'

/** Each device loads the whole app, which is slow when many tests run at once. */
vi.setConfig({ testTimeout: 600_000 })

const hourMs = 3_600_000
const dayMs = 24 * hourMs

/** How far a clock is ahead of the right time. */
interface Clock {
  /**
   * Negative when it's behind. It's read anew at each look at the time, so a change also reaches
   * work that is already running.
   */
  aheadMs: number
}
/** What runs for a device has its clock, and everything else the service's. */
const clocks = new AsyncLocalStorage<Clock>()
const serviceClock: Clock = { aheadMs: 0 }

const { address, backUp, restore } = useRestorableService()

beforeEach(() => {
  for (const name of ['warn', 'error'] as const) {
    vi.spyOn(console, name).mockImplementation(() => {})
  }
  // Only `Date` is faked: it stands still until `pass`, while `setTimeout` keeps real time.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 9, 9) })
  // Taken before `Date` is replaced; read later, it would be `now` itself, which would then call
  // itself without end.
  const rightNow = Date.now
  const now = () => rightNow() + (clocks.getStore() ?? serviceClock).aheadMs
  const handler: ProxyHandler<DateConstructor> = {
    construct: (date, values) => Reflect.construct(date, values.length ? values : [now()]),
    get: (date, name) => (name === 'now' ? now : Reflect.get(date, name)),
  }
  vi.stubGlobal('Date', new Proxy(Date, handler))
})
afterEach(() => {
  // This brings back the faked `Date`, and the next line the real one. The other way round, the
  // faked one would remain.
  vi.unstubAllGlobals()
  vi.useRealTimers()
  serviceClock.aheadMs = 0
})

const pass = (ms: number) => vi.advanceTimersByTime(ms)

/** A device with a clock of its own. */
async function openApp() {
  const clock: Clock = { aheadMs: 0 }
  // Opened within its clock, so that what the app starts now and continues later keeps that clock.
  const device = await clocks.run(clock, () => openDevice(address()))
  const act = <T>(work: (app: typeof device) => T) => clocks.run(clock, () => work(device))
  return {
    act,
    clock,
    async play(answers: Record<number, 0 | 1>) {
      pass(60_000)
      await act(({ play }) => play(answers))
    },
    /** The results of each card, the oldest first. */
    results: () =>
      act(async ({ learner }) => {
        const records = await learner().progress.load()
        return Object.fromEntries(
          records.map(({ cardId, history }) => [cardIds.indexOf(cardId!), history.join('')]),
        )
      }),
  }
}
type App = Awaited<ReturnType<typeof openApp>>

async function openBoth(account: string) {
  const [phone, tablet] = [await openApp(), await openApp()]
  for (const { act } of [phone, tablet]) act(({ goOnline }) => goOnline(true))
  await phone.act(({ signUp }) => signUp({ ...form, account }))
  await tablet.act(({ signIn }) => signIn(account, form.password))
  return [phone, tablet] as const
}

async function meet(...devices: readonly App[]) {
  // The first device takes a second turn to get what the others sent after its first: phone,
  // tablet, phone. At least one device must be given.
  for (const { act } of [...devices, devices[0]!]) {
    await act(async ({ goOnline, learner, rest }) => {
      goOnline(true)
      await rest()
      await learner().synchronise()
    })
  }
}

test('a service whose clock is days behind multiplies no answer', async () => {
  const [phone, tablet] = await openBoth('old_clock')
  await phone.play({ 0: 0, 1: 1 })
  await meet(phone, tablet)
  serviceClock.aheadMs = -3 * dayMs
  for (const device of [phone, tablet, phone]) {
    await device.play({ 1: 1 })
    await meet(phone, tablet)
  }
  serviceClock.aheadMs = 0
  await meet(phone, tablet)
  for (const device of [phone, tablet]) {
    // Card 1 has the answer from before and one from each of the three games.
    expect(await device.results()).toEqual({ 0: '0', 1: '1111' })
  }
})

test('nor does one that was restored from a backup', async () => {
  const [phone, tablet] = await openBoth('restored')
  await meet(phone, tablet)
  // No answer is in this backup. After `restore`, both devices hold the same four answers, and
  // each of these must still count just once.
  await backUp()
  for (const card of [0, 1, 2, 3]) {
    pass(dayMs)
    await phone.play({ [card]: 1 })
    await meet(phone, tablet)
  }
  await restore()
  serviceClock.aheadMs = -3 * dayMs
  for (const { act } of [phone, tablet, phone, tablet]) {
    await act(({ learner }) => learner().synchronise())
    act(({ reload }) => reload())
  }
  serviceClock.aheadMs = 0
  await meet(phone, tablet)
  for (const device of [phone, tablet]) {
    expect(await device.results()).toEqual({ 0: '1', 1: '1', 2: '1', 3: '1' })
  }
})

test('an answer counts once if the clock is set right while the service is being asked', async () => {
  const [phone, tablet] = await openBoth('set_right')
  for (let day = 0; day < 4; day++) {
    await phone.play({ [day]: 1 })
    await meet(phone, tablet)
    pass(dayMs)
  }
  phone.clock.aheadMs = 30 * dayMs
  await phone.act(async ({ delayReplies, learner }) => {
    delayReplies(500)
    const ended = learner().synchronise()
    // A real wait, shorter than the delay of 500, so the request goes out under the wrong clock
    // and its reply arrives under the right one.
    await new Promise(resolve => setTimeout(resolve, 200))
    phone.clock.aheadMs = 0
    await ended
    delayReplies(0)
  })
  await meet(phone, tablet)
  for (const device of [phone, tablet]) {
    expect(await device.results()).toEqual({ 0: '1', 1: '1', 2: '1', 3: '1' })
  }
})

test('a guest’s answers keep their times until the service has told which clock is right', async () => {
  const phone = await openApp()
  await phone.play({ 0: 1, 1: 1 })
  // The number of due cards for each day within 30 days of the phone's time, so [2] means two
  // cards on one day.
  const due = async () => {
    const days = phone.act(({ learner }) => learner().due.count(Date.now() + 30 * dayMs))
    return [...(await days).values()]
  }
  const planned = await phone.act(({ learner }) => learner().progress.load())
  phone.clock.aheadMs = -5 * dayMs
  await phone.act(({ learner }) => learner().synchronise())
  expect(await phone.act(({ learner }) => learner().progress.load())).toEqual(planned)

  phone.clock.aheadMs = 365 * dayMs
  await phone.play({ 2: 1 })
  phone.clock.aheadMs = 0
  // The third answer was given a year ahead, so its review lies beyond the 30 days.
  expect(await due()).toEqual([2])
  phone.act(({ goOnline }) => goOnline(true))
  await phone.act(({ signUp }) => signUp({ ...form, account: 'was_guest' }))
  await meet(phone)
  // Once the service's time is known, the third answer moves to the day it was given and falls due
  // with the others.
  expect(await due()).toEqual([3])
})

test('an answer counts after the known ones if the clock was set back by hours', async () => {
  const [phone, tablet] = await openBoth('set_back')
  phone.clock.aheadMs = 2 * hourMs
  await phone.play({ 0: 0, 1: 0 })
  await meet(phone, tablet)
  // From here on, the phone's time is almost two hours before the answers already known.
  phone.clock.aheadMs = 0
  for (const { act } of [phone, tablet]) act(({ goOnline }) => goOnline(false))
  // Both are given after the same one.
  await phone.play({ 0: 1, 1: 1 })
  await tablet.play({ 1: 1 })
  await meet(phone, tablet)
  for (const device of [phone, tablet]) {
    expect(await device.results()).toEqual({ 0: '01', 1: '011' })
  }
})

test('games that two windows save count once, also if their times had to change', async () => {
  const phone = await openApp()
  const { practice } = await import('../study/practice')
  phone.clock.aheadMs = 2 * hourMs
  await phone.play({ 0: 0, 1: 0 })
  phone.clock.aheadMs = 0
  await phone.act(async ({ playOn }) => {
    await playOn({ 0: 1 })
    await playOn({ 1: 1 })
    // Both windows have found them before one has saved them.
    const logs = await practice.keptLogs()
    // The second pass stands for the other window. It must add nothing, or the results would be
    // '011'.
    for (const log of [...logs, ...logs]) await practice.record(log)
  })
  expect(await phone.results()).toEqual({ 0: '01', 1: '01' })
})

test('a clock that was days ahead moves only the cards that were answered then', async () => {
  const phone = await openApp()
  phone.clock.aheadMs = 30 * dayMs
  await phone.play({ 0: 1 })
  phone.clock.aheadMs = 0
  await phone.play({ 0: 1, 1: 1 })
  const cards = await phone.act(({ learner }) => learner().progress.ofCards(cardIds))
  // Half a day is added before rounding down, so 30 days less a minute still give 30.
  const daysAhead = [...cards.values()].map(({ answerTimes }) =>
    Math.floor((answerTimes.at(-1)! - Date.now()) / dayMs + 0.5),
  )
  expect(daysAhead).toEqual([30, 0])

  const countGames = () =>
    phone.act(({ learner }) => learner().days.games({ size: 2, testFolders: new Map() }))
  const before = await countGames()
  await phone.play({ 2: 1, 3: 1 })
  const after = await countGames()
  expect(after.today - before.today, 'the next game counts by itself').toBe(1)
})

/**
 * Places in the pair that `openBoth` returns, for the table below. In the tests above, these names
 * are devices instead.
 */
const [phone, tablet] = [0, 1] as const

/** Three games of four cards, each with its device and how many minutes this one's clock is ahead. */
test.each<[string, number, [device: 0 | 1, ahead: number, cards: number[]][]]>([
  [
    'on devices that are some minutes ahead',
    0,
    [
      [phone, 3, [0, 1, 2, 3]],
      [phone, 3, [4, 5, 6, 7]],
      [tablet, 10, [8, 9, 10, 11]],
    ],
  ],
  [
    'with a service that is 10 minutes behind',
    -10,
    [
      [phone, 0, [0, 1, 2, 3]],
      [tablet, 0, [4, 5, 6, 7]],
      [phone, 0, [8, 9, 10, 11]],
    ],
  ],
  [
    'with the same cards after the clock was set back',
    0,
    [
      [phone, 10, [0, 1, 2, 3]],
      [phone, 0, [0, 1, 2, 3]],
      [phone, 0, [0, 1, 2, 3]],
    ],
  ],
  [
    'with some of the cards on a device whose clock is right',
    0,
    [
      [phone, 10, [0, 1, 2, 3]],
      [tablet, 0, [2, 3, 4, 5]],
      [phone, 10, [0, 5, 6, 7]],
    ],
  ],
])('three games count as three %s', async (name, serviceAhead, games) => {
  // The names have 38, 40, 48 and 55 characters, so each case has its own account.
  const devices = await openBoth(`three_games_${name.length}`)
  const minuteMs = 60_000
  serviceClock.aheadMs = serviceAhead * minuteMs
  for (const [at, [device, ahead, cards]] of games.entries()) {
    const { act, clock } = devices[device]
    clock.aheadMs = ahead * minuteMs
    pass(minuteMs)
    const answers = Object.fromEntries(cards.map(card => [card, 1 as const]))
    // Read on the device's clock. The answers are ten seconds apart, number 1 lying 30 seconds
    // before now, and fit into the minute that has just passed.
    await act(({ play }) => play(answers, answer => Date.now() + (answer - 4) * 10_000))
    await meet(...devices)
    for (const { act } of devices) {
      const facts = { size: 4, testFolders: new Map() }
      const { today } = await act(({ learner }) => learner().days.games(facts))
      expect(today).toBe(at + 1)
    }
  }
})

/**
 * Without settings, the seeds are 2 and 3. SEED=7 with SEEDS=1 repeats just the run whose name
 * says SEED=7.
 */
const first = Number(process.env.SEED || 2)
const seeds = Array.from({ length: Number(process.env.SEEDS || 2) }, (_, at) => first + at)

test.each(seeds)(
  'whatever the clocks say, each device has a plain list of all answers in the end (SEED=%d)',
  async seed => {
    // All choices draw from this one row of numbers, so an added or removed draw changes what a
    // seed does from there on.
    const random = seeded(seed * 7919)
    const pick = <T>(from: readonly T[]) => from[Math.floor(random() * from.length)]!
    const devices = await openBoth(`clocks_${seed}`)
    const given = cardIds.map(() => '')
    /** Each device has cards of its own. Which answer to the others was the later one depends on the clocks. */
    const shared = [0, 1, 2]
    const own = [
      [3, 4, 5],
      [6, 7, 8],
    ]
    // In hours: from 37.5 days behind to 375 days ahead.
    const wrong = [-900, -75, -30, -7, -2, 2, 7, 30, 75, 9000].map(hours => hours * hourMs)
    const log: string[] = []

    for (let step = 0; step < 40; step++) {
      pass(pick([1, 20, 300, 2000]) * 60_000 * (1 + random()))
      const device = pick(devices)
      const name = devices.indexOf(device) ? 'tablet' : 'phone'
      const clock = random() < 0.3 ? serviceClock : device.clock
      if (random() < 0.3) {
        clock.aheadMs = random() < 0.5 ? 0 : pick(wrong)
        log.push(`${clock === serviceClock ? 'service' : name} clock ${clock.aheadMs / hourMs}`)
      }
      device.act(({ goOnline, loseReplies }) => {
        goOnline(random() < 0.7)
        loseReplies(random() < 0.2 ? 3 : 0)
      })
      const asked = [...shared, ...own[devices.indexOf(device)]!].filter(() => random() < 0.4)
      const answers = asked.map(card => [card, random() < 0.7 ? 1 : 0] as const)
      for (const [card, right] of answers) given[card] = `${given[card]}${right}`
      log.push(`${name} ${JSON.stringify(Object.fromEntries(answers))}`)
      if (answers.length) await device.play(Object.fromEntries(answers))
      if (random() < 0.1) await device.act(({ reload }) => reload())
      if (random() < 0.4) {
        const ended = device.act(({ learner }) => learner().synchronise())
        // The clock is at times set right while the exchange is still running, so `ended` is
        // awaited only afterwards.
        if (random() < 0.3) device.clock.aheadMs = 0
        await ended
        log.push(`${name} synchronised`)
      }
    }
    // Only the service's clock is set right. The answers must come together even while the
    // devices' clocks are still wrong.
    serviceClock.aheadMs = 0
    for (const { act } of devices) act(({ loseReplies }) => loseReplies(0))
    for (let round = 0; round < 3; round++) {
      pass(hourMs)
      await meet(...devices)
    }
    // '101' becomes '011': for shared cards just the numbers of right and wrong answers are
    // compared, for a device's own cards the order too.
    const sorted = (results: string) => [...results].sort().join('')
    const listOf = (results: Readonly<Record<string, string>>) =>
      given.map((_, card) => {
        const all = results[card] ?? ''
        return shared.includes(card) ? sorted(all) : all
      })
    for (const device of devices) {
      expect(listOf(await device.results()), log.join('\n')).toEqual(listOf(given as never))
    }
    // What `look` shows may depend on the time, so both devices must read the same one.
    for (const { clock } of devices) clock.aheadMs = 0
    const [one, other] = await Promise.all(devices.map(({ act }) => act(({ look }) => look())))
    expect(one).toEqual(other)
  },
)
