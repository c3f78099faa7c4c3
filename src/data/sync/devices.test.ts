/*
 * Runs whole copies of the app as the devices of learners against one real server, and checks what
 * remains after offline work, lost or late replies, log-outs and changes of the account. A test
 * lets a device `play`, `mark` or write, exchanges the results through `synchronise`, and compares
 * what `look` returns. The server and its database in memory are shared by the tests, so they use
 * different account names and would disturb each other with the same one. Where both devices have
 * something to send, the order is phone, tablet, phone, because the phone's first turn comes too
 * early for the tablet's changes.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startServer } from '../../../server/http/server'
import { correctionOf } from '../../../shared/learning/own-cards'
import { newUserSetting } from '../../../shared/learning/settings'
import { newTopicHistory } from '../../../shared/learning/topics'
import { Card, UserSetting } from '../../../shared/records'
import { TopicStatus } from '../../../shared/records/codes'
import { seeded } from '../../games/testing/fixtures'
import { changesBetween } from '../learner/settings'
import { cardIds, form, openDevice, topicId } from '../testing/device'
import { holdRequests } from '../testing/held-requests'

/** Each device loads the whole app, which is slow when many tests run at once. */
vi.setConfig({ testTimeout: 600_000 })

let server: Awaited<ReturnType<typeof startServer>>
beforeAll(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Port 0 lets the system choose a free port, so the address is known only once the server has
  // started.
  server = await startServer({ port: 0, database: ':memory:', appFolder: '/nowhere' })
})
afterAll(() => server.close())

/**
 * A function, because `server` is still unset when the tests are declared.
 */
const openApp = () => openDevice(server.address)

test('a guest practises offline, signs up, and meets the other device with everything', async () => {
  const phone = await openApp()
  // The keys are positions in `cardIds`; 1 is a right answer and 0 a wrong one. A right answer
  // takes a new card to box 2 and brings 3 points, a wrong one takes it to box 1 and brings 1
  // point. Here that makes 3 + 3 + 1 = 7 points, and 3 answers of which 2 are right.
  await phone.play({ 0: 1, 1: 1, 2: 0 })
  await phone.mark(3, 'bookmarked')
  await phone.mark(4, 'ignored')
  await phone.learner().notes.write(cardIds[0]!, 'remember')
  const asGuest = await phone.look()
  // Card 4 is in none of the boxes because it is ignored, while the bookmarked card 3 stays in its
  // box.
  expect(asGuest).toMatchObject({
    boxes: [[3, 5, 6, 7, 8, 9, 10, 11], [2], [0, 1], [], [], []],
    answered: [[3, 2]],
    due: [1, 2],
    points: 7,
  })

  phone.goOnline(true)
  expect(await phone.signUp(form)).toBe(true)
  await phone.learner().synchronise()
  expect(await phone.look()).toEqual(asGuest)
  expect(phone.isGuest()).toBe(false)

  const tablet = await openApp()
  tablet.goOnline(true)
  expect(await tablet.signIn('Lan_Anh', 'wrong1')).toBe(false)
  expect(await tablet.signIn('Lan_Anh', 'geheim12')).toBe(true)
  expect(await tablet.look()).toEqual(asGuest)
  // A note is fetched for its card by `refresh`; `look` doesn't include notes.
  await tablet.learner().notes.refresh(cardIds[0]!)
  expect(await tablet.learner().notes.ofCard(cardIds[0]!)).toMatchObject({
    noteContent: 'remember',
  })

  // Both are offline. Card 0 is practised on both, each of the others on one.
  phone.goOnline(false)
  tablet.goOnline(false)
  const now = Date.now()
  // The explicit times put the phone's answers just before the tablet's. The order of the answers
  // is thus fixed, however long the calls take.
  await phone.play({ 0: 0, 5: 1 }, now + 1)
  await tablet.play({ 0: 1, 1: 0, 6: 1 }, now + 2)
  // `mark` switches a mark on or off. Card 3 has had a bookmark since the guest's time and loses
  // it here, as card 4 stops being ignored below.
  await phone.mark(3, 'bookmarked')
  await phone.mark(7, 'bookmarked')
  await tablet.mark(8, 'bookmarked')
  await tablet.mark(4, 'ignored')
  // Card 9 gets a bookmark on the phone and is then ignored on the tablet. The later mark replaces
  // the earlier one, so it is expected among the ignored cards and not among the bookmarks.
  await phone.mark(9, 'bookmarked')
  await tablet.mark(9, 'ignored')

  phone.goOnline(true)
  tablet.goOnline(true)
  await phone.learner().synchronise()
  await tablet.learner().synchronise()
  await phone.learner().synchronise()

  const met = await phone.look()
  expect(await tablet.look()).toEqual(met)
  // The phone adds 1 + 3 = 4 points and the tablet 3 + 1 + 3 = 7. Both answers to card 0 count,
  // which gives 3 + 2 + 3 = 8 answers with 2 + 1 + 2 = 5 right ones.
  expect(met).toMatchObject({
    // Card 0 was first answered wrong on the phone, and then right on the tablet.
    boxes: [[3, 4, 7, 8, 10, 11], [1, 2], [0, 5, 6], [], [], []],
    bookmarks: [7, 8],
    ignored: [9],
    answered: [[8, 5]],
    points: asGuest.points! + 4 + 7,
    scores: 3,
  })
})

