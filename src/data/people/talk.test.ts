/*
 * Runs the app's discussions against a server started for these tests, with databases in memory.
 * Ann acts through the app's own code, while Bob calls the service directly from a second device,
 * which also shows what was really stored. The fetch handed to `connect` disturbs Ann's requests
 * as a few shared variables say, so a test has to put these back before the next one. Calling
 * `beginSession` again stands for reopening the app: objects in memory are replaced, and the
 * databases remain. Server and databases last for the whole run, so entries under a parent id that
 * two tests use are still there in the later one.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startServer } from '../../../server/http/server'
import { appId, Device } from '../../../server/testing/device'
import { Discussion, KeptText, type MessageInfo, UserInfo } from '../../../shared/records'
import { MessageKind, TalkType } from '../../../shared/records/codes'
import { refusals } from '../../../shared/wire/refusals'
import { beginAsGuest, beginSession } from '../../core/session'
import { connect } from '../../remote'
import { openMemoryDatabases } from '../../storage/memory'
import { databases, useDatabases } from '../sync/databases'
import { watchCommentCount } from './comment-counts'
import { sendUnsent, talkAbout } from './talk'
import { hasUnsent, keepDraft, keptDraft, moveDrafts } from './unsent'

let server: Awaited<ReturnType<typeof startServer>>
let ann: Device
let bob: Device
const over = new AbortController()
/** The number of responses to lose: the service carries out the request, but its response never arrives. */
let answersLost = 0
let connectionLost = false
/** Requests to this method wait, or fail if there is nothing to wait for. */
let blocked: { method: string; until?: Promise<void> } | undefined
/**
 * A function, since `ann` is only set once `beforeAll` has run.
 */
const user = () => UserInfo.create({ id: ann.userId, account: 'ann-smith', loggedIn: true })

beforeAll(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Port 0 lets the system choose a free port, which is why the address is taken from the server
  // afterwards.
  server = await startServer({ port: 0, database: ':memory:', appFolder: '/nowhere' })
  const [first, second] = [new Device(server.address), new Device(server.address)]
  ann = first
  bob = second
  await ann.signUp('ann-smith')
  await bob.signUp('bob-brown')
  useDatabases(await openMemoryDatabases())
  beginSession(user())
  connect({
    base: `${server.address}/`,
    session: ann.session,
    async fetch(address, request) {
      if (connectionLost) throw new TypeError('Failed to fetch')
      // The method's name stands between bars in the request body. The bars keep a name from
      // matching as part of a longer one.
      if (blocked && String(request.body).includes(`|${blocked.method}|`)) {
        if (!blocked.until) throw new TypeError('Failed to fetch')
        // This wait comes before the request is passed on, so the service knows nothing of it yet.
        await blocked.until
      }
      const response = await fetch(address, request)
      // The check follows the real request: the service has already carried out the insert when
      // its response is dropped. Other methods aren't affected.
      if (!String(request.body).includes('|insert|') || answersLost <= 0) return response
      answersLost--
      throw new TypeError('Failed to fetch')
    },
  })
})
afterAll(async () => {
  // Whatever still follows a discussion stops first, since an open live connection could hold up
  // the closing of the server.
  over.abort()
  await server.close()
})

/**
 * By default, `vi.waitFor` gives up after one second, which may be too short for a repeated
 * request or a live message.
 */
const slowly = { timeout: 20_000 }

/**
 * Writes past the app, so Ann's side only learns of it from the service. Resolves to the id of the
 * new entry.
 */
const writeAsBob = (parentId: string, content: string, type = 2) =>
  bob.call('insert', {
    discussion: Discussion.create({ appId, parentId, content, type, userId: bob.userId }),
  })

