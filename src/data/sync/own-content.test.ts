/*
 * Checks that the learner's own topics and cards end up the same on all devices, whatever happens
 * on the way. The first test makes random changes through unreliable connections, restarts and
 * restored backups, and notes the last saved state of each record to compare with. The others
 * cover very large amounts of data, sharing and importing a topic of the greatest size, and
 * changes that reach a device while it stays open. They work with real app devices, but two of
 * them also write to the server's database directly.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { openStore } from '../../../server/store/open-store'
import { createTables } from '../../../server/store/tables'
import { AppConstants } from '../../../shared/basics/constants'
import { newOwnId } from '../../../shared/basics/own-ids'
import { Card, Permission, Topic } from '../../../shared/records'
import { SetSource, SourceCode, TopicType } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { seeded } from '../../games/testing/fixtures'
import type { TopicChange } from '../content/own-topics'
import { form, openDevice } from '../testing/device'
import { useRestorableService } from '../testing/restorable-service'

/** Each device loads the whole app, which is slow when many tests run at once. */
vi.setConfig({ testTimeout: 600_000 })

const { address, backUp, database, restore } = useRestorableService()
// `void` discards the spy, which is itself a function: Vitest would call a function returned from
// `beforeEach` as a clean-up.
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))

type Device = Awaited<ReturnType<typeof openDevice>>
const isThere = ({ status }: { status: number }) => status !== -1

/** The topics and cards that a device has. */
async function look({ learner }: Device) {
  const { ownCards, ownTopics } = learner()
  const [cards, topics] = [await ownCards.load(), await ownTopics.load()]
  return textsOf(topics, cards)
}

/** The cards that are due at some time, and those that lack their topic's languages. */
async function lookAtCards({ learner }: Device) {
  const { due: reviews, ownCards, ownTopics } = learner()
  // Looks far ahead, so that cards whose review is still months away are included.
  const due = await reviews.cards(Date.now() + 400 * 86_400_000)
  const tagOf = new Map((await ownTopics.load()).map(({ id, tag }) => [id, tag]))
  const cards = (await ownCards.load()).filter(card => {
    // A topic's tag has the form of its two languages, like 16/21. Cards of a topic without a tag
    // aren't checked.
    const tag = tagOf.get(card.parentId)
    return tag && tag !== `${card.frontLanguage}/${card.backLanguage}`
  })
  return { due: due.map(({ cardId }) => cardId!).sort(), ofOtherLanguages: cards.length }
}

const textsOf = (topics: readonly Topic[], cards: readonly Card[]) => ({
  topics: topics.map(({ id, name }) => [id, name]).sort(),
  cards: cards.map(({ id, parentId, frontText }) => [id, parentId, frontText]).sort(),
})

/**
 * Without SEED, the clock gives a number from 1 to 100,000. The test's title shows it, so that the
 * same choices can be drawn again.
 */
const seed = Number(process.env.SEED || 1 + (Date.now() % 100_000))

