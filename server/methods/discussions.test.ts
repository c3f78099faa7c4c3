/*
 * Runs the discussion and conversation methods through devices of learners and guests against a
 * test service, and looks at what each of them gets back. Most steps build on earlier ones: ids
 * returned by `write` become parents, and `bob.mark` holds the mark of his last reply until
 * another replaces it. Where a state would be slow or impossible to reach by calls, a test opens
 * the database itself and writes the rows.
 */
import { expect, test } from 'vitest'
import { newOwnId } from '../../shared/basics/own-ids'
import { newUuid } from '../../shared/basics/uuid'
import { newUserSetting } from '../../shared/learning/settings'
import { Card, Discussion, Topic } from '../../shared/records'
import { requestHeader } from '../../shared/wire/headers'
import { mostConversations } from '../../shared/wire/limits'
import { refusals } from '../../shared/wire/refusals'
import { writeRequest } from '../../shared/wire/wire'
import { openStore } from '../store/open-store'
import { appId, type Device } from '../testing/device'
import { useService } from '../testing/service'

const service = useService()
const { noticesOf } = service

let count = 0
/**
 * The counter keeps names apart, as in "ann-learner-1" and "bob-learner-2". The number depends on
 * the tests that ran before, so expectations match only the beginning or any digits.
 */
const learner = (name = 'learner') => service.learner(`${name}-learner-${++count}`)

/**
 * The `createdTime` of 1 is a dummy: `insert` stores a time of its own, as the first test checks.
 */
const draft = (device: Device, parentId: string, content: string, type = 2) =>
  Discussion.create({ appId, parentId, content, type, userId: device.userId, createdTime: 1 })

/**
 * Without a type, undefined is passed on and the default of `draft` applies.
 */
const write = (device: Device, parentId: string, content: string, type?: number) =>
  device.call('insert', { discussion: draft(device, parentId, content, type) }) as Promise<string>

/**
 * A time of 0 asks for the newest page, a negative one for what is older than it, and a positive
 * one for what is newer.
 */
const read = (device: Device, parentId: string, time = 0, limit = 10) =>
  device.call('getDiscussions', { time, limit, parentId })

/**
 * Compares the code alone, so the wording of a refusal can change without breaking tests.
 */
const refused = (reason: keyof typeof refusals) =>
  expect.objectContaining({ code: refusals[reason] })

test('comments come in pages of the newest first, with their likes and first replies', async () => {
  const [ann, bob] = [await learner('ann'), await learner('bob')]
  const guest = service.guest()
  const card = '4600000000000101'
  // Sent at once, so that only the service can tell their times apart.
  await Promise.all(Array.from({ length: 12 }, (_, index) => write(ann, card, `No. ${index}`)))
  const first = await read(guest, card)
  // The negated time of the last comment on the first page leads to the two that are left of the
  // twelve.
  const second = await read(guest, card, -first.at(-1)!.createdTime!)
  expect([first.length, second.length]).toEqual([10, 2])
  const times = [...first, ...second].map(({ createdTime }) => createdTime!)
  // The set drops equal times, so this holds only if all twelve differ and already come newest
  // first. Paging by time relies on both.
  expect(times).toEqual([...new Set(times)].sort((a, b) => b - a))
  expect(times[0]).toBeGreaterThan(Date.now() - 60_000)
  // Exactly two comments are newer than the third.
  expect(await read(guest, card, times[2])).toHaveLength(2)
  expect(await guest.call('getDiscussionsNumber', { parentId: card })).toBe(12)

  const { id } = second[1]!
  const replies = []
  // One after the other, unlike the comments above, because the order of the replies is checked
  // below.
  for (const text of ['a', 'b', 'c', 'd']) replies.push(await write(bob, id!, text, 0))
  const like = (device: Device, liked = id) =>
    device.call('like', { discussion: Discussion.create({ id: liked, userId: device.userId }) })
  // Bob likes, Ann joins after him, and Bob's second call takes his like back, which leaves Ann.
  expect(await like(bob)).toEqual([bob.userId])
  expect(await like(ann)).toEqual([bob.userId, ann.userId])
  expect(await like(bob)).toEqual([ann.userId])
  await like(ann, replies[1])
  const comment = await guest.call('getDiscussion', { id })
  // All four replies appear in `childIds`, but only the first three come with their content. An
  // array has to match in length too, so a fourth would fail here.
  expect(comment).toMatchObject({
    userName: expect.stringMatching(/^ann-/),
    childIds: replies,
    likeIds: [ann.userId],
    replies: [{ content: 'a' }, { content: 'b', likeIds: [ann.userId] }, { content: 'c' }],
  })
  // The fifth comment counts itself and the four newer ones, and four older ones are added. These
  // 9 are fewer than an ordinary page, so the result equals the first page.
  const around = { time: 0, cardId: card, commentId: first[4]!.id! }
  const found = await guest.call('getDiscussionsAround', around)
  expect(found.map(found => found.id)).toEqual(first.map(({ id }) => id))
  // A reply can't be replied to: card, comment and reply are all the levels there are.
  await expect(write(bob, replies[0]!, 'deeper')).rejects.toEqual(refused('impossible'))
})