test('what is written shows at once, and sending it again writes nothing twice', async () => {
  const about = { parentId: '4600000000000201', type: TalkType.card }
  const talk = talkAbout(about)
  const shown = () => talk.entries.items.map(({ content, state }) => [content, state])
  await talk.entries.loadMore()
  connectionLost = true
  // Neither call is awaited before the check below, so `write` has to add its entry before it
  // first waits for anything.
  const sent = [talk.write('one'), talk.write('two')]
  expect(shown()).toEqual([
    ['two', 'sending'],
    ['one', 'sending'],
  ])
  for (const one of sent) await expect(one).rejects.toMatchObject({ problem: 'network' })
  expect(shown()).toEqual([
    ['two', 'failed'],
    ['one', 'failed'],
  ])
  // Writing the text of a failed entry again takes up that entry instead of adding a third.
  await expect(talk.write('one')).rejects.toMatchObject({ problem: 'network' })
  expect(talk.entries.items).toHaveLength(2)
  connectionLost = false
  answersLost = 2
  await expect(talk.write('one')).rejects.toMatchObject({ problem: 'network' })
  talk.draft = 'three'

  // The app is closed and opened again. The service has stored "one", but its response was lost.
  beginSession(user())
  const later = talkAbout(about)
  // Within one session, the same subject yields the same object, as the last line of this test
  // checks. A new session makes a new one, which has to get the draft from the database.
  expect(later).not.toBe(talk)
  await later.recallDraft()
  expect(later.draft).toBe('three')
  // Two runs at once must not send the same entry twice.
  await Promise.all([sendUnsent(), sendUnsent()])
  await later.entries.catchUp()
  const found = await bob.call('getDiscussions', { time: 0, limit: 10, parentId: about.parentId })
  // The latest comes first. "one" was sent again after its response was lost, yet the service has
  // it once.
  expect(found.map(({ content }) => content)).toEqual(['two', 'one'])
  expect(later.entries.items).toEqual(found)
  // Nothing may be left among the texts kept for sending, or a later start would find it again.
  expect(await databases().learner.store(KeptText).load("id LIKE 'letter%'")).toEqual([])
  expect(talkAbout(about)).toBe(later)
})

test('an entry that is being sent shows once, also if the service tells of it before the reply arrives', async () => {
  const about = { parentId: '4600000000000211', type: TalkType.card }
  const talk = talkAbout(about)
  await talk.entries.loadMore()
  let arrive = () => {}
  const arrival = new Promise<void>(resolve => {
    arrive = resolve
  })
  // The original is kept, since the replacement below has to call it without calling itself.
  const request = globalThis.fetch
  const sending = vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, options) => {
    const response = await request(address, options)
    // Unlike `blocked`, this holds back the response: the entry is stored and visible to others
    // while `write` still waits.
    if (String(options?.body).includes('|insert|')) await arrival
    return response
  })
  const counts: number[] = []
  // The length is recorded at each change, since an entry shown twice for a moment would be missed
  // by a check at the end.
  talk.entries.onChange(() => counts.push(talk.entries.items.length), over.signal)
  const sent = talk.write('one')
  const stored = () => bob.call('getDiscussions', { time: 0, limit: 10, parentId: about.parentId })
  await vi.waitFor(async () => expect(await stored()).toHaveLength(1), slowly)
  const caughtUp = talk.entries.catchUp()
  // Catching up may itself wait for the write, whose reply is still held back. So it gets 300 ms
  // at most; awaiting it here could block the test forever.
  await Promise.race([caughtUp, new Promise(resolve => setTimeout(resolve, 300))])
  arrive()
  await Promise.all([sent, caughtUp])
  sending.mockRestore()
  expect(Math.max(...counts)).toBe(1)
})

test('entries stand as the service has them, and unsent ones below as they were written, whatever the clock says', async () => {
  const about = { parentId: '4600000000000210', type: TalkType.card }
  // The default is evaluated at each call, so after a new session the texts come from the new
  // object.
  const texts = (talk = talkAbout(about)) => talk.entries.items.map(({ content }) => content)
  answersLost = 2
  await expect(talkAbout(about).write('one')).rejects.toMatchObject({ problem: 'network' })
  await writeAsBob(about.parentId, 'from Bob')

  // The app is opened again, and only hears that the entry is there.
  beginSession(user())
  // Asking for changes fails, so the response to the repeated insert is the only source for the
  // entry. Bob's entry is therefore missing below, while "one" must have the time that the service
  // gave it.
  blocked = { method: 'getDiscussionChanges' }
  await sendUnsent()
  const found = await bob.call('getDiscussions', { time: 0, limit: 10, parentId: about.parentId })
  expect(found.map(({ content }) => content)).toEqual(['from Bob', 'one'])
  expect(talkAbout(about).entries.items).toMatchObject([{ createdTime: found[1]!.createdTime }])
  blocked = undefined
  await talkAbout(about).entries.reload()

  connectionLost = true
  const now = Date.now()
  const clock = vi.spyOn(Date, 'now')
  for (const [hours, content] of ['two', 'three', 'four'].entries()) {
    // The clock goes back an hour for each entry: "two" is written now, "three" an hour ago and
    // "four" two hours ago. Sorted by the clock, they would stand in reverse.
    clock.mockReturnValue(now - hours * 3_600_000)
    await expect(talkAbout(about).write(content)).rejects.toMatchObject({ problem: 'network' })
  }
  clock.mockRestore()
  const all = ['four', 'three', 'two', 'from Bob', 'one']
  expect(texts()).toEqual(all)
  connectionLost = false
  beginSession(user())
  await sendUnsent()
  await talkAbout(about).entries.reload()
  // Sending keeps the order of writing, so nothing moves when the service's entries replace the
  // unsent ones.
  expect(texts()).toEqual(all)
})