test('a card that moves to another topic keeps its marks, on devices with the old content too', async () => {
  const [phone, tablet] = [await openApp(), await openApp()]
  for (const device of [phone, tablet]) device.goOnline(true)
  await phone.signUp({ ...form, account: 'moving' })
  await phone.mark(3, 'bookmarked')
  await phone.mark(4, 'ignored')
  await phone.learner().synchronise()
  await tablet.signIn('moving', form.password)

  // Cards 3 and 4, which were marked on the phone under their old topic.
  const [moved, ignored] = cardIds.slice(3, 5) as [string, string]
  const parentId = '5000000000000009'
  const list = { parentId, cardIds: [moved, ignored], database: 2 }
  // The list names the new topic, yet the marks from the old one are found, because they belong to
  // the card.
  expect(await tablet.learner().boxes.sort([list])).toMatchObject([
    { cardBox0: [moved], cardBookmarks: [moved], cardIgnores: [ignored] },
  ])
  // Switching under the new topic has to remove the marks that were set under the old one. If they
  // were looked up by topic, this would add a second mark, and the phone would still show the
  // first.
  await tablet.learner().boxes.toggle('bookmarked', moved, parentId, 2)
  await tablet.learner().boxes.toggle('ignored', ignored, parentId, 2)
  await tablet.learner().synchronise()
  await phone.learner().synchronise()
  expect(await phone.look()).toMatchObject({ bookmarks: [], ignored: [] })
})

test('what a guest did goes to an unused account only when the learner agrees', async () => {
  const tablet = await openApp()
  tablet.goOnline(true)
  await tablet.signUp({ ...form, account: 'second' })

  const phone = await openApp()
  await phone.play({ 0: 1, 1: 0 })
  const asGuest = await phone.look()
  phone.goOnline(true)
  // The sign-in doesn't wait for this question, so the test has to wait until it has been shown.
  const question = () => vi.waitFor(() => expect(phone.said.join()).toContain('Warning'))

  // Answer 1 declines and 0 agrees.
  phone.answerWith(1)
  await phone.signIn('second', form.password)
  await question()
  // The account shows its own points, and the guest's records stay on the device. They are there
  // again after the log-out.
  expect((await phone.look()).points).not.toBe(asGuest.points)
  await phone.logOut()
  expect(await phone.look()).toEqual(asGuest)

  // After a "no", the question isn't repeated.
  phone.said.length = 0
  await phone.signIn('second', form.password)
  // Nothing signals that a question was left out, so the test gives it a moment to appear.
  await new Promise(resolve => setTimeout(resolve, 100))
  expect(phone.said).not.toContain('Warning')
  await phone.logOut()

  await tablet.signUp({ ...form, account: 'another' })
  phone.answerWith(0)
  await phone.signIn('another', form.password)
  await question()
  // Moving the records goes on after the question has been answered, hence the repeated look.
  await vi.waitFor(async () => expect(await phone.look()).toEqual(asGuest))
  await phone.logOut()
  // After a "yes" the records have moved and weren't copied. Otherwise the guest could give them
  // to yet another account.
  expect((await phone.look()).answered).toEqual([])
})

test('late answers take their place in time, also those from a clock that was a year ahead', async () => {
  const yearMs = 365 * 86_400_000
  const [phone, tablet] = [await openApp(), await openApp()]
  // The first answers may have a wrong time as well.
  await phone.play({ 5: 0 }, Date.now() + yearMs)
  phone.goOnline(true)
  tablet.goOnline(true)
  await phone.signUp({ ...form, account: 'timeless' })
  await phone.learner().synchronise()
  await tablet.signIn('timeless', form.password)

  phone.goOnline(false)
  // These answers are the oldest of the three games but reach the service last. In the order of
  // time, card 0 is wrong, right, right and ends in box 3; card 1 is right and then wrong and ends
  // in box 1. Taken in the order of arrival, the phone's wrong answer would come after both right
  // ones.
  await phone.play({ 0: 0, 1: 1 }, Date.now() - 3000)
  await tablet.play({ 0: 1, 1: 0 }, Date.now() - 2000)
  await tablet.play({ 0: 1 }, Date.now() - 1000)
  // Together with the guest's answer to card 5, this covers a wrong clock both before and after
  // the sign-up.
  await phone.play({ 6: 0 }, Date.now() + yearMs)
  phone.goOnline(true)
  const devices = [phone, tablet]
  for (let round = 0; round < 2; round++) {
    for (const { learner } of devices) await learner().synchronise()
  }
  for (const device of devices) {
    const { progress } = device.learner()
    expect((await device.look()).boxes.slice(1, 4)).toEqual([[1, 5, 6], [], [0]])
    const { right, wrong } = await progress.lastAnswers()
    expect(right).toEqual([[2, [cardIds[0]]]])
    expect(wrong[0]![1].toSorted()).toEqual([1, 5, 6].map(card => cardIds[card]))
    // Cards 1, 5 and 6 are in box 1 and come up within two days. With the times of the wrong
    // clock, cards 5 and 6 would be away for a year.
    expect(await device.learner().due.cards(Date.now() + 2 * 86_400_000)).toHaveLength(3)
  }
  // A new answer must count as later than the one from the future, or cards 5 and 6 would stay in
  // box 1.
  await tablet.play({ 5: 1, 6: 1 })
  expect((await tablet.look()).boxes.slice(1, 4)).toEqual([[1], [5, 6], [0]])
})

test('what a device remembers goes with a guest to the account, and to nobody else', async () => {
  const phone = await openApp()
  const { beginAgain, testStandings } = await import('../study/open-questions')
  const { loadTopics } = await import('../content/topics')
  const [topic] = await loadTopics([topicId])
  // Covers two kinds of memory: a kept text, and the number of cards that are still open in the
  // topic's test.
  const remembered = async () => [
    await phone.learner().kept.load('chosen topic'),
    (await testStandings([topic!])).get(topic!)!.open.length,
  ]
  // Each of the 12 cards gets a right answer, nine seconds back, so that the restart below is
  // clearly later. No question is open then.
  await phone.play(Object.fromEntries(cardIds.map((_, card) => [card, 1])), Date.now() - 9000)
  expect(await remembered()).toEqual(['', 0])
  await phone.learner().kept.save('chosen topic', topicId)
  // Opens the questions again without touching the answers. The 12 therefore shows that the
  // restart is remembered.
  await beginAgain(topic!, Date.now())
  expect(await remembered()).toEqual([topicId, 12])

  phone.goOnline(true)
  await phone.signUp({ ...form, account: 'choosing' })
  expect(await remembered()).toEqual([topicId, 12])
  await phone.logOut()
  // The guest has 12 open questions for another reason: the answers went to the account, so
  // nothing is answered here. What tells the two apart is the chosen topic, which is empty.
  expect(await remembered()).toEqual(['', 12])
  expect(await phone.signIn('choosing', form.password)).toBe(true)
  expect(await remembered()).toEqual([topicId, 12])
  // After the end of a session, somebody else can sign in without a log-out before.
  await phone.signUp({ ...form, account: 'choosing-next' })
  expect(await remembered()).toEqual(['', 12])
})

