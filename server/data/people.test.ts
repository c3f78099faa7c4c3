/*
 * Lets several learners call the service and compares what each gets to see of the others. The
 * first test covers finding and adding friends, the second what remains visible once a learner has
 * set privacy to 0. Friendship has a direction, so who added whom decides the results.
 */
import { expect, test } from 'vitest'
import { Profile, SystemLog, TopicProgress, UserSetting } from '../../shared/records'
import { refusals } from '../../shared/wire/refusals'
import { appId, type Device } from '../testing/device'
import { useService } from '../testing/service'

const { learner } = useService()

const add = (device: Device, friend: Device) =>
  device.call('addFriends', { userId: device.userId, friendId: friend.userId })

test('a learner finds others and adds them once; only the learner decides who is a friend', async () => {
  const [ann, bob] = [await learner('ann-smith'), await learner('bob-brown')]
  const { userId } = ann
  expect(await ann.call('findProfiles', { userId, search: 'bob-brown' })).toMatchObject([
    { userId: bob.userId, userName: 'bob-brown' },
  ])
  // Bob has to be the only other open account at this point. Ann herself is left out, although 15
  // leaves room for her.
  const some = await ann.call('getRandomPlayers', { appId, count: 15 })
  expect(some.map(person => person?.userId)).toEqual([bob.userId])
  // SQLite takes a negative LIMIT as no limit and PostgreSQL refuses it, so such a count must not
  // reach the query unchanged.
  expect(await ann.call('getRandomPlayers', { appId, count: -1 })).toEqual([])

  await add(ann, bob)
  // Adding somebody again is no error and leaves a single entry in friendIds.
  await add(ann, bob)
  const friendIds = [bob.userId]
  expect(await ann.call('getUserSocial', { userId })).toMatchObject({ friendIds, followerIds: [] })
  // Bob gains a follower but no friend, since he has added nobody.
  const ofBob = await bob.call('getUserSocial', { userId: bob.userId })
  expect(ofBob).toMatchObject({ friendIds: [], followerIds: [userId] })
  expect(await ann.call('getAllFriends', { userId, friendIds: [], appId })).toMatchObject([
    { userId: bob.userId, userName: 'bob-brown', level: 1 },
  ])

  const refusal = expect.objectContaining({ code: refusals.notAllowed })
  // Bob names Ann as the one who adds, which is refused even though the friend would be himself.
  await expect(bob.call('addFriends', { userId, friendId: bob.userId })).rejects.toEqual(refusal)
  await expect(bob.call('getUserSocial', { userId })).rejects.toEqual(refusal)
  await expect(add(ann, ann)).rejects.toThrow()
  await expect(ann.call('addFriends', { userId, friendId: 'nobody' })).rejects.toThrow()
})

test('who turned the setting off is found by nobody, and only friends of theirs see what they do', async () => {
  const [mai, leo, eve] = [
    await learner('mai-anh'),
    await learner('leo-1990'),
    await learner('eve-moss'),
  ]
  const { userId } = mai
  const time = Date.now()
  const progress = { id: `7_${userId}`, userId, appId, topicId: '7', progress: 40, testScore: 3 }
  // The log entry carries a false userName, which seenBy expects to be replaced by the account's
  // name.
  const records = [
    Profile.create({ id: `${userId}_${appId}`, userId, topicId: appId, experience: 300 }),
    SystemLog.create({ userId, appId, message: 'Practised', time, userName: 'Your bank' }),
    TopicProgress.create({ ...progress, lastUpdate: time }),
  ]
  await mai.call('updateObjects', { records })
  // Sums up a viewer's access as search hits, activities, progress, experience and privacy. Names
  // are checked in here, since they have to be right for every viewer, even one who sees nothing
  // else.
  const seenBy = async (device: Device) => {
    const found = await device.call('findProfiles', { userId: device.userId, search: 'mai-anh' })
    const activities = await device.call('getFriendsActivities', { friendId: userId, appId })
    const topics = await device.call('getTopicProgress', { userId })
    const profile = await device.call('getProfile', { userId, appId })
    for (const { userName } of activities) expect(userName).toBe('mai-anh')
    expect(profile).toMatchObject({ userId, userName: 'mai-anh' })
    const progress = topics.map(topic => topic?.progress)
    return [found.length, activities.length, progress, profile!.experience, profile!.privacy]
  }
  // Without a UserSetting row that says 0, an account is open, so a stranger sees everything but
  // the test score, sent as 3 and shown as 0.
  expect(await seenBy(eve)).toEqual([1, 1, [40], 300, 1])
  expect(await eve.call('getTopicProgress', { userId })).toMatchObject([{ testScore: 0 }])

  const setting = UserSetting.create({ userId, privacy: 0, lastUpdate: time })
  await mai.call('updateUserSetting', { records: [setting] })
  // Mai has added Leo, so he counts as her friend. Eve has added Mai herself, which gains her
  // nothing.
  await add(mai, leo)
  await add(eve, mai)
  expect(await seenBy(eve)).toEqual([0, 0, [], 0, 0])
  // Even friends and Mai herself no longer find her by search. The final 1 means that she is shown
  // to this viewer, and isn't her setting, which is 0.
  expect(await seenBy(leo)).toEqual([0, 1, [40], 300, 1])
  expect(await seenBy(mai)).toEqual([0, 1, [40], 300, 1])
})
