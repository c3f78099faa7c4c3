/*
 * Checks the rules for users on records built in place: who counts as signed in, how topic
 * profiles and experience change, which friends are listed, and that secrets leave a reply. Some
 * helpers edit the object they get and others return a copy, so several cases look at object
 * identity or use the first record again.
 */
import { expect, test } from 'vitest'
import { Card, Course, CursorResults, Profile, UserCourse, UserInfo, UserSocial } from './records'
import { allFriendIds, isLoggedIn, profileForTopic, withExperience, withoutSecrets } from './users'

test('nobody is signed in as the guest of the device, or without a name', () => {
  const user = (more: Partial<UserInfo>) =>
    UserInfo.create({ id: 'u1', name: 'Ann', loggedIn: true, ...more })
  // The device id is in capitals here and in small letters below, so the guest check has to ignore
  // case.
  const signedIn = (more: Partial<UserInfo>) => isLoggedIn(user(more), 'DEVICE')
  expect(signedIn({})).toBe(true)
  expect(signedIn({ id: 'device' })).toBe(false)
  expect(signedIn({ id: undefined })).toBe(false)
  expect(signedIn({ name: '' })).toBe(false)
  expect(signedIn({ loggedIn: false })).toBe(false)
})

test('a topic has one profile, which follows the privacy of the user', () => {
  const user = UserInfo.create({ id: 'u1', account: 'ann' })
  const profile = profileForTopic(user, '5')
  expect(profile).toMatchObject({ id: 'u1_5', userName: 'ann', topicId: '5', privacy: 1 })
  user.privacy = 0
  // The second call returns the object kept in the user's profiles and writes the new privacy into
  // it, which the profile held here then shows.
  expect(profileForTopic(user, '5')).toBe(profile)
  expect(profile.privacy).toBe(0)
})

test('experience never falls below 1 and gives the level', () => {
  const profile = Profile.create({ experience: 5 })
  // 5 - 10 gives -5, which is raised to 1.
  expect(withExperience(profile, -10, 7)).toMatchObject({ experience: 1, level: 1, lastUpdate: 7 })
  // The call before returned a copy, so this one starts from 5 again: 5 + 145 = 150.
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
  // The member is reachable from its own course, so the walk would never end if it didn't remember
  // what it has seen.
  member.personCourses.set('1', UserCourse.create({ course, unused19: member }))
  const reply = [
    CursorResults.create({ results: [member, Card.create()] }),
    new Map([['a', spy()]]),
  ]
  const found: unknown[] = []
  withoutSecrets(reply)
  const visit = (user?: UserInfo) => found.push(user?.password, user?.facebookToken)
  visit(member)
  visit(course.owner)
  visit((reply[1] as Map<string, UserInfo>).get('a'))
  // Both secrets are overwritten in place: the password becomes undefined, the token an empty
  // text.
  expect(found).toEqual([undefined, '', undefined, '', undefined, ''])
})