test('a game that the app ended in waits for its learner', async () => {
  const phone = await openApp()
  phone.goOnline(true)
  await phone.signUp({ ...form, account: 'waiting' })
  // `playOn` stores the answers but doesn't finish the game, as when the app is closed in it.
  // `recordLostGame` makes up for that later.
  await phone.playOn({ 0: 1, 1: 0 })
  await phone.logOut()
  await phone.playOn({ 2: 1 })
  await phone.recordLostGame()
  // Only the guest's card 2 is recorded. The game with cards 0 and 1 belongs to the learner and is
  // left alone until that learner is back.
  expect((await phone.look()).boxes.slice(1, 3)).toEqual([[], [2]])

  // The guest's own answers stay out of it.
  phone.answerWith(1)
  await phone.signIn('waiting', form.password)
  // Not awaited, so that the session ends in the middle of the recording. The recording has to
  // fail as a whole and leave the stored game for the next sign-in.
  const recorded = phone.recordLostGame()
  phone.leave()
  await expect(recorded).rejects.toThrow()
  await phone.signIn('waiting', form.password)
  await phone.recordLostGame()
  expect((await phone.look()).boxes.slice(1, 3)).toEqual([[1], [0]])
  await phone.learner().synchronise()
  // One right and one wrong answer give 3 + 1 = 4 points. A part that was recorded in the broken
  // attempt would make it more.
  expect((await phone.look()).points).toBe(4)
})

test('a game counts once and whole, whenever its learner logs out or a guest signs in', async () => {
  const phone = await openApp()
  const { beginSession, currentUser } = await import('../../core/session')
  phone.goOnline(true)
  await phone.signUp({ ...form, account: 'restless' })
  // Kept so that the same session can begin again below without the questions and requests of a
  // sign-in.
  const learner = currentUser()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  /** Records the stored answers. Acts when this reads the database for the nth time. */
  const recordUntil = async (time: number, act: () => unknown) => {
    const database = phone.databases.learner
    // Every read of the learner's database goes through this counter, and `act` runs just before
    // the chosen one. Counting reads hits the same point again in each run, which a timer couldn't
    // do.
    const { read } = database
    let times = 0
    const reading = vi.spyOn(database, 'read').mockImplementation((...args) => {
      if (++times === time) act()
      return read.apply(database, args)
    })
    // A recording that is interrupted may fail, and that isn't an error here. What counts is the
    // total at the end.
    await phone.recordLostGame().catch(() => {})
    reading.mockRestore()
    // True if the recording needed fewer reads than `time`. Then `act` didn't run, and no later
    // point is left to try.
    return times < time
  }

  let games = 0
  for (let isOver = false; !isOver; ) {
    await phone.playOn({ 0: 1 })
    // The first round logs out at the first read, the second round at the second, and so on. After
    // each, the learner returns and records what is left of the game.
    isOver = await recordUntil(++games, phone.leave)
    beginSession(learner)
    await phone.recordLostGame()
  }
  // Makes sure that the loop has met a good number of interruptions. If the recording read through
  // another way, the loop would end at once and prove nothing.
  expect(games).toBeGreaterThan(9)
  // Each game has one right answer, worth 3 points. A lost game makes the sum smaller, one that is
  // counted twice makes it larger.
  const points = 3 * games
  expect((await phone.look()).points).toBe(points)

  // The reverse case: a guest's game is being recorded when the learner's session begins. Whatever
  // the point, these answers stay the guest's, so the learner's points don't change any more.
  phone.leave()
  for (let isOver = false, time = 1; !isOver; time++) {
    await phone.playOn({ 0: 1 })
    isOver = await recordUntil(time, () => beginSession(learner))
    await phone.learner().synchronise()
    phone.leave()
    await phone.recordLostGame()
  }
  beginSession(learner)
  await phone.learner().synchronise()
  const waiting = 'SELECT * FROM Waiting'
  // With nothing left in `Waiting`, the points on the tablet are final and can't be raised by a
  // late request.
  expect(await phone.databases.learner.query(waiting)).toEqual([])
  const tablet = await openApp()
  tablet.goOnline(true)
  await tablet.signIn('restless', form.password)
  await tablet.learner().synchronise()
  expect((await tablet.look()).points).toBe(points)
})

test('a game in which a guest signs up is the learner’s, also when the app ends in it', async () => {
  const phone = await openApp()
  phone.goOnline(true)
  // The game begins as a guest's and is still unfinished when the account is created. Its answers
  // have to change hands along with the finished ones.
  await phone.playOn({ 0: 1, 1: 0 })
  await phone.signUp({ ...form, account: 'in_a_game' })
  await phone.recordLostGame()
  expect((await phone.look()).boxes.slice(1, 3)).toEqual([[1], [0]])
})

test('a day counts the reviews of all devices', async () => {
  // Only `Date` is replaced. Real timers and requests go on, which the exchange with the server
  // needs. Months count from 0, so 9 is October.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 9, 24, 9) })
  const [phone, tablet] = [await openApp(), await openApp()]
  for (const device of [phone, tablet]) device.goOnline(true)
  await phone.signUp({ ...form, account: 'reviewing' })
  // Wrong answers bring the three cards back on the next day.
  await phone.play({ 0: 0, 1: 0, 2: 0 })
  await phone.learner().synchronise()
  await tablet.signIn('reviewing', form.password)

  // Clocks change on this day, which therefore has 25 hours.
  vi.setSystemTime(new Date(2026, 9, 25, 9))
  for (const device of [phone, tablet]) device.goOnline(false)
  // The phone reviews two of the due cards and the tablet the third, both offline. Neither device
  // knows the full count of 3 before they have exchanged their answers.
  await phone.play({ 0: 1, 1: 1 })
  await tablet.play({ 2: 0 })
  for (const device of [phone, tablet, phone]) {
    device.goOnline(true)
    await device.learner().synchronise()
  }
  for (const { learner } of [phone, tablet]) {
    expect(await learner().days.today()).toMatchObject({ reviewed: 3, due: 0 })
  }
  // The tests share one clock, so the real one has to come back.
  vi.useRealTimers()
})

