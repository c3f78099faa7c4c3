/*
 * Checks how points change a profile, how two friends lists are joined and how secrets are removed
 * from nested replies.
 */
import { expect, test } from 'vitest'
import { Card, Course, CursorResults, Profile, UserCourse, UserInfo, UserSocial } from '../records'
import { allFriendIds, withExperience, withoutSecrets } from './users'

test('experience never falls below 1 and gives the level', () => {
  const profile = Profile.create({ experience: 5 })
  // 5 - 10 is -5, which is raised to the minimum of 1.
  expect(withExperience(profile, -10, 7)).toMatchObject({ experience: 1, level: 1, lastUpdate: 7 })
  // 5 + 145 is 150, the first point of level 3.
  expect(withExperience(profile, 145)).toMatchObject({ experience: 150, level: 3 })
})

test('friends of both lists are named once, without the user', () => {
  const friendIds = ['u1', 'me', 'u2']
  const social = UserSocial.create({ id: 'me', friendIds, facebookFriendIds: ['u3', 'u1'] })
  expect(allFriendIds(social)).toEqual(['u1', 'u2', 'u3'])
})

test('secrets are dropped wherever a reply holds users', () => {
  const spy = () => UserInfo.create({ id: 'u1', password: 'secret', facebookToken: 'secret' })
  const member = spy()
  const course = Course.create({ owner: spy() })
  // The member refers to itself through its own membership, so the visit ends only because objects
  // seen before are skipped.
  member.personCourses.set('1', UserCourse.create({ course, unused19: member }))
  const reply = [
    CursorResults.create({ results: [member, Card.create()] }),
    new Map([['a', spy()]]),
  ]
  const found: unknown[] = []
  // The result can be ignored because users are changed in place, and the checks below read the
  // same objects.
  withoutSecrets(reply)
  const visit = (user?: UserInfo) => found.push(user?.password, user?.facebookToken)
  visit(member)
  visit(course.owner)
  visit((reply[1] as Map<string, UserInfo>).get('a'))
  expect(found).toEqual([undefined, '', undefined, '', undefined, ''])
})
