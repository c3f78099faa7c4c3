/*
 * Lets simulated devices practise, mark, write and share against a service whose database is put
 * back to an earlier backup, then checks that what the backup lacks returns and that nothing
 * counts twice. The usual path is to sign up, call `backUp`, change something that the backup will
 * lack, call `restore` and let the devices synchronise in turn with `meet`. The outcome is read
 * with `look` and `lookOn`, often also on a new device, which has nothing of its own and so shows
 * what the service holds. The last test mixes all this in a random order and keeps its own count
 * of what must be left.
 */
import { beforeEach, expect, inject, test, vi } from 'vitest'
import { startServer } from '../../../server/http/server'
import { openStore } from '../../../server/store/open-store'
import { Device as PlainDevice } from '../../../server/testing/device'
import { newUserSetting } from '../../../shared/learning/settings'
import { Card, Topic } from '../../../shared/records'
import { SetSource, TopicStatus } from '../../../shared/records/codes'
import { seeded } from '../../games/testing/fixtures'
import { cardIds, form, openDevice } from '../testing/device'
import { holdRequests } from '../testing/held-requests'
import { useRestorableService } from '../testing/restorable-service'

/** Each device loads the whole app, which is slow when many tests run at once. */
vi.setConfig({ testTimeout: 600_000 })

const { address, backUp, database, restore } = useRestorableService()
// Vitest calls a function that such a hook returns as its cleanup, and the mock is a function, so
// `void` drops it.
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))

type Device = Awaited<ReturnType<typeof openDevice>>

async function openApp() {
  const device = await openDevice(address())
  device.goOnline(true)
  return device
}

/**
 * The devices take turns, so a later one gets what an earlier one has just sent, but not the other
 * way round. Where the first must also learn of the last one's changes it is named again, as in
 * `meet(phone, tablet, phone)`.
 */
async function meet(...devices: Device[]) {
  for (const device of devices) {
    await device.learner().synchronise()
    await device.rest()
  }
}

/** What `look` doesn't tell: the settings, notes, and own topics with their cards. */
async function lookOn({ hour, learner }: Device) {
  const { notes, ownCards, ownTopics } = learner()
  const [cards, topics] = await Promise.all([ownCards.load(), ownTopics.load()])
  await notes.refresh(cardIds[0]!)
  // Topics and cards are sorted, so that two devices with the same content compare as equal even
  // if they load it in different orders.
  return {
    hour: hour(),
    note: (await notes.ofCard(cardIds[0]!))?.noteContent,
    topics: topics.map(({ id, name }) => [id, name]).sort(),
    cards: cards.map(({ id, parentId, frontText }) => [id, parentId, frontText]).sort(),
  }
}

/**
 * Saves a complete set of settings, so each one except the hour goes back to what `newUserSetting`
 * gives.
 */
const setHour = ({ learner }: Device, hourPush: number) =>
  learner().settings.save({ ...newUserSetting('', false), hourPush })