test('an open device hears of a practice on another one, also of one before it listened', async () => {
  const [phone, tablet] = [await openApp(), await openApp()]
  for (const device of [phone, tablet]) device.goOnline(true)
  await phone.signUp({ ...form, account: 'side_by_side' })
  await tablet.signIn('side_by_side', form.password)
  // This practice reaches the service before the tablet listens. A tablet that reacted just to new
  // messages would miss it, so it has to catch up when it begins to follow.
  await phone.play({ 0: 1 })
  await phone.learner().synchronise()
  tablet.followOtherDevices()
  const isSame = async () => expect(await tablet.look()).toEqual(await phone.look())
  await vi.waitFor(isSame, { timeout: 60_000, interval: 500 })
  // From here nobody calls `synchronise`: the phone sends by itself, and the tablet fetches when
  // it hears of it.
  await phone.play({ 1: 0, 2: 1 })
  await vi.waitFor(isSame, { timeout: 60_000, interval: 500 })
})

test('what was done in years reaches a new device', async () => {
  const phone = await openApp()
  phone.goOnline(true)
  await phone.signUp({ ...form, account: 'for_years' })
  const { userId } = phone.learner().owner
  // The 6000 games have different times, 100 seconds apart, and spread over 50 topic ids.
  const games = Array.from({ length: 6000 }, (_, index) =>
    newTopicHistory(userId, String(index % 50), 50, Date.now() - index * 100_000),
  )
  await phone.learner().histories.save(...games)
  await phone.learner().synchronise()

  const tablet = await openApp()
  tablet.goOnline(true)
  await tablet.signIn('for_years', form.password)
  // The sign-in doesn't wait for a long synchronisation.
  await tablet.learner().synchronise()
  // Counts the games exactly, so a transfer that stops after a first portion fails here.
  expect(await tablet.learner().histories.load()).toHaveLength(games.length)
})

test('an answer that gets lost on its way counts nothing twice', async () => {
  const phone = await openApp()
  await phone.play({ 0: 1, 1: 0 })
  const asGuest = await phone.look()
  phone.goOnline(true)

  // With two lost replies the sign-up gives up. The device must then remain a guest's, with its
  // records untouched.
  phone.loseReplies(2)
  expect(await phone.signUp({ ...form, account: 'unlucky' })).toBe(false)
  expect(phone.isGuest()).toBe(true)
  // Only the reply to `signUp` gets lost, so the account may already exist when the app asks
  // again. It still has to end in this account and not in a refusal of the taken name.
  phone.loseReplies(1, 'signUp')
  expect(await phone.signUp({ ...form, account: 'unlucky' })).toBe(true)

  // Losing fewer replies from round to round breaks the exchange at different places. The service
  // may receive the same answers several times and must count them once.
  for (const lost of [40, 20, 10, 3]) {
    phone.loseReplies(lost)
    await phone.learner().synchronise()
  }
  phone.loseReplies(0)
  await phone.learner().synchronise()
  expect(await phone.look()).toEqual(asGuest)

  const tablet = await openApp()
  tablet.goOnline(true)
  await tablet.signIn('unlucky', form.password)
  expect(await tablet.look()).toEqual(asGuest)
})

test('the last change of the day is sent again soon if it got lost on its way', async () => {
  const phone = await openApp()
  phone.goOnline(true)
  await phone.signUp({ ...form, account: 'in_the_tunnel' })
  await phone.learner().synchronise()
  // The service receives the bookmark, but the phone doesn't learn of it and has to keep the
  // change in `Waiting`.
  phone.loseReplies(2, 'updateMyCardData')
  await phone.mark(9, 'bookmarked')
  await phone.rest()
  const waiting = () => phone.databases.learner.query('SELECT kind FROM Waiting')
  expect(await waiting()).toHaveLength(1)
  // Nobody asks for a synchronisation here. The change must leave by itself after a while.
  await expect.poll(waiting).toEqual([])
})

test('a synchronisation that is asked for during another one sends the latest changes', async () => {
  const phone = await openApp()
  phone.goOnline(true)
  await phone.signUp({ ...form, account: 'in_a_hurry' })
  await phone.learner().synchronise()
  // Stops the first synchronisation at its request for the settings, so that it is certainly still
  // running when the second one is asked for.
  const held = holdRequests((_address, body) => body.includes('getUserSetting'))
  void phone.learner().synchronise()
  await vi.waitFor(() => expect(held.count()).toBe(1))
  await phone.learner().boxes.rest()
  // Makes the direct sending of the bookmark fail. It then waits for a synchronisation, and the
  // running one began before the bookmark existed.
  phone.loseReplies(2, 'updateMyCardData')
  await phone.mark(9, 'bookmarked')
  await phone.learner().boxes.rest()
  // Asked for while the first is held. If this call just shared the first one's result, the new
  // bookmark could be left in `Waiting`.
  const asked = phone.learner().synchronise()
  held.release()
  await asked
  expect(await phone.databases.learner.query('SELECT kind FROM Waiting')).toEqual([])
})

test('answers that the service will never take do not keep back later ones', async () => {
  const phone = await openApp()
  phone.goOnline(true)
  await phone.signUp({ ...form, account: 'refused' })
  await phone.learner().synchronise()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // A request id must not be used for other content.
  const sql = "UPDATE Waiting SET request = 'used' WHERE kind = 'CardUserStatistic'"
  for (const card of [1, 2]) {
    phone.goOnline(false)
    await phone.play({ [card]: 1, 3: card === 1 ? 0 : 1 })
    await phone.databases.learner.write([{ sql, values: [] }])
    phone.goOnline(true)
    await phone.learner().synchronise()
  }
  // These answers come after the refused ones and must get through. The total is 2 answers from
  // the first round and 1 from here, which makes 3, with 1 + 1 = 2 right. The second round is
  // missing from it.
  await phone.play({ 4: 1 })
  await phone.learner().synchronise()

  const tablet = await openApp()
  tablet.goOnline(true)
  await tablet.signIn('refused', form.password)
  expect((await tablet.look()).answered).toEqual([[3, 2]])
})

