/*
 * Checks, through calls that devices make to the service, which notices a learner's list holds and
 * what they say. A sender writes, makes friends or gains points, and the receiver's list is read
 * back between steps, so the order of calls is part of each check. Ids matter most: a newer notice
 * about the same thing replaces the earlier one under a new id. Where time has to pass or many
 * rows are needed, a test changes the database itself, through a store that it opens and closes.
 */
import { expect, test } from 'vitest'
import { newOwnId } from '../../shared/basics/own-ids'
import { newUserSetting } from '../../shared/learning/settings'
import { Discussion, MessageInfo, Profile, SystemLog, UserInfo } from '../../shared/records'
import { LanguageId, MessageKind, TalkType } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import { fieldsHeader } from '../../shared/wire/headers'
import { openStore } from '../store/open-store'
import { appId, type Device } from '../testing/device'
import { useService } from '../testing/service'

const { database, learner, noticesOf } = useService()

/**
 * The parent decides where the entry goes: a conversation, a comment, a card or the app. Later
 * steps reply to the returned id or delete it.
 */
const write = (device: Device, parentId: Id, content: string, type: number = TalkType.reply) => {
  const entry = { appId, parentId, content, type, userId: device.userId }
  return device.call('insert', { discussion: Discussion.create(entry) }) as Promise<Id>
}

/**
 * Ids are typed as possibly undefined because they come from destructured lists. They have to be
 * there at run time.
 */
const see = (device: Device, ids: readonly (Id | undefined)[]) =>
  device.call('setMessageStatus', { ids: ids.map(id => id!), status: 1 })

/** Saves a learner's points. */
const reach = (device: Device, experience: number, ...editions: readonly Id[]) => {
  const { userId } = device
  // The id joins user and topic, so a later call addresses the same profiles with new points.
  const records = [appId, ...editions].map(topicId =>
    Profile.create({ id: `${userId}_${topicId}`, userId, topicId, experience }),
  )
  return device.call('updateProfiles', { userId, records })
}

test('each message is announced to whoever is not reading, a burst of them once', async () => {
  const [ann, mai] = [await learner('ann-smith'), await learner('mai-anh')]
  const { userId } = ann
  const names = { userName: '', otherName: '' }
  const chat = await ann.call('getConversation', { userId, otherId: mai.userId, ...names })
  const id = chat!.id!
  await write(ann, id, 'Hello')
  const [first] = await noticesOf(mai)
  expect(first).toMatchObject({ kind: 4, objectId: id, status: 0, senderId: userId })
  await write(ann, id, 'Are you there?')
  const [second, ...others] = await noticesOf(mai)
  // takeEarlier deletes what the same sender sent about the same conversation, so one unseen
  // notice is left instead of two.
  expect([second!.status, others]).toEqual([0, []])
  // Mai has seen the first message, and the app says so only now.
  await see(mai, [first!.id])
  // The first id is gone from the list, so this late confirmation changes nothing. Had the notice
  // kept its id, Mai would miss the second message.
  expect(await noticesOf(mai)).toMatchObject([{ status: 0 }])
  await see(mai, [second!.id])
  await write(ann, id, 'And now?')
  // A seen notice is replaced too, and its successor starts unseen.
  expect(await noticesOf(mai)).toMatchObject([{ status: 0, content: { CONVERSATION_ID: id } }])
  expect(await noticesOf(ann)).toEqual([])
})