test('what a backup lacks comes back from all devices, and counts once', async () => {
  const phone = await openApp()
  await phone.signUp(form)
  await phone.play({ 0: 1, 1: 0 })
  await phone.mark(9, 'bookmarked')
  await setHour(phone, 20)
  await phone.learner().notes.write(cardIds[0]!, 'early')
  const old = await phone.createTopic('Old')
  // The backup contains this card and the learner deletes it later, so the deletion has to be sent
  // again as well; otherwise the card would return with the restore.
  await phone.addCard(old, Card.create({ frontText: 'to be deleted' }))
  const tablet = await openApp()
  await tablet.signIn(form.account, form.password)
  await meet(phone, tablet)
  await backUp()

  await phone.play({ 2: 1, 3: 1 })
  await tablet.play({ 1: 1, 4: 0, 5: 1 })
  await meet(phone, tablet)
  await phone.play({ 2: 1 })
  // Marking a card a second time removes the mark. Card 9 is bookmarked in the backup, so here the
  // removal is what gets lost, and the result must contain card 10 alone.
  await phone.mark(9, 'bookmarked')
  await phone.mark(10, 'bookmarked')
  await tablet.mark(11, 'ignored')
  await setHour(tablet, 21)
  await phone.learner().notes.write(cardIds[0]!, 'late')
  await phone.deleteCards(old)
  await phone.addCard(await phone.createTopic('New'), Card.create({ frontText: 'new' }))
  // The second round brings the phone what the tablet sent in the first. Without it, the phone's
  // state wouldn't be complete enough to compare with.
  await meet(phone, tablet, phone, tablet)
  const before = await phone.look()
  const others = await lookOn(phone)
  expect(others).toMatchObject({
    hour: 21,
    note: 'late',
    topics: { length: 2 },
    cards: { length: 1 },
  })
  // Before the backup there were 2 answers with 1 right. Then the phone gave 2 and 1, all right,
  // and the tablet 3 with 2 right, which makes 8 answers with 6 right.
  expect(before).toMatchObject({ answered: [[8, 6]], bookmarks: [10], ignored: [11] })
  expect(await tablet.look()).toEqual(before)

  await restore()
  // Somebody goes on before the devices have noticed.
  await tablet.play({ 6: 1 })
  await tablet.rest()
  await meet(phone, tablet, phone, tablet)
  const after = await phone.look()
  // The one right answer after the restore adds 1 to both counts, 3 points and one game. If a game
  // from before were sent again and counted twice, these numbers would be higher.
  expect(after).toMatchObject({
    answered: [[9, 7]],
    points: before.points! + 3,
    bookmarks: [10],
    ignored: [11],
    scores: before.scores + 1,
  })
  expect(await tablet.look()).toEqual(after)

  // This device has seen nothing before, so what it shows must come from the service. The old
  // devices could still look right from their own records.
  const newDevice = await openApp()
  await newDevice.signIn(form.account, form.password)
  await meet(newDevice)
  expect(await newDevice.look()).toEqual(after)
  expect(await lookOn(newDevice)).toEqual(others)

  // Another round for all devices shows that the recovery has come to an end and adds nothing
  // more.
  await meet(phone, tablet, newDevice)
  expect(await newDevice.look()).toEqual(after)
})

test('an account that the backup lacks goes on after a new registration, on all devices', async () => {
  // The backup is made before the registration, so after the restore the service knows neither the
  // account nor its logins.
  await backUp()
  const phone = await openApp()
  await phone.signUp(form)
  await phone.play({ 0: 1, 1: 0 })
  await setHour(phone, 20)
  await phone.learner().notes.write(cardIds[0]!, 'mine')
  await phone.addCard(await phone.createTopic('Mine'), Card.create({ frontText: 'own' }))
  const tablet = await openApp()
  await tablet.signIn(form.account, form.password)
  await tablet.play({ 2: 1 })
  await meet(phone, tablet, phone, tablet)
  const before = await phone.look()
  const others = await lookOn(phone)

  await restore()
  await phone.play({ 3: 1 })
  await tablet.play({ 4: 1 })
  await meet(phone)
  await phone.findLostAccount()
  expect(phone.isLost()).toBe(true)
  // The same account name is registered again with another password, while the device still holds
  // the records of the lost account.
  expect(await phone.signUp({ ...form, password: 'neu45678', confirmation: 'neu45678' })).toBe(true)
  expect(phone.said.join()).toContain('There is some practice progress on this device')
  await meet(phone, tablet)
  await tablet.findLostAccount()
  // The phone has registered the account again by now, so for the tablet it isn't lost. It needs
  // the new password, though.
  expect(tablet.isLost()).toBe(false)
  expect(await tablet.signIn(form.account, 'neu45678')).toBe(true)
  await meet(tablet, phone, tablet)

  const after = await phone.look()
  // Four games were played, two before the restore and two after. They have 2 + 1 + 1 + 1 = 5
  // answers, of which only card 1 was wrong, and the last two right ones add 2 × 3 = 6 points.
  expect(after).toMatchObject({ answered: [[5, 4]], points: before.points! + 6, scores: 4 })
  for (const device of [tablet, await openApp()]) {
    if (device !== tablet) await device.signIn(form.account, 'neu45678')
    await meet(device)
    expect([await device.look(), await lookOn(device)]).toEqual([after, others])
  }
})