test('records that belong to somebody else do not keep back the others', async () => {
  const stranger = await openApp()
  stranger.goOnline(true)
  await stranger.signUp({ ...form, account: 'stranger' })
  const theirs = await stranger.addCard(await stranger.createTopic('Theirs'), Card.create())
  await stranger.rest()

  const phone = await openApp()
  phone.goOnline(true)
  await phone.signUp({ ...form, account: 'blocked' })
  await phone.learner().synchronise()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  phone.goOnline(false)
  const topic = await phone.createTopic('Animals')
  // Takes the id of the stranger's card, so the service can't accept this one from another
  // learner. The card after it has an id of its own and has to arrive.
  await phone.addCard(topic, Card.create({ frontText: 'cat' }), theirs.id)
  await phone.addCard(topic, Card.create({ frontText: 'dog' }))
  await phone.play({ 1: 1 })
  // Runs between the two games, so it changes the progress of card 1 but not that of card 2.
  // Later, card 2 alone is expected in box 2.
  await phone.databases.learner.write([
    { sql: "UPDATE CardProgress SET userId = 'a guest'", values: [] },
  ])
  await phone.play({ 2: 1 })
  phone.goOnline(true)
  await phone.learner().synchronise()

  const tablet = await openApp()
  tablet.goOnline(true)
  await tablet.signIn('blocked', form.password)
  await tablet.learner().synchronise()
  const cards = await tablet.learner().ownCards.load()
  expect(cards.map(({ frontText }) => frontText)).toEqual(['dog'])
  expect((await tablet.look()).boxes.slice(1, 3)).toEqual([[], [2]])
})

test('a log-out without a network ends the session later, and what waits still counts once', async () => {
  const phone = await openApp()
  phone.goOnline(true)
  await phone.signUp({ ...form, account: 'leaving_late' })
  await phone.learner().synchronise()
  phone.goOnline(false)
  await phone.play({ 0: 1, 1: 0 })
  const before = await phone.look()
  phone.goOnline(true)
  // The service counts the answers, but its responses are lost.
  phone.loseReplies(1000)
  await phone.learner().synchronise()
  // Remembered to ask later whether the service still takes this session for an open one.
  const left = phone.session()
  const { userId } = phone.learner().owner
  phone.loseReplies(0)
  phone.goOnline(false)
  await phone.logOut()
  // The device has a session of its own for the guest at once, although the service couldn't be
  // told. The next check shows that the old one is still open there.
  expect(phone.session()).not.toBe(left)
  expect(await phone.isOpen(left, userId)).toBe(true)

  phone.goOnline(true)
  // The end of the old session was put off and is made up for as soon as the network is back,
  // before anybody signs in.
  phone.hearOfNetwork()
  const guests = phone.session()
  await vi.waitFor(async () => expect(await phone.isOpen(left, userId)).toBe(false))
  await phone.signIn('leaving_late', form.password)
  // The guest's session ends too when the learner signs in, so none is left behind.
  expect(await phone.isOpen(guests, userId)).toBe(false)
  await phone.learner().synchronise()
  // The answers were still waiting because their replies got lost, so they are sent a second time.
  // Equal points and boxes show that the service recognised them.
  expect(await phone.look()).toEqual(before)
})

test('a note that another device changed meanwhile is kept beside what was written here', async () => {
  const [phone, tablet] = [await openApp(), await openApp()]
  for (const device of [phone, tablet]) device.goOnline(true)
  await phone.signUp({ ...form, account: 'note_taker' })
  await tablet.signIn('note_taker', form.password)
  const cardId = cardIds[0]!
  await tablet.learner().notes.write(cardId, 'of the tablet')
  await tablet.rest()

  // Not awaited, so the phone's text is written while the tablet's is on its way. The reply must
  // not overwrite it: both are kept, the local text first and a blank line between them.
  const refreshed = phone.learner().notes.refresh(cardId)
  await phone.learner().notes.write(cardId, 'of the phone')
  await refreshed
  const note = await phone.learner().notes.ofCard(cardId)
  expect(note?.noteContent).toBe('of the phone\n\nof the tablet')
})

test('texts that two devices wrote offline on one card are both kept, and a corrected one only once', async () => {
  const [phone, tablet] = [await openApp(), await openApp()]
  for (const device of [phone, tablet]) device.goOnline(true)
  await phone.signUp({ ...form, account: 'note_writer' })
  await tablet.signIn('note_writer', form.password)
  const cardId = cardIds[0]!
  const meet = async () => {
    for (const device of [phone, tablet, phone]) {
      device.goOnline(true)
      await device.learner().synchronise()
    }
    // Drops what the devices hold in memory, so that the texts below come from what was stored or
    // fetched.
    for (const device of [phone, tablet]) device.reload()
    for (const { learner } of [phone, tablet]) await learner().notes.refresh(cardId)
    const texts = [phone, tablet].map(async ({ learner }) => learner().notes.ofCard(cardId))
    return (await Promise.all(texts)).map(note => note?.noteContent)
  }
  const write = async (device: typeof phone, text: string) => {
    device.goOnline(false)
    await device.learner().notes.write(cardId, text)
  }

  await write(phone, 'early')
  await write(tablet, 'late')
  // The phone synchronises first, so the tablet finds 'early' at the service and puts its own
  // 'late' before it.
  expect(await meet()).toEqual(Array(2).fill('late\n\nearly'))

  // The service stores 'eraly', but the phone doesn't learn of it. When the phone later sends
  // 'early again', it finds a text there that it doesn't expect. It has to know this as its own
  // earlier version; otherwise the result would be both texts, with the misspelt one below.
  phone.loseReplies(3)
  await phone.learner().notes.write(cardId, 'eraly')
  await phone.rest()
  phone.loseReplies(0)
  await write(phone, 'early again')
  expect(await meet()).toEqual(Array(2).fill('early again'))

  const other = cardIds[1]!
  await tablet.learner().notes.write(other, 'of the tablet')
  await tablet.rest()
  await phone.learner().notes.write(cardId, 'on its way')
  // Written while the note on the first card is still being sent. It too has to be compared with
  // the service's text, which this phone hasn't fetched, or the tablet's note would be
  // overwritten.
  await phone.learner().notes.write(other, 'written meanwhile')
  await phone.rest()
  const note = await phone.learner().notes.ofCard(other)
  expect(note?.noteContent).toBe('written meanwhile\n\nof the tablet')
})