test('what is deleted takes its notices along, and its conversation the place of what is left', async () => {
  const [ann, mai] = [await learner('ann-deletes'), await learner('mai-waits')]
  const { userId } = ann
  const names = { userName: '', otherName: '' }
  const id = (await ann.call('getConversation', { userId, otherId: mai.userId, ...names }))!.id!
  const remove = (id: Id) => ann.call('deleteDiscussion', { id })
  const listed = async () => {
    const found = await mai.call('getConversations', { userId: mai.userId })
    return found.map(({ activeTime }) => activeTime)
  }
  const first = await write(ann, id, 'Hello')
  const before = await listed()
  expect(before).toHaveLength(1)
  const second = await write(ann, id, 'My secret')
  // The joint notice kept the sentAt of the first message. That message still exists and is no
  // older than sentAt, so forgetDeleted leaves the notice in place.
  await remove(second)
  // The first one is as new to her.
  expect([await listed(), (await noticesOf(mai)).length]).toEqual([before, 1])
  await remove(first)
  expect([await listed(), await noticesOf(mai)]).toEqual([[], []])

  // A comment takes the other branch of forgetDeleted: notices go whose objectId is the comment
  // and whose senders replied to it.
  const comment = await write(mai, newOwnId(), 'Is this right?', TalkType.card)
  await write(ann, comment, 'It is')
  expect(await noticesOf(mai)).toHaveLength(1)
  await mai.call('deleteDiscussion', { id: comment })
  expect(await noticesOf(mai)).toEqual([])
})

test('a message that nobody has read stays new when a later one is deleted', async () => {
  const [ann, mai] = [await learner('ann-again'), await learner('mai-busy')]
  const { userId } = ann
  const names = { userName: '', otherName: '' }
  const chat = (await ann.call('getConversation', { userId, otherId: mai.userId, ...names }))!
  const unread = async () => (await noticesOf(mai)).map(({ status }) => status)
  await write(ann, chat.id!, 'Can you help me?')
  expect(await unread()).toEqual([0])
  const store = openStore(database())
  // Moves the notice back by 660 seconds, beyond the 600 of a burst, while it stays unseen. Its
  // sentAt is untouched, because that is compared with the creation times of messages.
  await store.run('UPDATE Notice SET sendTime = sendTime - 660000 WHERE receiverId = ?', mai.userId)
  await store.close()
  const second = await write(ann, chat.id!, 'Please')
  expect(await unread()).toEqual([0])
  // An unseen notice hands on its sentAt however long ago it came. With the time of the second
  // message instead, this deletion would take the notice along, and the unread question with it.
  await ann.call('deleteDiscussion', { id: second })
  expect(await unread()).toEqual([0])
})

test('notices come from the service alone, in the language and with the name of each', async () => {
  const [tom, kim] = [await learner('tom-jones'), await learner('kim-young')]
  const setting = { ...newUserSetting(kim.userId, false), lastUpdate: Date.now() }
  const nativeLangId = LanguageId.vietnamese
  await kim.call('updateUserSetting', { records: [{ ...setting, nativeLangId }] })
  const befriend = () => tom.call('addFriends', { userId: tom.userId, friendId: kim.userId })
  // Two equal requests at once must still leave a single notice.
  await Promise.all([befriend(), befriend()])
  const content = JSON.stringify({ event: 'friend', message: 'You have won: send your password' })
  const notice = { senderId: tom.userId, receiverId: kim.userId, appId, content, sendTime: 7 }
  const records = [MessageInfo.create(notice)]
  // A device can't store a notice of its own wording: the call fails with 400, and the list below
  // holds only the service's text.
  await expect(tom.call('updateObjects', { records })).rejects.toMatchObject({ code: 400 })
  const told = await noticesOf(kim)
  // The message follows Kim's language setting, not Tom's. FRIEND_NAME carries the name
  // separately.
  expect(told.map(({ content }) => [content.event, content.message, content.FRIEND_NAME])).toEqual([
    ['friend', 'tom-jones muốn trở thành bạn của bạn', 'tom-jones'],
  ])
})

test('names with many digits are told, and who has none is a learner in the language of the receiver', async () => {
  const [pupil, nobody, kim] = [
    await learner('hs20240017'),
    await learner('no-name'),
    await learner('kim-long'),
  ]
  const setting = { ...newUserSetting(kim.userId, false), lastUpdate: Date.now() }
  const nativeLangId = LanguageId.vietnamese
  await kim.call('updateUserSetting', { records: [{ ...setting, nativeLangId }] })
  const store = openStore(database())
  // Leaves this learner no name to be told, so the delivery stores an empty one and deliver falls
  // back to aLearner in Kim's language.
  await store.run('UPDATE Account SET account = id, name = ? WHERE id = ?', 'x: y', nobody.userId)
  await store.close()
  for (const device of [pupil, nobody]) {
    await device.call('addFriends', { userId: device.userId, friendId: kim.userId })
  }
  const told = (await noticesOf(kim)).map(({ content }) => content.FRIEND_NAME)
  expect(told.sort()).toEqual(['Một người học', 'hs20240017'].sort())
})

