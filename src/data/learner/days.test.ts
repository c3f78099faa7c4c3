/*
 * Apart from a first visit without SQLite, the tests play games on a device with a set clock and
 * time zone, then check on which calendar day the answers and the next reviews land. `travel`
 * moves the device, `play` answers questions, and the counts are read back through the learner's
 * `days` and `due`. Progress gathers on one device within a test, so the order of trips and games
 * matters.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Day } from '../../../shared/basics/day'
import { beginAsGuest } from '../../core/session'
import { openEarly } from '../../storage/testing/early'
import { useDatabases } from '../sync/databases'
import { openDevice } from '../testing/device'
import { learner } from './learner'

const zone = process.env.TZ
beforeEach(() => {
  // Only `Date` is faked. Real timers keep running, so that nothing asynchronous waits for a clock
  // that stands still.
  vi.useFakeTimers({ toFake: ['Date'] })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  process.env.TZ = zone
  vi.useRealTimers()
})

/** Sets the clock and the time zone of the device. */
function travel(timeZone: string, time: string) {
  // The zone has to be set first, because `new Date` reads a time without an offset as local time.
  process.env.TZ = timeZone
  vi.setSystemTime(new Date(time))
}

const right = (...cards: number[]) => Object.fromEntries(cards.map(card => [card, 1 as const]))

/** The number of practised questions on each day, by its number. */
async function practised({ learner }: Awaited<ReturnType<typeof openDevice>>) {
  const days = await learner().days.studied(Day.add(Date.now(), -10))
  return Object.fromEntries([...days].map(([date, day]) => [Day.number(date), day.practised]))
}

test('on a first visit, the calendar is empty before SQLite is here', async () => {
  // This promise never settles, so the databases stay in their early state and the query for
  // answers finds no row.
  useDatabases(openEarly(), new Promise(() => {}))
  beginAsGuest('guest')
  expect(await learner().days.studied(0)).toEqual(new Map())
})

test('days keep their questions after a flight, also a date that is lived twice', async () => {
  travel('Asia/Tokyo', '2026-03-04T20:00')
  const phone = await openDevice('http://localhost:1')
  await phone.play(right(0, 1, 2))
  travel('Asia/Tokyo', '2026-03-05T09:00')
  await phone.play(right(3, 4, 5, 6))
  const atHome = { 20260304: 3, 20260305: 4 }
  expect(await practised(phone)).toEqual(atHome)

  // This is 11:00 on 5 March in Tokyo, two hours after the last game, yet the local date is 4
  // March again. Question 7 therefore joins the three of that date.
  travel('America/Los_Angeles', '2026-03-04T18:00')
  expect(await practised(phone)).toEqual(atHome)
  await phone.play(right(7))
  travel('America/Los_Angeles', '2026-03-05T10:00')
  // Question 6 was already practised on 5 March in Tokyo and counts once per date: 3, 4, 5, 6, 8
  // and 9 make six.
  await phone.play(right(6, 8, 9))
  const abroad = { 20260304: 4, 20260305: 6 }
  expect(await practised(phone)).toEqual(abroad)

  travel('Asia/Tokyo', '2026-03-07T10:00')
  expect(await practised(phone)).toEqual(abroad)
  await phone.play(right(0, 1, 2, 3, 4, 5, 6, 7, 8, 9))
  expect(await practised(phone)).toEqual({ ...abroad, 20260307: 10 })
})

// In Paris, the middle day has 23 hours in March and 25 in October, so adding 24 hours to a
// midnight would miss the next one.
test.each([
  ['2026-03-28', '2026-03-29', '2026-03-30'],
  ['2026-10-24', '2026-10-25', '2026-10-26'],
])('the clock change after %s moves no question to another day', async (...dates) => {
  travel('Europe/Paris', `${dates[0]}T23:30`)
  const phone = await openDevice('http://localhost:1')
  await phone.play(right(0))
  travel('Europe/Paris', `${dates[1]}T00:30`)
  await phone.play(right(1, 2))
  travel('Europe/Paris', `${dates[1]}T23:30`)
  await phone.play(right(3))
  travel('Europe/Paris', `${dates[2]}T00:30`)
  await phone.play(right(4))
  // Keys such as 20260329 are integers, which objects list in ascending order, so the values come
  // by date.
  expect(Object.values(await practised(phone))).toEqual([1, 3, 1])
})