test('what arrives after a log-out changes nothing', async () => {
  const [phone, tablet] = [await openApp(), await openApp()]
  for (const device of [phone, tablet]) device.goOnline(true)
  await phone.signUp({ ...form, account: 'leaving' })
  await tablet.signIn('leaving', form.password)
  await tablet.learner().settings.save({ ...newUserSetting('', false), hourPush: 21 })
  await tablet.play({ 0: 1 })
  await tablet.learner().synchronise()

  const { owner, synchronise } = phone.learner()
  // Started but not awaited, so that the log-out comes before the first reply. The learner is
  // passed explicitly because the method was taken off its object.
  const late = synchronise.call(phone.learner())
  phone.leave()
  await late
  expect(owner.signal.aborted).toBe(true)
  // 7 is the hour without a setting of one's own. 21 would mean that the late reply was still
  // applied after the log-out.
  expect(phone.hour()).toBe(7)
  expect(await phone.databases.learner.query('SELECT * FROM CardProgress')).toEqual([])
})

test('what is on its way when somebody else signs in waits for its learner', async () => {
  const [phone, tablet] = [await openApp(), await openApp()]
  for (const device of [phone, tablet]) device.goOnline(true)
  await tablet.signUp({ ...form, account: 'next_one' })
  await phone.signUp({ ...form, account: 'first_one' })
  await phone.learner().synchronise()
  // Holds the request that carries the new points, so that the next learner can sign in while it
  // is under way.
  const held = holdRequests((_address, body) => body.includes('updateProfiles'))
  await phone.play({ 0: 1, 1: 1 })
  await vi.waitFor(() => expect(held.count()).toBe(1))
  const { points } = await phone.look()
  expect(points).toBeGreaterThan(0)
  const { profiles } = phone.learner()
  expect(await phone.signIn('next_one', form.password)).toBe(true)
  // The held request now fails while somebody else is signed in. The change must be neither lost
  // nor sent for the new learner.
  held.breakOff()
  await profiles.rest()

  // The phone signs in first and sends what it kept. The tablet can get the points from the
  // service alone, so it proves that they arrived.
  for (const device of [phone, tablet]) await device.signIn('first_one', form.password)
  expect((await tablet.look()).points).toBe(points)
})

test('a changed setting is stored at once, even while other work is changing data', async () => {
  const phone = await openApp()
  phone.goOnline(true)
  await phone.signUp({ ...form, account: 'hurried' })
  const { owner, settings } = phone.learner()
  let finish = () => {}
  const ending = new Promise<void>(resolve => {
    finish = resolve
  })
  // Occupies the learner's mutex until `finish` is called, as a long change of data would. The
  // save below can't complete its part that needs the mutex.
  const work = owner.mutex.runExclusive(() => ending)
  const saved = settings.save({ ...newUserSetting('', false), hourPush: 21 })
  // As after a restart of the app.
  const next = new (settings.constructor as new (of: typeof owner) => typeof settings)(owner)
  // In between, the new hour already applies, but `current` doesn't give it yet. A restart at this
  // moment would thus not lose the change, and the regular record follows once the mutex is free.
  await vi.waitFor(async () => {
    await next.apply()
    expect(phone.hour()).toBe(21)
    expect(await next.current()).not.toMatchObject({ hourPush: 21 })
  })
  finish()
  await Promise.all([work, saved])
  expect(await next.current()).toMatchObject({ hourPush: 21 })
})

test('a screen that was opened before another device changed something changes only what was touched', async () => {
  const [phone, tablet] = [await openApp(), await openApp()]
  for (const device of [phone, tablet]) device.goOnline(true)
  await phone.signUp({ ...form, account: 'long_open' })
  const topic = await phone.createTopic('Animls')
  const card = await phone.addCard(topic, Card.create({ frontText: 'ct', backText: 'Kaze' }))
  await phone.learner().settings.change({ hourPush: 9, numberQuestion: 20 })
  await phone.learner().synchronise()
  await tablet.signIn('long_open', form.password)
  await tablet.learner().synchronise()

  // The phone's screens are opened here and keep these values. The typed correction still has
  // 'Kaze' on the back, and the shown setting still has hour 9.
  const shown = phone.settings()
  const typed = { ...correctionOf(card), front: { text: 'cat', image: '', sound: '' } }
  await tablet.changeOwnTopic(topic, { name: 'Animals' })
  const corrected = { ...correctionOf(card), back: { text: 'Katze', image: '', sound: '' } }
  await tablet.correctOwnCard(topic, card, corrected)
  await tablet.learner().settings.change({ hourPush: 7 })
  await tablet.rest()
  await phone.learner().synchronise()

  const chosen = UserSetting.copy(shown, { numberQuestion: 30 })
  // `chosen` is a full setting with the outdated hour 9. Only its difference to what was shown is
  // saved, the 30 questions, so the tablet's hour 7 remains.
  await phone.learner().settings.change(changesBetween(shown, chosen))
  // The typed text differs from the old card on the front alone. The back must stay 'Katze',
  // although this form still says 'Kaze'.
  await phone.correctOwnCard(topic, card, typed)
  // Shares with the old topic object, whose name is still misspelt. The new status must not bring
  // that name back.
  await phone.shareOwnTopic(topic)
  await phone.rest()
  await tablet.learner().synchronise()
  for (const { learner, settings } of [phone, tablet]) {
    expect(settings()).toMatchObject({ hourPush: 7, numberQuestion: 30 })
    expect(await learner().ownTopics.load()).toMatchObject([
      { name: 'Animals', status: TopicStatus.waiting },
    ])
    expect(await learner().ownCards.load()).toMatchObject([{ frontText: 'cat', backText: 'Katze' }])
  }
})