test('a repeated request writes once; only authors and administrators delete', async () => {
  const [ann, bob, admin] = [await learner(), await learner(), await learner()]
  const card = '4600000000000102'
  const discussion = draft(ann, card, 'Hello')
  const request = { [requestHeader]: newUuid() }
  const id = await ann.call('insert', { discussion }, request)
  // The same header value marks this as the same request, so it gets the id of the first and
  // writes nothing. The page read below therefore has one comment.
  expect(await ann.call('insert', { discussion }, request)).toBe(id)
  const reply = await write(bob, id!, 'Hi', 0)
  expect(await read(bob, card)).toHaveLength(1)

  // A signed-in learner can't write under the id of somebody else. The guest below is refused for
  // another reason, having no account at all.
  const asBob = { ...discussion, userId: bob.userId }
  await expect(ann.call('insert', { discussion: asBob })).rejects.toEqual(refused('notAllowed'))
  const guest = service.guest()
  const asGuest = { ...discussion, userId: guest.userId }
  await expect(guest.call('insert', { discussion: asGuest })).rejects.toEqual(
    refused('needsAccount'),
  )
  await expect(write(ann, card, 'x'.repeat(10_001))).rejects.toEqual(refused('impossible'))
  await expect(bob.call('deleteDiscussion', { id: id! })).rejects.toEqual(refused('notAllowed'))

  const store = openStore(service.database())
  // Set directly in the database. The deletion below shows that the running service takes notice
  // of it, since this learner didn't write the comment.
  await store.run(`UPDATE Account SET permissions = '[1]' WHERE id = ?`, admin.userId)
  await store.close()
  await admin.call('deleteDiscussion', { id: id! })
  // Deleting what is already gone succeeds quietly, so a device may repeat it.
  await ann.call('deleteDiscussion', { id: id! })
  expect(await read(bob, card)).toEqual([])
  // Bob's reply went together with the comment above it.
  expect(await bob.call('getDiscussion', { id: reply })).toBeUndefined()
  await expect(write(bob, id!, 'Too late', 0)).rejects.toEqual(refused('impossible'))
  // The deletion by Ann above found nothing left to delete, so it takes a fresh comment to show
  // that authors can delete their own.
  const own = await write(ann, card, 'Once more')
  await ann.call('deleteDiscussion', { id: own })
  expect(await read(bob, card)).toEqual([])
})

test('a device that was away hears what came, changed and went since its last page', async () => {
  const [ann, bob] = [await learner(), await learner()]
  const card = '4600000000000104'
  const [gone, liked] = [await write(ann, card, 'gone'), await write(ann, card, 'liked')]
  const below = await write(bob, gone, 'below', 0)
  await read(bob, gone)
  // Must be kept before the next read, which replaces the mark of the device. Each talk needs the
  // mark that came with its own page.
  const belowSince = bob.mark
  await read(bob, card)
  const since = bob.mark
  const changes = (talk = card, mark = since) =>
    bob.call('getDiscussionChanges', { talk, since: mark })
  expect(await changes()).toEqual(new Map())

  await ann.call('deleteDiscussion', { id: gone })
  await ann.call('like', { discussion: Discussion.create({ id: liked, userId: ann.userId }) })
  const written = await write(ann, card, 'new')
  const found = await changes()
  expect(new Set(found.keys())).toEqual(new Set([gone, liked, written]))
  // A removed entry is a key with an undefined value. This line alone would also pass without the
  // key, which is why the set of keys is compared first.
  expect(found.get(gone)).toBeUndefined()
  expect(found.get(liked)).toMatchObject({ likeIds: [ann.userId] })
  expect(bob.mark).toBeGreaterThan(since)
  expect(await changes(card, bob.mark)).toEqual(new Map())
  // The reply that went with its comment is reported as removed in the talk of that comment.
  expect(await changes(gone, belowSince)).toEqual(new Map([[below, undefined]]))

  // One by one: a busy service refuses whoever would have to wait too long.
  for (let time = 0; time < 101; time++) await write(ann, card, 'many')
  // The device keeps the mark of the reply before: this one can't tell all.
  const before = bob.mark
  // The elements are evaluated in order, so the mark is read after the reply has arrived.
  expect([await changes(), bob.mark]).toEqual([new Map(), before])
})

