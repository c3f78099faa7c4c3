import { afterEach, expect, test, vi } from 'vitest'
import { beginAsGuest } from '../../core/session'
import { settings } from '../../core/settings'
import { notifications } from '../../device/notifications'
import { preferences } from '../../device/preferences'
import { Day } from '../../model/basics/day'
import { AppConstants } from '../../model/edition'
import { newCardProgress } from '../../model/learning/review'
import { Card, CardProgress, UserSetting } from '../../model/records'
import { openMemoryDatabases } from '../../storage/memory'
import { useDatabases } from '../sync/databases'
import { learner } from './learner'

afterEach(() => vi.restoreAllMocks())

test('reminders follow what is due, and stop when they are switched off', async () => {
  vi.spyOn(preferences, 'set').mockResolvedValue()
  vi.spyOn(notifications, 'areHere', 'get').mockReturnValue(true)
  const replaced = vi.spyOn(notifications, 'replaceAll').mockResolvedValue()
  useDatabases(await openMemoryDatabases())
  beginAsGuest('guest')
  const { owner, progress, settings: table } = learner()
  const card = newCardProgress(Card.create({ id: '5' }), owner.userId, owner.appId)
  const day = Day.add(Date.now(), 2)
  await table.save(UserSetting.copy(settings(), { hourPush: 9 }))
  await progress.save(CardProgress.copy(card, { reviewDate: day }))
  await vi.waitFor(() => {
    const time = new Date(day).setHours(9)
    expect(replaced.mock.lastCall?.[1]).toEqual([expect.objectContaining({ time })])
  })
  await table.save(UserSetting.copy(settings(), { pushSetting: AppConstants.pushOff }))
  await vi.waitFor(() => expect(replaced.mock.lastCall?.[1]).toEqual([]))
})