test('whoever was away and answers at once misses nothing', async () => {
  const parentId = '4600000000000204'
  const gone = await writeAsBob(parentId, 'gone')
  const talk = talkAbout({ parentId, type: TalkType.card })
  await talk.entries.loadMore()
  // Fourteen are more than the ten entries with which a discussion opens, so the latest ones alone
  // would leave a gap.
  for (let index = 0; index < 14; index++) await writeAsBob(parentId, `${index}`)
  await bob.call('deleteDiscussion', { id: gone! })
  // Ann's own entry is newer than what she missed. Its arrival must not make the list believe that
  // it is up to date.
  await talk.write('Here again')
  await talk.entries.catchUp()
  const texts = talk.entries.items.map(({ content }) => content)
  expect(texts).toEqual([
    'Here again',
    ...Array.from({ length: 14 }, (_, index) => `${13 - index}`),
  ])
})

test('a slow like leaves the replies that came meanwhile, and a failed one is taken back', async () => {
  const parentId = '4600000000000206'
  const id = (await writeAsBob(parentId, 'Hello'))!
  const talk = talkAbout({ parentId, type: TalkType.card })
  await talk.entries.loadMore()
  const comment = () => talk.entries.items[0]!
  let letGo = () => {}
  blocked = { method: 'like', until: new Promise(resolve => (letGo = resolve)) }
  const liked = talk.like(comment())
  // The like shows before the service has received the request.
  expect(comment().likeIds).toEqual([ann.userId])
  await writeAsBob(id, 'Hi', TalkType.reply)
  await talk.entries.catchUp()
  letGo()
  await liked
  // The like began before the reply was there, so its outcome must not put the older state of the
  // comment back.
  expect(comment()).toMatchObject({ likeIds: [ann.userId], replies: [{ content: 'Hi' }] })
  blocked = { method: 'like' }
  // Ann already likes the comment here, so undoing the failed request has to leave her like and
  // the reply in place.
  await expect(talk.like(comment())).rejects.toMatchObject({ problem: 'network' })
  expect(comment()).toMatchObject({ likeIds: [ann.userId], replies: [{ content: 'Hi' }] })
  blocked = undefined
})

test('what was not sent goes out by itself, although nothing else seemed to be wrong', async () => {
  const parentId = '4600000000000207'
  const talk = talkAbout({ parentId, type: TalkType.card })
  await talk.entries.loadMore()
  blocked = { method: 'insert' }
  await expect(talk.write('Is it there?')).rejects.toMatchObject({ problem: 'network' })
  blocked = undefined
  // Nothing here triggers the sending; the app has to try again by itself. An entry without a
  // state is neither being sent nor failed.
  await vi.waitFor(() => expect(talk.entries.items[0]?.state).toBeUndefined(), slowly)
})

test('what can never be taken holds up nothing else', async () => {
  const comment = (await writeAsBob('4600000000000205', 'Soon gone'))!
  const talk = talkAbout({ parentId: comment, type: TalkType.reply })
  // The comment goes before the replies are written, so the service refuses them for good, unlike
  // after a network failure.
  await bob.call('deleteDiscussion', { id: comment })
  const sent = [talk.write('To nobody'), talk.write('Nor this')]
  for (const one of sent) await expect(one).rejects.toMatchObject({ code: refusals.impossible })
  // Refused entries no longer count as unsent, although they remain in the list, even after
  // reopening, until the learner removes them.
  expect(await hasUnsent(ann.userId)).toBe(false)

  beginSession(user())
  await sendUnsent()
  const later = talkAbout(talk.subject)
  expect(later.entries.items.map(({ state }) => state)).toEqual(['failed', 'failed'])
  for (const entry of later.entries.items) await later.remove(entry)
  expect(later.entries.items).toEqual([])
})

