/*
 * Checks which reminders a guest's settings and card progress lead to, from saving in the
 * learner's tables to the list handed to the notifications. The device is replaced by spies and
 * the databases live in memory, so the tests read the last list passed to `replaceAll`. The first
 * test waits for updates that follow a save by themselves; the second moves the clock and asks for
 * each update directly.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { AppConstants } from '../../../shared/basics/constants'
import { Day } from '../../../shared/basics/day'
import { newCardProgress } from '../../../shared/learning/review'
import { Card, CardProgress, UserSetting } from '../../../shared/records'
import { beginAsGuest } from '../../core/session'
import { settings } from '../../core/settings'
import { notifications } from '../../device/notifications'
import { preferences } from '../../device/preferences'
import { openMemoryDatabases } from '../../storage/memory'
import { useDatabases } from '../sync/databases'
import { learner } from './learner'
import { updateReminders } from './reminders'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** Returns the reminders of a learner on whose device nothing is stored yet. */
async function beginWithReminders() {
  // Saving settings also writes the language to the preferences.
  vi.spyOn(preferences, 'set').mockResolvedValue()
  // Without this, `updateReminders` returns before it schedules anything.
  vi.spyOn(notifications, 'areHere', 'get').mockReturnValue(true)
  const replaced = vi.spyOn(notifications, 'replaceAll').mockResolvedValue()
  useDatabases(await openMemoryDatabases())
  beginAsGuest('guest')
  // Reads the call anew each time; the list is empty as long as nothing was scheduled.
  return () => replaced.mock.lastCall?.[1] ?? []
}

const dueIn = (days: number, id: string) => {
  const { appId, userId } = learner().owner
  return CardProgress.copy(newCardProgress(Card.create({ id }), userId, appId), {
    reviewDate: Day.add(Date.now(), days),
  })
}

test('each morning’s reminder says all that is due by then, until reminders are switched off', async () => {
  const reminders = await beginWithReminders()
  const { progress, settings: table } = learner()
  await table.save(UserSetting.copy(settings(), { hourPush: 9 }))
  await progress.save(dueIn(2, '5'), dueIn(2, '6'), dueIn(4, '7'))
  // Counts add up: two cards due on day 2 still count on day 3, and the third makes it 3 from day
  // 4. Days 0 and 1 have nothing due, so they get no reminder.
  const isSaid = (days: number, count: number) => ({
    time: new Date(Day.add(Date.now(), days)).setHours(9),
    title: expect.stringMatching(`^${count} `),
  })
  await vi.waitFor(() =>
    expect(reminders().slice(0, 4)).toMatchObject([
      isSaid(2, 2),
      isSaid(3, 2),
      isSaid(4, 3),
      isSaid(5, 3),
    ]),
  )
  // The list was filled above, so an empty one now shows that it was replaced.
  await table.save(UserSetting.copy(settings(), { pushSetting: AppConstants.pushOff }))
  await vi.waitFor(() => expect(reminders()).toEqual([]))
})

test('today’s reminder stays until something is reviewed, whoever looks in before', async () => {
  // Only the date is faked, so real timers keep running.
  vi.useFakeTimers({ toFake: ['Date'] })
  vi.setSystemTime(new Date(2026, 4, 5, 8))
  const reminders = await beginWithReminders()
  const { days, owner, progress, settings: table } = learner()
  const setting = { hourPush: 20, pushSetting: AppConstants.pushOn }
  await table.save(UserSetting.copy(settings(), setting))
  await progress.save(dueIn(0, '5'), dueIn(0, '6'))
  const first = async () => {
    await updateReminders(days, owner.signal)
    return new Date(reminders()[0]!.time)
  }
  expect(await first()).toEqual(new Date(2026, 4, 5, 20))
  // At 20:01 today's hour, 20:00, has passed, so tomorrow's reminder comes first.
  vi.setSystemTime(new Date(2026, 4, 5, 20, 1))
  expect(await first()).toEqual(new Date(2026, 4, 6, 20))
  // Back at 9:00, today's reminder returns, as no card has been reviewed.
  vi.setSystemTime(new Date(2026, 4, 5, 9))
  expect(await first()).toEqual(new Date(2026, 4, 5, 20))
  const [reviewed] = await progress.load()
  // The last answer is from today, which drops today's reminder although its hour is still ahead.
  const answers = { history: [1, 1], answerTimes: [Day.add(Date.now(), -3), Date.now()] }
  await progress.save({ ...reviewed!, ...answers, lastUpdate: Date.now() })
  expect(await first()).toEqual(new Date(2026, 4, 6, 20))
})
