/*
 * Lets several simulated devices delete, correct and add own cards and topics against one service,
 * and checks that they agree afterwards. A test opens devices through `openApp`, lets their
 * content drift apart, often with one of them offline, and brings them together with `meet`.
 * `look` then gathers what a device shows from its lists, marks, answers and due counts into one
 * plain object that can be compared. A device that signs in at the end through `openAnother`
 * reveals what the service would hand on to a newcomer.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { listening } from '../../../shared/editions/listening'
import { Card, type Topic } from '../../../shared/records'
import { SourceCode } from '../../../shared/records/codes'
import { form, openDevice } from '../testing/device'
import { useRestorableService } from '../testing/restorable-service'

/** Each device loads the whole app, which is slow when many tests run at once. */
vi.setConfig({ testTimeout: 600_000 })

const { address, backUp, restore } = useRestorableService()
// `void` matters here: Vitest takes a function that `beforeEach` returns for a clean-up, and a spy
// is itself a function.
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))

type Device = Awaited<ReturnType<typeof openApp>>

async function openApp() {
  const device = await openDevice(address())
  // Imported here and not at the top, because these functions have to belong to the copy of the
  // app that this device loaded. They travel with the device, so a test calls `phone.keepWord` and
  // not a shared one.
  const [{ useEdition }, { keepWord }, { loadGameCards }] = await Promise.all([
    import('../testing/edition'),
    import('../content/dictionary'),
    import('../content/cards'),
  ])
  useEdition(listening)
  device.goOnline(true)
  return { ...device, keepWord, loadGameCards }
}

async function openDevices() {
  const phone = await openApp()
  await phone.signUp(form)
  const tablet = await openApp()
  await tablet.signIn(form.account, form.password)
  return { phone, tablet }
}

async function meet(...devices: Device[]) {
  // Goes round twice. With a phone and a tablet, the phone sends first, the tablet fetches that
  // and sends its own, and the phone gets the tablet's changes in the second round.
  for (const device of [...devices, ...devices]) {
    await device.learner().synchronise()
    await device.rest()
  }
}

/** A device that gets everything from the service. */
async function openAnother() {
  const device = await openApp()
  await device.signIn(form.account, form.password)
  await meet(device)
  return device
}

/** The latest card has the first place. */
const asAdded = (a: Card, b: Card) => b.orderIndex! - a.orderIndex!

const cardNamed = (frontText: string) =>
  Card.create({ frontText, frontLanguage: 16, backLanguage: 21, backText: '?' })

async function addCards(device: Device, topic: Topic, ...names: string[]) {
  const cards: Card[] = []
  // One after the other, so that the order of the names is the order of adding. `asAdded` restores
  // it later from `orderIndex`.
  for (const name of names) cards.push(await device.addCard(topic, cardNamed(name)))
  return cards
}

/** The own cards that a device asks, counts or lists anywhere, by their texts. */
async function look({ learner, loadGameCards }: Device) {
  const { boxes, ownCards, ownTopics, progress } = learner()
  const [cards, topics] = [await ownCards.load(), await ownTopics.load()]
  const nameOf = new Map(cards.map(({ id, frontText }) => [id, frontText]))
  // An id without a card becomes 'deleted' and isn't dropped, so a mark or an answer that outlives
  // its card makes the comparison fail.
  const namesOf = (ids: readonly string[]) => ids.map(id => nameOf.get(id) ?? 'deleted').sort()
  const marks = await boxes.allMarks()
  const { right } = await progress.lastAnswers()
  const lists = topics.map(({ id }) => ({
    parentId: id!,
    database: SourceCode.own,
    cardIds: cards.filter(({ parentId }) => parentId === id).map(card => card.id!),
  }))
  const sorted = await boxes.sort(lists)
  const answered = right.flatMap(([database, ids]) => (database === SourceCode.own ? ids : []))
  // The ids come from the answers and not from the loaded cards. A game that still asks a deleted
  // card would therefore show up in `asked`.
  const asked = await loadGameCards(
    { mode: 'practice', source: 'STATISTICS', cardIds: new Map([[SourceCode.own, answered]]) },
    10,
  )
  // Looks 200 days ahead, so that cards with a later review are counted too, and not just those of
  // today.
  const due = await learner().due.count(Date.now() + 200 * 86_400_000)
  return {
    topics: topics.map(({ name }) => name).sort(),
    cards: cards.map(({ frontText }) => frontText).sort(),
    bookmarks: namesOf(marks.flatMap(({ cardBookmarks }) => cardBookmarks)),
    ignored: namesOf(marks.flatMap(({ cardIgnores }) => cardIgnores)),
    ignoredInTopic: namesOf(sorted.flatMap(({ cardIgnores }) => cardIgnores)),
    asked: namesOf(asked.map(({ id }) => id!)),
    answered: namesOf(answered),
    due: [...due.values()].reduce((sum, count) => sum + count, 0),
  }
}