test('what is deleted before it was sent arrives nowhere, also if only the reply was lost', async () => {
  const parentId = '4600000000000209'
  const there = async () =>
    (await bob.call('getDiscussions', { time: 0, limit: 10, parentId })).map(each => each.content)
  const talk = talkAbout({ parentId, type: TalkType.card })
  await talk.entries.loadMore()
  const shown = (content: string) => talk.entries.items.find(each => each.content === content)!

  // While an earlier one is being sent.
  let letGo = () => {}
  // The first insert is held before it reaches the service, and the others have to wait behind it.
  blocked = { method: 'insert', until: new Promise(resolve => (letGo = resolve)) }
  const sent = [talk.write('one'), talk.write('two'), talk.write('three')]
  // "two" hasn't been sent yet, while the request for "one" is already under way. Both have to
  // disappear, which for "one" may take a deletion at the service.
  await talk.remove(shown('two'))
  await talk.remove(shown('one'))
  letGo()
  blocked = undefined
  // Writes whose entry was removed meanwhile must resolve too, not reject or hang.
  await Promise.all(sent)
  await vi.waitFor(async () => expect(await there()).toEqual(['three']), slowly)
  await vi.waitFor(() => expect(talk.entries.items).toMatchObject([{ content: 'three' }]))

  // The service has it, but the learner can't know, and is offline when deleting it.
  answersLost = 2
  await expect(talk.write('four')).rejects.toMatchObject({ problem: 'network' })
  expect(await there()).toEqual(['four', 'three'])
  connectionLost = true
  // Removing succeeds without a connection. The deletion has to survive the new session and reach
  // the service with `sendUnsent`.
  await talk.remove(shown('four'))
  beginSession(user())
  connectionLost = false
  await sendUnsent()
  await vi.waitFor(async () => expect(await there()).toEqual(['three']), slowly)
  expect(await databases().learner.store(KeptText).load("id LIKE 'letter%'")).toEqual([])
})

test('a message that is sent late is announced too', async () => {
  const { userId } = ann
  const names = { userName: 'Ann', otherName: 'Bob' }
  const chat = await ann.call('getConversation', { userId, otherId: bob.userId, ...names })
  const talk = talkAbout({ parentId: chat!.id!, type: TalkType.reply, isChat: true })
  connectionLost = true
  const sent = [talk.write('Are you there?'), talk.write('Bob?')]
  for (const one of sent) await expect(one).rejects.toMatchObject({ problem: 'network' })
  expect(await hasUnsent(userId)).toBe(true)
  connectionLost = false
  beginSession(user())
  await sendUnsent()
  const announced = async () => {
    // Without a cursor and with -1 as the newest time, as for an empty list, Bob gets his latest
    // page.
    const asked = { userId: bob.userId, cursor: undefined, newest: -1, appId }
    const notices = ((await bob.call('getMessageByUser', asked))?.results ?? []) as MessageInfo[]
    return notices.filter(({ kind }) => kind === MessageKind.chat)
  }
  // The two late messages leave Bob with a single chat notice.
  await vi.waitFor(async () => expect(await announced()).toHaveLength(1), slowly)
})

test('what others write, like and delete shows at once, and replies show in their comment', async () => {
  const parentId = '4600000000000202'
  const talk = talkAbout({ parentId, type: TalkType.card })
  talk.follow(over.signal)
  // The first load has to be over before Bob writes. Otherwise his comment could come with that
  // page, and the live connection wouldn't be tested.
  await vi.waitFor(() => expect(talk.entries.hasMore).toBe(false), slowly)
  const id = (await writeAsBob(parentId, 'Hello'))!
  await vi.waitFor(() => expect(talk.entries.items).toMatchObject([{ id }]), slowly)

  // This is a separate discussion whose parent is the comment. What is written there must also
  // reach the comment in the list above.
  const replies = talkAbout({ parentId: id, type: TalkType.reply })
  await replies.write('Hi')
  const comment = () => talk.entries.items[0]!
  await vi.waitFor(() => expect(comment().replies).toMatchObject([{ content: 'Hi' }]), slowly)
  await talk.like(comment().replies[0]!)
  expect(comment().replies[0]!.likeIds).toEqual([ann.userId])
  await bob.call('like', { discussion: Discussion.create({ id, userId: bob.userId }) })
  await vi.waitFor(() => expect(comment().likeIds).toEqual([bob.userId]), slowly)

  // Ann can't delete Bob's comment. The service's refusal is reported as another problem than a
  // lost connection.
  await expect(talk.remove(comment())).rejects.toMatchObject({ problem: 'refused' })
  await bob.call('deleteDiscussion', { id })
  await vi.waitFor(() => expect(talk.entries.items).toEqual([]), slowly)
})