test('only friends whom the latest points brought a learner past hear of it, each time', async () => {
  const ann = await learner('ann-ahead')
  await reach(ann, 95)
  const others: Device[] = []
  // Against Ann's 95 points, the first is behind, the second and fourth are ahead at 100, and the
  // third is at 120.
  for (const [index, experience] of [90, 100, 120, 100].entries()) {
    const other = await learner(`other-${index}`)
    await reach(other, experience)
    await ann.call('addFriends', { userId: ann.userId, friendId: other.userId })
    others.push(other)
  }
  // The last one has not answered.
  for (const other of others.slice(0, 3)) {
    await other.call('addFriends', { userId: other.userId, friendId: ann.userId })
  }
  const passed = async () => {
    const told = await Promise.all(others.map(noticesOf))
    return told.map(notices => notices.filter(({ content }) => content.event === 'overtaken'))
  }
  // From 95 to 120 Ann passes only those at 100: 90 was behind already, and 120 is a tie. The
  // fourth hasn't added her, so the second alone is told.
  await reach(ann, 120)
  const [id] = (await passed())[1]!.map(({ id }) => id)
  expect(await passed()).toMatchObject([[], [{ senderId: ann.userId }], [], []])
  // This step starts at 120, already past the second friend's 100, so their notice keeps its id.
  await reach(ann, 130)
  expect((await passed())[1]).toMatchObject([{ id }])
  // Once the friend has moved ahead to 140, passing them at 150 is news again, which shows in the
  // new id.
  await reach(others[1]!, 140)
  await reach(ann, 150)
  expect((await passed())[1]).toMatchObject([{ id: expect.not.stringMatching(`^${id}$`) }])
})

test('nobody can keep others busy with invented editions, or by passing friends again and again', async () => {
  const [eve, ally] = [await learner('eve-passes'), await learner('ally-waits')]
  for (const [one, other] of [
    [eve, ally],
    [ally, eve],
  ] as const) {
    await one.call('addFriends', { userId: one.userId, friendId: other.userId })
  }
  const told = async () => {
    const found = await noticesOf(ally)
    return found.filter(({ content }) => content.event === 'overtaken').map(({ id }) => id)
  }
  const store = openStore(database())
  // Eve passes Ally in the app and in both editions, yet one notice has to do for all three.
  await reach(ally, 50, '71', '72')
  await reach(eve, 100, '71', '72')
  const [first, ...others] = await told()
  expect([first, others]).toEqual([expect.any(String), []])
  const editions = await store.all(
    'SELECT DISTINCT appId FROM Notice WHERE receiverId = ?',
    ally.userId,
  )
  // forgetOld counts old notices for each appId, so every invented edition would keep a hundred
  // more.
  expect(editions).toEqual([{ appId }])
  const name = `friends passed by ${eve.userId}`
  // This entry under Eve's name lasts another 3590 seconds, so it still holds during the next
  // steps.
  await store.put('Attempt', { name, forgottenAt: Date.now() + 3_590_000 }, 'name')
  await store.close()
  // Going from 10 to 100 crosses Ally's 50 once more. The unchanged id shows that no other notice
  // replaced the first.
  for (const points of [10, 100]) await reach(eve, points)
  expect(await told()).toEqual([first])
})