test.each([
  ['Asia/Tokyo', 'America/Los_Angeles'],
  ['America/Los_Angeles', 'Pacific/Auckland'],
  ['Pacific/Auckland', 'Pacific/Honolulu'],
  ['Europe/Paris', 'America/New_York'],
])('reviews stay on their date after a flight from %s to %s', async (from, to) => {
  travel(from, '2026-01-13T12:00')
  const phone = await openDevice('http://localhost:1')
  await phone.play(right(0, 1))
  const due = async () => {
    const { days, due } = phone.learner()
    const reviews = await days.reviews(Day.start(Date.now()), Day.add(Date.now(), 9))
    // The limit is exclusive. On 15 January it is the midnight that begins the 16th, so cards due
    // on the 16th are not found yet.
    const cards = await due.cards(Day.add(Date.now(), 1))
    return [[...reviews].map(([day, count]) => [Day.number(day), count]), cards.length]
  }
  travel(to, '2026-01-15T12:00')
  expect(await due()).toEqual([[[20260116, 2]], 0])
  travel(to, '2026-01-16T00:01')
  expect(await due()).toEqual([[[20260116, 2]], 2])
  await phone.play(right(0))
  expect(await due()).toEqual([[[20260116, 1]], 1])
  expect((await phone.learner().days.today()).reviewed).toBe(1)
})

test('a game over midnight counts on both days, also when its questions come again', async () => {
  travel('Europe/Paris', '2026-05-05T00:05')
  const phone = await openDevice('http://localhost:1')
  const midnight = Day.start(Date.now())
  // Answers 0, 1 and 2 come 90 and 30 seconds before midnight and 30 seconds after it, which gives
  // two questions on 4 May and one on 5 May.
  await phone.play(right(0, 1, 2), answer => midnight + (answer - 1.5) * 60_000)
  const days = { 20260504: 2, 20260505: 1 }
  expect(await practised(phone)).toEqual(days)
  travel('Europe/Paris', '2026-05-06T09:00')
  await phone.play(right(1, 2, 3))
  expect(await practised(phone)).toEqual({ ...days, 20260506: 3 })

  const next = Day.add(midnight, 2)
  // Question 0 is new to 6 May and makes four there. Question 1 comes 30 seconds after midnight
  // and counts on 7 May as well.
  await phone.play(right(0, 1), answer => next + (answer - 0.5) * 60_000)
  expect(await practised(phone)).toEqual({ ...days, 20260506: 4, 20260507: 1 })
})

test('a review over midnight takes nothing from the new day, also if it is saved later', async () => {
  travel('Europe/Paris', '2026-05-02T09:00')
  const phone = await openDevice('http://localhost:1')
  await phone.play(right(0, 1, 2, 3, 4, 5))
  const midnight = Day.start(new Date('2026-05-06').getTime())
  travel('Europe/Paris', '2026-05-06T00:05')
  await phone.play(right(0, 1, 2), answer => midnight + (answer - 1.5) * 60_000)
  expect(await phone.learner().days.today()).toMatchObject({ practised: 1, reviewed: 1, due: 3 })
  // These answers all lie minutes before midnight. They clear the three reviews that were still
  // due, but today's counts stay at 1.
  await phone.play(right(3, 4, 5), answer => midnight + (answer - 9) * 60_000)
  expect(await phone.learner().days.today()).toMatchObject({ practised: 1, reviewed: 1, due: 0 })
  const yesterday = Day.add(midnight, -1)
  const studied = await phone.learner().days.studied(yesterday)
  // Two reviews from the first game and three from the second one.
  expect(studied.get(yesterday)?.reviewed).toBe(5)
})
