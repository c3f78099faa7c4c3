/*
 * Checks that content under local ids gets final ids on its device, and that copies which the
 * service made of it earlier are merged into it. A phone makes the content offline, the service is
 * asked directly to add it several times, and a tablet with the same account shows what the
 * service holds. The phone then renews its ids before it goes online and catches up. All devices
 * share one server in memory, so each case signs up an account of its own.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startServer } from '../../../server/http/server'
import { cardProgressId } from '../../../shared/learning/review'
import { newCardUserStatistic } from '../../../shared/learning/statistics'
import { newTopicHistory } from '../../../shared/learning/topics'
import { Card, CardProgress, Topic } from '../../../shared/records'
import { form, openDevice } from '../testing/device'

let server: Awaited<ReturnType<typeof startServer>>
beforeAll(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  server = await startServer({ port: 0, database: ':memory:', appFolder: '/nowhere' })
})
afterAll(() => server.close())

type Device = Awaited<ReturnType<typeof openDevice>>

/**
 * With 13 digits, these ids are below the 15 characters from which an id counts as final.
 */
const topicId = '1767000000001'
const [catId, dogId] = ['1767000000002', '1767000000003']

/** A topic as earlier versions of the app have stored it until its upload: under a local id, and not waiting. */
async function makeAsBefore({ createOwnTopic, databases, learner }: Device) {
  const { boxes, histories, notes, owner, ownCards, progress, statistics } = learner()
  const { appId, userId } = owner
  const topic = await createOwnTopic('Animals', '-100', { id: topicId })
  const cards = [catId, dogId].map((id, index) =>
    Card.create({ id, parentId: topicId, userId, frontText: id, orderIndex: index, lastUpdate: 5 }),
  )
  await ownCards.save(...cards)
  const id = cardProgressId(userId, appId, catId)
  const practised = { id, userId, appId, cardId: catId, parentId: topicId, realParentId: topicId }
  await progress.save(CardProgress.create({ ...practised, boxNum: 3, lastUpdate: 6 }))
  await boxes.toggle('bookmarked', catId, topicId, 3)
  await notes.write(catId, 'purrs')
  await histories.save(newTopicHistory(userId, topicId, 50, 7))
  const counted = { ...newCardUserStatistic(userId, topicId, appId), answerNum: 2, correctNum: 1 }
  await databases.learner.write(await statistics.adding([counted]))
  // Has to come after all other writes, or what they left in the waiting list would be sent like
  // any new change.
  await databases.learner.write([{ sql: 'DELETE FROM Waiting', values: [] }])
  return { topic, cards }
}

async function look({ learner }: Device) {
  const { boxes, histories, notes, ownCards, ownTopics, statistics } = learner()
  const [topics, cards] = [await ownTopics.load(), await ownCards.load()]
  cards.sort((a, b) => a.orderIndex! - b.orderIndex!)
  // Before anything was sent, the tablet has no topic at all. The empty record stands in then, so
  // that the rest can run with an undefined parent.
  const [{ id: parentId } = Topic.create()] = topics
  const cardIds = cards.map(({ id }) => id!)
  const [sorted] = await boxes.sort([{ parentId: parentId!, cardIds, database: 3 }])
  await notes.refresh(cardIds[0]!)
  return {
    topics: topics.map(({ name }) => name),
    cards: cards.map(card => [card.frontText, card.parentId === parentId]),
    boxes: [sorted!.cardBox3, sorted!.cardBookmarks].map(ids => ids.map(id => cardIds.indexOf(id))),
    note: (await notes.ofCard(cardIds[0]!))?.noteContent,
    games: (await histories.ofTopic(parentId!)).length,
    answered: (await statistics.about('content')).map(({ answerNum }) => answerNum),
  }
}