/** Changes something in the service's database. */
async function change(sql: string, ...values: (string | undefined)[]) {
  // This opens a connection of its own beside that of the running service, so it has to be closed
  // again after the statement.
  const store = openStore(database())
  await store.run(sql, ...values)
  await store.close()
}

/** What a device may do first after a restore, while the learner already goes on with another one. */
const firstActs: Record<string, (device: Device) => Promise<unknown>> = {
  // Nothing to do here, since the test lets the tablet synchronise right after the act anyway.
  synchronises: async () => {},
  'plays a game': device => device.play({ 5: 1 }),
  async 'gets a new card'(device) {
    // The topic is the one that the phone created and the tablet fetched before the restore. The
    // new card thus belongs to a topic that the restored service lacks until the tablet sends it
    // again.
    const [topic] = await device.learner().ownTopics.load()
    await device.addCard(topic!, Card.create({ frontText: 'first act' }))
  },
}

test.each(Object.entries(firstActs))(
  'a new phone gets all that only the tablet still has, which first %s',
  async (_name, act) => {
    const phone = await openApp()
    await phone.signUp(form)
    const tablet = await openApp()
    await tablet.signIn(form.account, form.password)
    await meet(phone, tablet)
    await backUp()
    await phone.play({ 0: 1, 1: 0 })
    await phone.mark(9, 'bookmarked')
    await phone.learner().notes.write(cardIds[0]!, 'mine')
    await phone.addCard(await phone.createTopic('Mine'), Card.create({ frontText: 'own' }))
    await meet(phone, tablet)
    const before = await lookOn(tablet)
    expect(before).toMatchObject({ note: 'mine', topics: { length: 1 }, cards: { length: 1 } })

    await restore()
    // The first phone takes no part from here on, so its games, mark, note and cards can come back
    // from the tablet alone.
    const newPhone = await openApp()
    await newPhone.signIn(form.account, form.password)
    await newPhone.play({ 4: 1 })
    await meet(newPhone)
    await act(tablet)
    await tablet.rest()
    await meet(tablet, newPhone, tablet)
    const after = await lookOn(newPhone)
    const progress = await newPhone.look()
    expect([await tablet.look(), await lookOn(tablet)]).toEqual([progress, after])
    // Cards 0 and 1 come from the lost game and card 4 from the new phone. The first box is left
    // out, and other cards may be there too, because one of the acts plays card 5.
    expect(progress.boxes.slice(1).flat()).toEqual(expect.arrayContaining([0, 1, 4]))
    expect([progress.bookmarks, after.note]).toEqual([[9], 'mine'])
    expect(after.topics).toEqual(before.topics)
    // One of the acts adds a card, so the earlier ones must be among the cards but needn't be all
    // of them. No act adds a topic, so those are compared exactly.
    expect(after.cards).toEqual(expect.arrayContaining(before.cards))
  },
)

test('a copied card set comes back too', async () => {
  const author = await openApp()
  await author.signUp({ ...form, account: 'author' })
  const { id, ...topic } = await author.createTopic('Tides')
  await author.addCard({ ...topic, id }, Card.create({ frontText: 'ebb' }))
  await meet(author)
  // The set is published before the backup, so the restored service still has the original. What
  // it lacks is the learner's copy.
  await change('INSERT INTO PublishedTopic VALUES(?)', id)
  const [tablet, phone] = [await openApp(), await openApp()]
  await tablet.signUp(form)
  await phone.signIn(form.account, form.password)
  await meet(tablet, phone)
  await backUp()
  await tablet.importCardSet(Topic.create({ importedId: id }), SetSource.here, '')
  await restore()
  await phone.play({ 0: 1 })
  // The phone comes first and finds nothing of the copy. The tablet then sends it, and the phone
  // gets it in its second turn.
  await meet(phone, tablet, phone)
  const { cards, topics } = await lookOn(phone)
  expect([topics.map(([, name]) => name), cards.map(([, , text]) => text)]).toEqual([
    ['Tides'],
    ['ebb'],
  ])
})