test(`each topic and card ends as it was last changed, on all devices (SEED=${seed})`, async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2027, 2, 20, 9) })
  const random = seeded(seed)
  const pick = (count: number) => Math.floor(random() * count)
  const anyOf = <T>(list: readonly T[]) => list[pick(list.length)]
  const devices = [await openDevice(address()), await openDevice(address())]
  const [phone, tablet] = devices as [Device, Device]
  // Each device has two turns, because the phone can only fetch the tablet's changes after the
  // tablet has sent them.
  const meet = async () => {
    for (const device of [phone, tablet, phone, tablet]) {
      await device.learner().synchronise()
      await device.rest()
    }
  }
  for (const device of devices) device.goOnline(true)
  await phone.signUp(form)
  await tablet.signIn(form.account, form.password)
  await meet()
  // The loop may draw a restore before any backup, so one has to exist already.
  await backUp()

  /** What the learner did last with each topic and card. */
  const lastTopics = new Map<Id, Topic>()
  // Deleted cards stay in here with the status -1, which `isThere` filters out later.
  const lastCards = new Map<Id, Card>()
  const practised = new Set<Id>()
  // Gives each text a new number, so texts are unique and can serve as the sort order.
  let texts = 0
  /** Deleted topics that came back with cards which the deleting device didn't know, and stay without these. */
  const back = new Set<Id>()
  const isFilled = ({ id }: Topic) =>
    [...lastCards.values()].some(card => card.parentId === id && isThere(card))

  // Ids differ in each run, so the texts give the order.
  const topicsOf = async ({ learner }: Device) =>
    (await learner().ownTopics.load()).sort((a, b) => (a.name < b.name ? -1 : 1))
  const cardsOf = async ({ learner }: Device) =>
    (await learner().ownCards.load()).sort((a, b) => Number(a.frontText) - Number(b.frontText))

  async function changeTopic(device: Device, change: TopicChange) {
    const topic = anyOf(await topicsOf(device))
    if (topic) lastTopics.set(topic.id!, await device.changeOwnTopic(topic, change))
  }

  // Each change picks its topic or card from what the given device knows, which may be out of
  // date. It does nothing if there is none.
  const changes = {
    makeTopic: (device: Device) => device.createTopic(`Topic ${++texts}`),
    async addCard(device: Device) {
      const topic = anyOf(await topicsOf(device))
      if (topic) await device.addCard(topic, Card.create({ frontText: `${++texts}` }))
    },
    async correct(device: Device) {
      const card = anyOf(await cardsOf(device))
      if (card) await device.learner().ownCards.save(Card.copy(card, { frontText: `${++texts}` }))
    },
    rename: (device: Device) => changeTopic(device, { name: `Topic ${++texts}` }),
    speak: (device: Device) =>
      changeTopic(device, { languages: { frontLanguage: 16 + pick(3), backLanguage: 21 } }),
    async practise(device: Device) {
      const card = anyOf(await cardsOf(device))
      if (!card) return
      await device.playOwn(pick(2) as 0 | 1, { ...card, database: SourceCode.own })
      practised.add(card.id!)
    },
    async deleteCard(device: Device) {
      const card = anyOf(await cardsOf(device))
      if (card) await device.deleteOwnCards([card])
    },
    async deleteTopic(device: Device) {
      const topic = anyOf(await topicsOf(device))
      if (topic) await device.deleteOwnTopic(topic)
    },
  }
  // Repeated names are weights: of 17 entries, four add a card but only one deletes a topic, so
  // that enough content remains to work with.
  const chances = [
    ...(['makeTopic', 'makeTopic', 'addCard', 'addCard', 'addCard', 'addCard'] as const),
    ...([
      'correct',
      'correct',
      'correct',
      'rename',
      'rename',
      'speak',
      'practise',
      'practise',
      'practise',
      'deleteCard',
      'deleteTopic',
    ] as const),
  ]

  for (let step = 0; step < 150; step++) {
    // Gives the changes of different steps different times, so it is clear which one was last.
    vi.setSystemTime(Date.now() + 1000)
    const device = anyOf(devices)!
    device.goOnline(random() < 0.7)
    device.loseReplies(random() < 0.2 ? 1 + pick(4) : 0)
    device.delayReplies(random() < 0.2 ? pick(30) : 0)
    const chance = random()
    if (chance < 0.75) {
      const { ownCards, ownTopics } = device.learner()
      // The spies still call the real `save`. They show what the app itself stored, including
      // records that it changes along with the chosen one.
      const saved = [vi.spyOn(ownTopics, 'save'), vi.spyOn(ownCards, 'save')] as const
      await changes[anyOf(chances)!](device)
      for (const topic of saved[0].mock.calls.flat()) lastTopics.set(topic.id!, topic)
      for (const card of saved[1].mock.calls.flat()) lastCards.set(card.id!, card)
      for (const spy of saved) spy.mockRestore()
      // Checked after each change, because a deleted topic may have living cards only for a while.
      // Once noted in `back`, it stays there even if those cards are deleted later.
      for (const topic of lastTopics.values()) {
        if (!isThere(topic) && isFilled(topic)) back.add(topic.id!)
      }
      if (random() < 0.5) await device.rest()
    } else if (chance < 0.85) await device.learner().synchronise()
    else if (chance < 0.93) {
      // Closes the app in the middle of a synchronisation and opens it again.
      const exchange = device.learner().synchronise()
      // Lets the exchange advance by up to 59 turns of the event loop, so that the reload hits it
      // at different points.
      for (let left = pick(60); left > 0; left--) await new Promise(setImmediate)
      device.reload()
      // Waits for the interrupted exchange to end, so that it doesn't run on into the next step.
      await exchange
    } else {
      for (const each of devices) await each.rest()
      // What the server received after the last backup is gone after a restore. The expected
      // result takes no account of that, so the devices have to send it again.
      await (random() < 0.5 ? backUp() : restore())
    }
  }
  for (const device of devices) {
    await device.rest()
    device.loseReplies(0)
    device.delayReplies(0)
    device.goOnline(true)
  }
  await meet()
  await meet()
  const met = await look(phone)
  // A topic is expected if it wasn't deleted or if it still has cards. One that came back and lost
  // its cards again may be there or not: the phone decides, and the other devices have to agree
  // with it.
  const topics = [...lastTopics.values()].filter(
    topic =>
      isThere(topic) ||
      isFilled(topic) ||
      (back.has(topic.id!) && met.topics.some(([id]) => id === topic.id)),
  )
  const cards = [...lastCards.values()].filter(isThere)
  const expected = textsOf(topics, cards)
  // Cards that were practised and still exist have to be due at some time, even if their topic was
  // changed or came back.
  const known = cards.flatMap(({ id }) => (practised.has(id!) ? id! : []))
  const expectedCards = { due: known.sort(), ofOtherLanguages: 0 }
  expect(met).toEqual(expected)
  expect(await look(tablet)).toEqual(expected)
  for (const device of devices) expect(await lookAtCards(device)).toEqual(expectedCards)
  // This device has no data of its own, so it shows what the server alone has kept.
  const newDevice = await openDevice(address())
  newDevice.goOnline(true)
  await newDevice.signIn(form.account, form.password)
  await newDevice.learner().synchronise()
  expect(await look(newDevice)).toEqual(expected)
  expect(await lookAtCards(newDevice)).toEqual(expectedCards)
  vi.useRealTimers()
})