test('the discussion of the app has no posts in it, and posts no discussion', async () => {
  const [ann, bob] = [await learner(), await learner()]
  // Question and posts have the same parent, the app, and only their type keeps them apart.
  await write(ann, appId, 'A question', 1)
  const post = await write(ann, appId, 'A post', 3)
  await write(bob, appId, 'Another', 3)
  const texts = (found: readonly Discussion[]) => found.map(({ content }) => content)
  expect(texts(await read(ann, appId))).toEqual(['A question'])
  expect(texts(await ann.call('getPosts', { time: 0, appId }))).toEqual(['Another', 'A post'])
  // Asks from 0, so everything counts as changed. Nothing is deleted in this test, hence no value
  // is undefined.
  const changed = async (talk: string) =>
    texts(
      [...(await ann.call('getDiscussionChanges', { talk, since: 0 })).values()].map(one => one!),
    )
  expect(await changed(appId)).toEqual(['A question'])
  // Sorted because the order of changes isn't part of what is tested.
  expect((await changed(`posts-${appId}`)).sort()).toEqual(['A post', 'Another'])
  const own = { time: 0, appId, userId: ann.userId }
  expect(texts(await bob.call('getPostsOfUser', own))).toEqual(['A post'])
  // This has the type of a post but a post as its parent, so it is read as a comment there and not
  // as a post of the app.
  await write(bob, post, 'Fine', 3)
  expect(texts(await read(ann, post))).toEqual(['Fine'])
})

test('two learners have one conversation, which nobody else reads', async () => {
  const [ann, bob, eve] = [await learner('ann'), await learner('bob'), await learner('eve')]
  const open = (device: Device, other: Device) =>
    device.call('getConversation', {
      userId: device.userId,
      userName: 'a name',
      otherId: other.userId,
      otherName: 'another',
    })
  // Both open it at the same moment and from opposite sides, and must still end up with the same
  // id.
  const [first, second] = await Promise.all([open(ann, bob), open(bob, ann)])
  const id = first!.id!
  expect(second!.id).toBe(id)
  // Nobody has written yet, so `activeTime` is 0 and the list leaves it out.
  expect(await ann.call('getConversations', { userId: ann.userId })).toEqual([])
  const message = await write(ann, id, 'Hello Bob', 0)
  expect(await read(bob, id)).toMatchObject([{ content: 'Hello Bob' }])
  const [shown] = await bob.call('getConversations', { userId: bob.userId })
  // The name comes from the account, not from the "a name" sent with the call.
  expect(shown?.members.get(ann.userId)).toMatch(/^ann-/)
  expect(shown?.activeTime).toBeGreaterThan(0)

  for (const device of [eve, service.guest()]) {
    await expect(read(device, id)).rejects.toEqual(refused('notAllowed'))
    // A single message is answered as if it didn't exist, while lists and changes are refused.
    expect(await device.call('getDiscussion', { id: message })).toBeUndefined()
    const posts = device.call('getPosts', { time: 0, appId: id })
    await expect(posts).rejects.toEqual(refused('notAllowed'))
    // Both names of a talk lead back to the same parent, so the prefix must not get round the
    // check of members.
    for (const talk of [id, `posts-${id}`]) {
      const changes = device.call('getDiscussionChanges', { talk, since: 0 })
      await expect(changes).rejects.toEqual(refused('notAllowed'))
    }
  }
  await expect(write(eve, id, 'Me too')).rejects.toEqual(refused('notAllowed'))
  // Replying to a message needs the same membership as writing into the conversation itself.
  await expect(write(eve, message, 'Me too')).rejects.toEqual(refused('notAllowed'))
  expect(await eve.call('getConversationById', { id })).toBeUndefined()
})

test('nobody leads the messages and comments of others to where they read them', async () => {
  const [ann, bob, eve] = [await learner('ann'), await learner('bob'), await learner('eve')]
  const names = { userName: '', otherName: '' }
  const between = { userId: ann.userId, otherId: bob.userId, ...names }
  const chat = (await ann.call('getConversation', between))!.id!
  const comment = await write(ann, '4600000000000102', 'Is it so?')
  // Eve's own comment, to which her cards below point as their origin.
  const originId = await write(eve, '4600000000000102', 'Tell me')
  const { userId } = eve
  const topic = Topic.create({ id: newOwnId(), parentId: '-100', appId, userId })
  // Cards may have ids that were given out before a restore from a backup.
  const cards = [chat, comment].map(id => Card.create({ id, parentId: topic.id, userId, originId }))
  // The topic goes first, since the cards name it as their parent.
  await eve.call('updateObjects', { records: [topic] })
  // These cards carry the ids of a conversation and of a comment by others. If writing there
  // followed `originId`, the entries would land under Eve's comment, where she could read them.
  await eve.call('updateObjects', { records: cards })
  await write(ann, chat, 'Our secret', 0)
  await write(bob, comment, 'Yes', 0)
  // Nothing arrived at the origin, and the next two lines find both entries where they were
  // written.
  expect(await read(eve, originId)).toEqual([])
  expect(await read(bob, chat)).toMatchObject([{ content: 'Our secret' }])
  expect(await read(ann, comment)).toMatchObject([{ content: 'Yes' }])
})