test('a shared card set that the backup lacks waits for approval again', async () => {
  const [author, admin] = [await openApp(), new PlainDevice(address())]
  await author.signUp(form)
  await admin.signUp('head_of_school')
  await change("UPDATE Account SET permissions = '[1]' WHERE id = ?", admin.userId)
  // Also checks that exactly one set waits. A set that was sent again twice, or the private one,
  // would show up here.
  const approve = async () => {
    const folders = { folderId: '-100', openedId: '-100', appId: author.learner().owner.appId }
    const waiting = await admin.call('getTopicsWaitingStatus', { ...folders, before: -1 })
    expect(waiting.map(({ name }) => name)).toEqual(['Tides'])
    expect(await admin.call('approveTopic', { userId: admin.userId, topic: waiting[0]! })).toBe(1)
  }
  const statuses = async () => {
    // Two rounds, so that the second can fetch what became of the things that the first has sent
    // again.
    await meet(author, author)
    return (await author.learner().ownTopics.load())
      .map(({ name, status }) => [name, status])
      .sort()
  }
  const topic = await author.createTopic('Tides')
  // This topic is never shared. It must keep its status throughout, which shows that the recovery
  // doesn't submit other topics for approval.
  await author.createTopic('Diary')
  await author.addCard(topic, Card.create({ frontText: 'ebb' }))
  await meet(author)
  await backUp()
  await author.shareOwnTopic(topic)
  await meet(author)
  await approve()
  const { published, shared, waiting } = TopicStatus
  const accepted = [
    ['Diary', published],
    ['Tides', shared],
  ]
  expect(await statuses()).toEqual(accepted)
  await restore()
  // The backup was made before the set was shared, so both the request and the approval are gone.
  // The author's device can repeat the request but not the approval.
  expect(await statuses()).toEqual([
    ['Diary', published],
    ['Tides', waiting],
  ])
  await approve()
  expect(await statuses()).toEqual(accepted)

  // Loaded anew because `topic` still has the status from its creation, while the set has been
  // approved since.
  const tides = (await author.learner().ownTopics.load()).find(({ id }) => id === topic.id)!
  await author.shareOwnTopic(tides)
  await meet(author)
  // This time the backup contains the request and lacks only the approval, so the set must wait
  // again, not keep the status that the device remembers.
  await backUp()
  await approve()
  expect(await statuses()).toEqual(accepted)
  await restore()
  expect(await statuses(), 'while it waited again').toContainEqual(['Tides', waiting])
  await approve()
  expect(await statuses()).toEqual(accepted)
})

test('a restore in the middle of a synchronisation is noticed too', async () => {
  const [phone, tablet] = [await openApp(), await openApp()]
  await phone.signUp(form)
  await tablet.signIn(form.account, form.password)
  await meet(phone, tablet)
  await backUp()
  await phone.mark(9, 'bookmarked')
  await meet(phone, tablet)

  const held = holdRequests(address => !address.endsWith('memory'))
  const exchange = tablet.learner().synchronise()
  // Waits until the tablet is in the middle of its synchronisation, with several requests on hold,
  // so that the restore falls between them.
  await vi.waitFor(() => expect(held.count()).toBeGreaterThan(5))
  // New requests pass from here on, which the new phone needs, while those already held stay so
  // until `release`.
  vi.unstubAllGlobals()
  await restore()
  const newPhone = await openApp()
  await newPhone.signIn(form.account, form.password)
  await newPhone.play({ 4: 1 })
  await meet(newPhone)
  held.release()
  await exchange
  await meet(tablet, newPhone)
  // The first phone doesn't synchronise after the restore, so the bookmark can only come from the
  // tablet, whose exchange was interrupted.
  expect((await newPhone.look()).bookmarks).toEqual([9])
})

