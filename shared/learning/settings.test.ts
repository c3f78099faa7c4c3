/*
 * Checks that stored settings and progress records with unusable values come out of `repair`
 * usable, and that review intervals hold for box numbers out of range. Values at the limit, such
 * as a `slideShowTime` of 10, stay as they are.
 */
import { expect, test } from 'vitest'
import { TopicProgress, UserSetting } from '../records'
import { newUserSetting, reviewDays } from './settings'

test.each<[Partial<UserSetting>, Partial<UserSetting>]>([
  [{ box3Review: 0 }, { box3Review: 10 }],
  [{ boxnReview: -5 }, { boxnReview: 100 }],
  [{ slideShowTime: 11 }, { slideShowTime: 5 }],
  [{ slideShowTime: 10 }, { slideShowTime: 10 }],
  [{ gameFont: 1.4 }, { gameFont: 2 }],
  [{ gameFont: 1.5 }, { gameFont: 1.5 }],
  [{ nativeLangId: 0 }, { nativeLangId: 16 }],
  [{ topicId: undefined }, { topicId: '16' }],
  [{ topicId: '62' }, { topicId: '62' }],
  [{ maxBoxNum: 5 }, { maxBoxNum: 4 }],
])('settings of %j are usable as %j', (stored, usable) => {
  expect(UserSetting.repair(UserSetting.create(stored))).toMatchObject(usable)
})

test('progress is 100 percent at most, and older records name their app as a course', () => {
  const repaired = TopicProgress.repair(
    TopicProgress.create({ progress: 130, appId: undefined, courseId: '88' }),
  )
  expect(repaired).toMatchObject({ progress: 100, appId: '88' })
})

test('a box that does not exist is reviewed like the nearest one', () => {
  const setting = newUserSetting('u1', false)
  // Boxes are clamped to the range from 1 to `lastBox` before their interval is looked up, so 0
  // gives the interval of box 1, and 9 that of the last box.
  expect([0, 1, 5, 9].map(box => reviewDays(setting, box))).toEqual([1, 1, 100, 100])
})