/** A phone before its update, whose topic the service has added so many times without the answer arriving. */
async function openBefore(account: string, times: number) {
  // The phone loads more of its app later, which has to be the one that was opened last.
  const [tablet, phone] = [await openDevice(server.address), await openDevice(server.address)]
  phone.goOnline(true)
  await phone.signUp({ ...form, account })
  await phone.learner().synchronise()
  await phone.rest()
  phone.goOnline(false)
  const { cards, topic } = await makeAsBefore(phone)
  const { ask } = phone.learner().owner
  for (let time = 1; time <= times; time++) {
    // Without an id in the record, the service assigns one of its own at each call. The local id
    // is only in the name of the request, as in "Topic 1767000000001 2", where deleteCopies finds
    // it as the second word.
    const added = await ask(
      'addNewTopicServer',
      { topic: Topic.copy(topic, { id: undefined }) },
      { request: `Topic ${topicId} ${time}` },
    )
    // The dog is never sent, so each copy of the topic holds one card while the phone has two.
    const [cat] = cards
    await ask(
      'addNewCardServer',
      { card: Card.copy(cat!, { id: undefined, parentId: added.result?.id }) },
      { request: `Card ${catId} ${time}` },
    )
  }
  tablet.goOnline(true)
  await tablet.signIn(account, form.password)
  expect((await look(tablet)).topics).toHaveLength(times)
  return { phone, tablet }
}

test.each([
  ['never sent', 0],
  ['sent without getting an answer', 1],
  ['sent twice, since it was changed in between', 2],
])('an update takes along what was %s, once and with all progress', async (_, times) => {
  const { phone, tablet } = await openBefore(`updated_${times}`, times)
  const expected = {
    topics: ['Animals'],
    cards: [
      [catId, true],
      [dogId, true],
    ],
    boxes: [[0], [0]],
    note: 'purrs',
    games: 1,
    answered: [2],
  }
  // Still offline: the new ids must not need the service, and nothing may be lost before it is
  // reached.
  await phone.renewLocalIds()
  expect(await look(phone)).toEqual(expected)
  phone.goOnline(true)
  await phone.bringUpToDate()
  await phone.rest()
  expect(await look(phone)).toEqual(expected)
  await tablet.bringUpToDate()
  expect(await look(tablet)).toEqual(expected)
})

test('copies that are deleted or older take nothing with them, even if the app ends in the middle', async () => {
  const { phone, tablet } = await openBefore('corrected', 3)
  const { ownCards, ownTopics } = tablet.learner()
  const copies = (await ownTopics.load()).sort((a, b) => Number(a.id) - Number(b.id))
  // The copy with the lower id is corrected last, so the newest text can only win by its time, not
  // by the order of the ids.
  for (const [copy, frontText] of [
    [copies[1]!, 'older'] as const,
    [copies[0]!, 'newest'] as const,
  ]) {
    const [cat] = await ownCards.load('parentId = ?', [copy.id])
    await ownCards.save(Card.copy(cat!, { frontText, lastUpdate: Date.now() }))
    await tablet.rest()
  }
  await tablet.deleteOwnTopic(copies[2]!)
  await tablet.rest()

  await phone.renewLocalIds()
  phone.goOnline(true)
  const run = (sql: string) => phone.databases.learner.write([{ sql, values: [] }])
  // Sets the remembered ids aside. Putting them back after the first run leaves the phone as if
  // the app had ended just before that run was complete.
  await run("CREATE TABLE Before AS SELECT * FROM Sent WHERE kind = 'local id'")
  await phone.bringUpToDate()
  await phone.rest()
  // Its last step is to forget the local ids.
  await run('INSERT INTO Sent SELECT * FROM Before')
  // The second run meets originals that are merged already and copies that are gone, and must
  // change nothing.
  await phone.bringUpToDate()
  await phone.rest()
  await tablet.bringUpToDate()
  for (const device of [phone, tablet]) {
    expect(await look(device)).toMatchObject({
      topics: ['Animals'],
      cards: [
        ['newest', true],
        [dogId, true],
      ],
    })
  }
})