test('points stay if the service answers only after a restore was noticed', async () => {
  const phone = await openApp()
  await phone.signUp(form)
  await phone.play({ 0: 1, 1: 1, 2: 1 })
  await meet(phone)
  await backUp()
  await phone.play({ 3: 1 })
  await meet(phone)
  // Holds just the request for the profiles, so that the phone can notice the restore by other
  // requests before this answer arrives.
  const held = holdRequests((_address, body) => body.includes('getUserProfiles'))
  const exchange = phone.learner().synchronise()
  await vi.waitFor(() => expect(held.count()).toBe(1))
  await restore()
  await phone.mark(9, 'bookmarked')
  // The order matters: the lost points must already wait again when the late answer comes, or the
  // test wouldn't show that this answer leaves them alone.
  await vi.waitFor(async () => {
    const waiting = await phone.databases.learner.query(
      "SELECT 1 FROM Waiting WHERE kind = 'Profile'",
    )
    expect(waiting).toHaveLength(1)
  })
  held.release()
  await exchange
  await meet(phone, phone)
  // Four right answers at 3 points each, three from before the backup and one from after it.
  expect((await phone.look()).points).toBe(12)
})

test('nothing waits for ever because it was published before the backup', async () => {
  const author = await openApp()
  await author.signUp(form)
  const topic = await author.createTopic('Tides')
  await author.addCard(topic, Card.create({ frontText: 'ebb' }))
  await meet(author)
  await change('INSERT INTO PublishedTopic VALUES(?)', topic.id)
  await backUp()
  await author.mark(9, 'bookmarked')
  await meet(author)
  await restore()
  await meet(author, author)
  // An entry that the service never accepts would stay in this table and be sent at each
  // synchronisation, so it has to be empty at the end.
  expect(await author.databases.learner.query('SELECT id FROM Waiting')).toEqual([])
  expect((await author.look()).bookmarks).toEqual([9])
})

test.runIf(inject('postgres'))(
  'processes that start at different times look like no restore',
  async () => {
    const phone = await openApp()
    await phone.signUp(form)
    // A second process on the same database, started later than the first. Port 0 lets the system
    // choose a free one.
    const other = await startServer({ port: 0, database: database(), appFolder: '/nowhere' })
    const tablet = await openDevice(other.address)
    tablet.goOnline(true)
    await tablet.signIn(form.account, form.password)
    // Forgets earlier warnings, so that the check below counts those from the rounds alone.
    vi.mocked(console.warn).mockClear()
    for (let round = 1; round < 4; round++) {
      await phone.play({ [round]: 1 })
      await tablet.play({ [round + 4]: 1 })
      await meet(phone, tablet)
      // The devices swap servers within each round, so both see marks and starts from either
      // process. A later start by itself must not be taken for a restore.
      phone.use(other.address)
      tablet.use(address())
      await meet(phone, tablet)
      phone.use(address())
      tablet.use(other.address)
    }
    expect(console.warn).not.toHaveBeenCalledWith('The service was restored from a backup')
    // Three rounds with one right answer on each device: 3 × 2 × 3 = 18.
    expect((await phone.look()).points).toBe(18)
    await other.close()
  },
)

test('a device that sends its choices again sends later ones of other devices too', async () => {
  const phone = await openApp()
  await phone.signUp(form)
  const tablet = await openApp()
  await tablet.signIn(form.account, form.password)
  await meet(phone, tablet)
  await backUp()
  for (const [device, hour] of [
    [phone, 20],
    [tablet, 21],
  ] as const) {
    // The phone goes first with 20 and the tablet follows with 21, so the tablet's choice is the
    // later one and must win.
    await setHour(device, hour)
    // The tablet removes it.
    await device.mark(9, 'bookmarked')
    await meet(phone, tablet, phone)
  }
  // The same backup is restored for each device. In the first pass the phone synchronises twice
  // and the tablet not at all, so the phone itself must send the hour 21 and the removed bookmark
  // that came from the tablet.
  for (const first of [phone, tablet]) {
    await restore()
    await meet(first, phone)
    expect([phone.hour(), (await phone.look()).bookmarks]).toEqual([21, []])
  }
})

