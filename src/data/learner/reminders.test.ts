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

afterEach(() => vi.restoreAllMocks())

test('each morning’s reminder says all that is due by then, until reminders are switched off', async () => {
  vi.spyOn(preferences, 'set').mockResolvedValue()
  vi.spyOn(notifications, 'areHere', 'get').mockReturnValue(true)
  const replaced = vi.spyOn(notifications, 'replaceAll').mockResolvedValue()
  useDatabases(await openMemoryDatabases())
  beginAsGuest('guest')
  const { owner, progress, settings: table } = learner()
  const dueIn = (days: number, id: string) =>
    CardProgress.copy(newCardProgress(Card.create({ id }), owner.userId, owner.appId), {
      reviewDate: Day.add(Date.now(), days),
    })
  await table.save(UserSetting.copy(settings(), { hourPush: 9 }))
  await progress.save(dueIn(2, '5'), dueIn(2, '6'), dueIn(4, '7'))
  const isSaid = (days: number, count: number) => ({
    time: new Date(Day.add(Date.now(), days)).setHours(9),
    title: expect.stringMatching(`^${count} `),
  })
  await vi.waitFor(() =>
    expect(replaced.mock.lastCall?.[1].slice(0, 4)).toMatchObject([
      isSaid(2, 2),
      isSaid(3, 2),
      isSaid(4, 3),
      isSaid(5, 3),
    ]),
  )
  await table.save(UserSetting.copy(settings(), { pushSetting: AppConstants.pushOff }))
  await vi.waitFor(() => expect(replaced.mock.lastCall?.[1]).toEqual([]))
})
