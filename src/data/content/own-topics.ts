import { fire } from '../../core/events'
import { displayName, perSession } from '../../core/session'
import { network } from '../../device/network'
import { isValidDate } from '../../model/basics/day'
import { newLocalId } from '../../model/basics/local-ids'
import { laterThan } from '../../model/basics/merge'
import { type CardLanguages, languagesOf, languageTag } from '../../model/learning/own-cards'
import { Card, CardProgress, Topic } from '../../model/records'
import { SourceCode, TopicType } from '../../model/records/codes'
import type { Id } from '../../model/records/fields'
import type { Reply } from '../../remote'
import { among } from '../../storage/store'
import { learner } from '../learner/learner'
import { Turns } from '../sync/turns'

/** The ids that uploaded topics and cards got from the service, by their former local ids. */
const idsAtService = perSession(() => new Map<Id, Id>())
export const currentIdOf = (localId: Id): Id => idsAtService().get(localId) ?? localId

/** Uploads and new cards wait for each other, so that no card is added while its topic gets another id. */
const uploads = new Turns()

/** Creates a topic of the learner. The service assigns its id; offline, this happens at a later upload. */
export async function createOwnTopic(
  name: string,
  parentId: Id,
  more: Partial<Topic> = {},
): Promise<Topic> {
  const { owner, ownTopics } = learner()
  const { appId, userId } = owner
  const topic = Topic.create({
    id: newLocalId(),
    type: TopicType.own,
    name,
    parentId,
    appId,
    userId,
    userName: displayName(),
    lastUpdate: Date.now(),
    ...more,
  })
  const stored = (await sendNow(() => sendTopic(topic))) ?? topic
  await ownTopics.accept([stored])
  return { ...stored, database: SourceCode.own }
}

/**
 * Adds a card at the end of one of the learner's topics. It is stored before it is sent, so that it
 * isn't lost if the app is closed while the service is slow.
 */
export async function addOwnCard(topic: Topic, card: Card): Promise<Card> {
  const store = () => storeCard(topic, card)
  // Only topics that aren't uploaded yet can get another id meanwhile.
  const isLocal = isValidDate(currentIdOf(topic.id!))
  const local = await (isLocal ? uploads.take(store) : store())
  return { ...(await uploads.take(() => uploadCard(topic, local))), database: SourceCode.own }
}

async function storeCard(topic: Topic, card: Card): Promise<Card> {
  const { owner, ownCards } = learner()
  const parentId = currentIdOf(topic.id!)
  const local = Card.copy(card, {
    ...languagesOf(topic, card),
    id: newLocalId(),
    parentId,
    userId: owner.userId,
    orderIndex: ++topic.totalCardNum,
    lastUpdate: Date.now(),
  })
  try {
    await ownCards.accept([local])
  } catch (error) {
    topic.totalCardNum--
    throw error
  }
  topic.childrentIds = [parentId]
  return local
}

/** Sends a stored card if possible now. An upload of the whole topic may have been faster. */
async function uploadCard(topic: Topic, local: Card): Promise<Card> {
  const parentId = currentIdOf(topic.id!)
  const id = currentIdOf(local.id!)
  if (id !== local.id) return { ...local, id, parentId }
  const sent = isValidDate(parentId) ? undefined : await sendNow(() => sendCard(local, parentId))
  if (!sent?.id) return local
  await exchange(parentId, { ...topic, id: parentId }, new Map([[id, sent]]))
  return sent
}

/** Changes a topic's name and, if given, its languages. The topic's cards get the same languages. */
export async function changeOwnTopic(
  topic: Topic,
  { name, languages }: { name: string; languages?: CardLanguages },
): Promise<Topic> {
  const { ownCards, ownTopics } = learner()
  const changes = { name, tag: languages ? languageTag(languages) : topic.tag }
  await ownTopics.save(Topic.copy(topic, { ...changes, lastUpdate: laterThan(topic.lastUpdate) }))
  const next = { ...topic, ...changes }
  if (!languages) return next
  const cards = await ownCards.load('parentId = ?', [topic.id])
  const changed = (card: Card) =>
    Card.copy(card, { ...languages, lastUpdate: laterThan(card.lastUpdate) })
  await ownCards.save(...cards.map(changed))
  return next
}

/** Deletes cards of the learner, along with their due reviews. */
export async function deleteOwnCards(cards: readonly Card[]): Promise<void> {
  const { ownCards, progress } = learner()
  const known = await progress.ofCards(cards.map(({ id }) => id!))
  const deletedAt = (lastUpdate = -1) => ({ status: -1, lastUpdate: laterThan(lastUpdate) })
  await ownCards.save(...cards.map(card => Card.copy(card, deletedAt(card.lastUpdate))))
  await progress.save(
    ...[...known.values()].map(record =>
      CardProgress.copy(record, { reviewDate: 0, lastUpdate: laterThan(record.lastUpdate) }),
    ),
  )
}

/** Deletes a topic of the learner and everything in it. */
export async function deleteOwnTopic(topic: Topic): Promise<void> {
  const { ownCards, ownTopics } = learner()
  for (const child of await ownTopics.load('parentId = ?', [topic.id])) await deleteOwnTopic(child)
  await deleteOwnCards(await ownCards.load('parentId = ?', [topic.id]))
  const lastUpdate = laterThan(topic.lastUpdate)
  await ownTopics.save(Topic.copy(topic, { status: -1, lastUpdate }))
}