test('a note that the backup lacks is kept beside what another device has written since', async () => {
  const [phone, tablet] = [await openApp(), await openApp()]
  await phone.signUp(form)
  await tablet.signIn(form.account, form.password)
  await meet(phone, tablet)
  await backUp()
  const cardId = cardIds[0]!
  await phone.learner().notes.write(cardId, 'of the phone')
  await phone.rest()
  await restore()
  // The tablet writes before the phone has sent its note again, so the service already has another
  // text for this card when the lost one arrives.
  await tablet.learner().notes.write(cardId, 'of the tablet')
  await tablet.rest()
  await meet(phone, tablet)
  const { note } = await lookOn(phone)
  // Both texts are kept, separated by an empty line, and the tablet must end up with the same
  // result.
  expect(note).toBe('of the phone\n\nof the tablet')
  expect((await lookOn(tablet)).note).toBe(note)
})

test('a note that only another device still has is kept beside a new one, without what it replaced', async () => {
  const [phone, tablet] = [await openApp(), await openApp()]
  await phone.signUp(form)
  await tablet.signIn(form.account, form.password)
  const [cardId, otherId] = cardIds as [string, string]
  const write = async (device: Device, id: string, text: string) => {
    await device.learner().notes.write(id, text)
    await meet(device)
  }
  const textOf = async ({ learner }: Device, id: string) => {
    await learner().notes.refresh(id)
    return (await learner().notes.ofCard(id))?.noteContent
  }
  // Two cards show two cases: the first gets a new note after the restore, the second doesn't.
  for (const id of [cardId, otherId]) await write(phone, id, 'early')
  await backUp()
  for (const id of [cardId, otherId]) {
    await write(phone, id, 'late')
    // Reading the note also brings it to the tablet, which is the only device to send it again
    // later.
    expect(await textOf(tablet, id)).toBe('late')
  }
  await meet(tablet)
  await restore()
  const newPhone = await openApp()
  await newPhone.signIn(form.account, form.password)
  expect(await textOf(newPhone, cardId)).toBe('early')
  await write(newPhone, cardId, 'new')
  await meet(tablet)
  // Notes are fetched once in a session, so without a new one the phone would still show what it
  // read before the tablet sent its notes.
  newPhone.reload()
  const texts = await Promise.all([cardId, otherId].map(id => textOf(newPhone, id)))
  // 'early' must be missing from both, since 'late' had replaced it. The parts are sorted because
  // their order doesn't matter here.
  expect(texts.map(text => text!.split('\n\n').sort())).toEqual([['late', 'new'], ['late']])
})

test('a login that the backup lacks is noticed before the learner changes anything', async () => {
  const phone = await openApp()
  await phone.signUp(form)
  await meet(phone)
  await backUp()
  const tablet = await openApp()
  await tablet.signIn(form.account, form.password)
  await meet(tablet)
  await restore()
  // The phone's login is in the backup and the tablet's isn't, so only the tablet may be told that
  // it was logged out.
  await meet(phone, tablet)
  expect(phone.said.join()).not.toContain('You were logged out')
  expect(tablet.said.join()).toContain('You were logged out')
})

test('points count once whose request got no response before the restore', async () => {
  const phone = await openApp()
  await phone.signUp(form)
  await meet(phone)
  await backUp()
  await phone.play({ 0: 1, 1: 1 })
  await meet(phone)
  // The replies are lost, not the requests, so the phone can't tell whether these points have
  // arrived. They are still waiting when the service is restored.
  phone.loseReplies(10, 'updateProfiles')
  await phone.play({ 2: 1 })
  await phone.rest()
  phone.loseReplies(0)
  const { points } = await phone.look()
  await restore()
  await meet(phone, phone)
  expect((await phone.look()).points).toBe(points)
})

test('what the service has forgotten after half a year counts only once', async () => {
  const phone = await openApp()
  await phone.signUp(form)
  await phone.play({ 0: 1, 1: 0 })
  await meet(phone)
  const { answered, points } = await phone.look()
  // Only the date is faked, so timers and requests run as usual. After 200 days the device must no
  // longer ask about its old requests, as the service's not knowing them would look like a loss.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 200 * 86_400_000 })
  await backUp()
  await restore()
  await meet(phone)
  expect(await phone.look()).toMatchObject({ answered, points })
  vi.useRealTimers()
})