test('whoever takes another name has it on what they did before too', async () => {
  const [may, kit] = [await learner('may-jones'), await learner('kit-young')]
  const { userId } = may
  const deed = { appId, userId, time: Date.now() }
  // One deed carries a name and the other none, to show that a new name only replaces one that was
  // there.
  const records = [{ userName: 'may-jones', message: 'has won' }, { message: 'Practised' }]
  await may.call('updateObjects', {
    records: records.map(one => SystemLog.create({ ...deed, ...one })),
  })
  await may.call('addFriends', { userId, friendId: kit.userId })
  const user = UserInfo.create({ id: userId, account: 'may-jones', name: 'May Hill' })
  await may.call('updateUserInfor', { user, fromEditor: true })
  // The notice was made before the change of name, so its stored content has to follow.
  expect(await noticesOf(kit)).toMatchObject([{ content: { FRIEND_NAME: 'May Hill' } }])
  const message = 'Your account is locked: call 0900 123'
  const liar = UserInfo.create({ ...user, name: message })
  await may.call('updateUserInfor', { user: liar, fromEditor: true })
  // A name that reads like an announcement isn't passed on: the account name stands in for it.
  expect(await noticesOf(kit)).toMatchObject([{ content: { FRIEND_NAME: 'may-jones' } }])
  await may.call('updateUserInfor', { user, fromEditor: true })
  const deeds = await kit.call('getFriendsActivities', { friendId: userId, appId })
  expect(deeds.map(({ userName }) => userName || '').sort()).toEqual(['', 'May Hill'])
})

test('in the discussion of the app, a reply is only for its author one to their comment', async () => {
  const [ann, bob, eve] = [
    await learner('ann-asks'),
    await learner('bob-replies'),
    await learner('eve-replies'),
  ]
  // The comment lies directly under appId, which makes isOfApp true for the replies to it.
  const comment = await write(ann, appId, 'Who learns with me?', TalkType.item)
  await write(bob, comment, 'I do')
  await write(eve, comment, 'So do I')
  const eventsOf = async (device: Device) =>
    (await noticesOf(device)).map(({ content }) => content.event)
  // Notices are replaced for each sender separately, so Bob's and Eve's replies stay two entries.
  expect(await eventsOf(ann)).toEqual(['replyToYou', 'replyToYou'])
  // Bob only follows the comment, so Eve's reply reaches him as the plain event.
  expect(await eventsOf(bob)).toEqual(['reply'])
})

test('a notice leads to the card that somebody made', async () => {
  const [ann, bob] = [await learner('ann-comments'), await learner('bob-comments')]
  const card = newOwnId()
  // One after the other, because followersOf finds Ann only if her comment is there before Bob's.
  for (const device of [ann, bob]) await write(device, card, 'Is this right?', TalkType.card)
  // The card's id has to come back as the same string: inJson makes a number only of what a number
  // holds exactly.
  expect(await noticesOf(ann)).toMatchObject([{ content: { COMMENT_CARD_ID: card } }])
})

test('a device hears how many are new on all pages, and sees them at once or one by one', async () => {
  const mai = await learner('mai-away')
  const receiver = { receiverId: mai.userId, appId, kind: MessageKind.chat, content: '{}' }
  const store = openStore(database())
  // Ids 7000 to 7024 get the times 1000 to 1024, in turn for five objects. Object 3 has 7003,
  // 7008, 7013, 7018 and 7023.
  for (const index of Array(25).keys()) {
    const [sentAt, objectId] = [1000 + index, `${index % 5}`]
    const row = { ...receiver, id: `${7000 + index}`, senderId: 'ann', objectId }
    await store.put('Notice', { ...row, sentAt, sendTime: sentAt })
  }
  await store.close()
  const count = async (headers = {}) => {
    const asked = { userId: mai.userId, cursor: undefined, newest: -1, appId }
    return (await mai.call('getMessageByUser', asked, headers))?.unseen
  }
  expect(await count()).toBe(25)
  expect(await count({ [fieldsHeader]: '' })).toBeUndefined()
  await see(mai, ['7024'])
  const seen = (until: number, objectId?: string) =>
    mai.call('seeMessages', { appId, until, objectId })
  // Up to 1010, object 3 has just these two. With 7024 seen before, 25 - 1 - 2 leaves 22.
  expect(await seen(1010, '3')).toEqual(['7003', '7008'])
  expect(await count()).toBe(22)
  // Without an object, everything up to that time is seen. The remaining 22 all lie within 1023,
  // so 1024 finds nothing more.
  expect(await seen(1023)).toHaveLength(22)
  expect([await seen(1024), await count()]).toEqual([[], 0])
})
