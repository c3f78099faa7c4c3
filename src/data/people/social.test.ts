/*
 * Checks how notices, friends, reminders and profiles behave with a scripted service: `ask` and
 * `call` are replaced, and `answer` queues one response. Queued responses are used up in the order
 * of the requests, so a test must queue them in the order in which the code asks. Once the queue
 * is empty, `ask` resolves with an undefined result, which the code has to cope with too. Each
 * test begins with new memory databases and a new session.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import {
  ChallengeCoupleInfo,
  ChallengeGame,
  CursorResults,
  MessageInfo,
  Profile,
  UserInfo,
  UserSocial,
} from '../../../shared/records'
import { MessageKind } from '../../../shared/records/codes'
import { beginAsGuest, beginSession, currentUser } from '../../core/session'
import { unreadCount } from '../../core/unread'
import { notifications } from '../../device/notifications'
import { ask, call } from '../../remote'
import { openMemoryDatabases } from '../../storage/memory'
import { followNewChallenge, followReply, remindOfChallenge } from '../challenges/reminders'
import { useDatabases } from '../sync/databases'
import { addFriend, friends, loadFriends } from './friends'
import { countNotices, markNotices, notices, seeNoticesAbout, seeReply } from './notices'
import { personOf, scoreOf } from './people'

vi.mock('../../remote')

const asked = vi.mocked(ask)
const answer = (result: unknown) => asked.mockResolvedValueOnce({ result } as never)

beforeEach(async () => {
  // The reset also drops responses that an earlier test queued but never used.
  asked.mockReset().mockResolvedValue({ result: undefined } as never)
  useDatabases(await openMemoryDatabases())
  beginAsGuest('device')
  beginSession(UserInfo.create({ id: 'ann', name: 'Ann', loggedIn: true }))
})

test('messages come page by page, each once, under the notice of a newer version', async () => {
  const message = (id: string, sendTime: number) => MessageInfo.create({ id, sendTime })
  const notice = (appversion: string) =>
    MessageInfo.create({ id: '9', noticeClass: 2, content: JSON.stringify({ appversion }) })
  const page = (cursor: string, ...results: MessageInfo[]) =>
    answer(CursorResults.create({ cursor, results }))

  const more = async () => {
    await notices().loadMore()
    return notices().items.map(({ id }) => id)
  }
  page('first', notice('0.9'), message('2', 20), message('1', 10))
  expect(await more()).toEqual(['2', '1'])
  // Message 1 comes a second time and must not show twice. Message 3 arrived after the first page
  // and belongs above 2 by its time, although it came with an older page.
  page('second', message('3', 30), message('1', 10), notice('99.0'))
  expect(await more()).toEqual(['9', '3', '2', '1'])
  // The newest time is the larger of 20 and 10 from the first page; version notices don't count
  // for it.
  expect(asked).toHaveBeenLastCalledWith(
    'getMessageByUser',
    expect.objectContaining({ cursor: 'first', newest: 20 }),
  )
  await more()
  expect(asked).toHaveBeenLastCalledWith(
    'getMessageByUser',
    expect.objectContaining({ cursor: 'second', newest: 30 }),
  )
})

test('a challenge from a bot is awaited, and not once refused', async () => {
  const schedule = vi.spyOn(notifications, 'schedule').mockResolvedValue()
  const cancel = vi.spyOn(notifications, 'cancel').mockResolvedValue()
  // Learners may call themselves as a bot does.
  const names = { ann: 'Ann', bob: 'hoangnam', leo1990: 'Leo' }
  const playerNames = new Map(Object.entries(names))
  await followNewChallenge(
    ChallengeGame.create({ id: '5', createUserId: 'ann', playerNames }),
    'ann',
  )
  expect(schedule.mock.calls).toMatchObject([[{ title: 'Leo has sent you a challenge' }]])
  // The order matters: once the reply of leo1990 has cancelled the notification, the check that
  // bob's reply cancels nothing could no longer pass.
  await followReply('bob')
  expect(cancel).not.toHaveBeenCalled()
  await followReply('leo1990')
  expect(cancel).toHaveBeenCalled()
})

test('a reply is seen once it was in sight or its thread open, not with the discussion', async () => {
  const details = { COMMENT_CARD_ID: 7, COMMENT_ID: 8, REPLY_ID: 9 }
  const reply = { kind: MessageKind.reply, content: JSON.stringify(details), sendTime: 10 }
  const unread = async (see: (signal: AbortSignal) => void) => {
    // Marks are kept per session. Without a new one, the notice seen in the second case would
    // count as seen in the third, whatever that one opens.
    beginSession(UserInfo.create({ id: 'ann', name: 'Ann', loggedIn: true }))
    answer(CursorResults.create({ results: [MessageInfo.create({ ...reply, id: '1' })] }))
    await countNotices()
    const reading = new AbortController()
    // Opening marks and counts synchronously, so the count is final although the reading ends
    // immediately.
    see(reading.signal)
    reading.abort()
    return unreadCount()
  }
  // For a reply, the ids of its comment (8) and of itself (9) count, but not that of the card (7).
  // The content has them as numbers, which are compared as strings.
  expect(await unread(signal => seeNoticesAbout('7', signal))).toBe(1)
  expect(await unread(signal => seeReply('9', signal))).toBe(0)
  expect(await unread(signal => seeNoticesAbout('8', signal))).toBe(0)
})

test('what was seen stays seen while the service does not know it yet', async () => {
  const unseen = () =>
    answer(CursorResults.create({ results: [MessageInfo.create({ id: '1', sendTime: 10 })] }))
  unseen()
  await countNotices()
  expect(unreadCount()).toBe(1)
  let letGo = () => {}
  // The request that reports the status stays open until `letGo`, so the service still sends the
  // old status below.
  asked.mockReturnValueOnce(new Promise(resolve => (letGo = () => resolve({} as never))))
  const marked = markNotices(notices().items, 1)
  unseen()
  await countNotices()
  // The page has the notice as unseen again, but the larger of its status and the remembered 1 is
  // used.
  expect(unreadCount()).toBe(0)
  letGo()
  await marked
})

test('a reminder tells of a challenge only while it waits for the learner', async () => {
  const planned = vi.spyOn(notifications, 'replaceAll').mockResolvedValue()
  const tell = (objectId: string, more: Partial<MessageInfo>) =>
    MessageInfo.create({
      objectId,
      kind: 1,
      sendTime: Date.now(),
      content: JSON.stringify({ type: 'challengeGame', message: `about ${objectId}` }),
      ...more,
    })
  const waiting = ['old', 'seen', 'new'].map(id => ChallengeCoupleInfo.create({ id }))
  const old = tell('old', { status: 1, sendTime: Date.now() - 7 * 3_600_000 })
  // Only "seen" remains: "ended" isn't among the waiting challenges, and "old", with the same
  // status, was sent seven hours ago.
  await remindOfChallenge([tell('ended', {}), old, tell('seen', { status: 1 })], waiting)
  expect(planned.mock.lastCall).toMatchObject([3, [{ title: 'about seen' }]])
  await remindOfChallenge([tell('ended', {}), old, tell('new', { status: 2 })], waiting)
  // Here status 2 excludes "new". The empty list is still handed over, since it replaces what was
  // planned before.
  expect(planned.mock.lastCall).toEqual([3, []])
})

test('friends are known without a network, a new one only when the service took it', async () => {
  const profile = (userId: string, userName: string) => Profile.create({ userId, userName })
  answer(UserSocial.create({ id: 'ann', friendIds: ['bob', 'zoe'] }))
  // The profiles arrive in another order than the ids. The list sorts them by name regardless of
  // case; otherwise the capital Z would come before the small b.
  answer([profile('zoe', 'Zoe'), profile('bob', 'bob')])
  await friends().loadMore()
  const names = () => friends().items.map(({ userName }) => userName)
  expect(names()).toEqual(['bob', 'Zoe'])
  vi.mocked(call).mockRejectedValueOnce(new Error('no answer'))
  await expect(addFriend(profile('eve', 'Eve'))).rejects.toThrow('no answer')
  await addFriend(profile('leo', 'Leo'))
  await addFriend(profile('leo', 'Leo'))
  expect(names()).toEqual(['bob', 'Leo', 'Zoe'])
  // Without the ids in memory and without an answer, they can only come from what the device has
  // stored. Leo was added twice but is there once, and Eve, whose request failed, isn't.
  currentUser().userSocial = undefined
  asked.mockRejectedValueOnce(new Error('no answer'))
  await loadFriends()
  expect(currentUser().userSocial?.friendIds).toEqual(['bob', 'zoe', 'leo'])
})

test('a new device that cannot ask for the friends does not say that there are none', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  asked.mockRejectedValueOnce(new Error('no answer'))
  // The failed request doesn't reject here; the list keeps the error in `failed`, which tells this
  // state from having no friends.
  await friends().loadMore()
  expect(friends().failed).toBeDefined()
  answer(UserSocial.create({ id: 'ann', friendIds: ['bob'] }))
  answer([Profile.create({ userId: 'bob', userName: 'Bob' })])
  await friends().reload()
  expect(friends().items).toHaveLength(1)
})

test('rows that are drawn together ask for their people together', async () => {
  answer([Profile.create({ userId: 'bob', userName: 'Bob' })])
  // The second "bob" shares the pending lookup of the first, so the one request names him once.
  // Whoever is missing in the response becomes undefined.
  const found = await Promise.all(['bob', 'nobody', 'bob'].map(personOf))
  expect(found.map(person => person?.userName)).toEqual(['Bob', undefined, 'Bob'])
  expect(asked.mock.calls).toMatchObject([['getFriendProfiles', { friendIds: ['bob', 'nobody'] }]])
})

test('an exam score is 0 before the first test, but unknown if it is hidden or out of reach', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(await scoreOf('ben')).toMatchObject({ score: 0 })
  // Scores aren't cached, so the same person can be asked for again and now gets the failure.
  asked.mockRejectedValueOnce(new Error('This belongs to somebody else'))
  expect(await scoreOf('ben')).toBeUndefined()
})
