import { laterThan } from '../../../shared/basics/merge'
import { newOwnId } from '../../../shared/basics/own-ids'
import { Card, Sent } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { askAdded } from '../../remote/memory'
import { among } from '../../storage/store'
import { learner } from '../learner/learner'
import { deleteOwnCards, deleteOwnTopic } from './own-topics'

/**
 * Earlier versions of the app gave new topics and cards the current time as their id, until the service had
 * assigned another one. All other ids are longer.
 */
const isLocal = 'length(id) < 15'
/** Marks the rows that remember the local ids. */
const kind = 'local id'

/** Gives final ids to topics and cards of an earlier version, everywhere on the device. They are then sent. */
export async function replaceLocalIds(): Promise<void> {
  const { boxes, histories, notes, owner, ownCards, ownTopics, progress, statistics, topics } =
    learner()
  const { hasAccount, signal, turns, userId } = owner
  const { learner: database } = owner.databases
  await turns.take(async () => {
    const [made, cards] = [await ownTopics.load(isLocal), await ownCards.load(isLocal)]
    const newIds = new Map([...made, ...cards].map(({ id }): [Id, Id] => [id!, newOwnId()]))
    if (!newIds.size) return
    const parentIds = new Set([...made.map(({ id }) => id!), ...cards.map(card => card.parentId!)])
    const changes = await Promise.all([
      ownTopics.following('id', newIds),
      ownCards.following('id', newIds),
      progress.following('cardId', newIds),
      notes.following('cardId', newIds),
      topics.following('topicId', newIds),
      histories.following('parentId', newIds),
      statistics.following('topicId', newIds),
      ...[...parentIds].map(id => boxes.moving(id, newIds.get(id) ?? id, newIds)),
    ])
    const sentAt = Date.now()
    const remembered = [...newIds].map(([id, recordId]) =>
      Sent.create({ id: `${kind} ${id}`, kind, userId, recordId, content: id, sentAt }),
    )
    signal.throwIfAborted()
    await database.write(
      ...changes,
      // The answers of a game that the app ended in.
      [
        {
          sql: 'UPDATE GivenAnswer SET content = replace(content, ?, ?) WHERE userId = ?',
          values: [...newIds].flatMap(([old, id]) => [`"${old}"`, `"${id}"`, userId]),
        },
      ],
      // The topic of a card may have been deleted on another device, and comes back with it.
      ownTopics.fetchingAll(),
      hasAccount ? database.store(Sent).saving(remembered) : [],
    )
  })
}

/**
 * Where the service has added a topic or card but its answer to the earlier version got lost, it is there twice.
 * Deletes the copy, and keeps what the learner did with it.
 */
export async function deleteCopies(): Promise<void> {
  const { boxes, notes, owner, ownCards, ownTopics, progress } = learner()
  const { learner: database } = owner.databases
  const remembered = ['userId = ? AND kind = ?', [owner.userId, kind]] as const
  const known = await database.store(Sent).load(...remembered)
  if (!known.length) return
  await ownTopics.synchronise()
  const added = await askAdded()
  if (!added) return
  const ownIds = new Map(known.map(({ content, recordId }) => [content, recordId]))
  const copies = new Map(
    added.flatMap(([request, id]): [Id, Id][] => {
      // Each request was named "Topic" or "Card", followed by the local id and a time.
      const ownId = ownIds.get(request.split(' ')[1] ?? '')
      return ownId ? [[id, ownId]] : []
    }),
  )
  const within = (column: string, ids: Iterable<Id>) => [among(column), [[...ids]]] as const
  await owner.turns.take(async () => {
    // What the learner has deleted since the update stays deleted.
    const originals = within('id', copies.values())
    const left = [await ownTopics.load(...originals), await ownCards.load(...originals)].flat()
    const isLeft = new Set(left.map(({ id }) => id))
    const ids = new Map([...copies].filter(([, ownId]) => isLeft.has(ownId)))
    const inCopies = await ownCards.load(...within('parentId', ids.keys()))
    const addedSince = inCopies.filter(({ id }) => !copies.has(id!))
    const changes = [
      await ownTopics.copying(await ownTopics.load(...within('id', ids.keys())), ids),
      await ownCards.copying(await ownCards.load(...within('id', ids.keys())), ids),
      await progress.copying(await progress.load(...within('cardId', ids.keys())), ids),
      await notes.copying(await notes.load(...within('cardId', ids.keys())), ids),
      await boxes.copying(await boxes.load(...within('parentId', ids.keys())), ids),
      ownCards.saving(
        addedSince.map(card =>
          Card.copy(card, {
            parentId: ids.get(card.parentId!),
            lastUpdate: laterThan(card.lastUpdate),
          }),
        ),
      ),
    ]
    owner.signal.throwIfAborted()
    await database.write(...changes)
  })
  await deleteOwnCards(await ownCards.load(...within('id', copies.keys())))
  for (const topic of await ownTopics.load(...within('id', copies.keys()))) {
    await deleteOwnTopic(topic)
  }
  await database.store(Sent).remove(...remembered)
}