test('thousands of topics arrive on a new device, also with very many and very long cards', async () => {
  const phone = await openDevice(address())
  phone.goOnline(true)
  await phone.signUp(form)
  await phone.learner().synchronise()
  await phone.rest()
  const { userId } = phone.learner().owner
  const own = { userId, parentId: AppConstants.myDataRootId }
  const topics = many(5500).map(id => Topic.create({ ...own, id, type: TopicType.own, status: 1 }))
  const cards = many(10_500).map(id => Card.create({ userId, id, parentId: topics[0]!.id }))
  // This one card is saved again with each of the 21 batches below and gets a newer mark each
  // time. It still counts once in the total.
  const last = Card.create({ userId, id: newOwnId(), parentId: topics.at(-1)!.id })
  const frontText = 'a'.repeat(1_000_000)
  const long = topics
    .slice(1, 11)
    .map(({ id }) => Card.create({ userId, id: newOwnId(), parentId: id, frontText }))
  // Writes straight into the server's database, so the phone doesn't have to send all of this.
  const store = openStore(database())
  const tables = await createTables(store)
  for (let start = 0; start < cards.length; start += 500) {
    await store.write(async () => {
      const mark = await store.nextMark(userId)
      // The topics are used up after 11 batches; from then on this slice is empty and only cards
      // follow.
      await tables.topics.save(topics.slice(start, start + 500), mark)
      await tables.cards.save([...cards.slice(start, start + 500), last], mark)
    })
  }
  await store.write(async () => tables.cards.save(long, await store.nextMark(userId)))
  // Ten cards of a million characters in a single topic, each written with a mark of its own. The
  // ten in `long` instead belong to different topics and share one mark.
  const inOne = many(10).map(id =>
    Card.create({ userId, id, parentId: topics.at(-2)!.id, frontText }),
  )
  for (const card of inOne) {
    await store.write(async () => tables.cards.save([card], await store.nextMark(userId)))
  }
  await store.close()

  const tablet = await openDevice(address())
  tablet.goOnline(true)
  await tablet.signIn(form.account, form.password)
  await tablet.learner().synchronise()
  const { ownCards, ownTopics } = tablet.learner()
  expect(await ownTopics.load()).toHaveLength(topics.length)
  expect(await ownCards.load()).toHaveLength(cards.length + long.length + inOne.length + 1)
})