test('conversations come in parts, which nobody else can ask for', async () => {
  const [ann, eve] = [await learner('ann'), await learner('eve')]
  const store = openStore(service.database())
  // Enough for two full parts, a third of five, and an empty one that ends the loop.
  const ids = await store.newIds(2 * mostConversations + 5)
  // Seven conversations share each time: indexes 0 to 6 get 1, index 7 gets 2. Parts may therefore
  // end in the middle of equal times, where only the id tells what comes next. Counting starts at
  // 1 because 0 would hide them.
  const conversations = ids.map((id, index) => [id, id, 1 + Math.floor(index / 7)])
  const members = ids.map(id => [id, ann.userId])
  await store.write(async () => {
    await store.runAll('INSERT INTO Conversation VALUES(?, ?, ?)', conversations)
    await store.runAll('INSERT INTO ConversationMember VALUES(?, ?)', members)
  })
  await store.close()
  const { userId } = ann
  const parts = [await ann.call('getConversations', { userId })]
  while (parts.at(-1)!.length) {
    const { activeTime: time, id } = parts.at(-1)!.at(-1)!
    parts.push(await ann.call('getOlderConversations', { userId, time, id: id! }))
  }
  expect(parts.map(part => part.length)).toEqual([mostConversations, mostConversations, 5, 0])
  // Later ids have later or equal times, so the whole list is the reverse, with none missing or
  // doubled.
  expect(parts.flat().map(({ id }) => id)).toEqual(ids.toReversed())
  // Eve is signed in but asks with Ann's id.
  const others = eve.call('getOlderConversations', { userId, time: 9, id: ids[0]! })
  await expect(others).rejects.toEqual(refused('notAllowed'))
})

test('those who wrote before hear of it in their language, and too much at once is slowed', async () => {
  const [ann, bob, eve] = [await learner('ann'), await learner('bob'), await learner('eve')]
  const setting = { ...newUserSetting(ann.userId, false), nativeLangId: 21, lastUpdate: Date.now() }
  // Has to be stored before Bob writes, since the notice to Ann is phrased in her language, here
  // the French "vient de".
  await ann.call('updateUserSetting', { records: [setting] })
  const card = '4600000000000103'
  const first = await write(ann, card, 'Why?')
  const second = await write(bob, card, 'Because')
  // Ann wrote before Bob did, so his comment is news for her alone.
  expect(await noticesOf(bob)).toEqual([])
  const [notice] = await noticesOf(ann)
  expect(notice).toMatchObject({ senderId: bob.userId, kind: 2 })
  // The ids are numbers here. These stay below 2 to the power of 53, so converting them loses
  // nothing.
  expect(notice?.content).toMatchObject({
    type: '2',
    message: expect.stringMatching(/^bob-learner-\d+ vient de /),
    COMMENT_CARD_ID: Number(card),
    COMMENT_ID: Number(second),
  })
  // For a reply, `COMMENT_ID` is the comment answered and `REPLY_ID` the new entry. Bob, who only
  // commented on the same card, hears nothing.
  const reply = await write(eve, first, 'Yes, why?', 0)
  expect((await noticesOf(ann))[0]).toMatchObject({
    kind: 3,
    content: { COMMENT_CARD_ID: Number(card), COMMENT_ID: Number(first), REPLY_ID: Number(reply) },
  })
  expect(await noticesOf(bob)).toEqual([])
  expect(await noticesOf(eve)).toEqual([])

  const store = openStore(service.database())
  const forgottenAt = Date.now() + 900_000
  // The name must be the one under which `insert` counts. A time 900,000 ms ahead, a quarter of an
  // hour, makes the account count as too busy without hundreds of writes.
  await store.put('Attempt', { name: `writing of ${eve.userId}`, forgottenAt }, 'name')
  await store.close()
  const discussion = draft(eve, card, 'Again')
  // Posted directly because the HTTP status itself is checked.
  expect((await eve.post(writeRequest('/', 'insert', { discussion }))).status).toBe(503)
})