test('nobody goes on with the settings of another, nor with what they typed before the login', async () => {
  const phone = await openApp()
  const [{ keepDraft, keptDraft }, { userId }] = await Promise.all([
    import('../people/unsent'),
    import('../../core/session'),
  ])
  const typed = 'Write to ann@example.org'
  const guest = userId()
  await keepDraft(guest, 'feedback', typed)
  phone.goOnline(true)
  await phone.signUp({ ...form, account: 'early_bird' })
  // It was typed before the app was opened, so no form has it.
  const earlyBird = userId()
  // The draft follows the guest into the new account.
  expect(await keptDraft(earlyBird, 'feedback')).toBe(typed)
  await phone.learner().settings.save({ ...newUserSetting('', false), hourPush: 5 })
  await phone.logOut()
  // After the log-out the device has the same guest id as before, but the draft under it is gone.
  // It moved with the sign-up, so the next account finds nothing to take over.
  expect([userId(), await keptDraft(guest, 'feedback')]).toEqual([guest, ''])
  expect(phone.hour()).toBe(7)
  await phone.signUp({ ...form, account: 'sleeper' })
  expect(await keptDraft(userId(), 'feedback')).toBe('')
  expect(phone.hour()).toBe(7)
  await phone.logOut()
  await phone.signIn('early_bird', form.password)
  // The hour 5 was kept for its own learner and applies again, although two others have used the
  // app since.
  expect(phone.hour()).toBe(5)
})

test('an account with a new name and password opens with these alone', async () => {
  const [phone, tablet] = [await openApp(), await openApp()]
  for (const device of [phone, tablet]) device.goOnline(true)
  await tablet.signUp({ ...form, account: 'taken_name' })
  await tablet.logOut()
  await phone.signUp({ ...form, account: 'maiden_name ' })
  const changes = { name: 'Lan', account: 'married_name', password: 'neu45678' }
  // A refused account name must not change the rest either. The next attempt still starts from the
  // old account.
  expect(await phone.updateAccount({ ...changes, account: 'taken_name' })).toBe(false)
  expect(await phone.updateAccount(changes)).toBe(true)
  expect(await tablet.signIn('maiden_name', form.password)).toBe(false)
  expect(await tablet.signIn('married_name', changes.password)).toBe(true)
  expect(tablet.said).toContain('Hello Lan')

  // This device still shows the old name and changes only the password.
  expect(await phone.updateAccount({ name: 'Mai', account: '' })).toBe(true)
  expect(await tablet.updateAccount({ name: 'Lan', password: 'alt12345' })).toBe(true)
  expect(await phone.signIn('married_name', 'alt12345')).toBe(true)
  expect(phone.said).toContain('Hello Mai')
})

test('whoever logs out stays logged out, also if another window was just changing the name', async () => {
  const phone = await openApp()
  phone.goOnline(true)
  await phone.signUp({ ...form, account: 'two_windows' })
  // Takes over the phone's storage, which makes it a second window of the same browser and not
  // another device.
  const other = await openDevice(server.address, phone.storage)
  other.goOnline(true)
  // The reply to the change of name takes three seconds, enough for the other window to log out
  // meanwhile.
  phone.delayReplies(3000)
  const changed = phone.updateAccount({ name: 'Lan', account: '' })
  await other.logOut()
  // The late reply must not store the learner again. The storage is shared, so this would log the
  // other window in once more.
  expect(await changed).toBe(false)
  await other.meetOtherWindow()
  expect(other.isGuest()).toBe(true)
})

test('who was logged out by a new password hears of it, and nothing that waits gets lost', async () => {
  const [phone, tablet] = [await openApp(), await openApp()]
  for (const device of [phone, tablet]) device.goOnline(true)
  const account = 'new_password'
  await phone.signUp({ ...form, account })
  await tablet.signIn(account, form.password)
  // A new password ends the sessions on other devices. The tablet doesn't know that yet when it
  // plays next.
  expect(await phone.updateAccount({ name: '', account, password: 'neu45678' })).toBe(true)
  await tablet.play({ 0: 1 })
  tablet.answerWith(1)
  // Asks the service for the learner, as at a start of the app, and finds that the session has
  // ended.
  await tablet.restoreUser()
  await vi.waitFor(() => expect(tablet.said.join()).toContain('You were logged out'))
  expect(await tablet.signIn(account, 'neu45678')).toBe(true)
  // The answer was given under the ended session. It has to have waited on the tablet and goes out
  // now that the same learner is back.
  await tablet.learner().synchronise()
  await phone.learner().synchronise()
  expect(await phone.look()).toEqual(await tablet.look())
  expect((await phone.look()).boxes[2]).toEqual([0])
})

test('reminders follow what is due, and whom the app serves', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2027, 0, 11, 8) })
  const phone = await openApp()
  /** The reminders of the next three days. */
  const see = (hour?: number, ...counts: number[]) =>
    vi.waitFor(() =>
      expect(phone.reminders().slice(0, 3)).toEqual(
        counts.map((count, day) => [day + 1, hour, `${count} questions need your review today`]),
      ),
    )

  await phone.play({ 0: 0, 1: 0, 2: 1 })
  // The first argument is the hour, the others are the counts for the next three days. Cards 0 and
  // 1 were wrong and are due tomorrow, card 2 was right and follows on the third day. Cards that
  // aren't reviewed stay due, hence 2, 2, 3.
  await see(7, 2, 2, 3)
  // The third day's only card is now due tomorrow.
  await phone.play({ 2: 0 })
  await see(7, 3, 3, 3)

  const { settings } = phone.learner()
  const setting = newUserSetting('', false)
  await settings.save({ ...setting, hourPush: 20 })
  await see(20, 3, 3, 3)
  await settings.save({ ...setting, pushSetting: 1 })
  // Without counts an empty list is expected: this setting turns the reminders off.
  await see()
  await settings.save(setting)
  await see(7, 3, 3, 3)

  phone.goOnline(true)
  await phone.signUp({ ...form, account: 'reminded' })
  await see(7, 3, 3, 3)
  await phone.logOut()
  // The cards went to the account with the sign-up, so the guest has nothing due and must not be
  // reminded of them.
  await see()
  vi.useRealTimers()
})