test('the longest topic that can be shared is approved and imported whole', async () => {
  const phone = await openDevice(address())
  const [{ loadWaitingCards }, { currentUser }] = await Promise.all([
    import('../content/waiting'),
    import('../../core/session'),
  ])
  phone.goOnline(true)
  await phone.signUp(form)
  const store = openStore(database())
  // Changes the permissions on the server only. The running app keeps its own copy of the user,
  // which is set separately below.
  await store.write(async () => store.run("UPDATE Account SET permissions = '[1]'"))
  await store.close()
  const topic = await phone.createTopic('Clouds')
  const { userId } = phone.learner().owner
  // Exactly as many cards as can be shared: the check passes now and fails once another is added.
  const cards = many(10_000).map((id, orderIndex) =>
    Card.create({ id, userId, orderIndex, parentId: topic.id, frontText: 'a'.repeat(200) }),
  )
  await phone.learner().ownCards.save(...cards)
  expect(await phone.canBeShared(topic)).toBe(true)
  await phone.shareOwnTopic(topic)
  await phone.learner().synchronise()
  currentUser().permission = Permission.create({ codes: [1] })
  const [waiting] = await phone.loadWaitingSets()
  expect(await loadWaitingCards(waiting!)).toHaveLength(cards.length)
  expect(await phone.approveSet(waiting!)).toBe(true)
  // One card more, even an empty one, takes the topic over the limit.
  await phone.addCard(topic, Card.create())
  expect(await phone.canBeShared(topic)).toBe(false)

  const tablet = await openDevice(address())
  tablet.goOnline(true)
  await tablet.signUp({ ...form, account: 'another' })
  const source = SetSource.here
  const [set] = await tablet.findCardSets({ words: 'clouds', source, byAccount: false })
  await tablet.importCardSet(set!, source, 'clouds')
  await tablet.learner().synchronise()
  await tablet.rest()
  expect(await tablet.learner().ownCards.load()).toHaveLength(cards.length)
})

/**
 * Defined after the tests that use it, which works because their bodies run only once the whole
 * module has been loaded.
 */
const many = (length: number) => Array.from({ length }, newOwnId)

test('what is written on one device reaches another one that stays open', async () => {
  const phone = await openDevice(address())
  phone.goOnline(true)
  await phone.signUp(form)
  const topic = await phone.createTopic('Rivers')
  const tablet = await openDevice(address())
  tablet.goOnline(true)
  await tablet.signIn(form.account, form.password)
  // From here on the test doesn't ask either device to synchronise, so the card has to arrive by
  // itself.
  tablet.followOtherDevices()
  await tablet.rest()
  const card = await phone.addCard(topic, Card.create({ frontText: 'Nile', backText: 'Africa' }))
  const arrived = async () => (await look(tablet)).cards
  // Looks again and again until the card is there, and fails after 30 seconds.
  await vi.waitFor(async () => expect(await arrived()).toEqual([[card.id, topic.id, 'Nile']]), {
    timeout: 30_000,
  })
})