test('a discussion that is opened again shows what came meanwhile, whoever else listens', async () => {
  const parentId = '4600000000000208'
  const talk = talkAbout({ parentId, type: TalkType.card })
  let count = -1
  const tell = (known: number) => {
    count = known
  }
  // This listener stays until the end of the run, so the subject is still being listened to after
  // the discussion is closed.
  watchCommentCount(parentId, tell, over.signal)
  const opened = new AbortController()
  talk.follow(opened.signal)
  await vi.waitFor(() => expect([count, talk.entries.hasMore]).toEqual([0, false]), slowly)
  opened.abort()
  const id = await writeAsBob(parentId, 'Hello')
  await vi.waitFor(() => expect(count).toBe(1), slowly)
  // The count went up, but the closed discussion didn't load anything. Following it again has to
  // fetch what it missed, even though the count was kept up to date all along.
  expect(talk.entries.items).toEqual([])
  talk.follow(over.signal)
  await vi.waitFor(() => expect(talk.entries.items).toMatchObject([{ id }]), slowly)
})

test('a discussion opens where the comment stands that the learner was told of', async () => {
  const parentId = '4600000000000203'
  const ids: string[] = []
  for (let index = 0; index < 25; index++) ids.push((await writeAsBob(parentId, `${index}`))!)
  const talk = talkAbout({ parentId, type: TalkType.card })
  expect(await talk.find(ids[5]!)).toBe(true)
  // The ids are in the order of writing, and the list starts with the latest, so `ids[5]` is the
  // 20th entry. 24 are loaded, down to `ids[1]`, which also shows four older ones below it.
  expect(talk.entries.items.map(({ id }) => id)).toEqual(ids.slice(1).reverse())
  await talk.entries.loadMore()
  expect(talk.entries.items).toHaveLength(25)
  expect(await talk.find(ids[24]!)).toBe(true)
  // Looking for the latest comment starts over with the first ten, although 25 were loaded.
  expect([talk.entries.items.length, talk.entries.hasMore]).toEqual([10, true])
  expect(await talk.find('1')).toBe(false)
  // A comment that isn't found leaves the list as it was.
  expect(talk.entries.items).toHaveLength(10)
})

test('what a guest types is added to the text that the account has begun there, but not to a form', async () => {
  const about = { parentId: '4600000000000204', type: TalkType.card }
  talkAbout(about).draft = 'Which one is it?'
  await keepDraft(ann.userId, 'feedback', '["by Ann"]')
  beginAsGuest('guest')
  const asGuest = talkAbout(about)
  asGuest.draft = 'hi'
  // Ann has a "feedback" form but no "report 1". Hers must stay as it is, and the guest's other
  // form moves to her.
  for (const name of ['feedback', 'report 1']) await keepDraft('guest', name, '["by a guest"]')
  // These are texts, though they are JSON too.
  const quoted = ['"hello"', '[0, 1]']
  for (const typed of quoted) {
    await keepDraft(ann.userId, typed, 'Is it this?')
    await keepDraft('guest', typed, typed)
  }

  await moveDrafts('guest', ann.userId)
  for (const typed of quoted) {
    expect(await keptDraft(ann.userId, typed)).toBe(`Is it this?\n\n${typed}`)
  }
  beginSession(user())
  const talk = asGuest.afterLogin()
  // The guest's text goes along in memory at once; the account's earlier text is only added when
  // the draft is recalled.
  expect(talk.draft).toBe('hi')
  await talk.recallDraft()
  expect(talk.draft).toBe('Which one is it?\n\nhi')
  const stored = (author: string) =>
    Promise.all([about.parentId, 'feedback', 'report 1'].map(name => keptDraft(author, name)))
  expect(await stored(ann.userId)).toEqual([talk.draft, '["by Ann"]', '["by a guest"]'])
  expect(await stored('guest')).toEqual(['', '', ''])
  // Opened again, after another window has stored its own.
  await keepDraft(ann.userId, about.parentId, 'From another window')
  await talk.recallDraft()
  // Text that is already open here wins over what another window stored later.
  expect(talk.draft).toBe('Which one is it?\n\nhi')
})