/** What the service tells others. */
async function askService({ learner }: Device) {
  const { appId, ask, userId } = learner().owner
  // The same 200 days as in `look`, which makes the two due counts comparable.
  const midnight = Date.now() + 200 * 86_400_000
  const today = await ask('updateTodayCards', { userId, appId, midnight, day: '20270101' })
  const topics = await ask('getTopicProgress', { userId })
  return { due: today.result?.cardNums, topics: topics.result.length }
}

test('what was deleted is nowhere asked, listed or counted, even after a backup was restored', async () => {
  const { phone, tablet } = await openDevices()
  const animals = await phone.createTopic('Animals')
  const [cat, dog, ant, bee] = await addCards(phone, animals, 'cat', 'dog', 'ant', 'bee')
  const plants = await phone.createTopic('Plants')
  const [oak] = await addCards(phone, plants, 'oak')
  await phone.playOwn(1, cat!, dog!, ant!)
  await phone.playOwn(1, oak!)
  const { boxes } = phone.learner()
  for (const { id, parentId } of [cat!, dog!, oak!]) {
    await boxes.toggle('bookmarked', id!, parentId!, SourceCode.own)
  }
  await boxes.toggle('ignored', bee!.id!, animals.id!, SourceCode.own)
  await meet(phone, tablet)
  // Cat, dog, ant and oak were answered, which makes four. Bee was ignored and has no answer.
  expect(await askService(phone)).toEqual({ due: 4, topics: 2 })
  // The backup still has the cards and the topic that are deleted next. After it is restored, the
  // service knows nothing of these deletions.
  await backUp()
  await phone.deleteOwnCards([cat!, bee!])
  await phone.deleteOwnTopic(plants)
  await meet(phone, tablet)

  const left = {
    topics: ['Animals'],
    cards: ['ant', 'dog'],
    bookmarks: ['dog'],
    ignored: [],
    ignoredInTopic: [],
    asked: ['ant', 'dog'],
    answered: ['ant', 'dog'],
    due: 2,
  }
  for (const device of [phone, tablet, await openAnother()])
    expect(await look(device)).toEqual(left)

  expect(await askService(phone)).toEqual({ due: 2, topics: 1 })

  // The phone doesn't return.
  await restore()
  // The tablet is now the one device here that knows of the deletions. It has to tell the service
  // again and must not take cat, bee and the plants back from it. The device that signs in
  // afterwards shows whether the service has learned it.
  await meet(tablet)
  for (const device of [tablet, await openAnother()]) expect(await look(device)).toEqual(left)
})

test('a deleted card that comes back is due again, with its latest answer', async () => {
  const { phone, tablet } = await openDevices()
  const [cat, dog] = await addCards(phone, await phone.createTopic('Animals'), 'cat', 'dog')
  await phone.playOwn(1, cat!, dog!)
  await meet(phone, tablet)
  tablet.goOnline(false)
  await tablet.playOwn(1, cat!)
  await phone.deleteOwnCards([cat!, dog!])
  await phone.rest()
  // The tablet is offline and hasn't heard of the deletion. Its corrections are saved later than
  // the phone's deletion, and that brings both cards back.
  for (const card of await tablet.learner().ownCards.load()) {
    await tablet.learner().ownCards.save(Card.copy(card, { backText: 'corrected' }))
  }
  tablet.goOnline(true)
  await meet(tablet, phone)

  const boxesOn = async ({ learner }: Device) => {
    const { ownCards, progress } = learner()
    const cards = (await ownCards.load()).sort(asAdded)
    const known = await progress.ofCards(cards.map(({ id }) => id!))
    return cards.map(({ id, frontText, backText }) => {
      const { boxNum, reviewDate } = known.get(id!)!
      return { frontText, backText, boxNum, isDue: reviewDate > 0 }
    })
  }
  for (const device of [phone, tablet, await openAnother()]) {
    // Cat was right on the phone and again on the tablet, which takes it to box 2 and then to box
    // 3. Dog was right once and stays in box 2. The progress has to survive the deletion, and both
    // cards need a review date again.
    expect(await boxesOn(device)).toEqual([
      { frontText: 'cat', backText: 'corrected', boxNum: 3, isDue: true },
      { frontText: 'dog', backText: 'corrected', boxNum: 2, isDue: true },
    ])
    expect((await look(device)).due).toBe(2)
  }
})