/** The topic's cards that the service doesn't know yet. */
export function cardsToUpload(topic: Topic): Promise<Card[]> {
  return learner()
    .ownCards.load('parentId = ?', [topic.id])
    .then(cards => cards.filter(({ id }) => isValidDate(id)))
}

/**
 * Uploads all topics and cards that were created offline, except topics for which `isInUse` is true:
 * an upload replaces their local ids, which an open screen still uses.
 */
export async function uploadOwnTopics(isInUse: (topic: Topic) => boolean = () => false) {
  const { owner, ownTopics } = learner()
  if (!owner.hasAccount || !network.isOnline) return
  let sent = 0
  for (const topic of await ownTopics.load('status IS NOT -1')) {
    if (isInUse(topic) || owner.signal.aborted) continue
    try {
      if ((await uploadOwnTopic(topic)) !== topic) sent++
    } catch (error) {
      console.warn('Still only here:', error)
    }
  }
  if (sent && !owner.signal.aborted) fire('LearnerDataChangedEvent')
}

/**
 * Uploads a topic and cards that were created offline, and replaces their local ids everywhere on the
 * device. Throws when the service doesn't accept them; then nothing changes.
 */
export const uploadOwnTopic = (topic: Topic): Promise<Topic> => uploads.take(() => sendAll(topic))

async function sendAll(known: Topic): Promise<Topic> {
  const id = currentIdOf(known.id!)
  const topic = id === known.id ? known : { ...known, id, childrentIds: [id] }
  const cards = await cardsToUpload(topic)
  const isNew = isValidDate(topic.id)
  if (!isNew && !cards.length) return topic
  // The stored topic, without the numbers that screens add: a repeated request must have the same content.
  const [stored = topic] = await learner().ownTopics.load('id = ?', [topic.id])
  const sentTopic = isNew ? (await sendTopic(stored)).result : topic
  if (!sentTopic?.id) throw new Error('The service has not taken the topic')
  const sentCards = await Promise.all(
    cards.map(async (card): Promise<[Id, Card]> => {
      const { result } = await sendCard(card, sentTopic.id!)
      if (!result?.id) throw new Error('The service has not taken a card')
      return [card.id!, result]
    }),
  )
  await exchange(topic.id!, sentTopic, new Map(sentCards))
  return { ...topic, id: sentTopic.id, childrentIds: cards.length ? [sentTopic.id] : [] }
}

/** For requests that can be repeated later: returns nothing when the service can't be reached or refuses. */
async function sendNow<T>(send: () => Promise<Reply<T>>): Promise<T | undefined> {
  if (!learner().owner.hasAccount || !network.isOnline) return undefined
  try {
    return (await send()).result
  } catch (error) {
    console.warn('Kept on the device for now:', error)
    return undefined
  }
}

/** The request id comes from the topic's id and time, so repeating a request creates no second topic. */
const sendTopic = (topic: Topic) =>
  learner().owner.ask(
    'addNewTopicServer',
    { topic: Topic.copy(topic, { id: undefined }) },
    { request: `Topic ${topic.id} ${topic.lastUpdate}` },
  )

const sendCard = (card: Card, parentId: Id) =>
  learner().owner.ask(
    'addNewCardServer',
    { card: Card.copy(card, { id: undefined, parentId }) },
    { request: `Card ${card.id} ${card.lastUpdate}` },
  )

/** Replaces local records by those of the service, and moves all progress to the new ids. */
async function exchange(oldId: Id, topic: Topic, cards: ReadonlyMap<Id, Card>): Promise<void> {
  const { boxes, histories, notes, owner, ownCards, ownTopics, progress, statistics, topics } =
    learner()
  const { learner: database } = owner.databases
  const newIds = new Map([...cards].map(([old, card]): [Id, Id] => [old, card.id!]))
  const ofTopic = oldId === topic.id ? [] : [topics, histories, statistics]
  if (ofTopic.length) newIds.set(oldId, topic.id!)
  // After a lost response, the learner may have deleted the copy that seemed to be a duplicate.
  const alive = <T extends Topic | Card>(record: T): T => ({
    ...record,
    lastUpdate: laterThan(record.lastUpdate),
  })

  await owner.turns.take(async () => {
    const changes = await Promise.all([
      progress.following('cardId', newIds),
      notes.following('cardId', newIds),
      boxes.moving(oldId, topic.id!, newIds),
      ...ofTopic.map(table =>
        table.following(table === histories ? 'parentId' : 'topicId', newIds),
      ),
    ])
    owner.signal.throwIfAborted()
    const stale = [...newIds.keys()]
    await database.write(
      database.store(Topic).removing(among('id'), [stale]),
      ofTopic.length ? ownTopics.saving([alive(topic)]) : [],
      database.store(Card).removing(among('id'), [stale]),
      ownCards.saving([...cards.values()].map(alive)),
      ...changes,
    )
  })
  for (const [local, id] of newIds) idsAtService().set(local, id)
  ownTopics.send()
  ownCards.send()
}