/**
 * The title shows the seed, so a failed run can be repeated by setting SEED to the same number.
 * Otherwise it lies between 1 and 100000.
 */
const seed = Number(process.env.SEED || 1 + (Date.now() % 100_000))

test(`nothing is lost or counted twice after restores at any time (SEED=${seed})`, async () => {
  const random = seeded(seed)
  const pick = (count: number) => Math.floor(random() * count)
  const phone = await openApp()
  await phone.signUp(form)
  const tablet = await openApp()
  await tablet.signIn(form.account, form.password)
  const devices = [phone, tablet, await openApp()]
  await devices[2]!.signIn(form.account, form.password)
  const rest = () => Promise.all(devices.map(device => device.rest()))
  await meet(...devices)
  await backUp()
  let answers = 0
  let points = 0
  const bookmarks = new Set<number>()
  const texts: string[] = []
  const changes = [
    async (device: Device) => {
      const card = pick(12)
      // A second mark would remove the bookmark, and `bookmarks` only ever grows, so a card that
      // this device already shows as bookmarked is left out.
      if ((await device.look()).bookmarks.includes(card)) return
      bookmarks.add(card)
      await device.mark(card, 'bookmarked')
    },
    async (device: Device) => {
      const topics = await device.learner().ownTopics.load()
      // The index may be one past the last topic, which gives undefined and so a new topic. With
      // no topics yet, that is the sure outcome.
      const topic = topics[pick(topics.length + 1)] ?? (await device.createTopic('New'))
      // The text is the number of cards so far, so each is unique and a lost or doubled card shows
      // up in the comparison.
      texts.push(`${texts.length}`)
      await device.addCard(topic, Card.create({ frontText: texts.at(-1) }))
    },
    (device: Device) => device.learner().notes.write(cardIds[pick(2)]!, `note ${pick(100)}`),
    (device: Device) => device.learner().notes.refresh(cardIds[pick(2)]!).catch(console.warn),
  ]
  for (let step = 0; step < 60; step++) {
    const device = devices[pick(devices.length)]!
    // The device is offline in about a fifth of the steps, and in a quarter of them it loses one
    // to five replies.
    device.goOnline(random() < 0.8)
    device.loseReplies(random() < 0.25 ? 1 + pick(5) : 0)
    const chance = random()
    if (chance < 0.25) await changes[pick(changes.length)]!(device)
    else if (chance < 0.6) {
      const cards = Array.from({ length: 1 + pick(4) }, () => [pick(12), pick(2)])
      // If a card was drawn twice, the last pair wins: [3, 0] and [3, 1] become one right answer.
      // So answers and points are counted from the game, not from the drawn pairs.
      const game: Record<number, 0 | 1> = Object.fromEntries(cards)
      answers += Object.keys(game).length
      for (const right of Object.values(game)) points += right ? 3 : 1
      await device.play(game)
      if (random() < 0.7) await device.rest()
    } else if (chance < 0.8) await meet(device)
    else {
      // All devices come to rest first, so that no request is under way when the backup is made or
      // restored.
      await rest()
      if (chance < 0.9) await backUp()
      else await restore()
    }
  }
  await rest()
  for (const device of devices) {
    device.loseReplies(0)
    device.goOnline(true)
  }
  // What a device can not send in the first round, the others get in a later one.
  for (let round = 0; round < 3; round++) await meet(...devices)
  // Notes are fetched once in each session.
  for (const device of devices) device.reload()
  const met = await phone.look()
  const others = await lookOn(phone)
  expect([met.answered[0]?.[0], met.points]).toEqual([answers, points])
  // Sorted by number, because the default order compares text and would put 10 before 9.
  expect(met.bookmarks).toEqual([...bookmarks].sort((a, b) => a - b))
  expect(others.cards.map(([, , text]) => text).sort()).toEqual(texts.sort())
  const newDevice = await openApp()
  await newDevice.signIn(form.account, form.password)
  await meet(newDevice)
  for (const device of [...devices, newDevice]) {
    expect([await device.look(), await lookOn(device)]).toEqual([met, others])
  }
})