test("a change of a topic's languages leaves what another device has corrected", async () => {
  const { phone, tablet } = await openDevices()
  const topic = await phone.createTopic('Animals')
  await addCards(phone, topic, 'cat', 'dgo')
  await meet(phone, tablet)
  tablet.goOnline(false)
  const [wrong] = await tablet.learner().ownCards.load("frontText = 'dgo'")
  await tablet.learner().ownCards.save(Card.copy(wrong!, { frontText: 'dog' }))
  // The new languages also go into the topic's cards, and the phone still has 'dgo' there. If
  // whole cards were exchanged, either the old text or the old languages would come back with
  // them.
  await phone.changeOwnTopic(topic, {
    name: 'Animals',
    languages: { frontLanguage: 24, backLanguage: 16 },
  })
  await phone.rest()
  tablet.goOnline(true)
  await meet(tablet, phone)

  for (const { learner } of [phone, tablet, await openAnother()]) {
    const cards = (await learner().ownCards.load()).sort(asAdded)
    expect(cards.map(card => [card.frontText, card.frontLanguage, card.backLanguage])).toEqual([
      ['cat', 24, 16],
      ['dog', 24, 16],
    ])
  }
})

test('words are collected again after their card, or the whole dictionary, was deleted', async () => {
  const { phone, tablet } = await openDevices()
  const words = async () => (await look(phone)).cards
  await phone.keepWord(cardNamed('goose'))
  await phone.keepWord(cardNamed('apple'))
  await meet(phone, tablet)
  const [goose] = await tablet.learner().ownCards.load("frontText = 'goose'")
  await tablet.deleteOwnCards([goose!])
  await meet(tablet, phone)
  await phone.keepWord(cardNamed('goose'))
  expect(await words()).toEqual(['apple', 'goose'])

  await meet(phone, tablet)
  // Collected words are the only own content here, so the first topic is the dictionary.
  const [dictionary] = await tablet.learner().ownTopics.load()
  await tablet.deleteOwnTopic(dictionary!)
  await meet(tablet, phone)
  expect(await words()).toEqual([])
  await phone.keepWord(cardNamed('goose'))
  await meet(phone, tablet)
  for (const device of [phone, tablet]) {
    // The length is compared because the topic's name doesn't matter, but there must be one
    // dictionary and not one for each device. The word is due although nobody has answered it.
    expect(await look(device)).toMatchObject({ topics: { length: 1 }, cards: ['goose'], due: 1 })
  }
})

test('a card that is written in a topic which another device has deleted brings it back', async () => {
  const { phone, tablet } = await openDevices()
  const topic = await phone.createTopic('Animals')
  await addCards(phone, topic, 'cat')
  await meet(phone, tablet)
  const [same] = await tablet.learner().ownTopics.load()
  await tablet.deleteOwnTopic(same!)
  await meet(tablet, phone)
  expect(await look(phone)).toMatchObject({ topics: [], cards: [] })
  // `topic` is the object from before the deletion. Writing a card into it revives the topic
  // alone: cat was deleted with it and stays away.
  await addCards(phone, topic, 'dog')
  await meet(phone, tablet)
  for (const device of [phone, tablet, await openAnother()]) {
    expect(await look(device)).toMatchObject({ topics: ['Animals'], cards: ['dog'] })
  }
})
