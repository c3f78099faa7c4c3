/*
 * Checks which id and schedule reach the mocked plug-in for three combinations of system and
 * `isHour`.
 */
import { LocalNotifications } from '@capacitor/local-notifications'
import { afterEach, expect, test, vi } from 'vitest'
import { NotificationKind, notifications } from './notifications'

vi.mock('@capacitor/local-notifications', () => ({ LocalNotifications: { schedule: vi.fn() } }))
afterEach(() => vi.unstubAllGlobals())

// `Date` counts months from 0 but `on` from 1, so 2 and 3 both mean March.
test.each([
  ['ios', true, { on: { year: 2026, month: 3, day: 9, hour: 19, minute: 0, second: 0 } }],
  ['ios', undefined, { at: new Date(2026, 2, 9, 19), allowWhileIdle: true }],
  ['android', true, { at: new Date(2026, 2, 9, 19), allowWhileIdle: true }],
] as const)('%s waits for an hour of the day if it can', async (system, isHour, schedule) => {
  // The platform functions read this global at each call, so every row can set its own system.
  vi.stubGlobal('Capacitor', { isNativePlatform: () => true, getPlatform: () => system })
  const time = new Date(2026, 2, 9, 19).getTime()
  await notifications.schedule({ kind: NotificationKind.review, time, isHour, title: '', text: '' })
  const [asked] = vi.mocked(LocalNotifications.schedule).mock.lastCall!
  // The day 20260309 times 10, plus 1 for `review`.
  expect(asked.notifications[0]).toMatchObject({ id: 202603091, schedule })
})