/**
 * A new seed for each run, from 1 to 100000. It stands in the test's name, and setting `SEED` to
 * it repeats the same choices.
 */
const seed = Number(process.env.SEED || 1 + (Date.now() % 100_000))

test(`whatever learners do, each card is in one place and each review on one day (SEED=${seed})`, async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 20, 9) })
  const random = seeded(seed)
  const pick = (count: number) => Math.floor(random() * count)
  const [phone, tablet] = [await openApp(), await openApp()]
  for (const device of [phone, tablet]) device.goOnline(true)
  await phone.signUp({ ...form, account: 'random' })
  await tablet.signIn('random', form.password)
  const devices = [phone, tablet]
  // The totals are counted here independently of the app and compared with its own at the end.
  let answers = 0
  let points = 0

  const steps = {
    play: async (device: typeof phone) => {
      // The same card can be drawn more than once. `Object.fromEntries` keeps its last answer, so
      // cards 3, 5 and 3 make a game with two answers. That is why the answers are counted from
      // the game and not from `cards`.
      const cards = Array.from({ length: 1 + pick(12) }, () => [pick(12), random() < 0.7 ? 1 : 0])
      const game = Object.fromEntries(cards)
      answers += Object.keys(game).length
      for (const right of Object.values(game)) points += right ? 3 : 1
      await device.play(game)
    },
    bookmark: (device: typeof phone) => device.mark(pick(12), 'bookmarked'),
    ignore: (device: typeof phone) => device.mark(pick(12), 'ignored'),
    reload: async (device: typeof phone) => {
      // What is shown must be the same when it is read from storage again.
      const before = await device.look()
      device.reload()
      expect(await device.look()).toEqual(before)
    },
    synchronise: (device: typeof phone) => device.learner().synchronise(),
    meet: async () => {
      for (const device of devices) device.goOnline(true)
      // At the same time and not in turn, so that the requests of the two devices mix at the
      // service.
      await Promise.all(devices.map(device => device.learner().synchronise()))
    },
    lose: async (device: typeof phone) => {
      device.goOnline(true)
      device.loseReplies(1 + pick(4))
      await device.learner().synchronise()
      device.loseReplies(0)
    },
    /** Closes the app in the middle of a synchronisation and opens it again. */
    end: async (device: typeof phone) => {
      device.goOnline(true)
      const exchange = device.learner().synchronise()
      // Lets the event loop turn 0 to 59 times, so that the reload hits the exchange at a random
      // point.
      for (let left = pick(60); left > 0; left--) await new Promise(setImmediate)
      device.reload()
      await exchange
    },
    /** Clocks can also be set back. */
    sleep: async () => void vi.setSystemTime(Date.now() + 86_400_000 * (pick(6) - 1)),
  }
  // Used twice among the 22 chances below. A step is thus a game in 12 of 22 cases, and a mark in
  // 4 of 22.
  const often = ['play', 'play', 'play', 'play', 'play', 'play', 'bookmark', 'ignore'] as const
  const chances = [
    ...often,
    ...often,
    'reload',
    'synchronise',
    'meet',
    'lose',
    'end',
    'sleep',
  ] as const

  for (let step = 0; step < 600; step++) {
    // A second passes before each step, so that what follows has a later time than the step
    // before, unless the clock was set back.
    vi.setSystemTime(Date.now() + 1000)
    const device = devices[pick(2)]!
    // Mostly offline, so that changes pile up and meet those of the other device later.
    device.goOnline(random() < 0.1)
    await steps[chances[pick(chances.length)]!](device)
    // Waits for both devices, since a step can set work going on either of them, and the clock
    // must not move under it.
    for (const each of devices) await each.rest()

    const { boxes, due, ignored } = await device.look()
    const stored = await device.readProgress()
    // Collects for each card the places where it is shown. Card 4 in box 2 gives [2]; a card in
    // two boxes gives two entries and a missing one none, and neither matches the single stored
    // place.
    const places = cardIds.map((_, card) =>
      ignored.includes(card)
        ? ['ignored']
        : boxes.flatMap((box, at) => box.filter(c => c === card).map(() => at)),
    )
    expect(places).toEqual(
      stored.boxes.map((box, card) => [ignored.includes(card) ? 'ignored' : box]),
    )
    expect(due).toEqual(stored.due)
    expect(boxes.flat().some(card => ignored.includes(card))).toBe(false)
  }

  for (const device of [phone, tablet, phone]) {
    device.goOnline(true)
    await device.learner().synchronise()
  }
  const met = await phone.look()
  expect(await tablet.look()).toEqual(met)
  // In spite of lost replies and interrupted exchanges, the service must have counted every answer
  // once: no more and no fewer than the test did itself.
  expect([met.answered[0]?.[0], met.points]).toEqual([answers, points])
  vi.useRealTimers()
})

test('the list of activities tells once which topic was practised', async () => {
  const phone = await openApp()
  phone.goOnline(true)
  expect(await phone.signUp({ ...form, account: 'mai_anh' })).toBe(true)
  await phone.play({ 0: 1 })
  await phone.play({ 1: 1 })
  await phone.rest()
  const { appId, ask, userId } = phone.learner().owner
  const { result } = await ask('getFriendsActivities', { friendId: userId, appId })
  // For an array, `toMatchObject` also compares the length. A second entry for the second game
  // would fail here.
  expect(result).toMatchObject([{ userId, message: 'Practiced ""' }])
})