test('what was sent stays away, and what another window has begun is found', async () => {
  const talk = talkAbout({ parentId: '4600000000000206', type: TalkType.card })
  const store = databases().learner.store(KeptText)
  // This is the id under which the app keeps the draft, so saving it directly acts like another
  // window.
  const id = `draft ${ann.userId} ${talk.subject.parentId}`
  const typeElsewhere = (content: string) => store.save([KeptText.create({ id, content })])
  await talk.recallDraft()
  await typeElsewhere('Hello')
  await talk.recallDraft()
  expect(talk.draft).toBe('Hello')

  const recalled = talk.recallDraft()
  // The recall is already reading "Hello" when the draft is emptied, as after sending. Its late
  // result must not bring the text back.
  talk.draft = ''
  await Promise.all([recalled, talk.recallDraft()])
  expect(talk.draft).toBe('')
  await typeElsewhere('And then')
  await talk.recallDraft()
  expect(talk.draft).toBe('And then')
  // A removed row means that the other window has sent the text, so the unchanged copy here goes
  // too.
  await store.remove('id = ?', [id])
  await talk.recallDraft()
  expect(talk.draft, 'sent there').toBe('')
})

test('what a guest has typed on a full device outlives the login', async () => {
  beginAsGuest('device')
  const about = { parentId: '4600000000000208', type: TalkType.card }
  const talk = talkAbout(about)
  await talk.recallDraft()
  const store = databases().learner.store(KeptText)
  // The text now exists only in memory, since its first save fails.
  vi.spyOn(store, 'save').mockRejectedValueOnce(new Error('no room'))
  talk.draft = 'Hello'
  beginSession(user())
  const next = talk.afterLogin()
  await next.recallDraft()
  // The second recall must not take the missing row for a text sent elsewhere, because this one
  // was never stored.
  await next.recallDraft()
  expect(next.draft).toBe('Hello')
})

test('what a guest has typed stays away if another window has sent it after a login there', async () => {
  beginAsGuest('device')
  const talk = talkAbout({ parentId: '4600000000000209', type: TalkType.card })
  await talk.recallDraft()
  talk.draft = 'Hello'
  // This makes sure that the text was stored. That is the difference from the test before: a row
  // that existed and is gone was dealt with elsewhere.
  expect(await keptDraft('device', talk.subject.parentId)).toBe('Hello')
  await databases().learner.store(KeptText).remove("id LIKE 'draft device %'")
  beginSession(user())
  const next = talk.afterLogin()
  expect(next).not.toBe(talk)
  await next.recallDraft()
  expect(next.draft).toBe('')
})

test("the learner's own posts are among all posts, and not in the discussion of the app", async () => {
  // Both lists have the same parent and type and differ only in whose posts they show. They share
  // one draft, so typing or clearing it in one changes the other.
  const [all, own] = ['all', ann.userId].map(postsOf =>
    talkAbout({ parentId: appId, type: TalkType.post, postsOf }),
  )
  await writeAsBob(appId, 'From Bob', TalkType.post)
  all!.draft = 'From Ann'
  await own!.recallDraft()
  expect(own!.draft).toBe('From Ann')
  own!.draft = ''
  expect(all!.draft).toBe('')
  await own!.write('From Ann')
  await all!.entries.reload()
  const texts = all!.entries.items.map(({ content }) => content)
  expect(texts).toEqual(['From Ann', 'From Bob'])
  expect(own!.entries.items).toHaveLength(1)
  // The parent is the same again, but the type differs, so the posts must not show up here.
  const talk = talkAbout({ parentId: appId, type: TalkType.item })
  await talk.entries.loadMore()
  expect(talk.entries.items).toEqual([])
})
