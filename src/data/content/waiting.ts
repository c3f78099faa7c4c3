import { justAfter } from '../../../shared/basics/merge'
import { unpackCard } from '../../../shared/learning/card-texts'
import { isAdmin } from '../../../shared/people/users'
import { Card, Topic } from '../../../shared/records'
import { Status, TopicStatus } from '../../../shared/records/codes'
import type { Id } from '../../../shared/records/fields'
import { pageLength } from '../../../shared/wire/limits'
import { appId } from '../../core/edition'
import { currentUser, perSession, userId } from '../../core/session'
import { withLoading } from '../../core/ui'
import { network } from '../../device/network'
import { ask, call } from '../../remote'
import { learner } from '../learner/learner'

/** The cards of each waiting topic as an administrator has read them. */
const readCards = perSession(() => new Map<Id, readonly Card[]>())

export async function loadWaitingCards({ id }: Topic): Promise<Card[]> {
  const found = await call('getCards', { parentId: id, since: -1, limit: -1 }, { loading: true })
  const cards = found.filter(({ status }) => status !== Status.deleted)
  readCards().set(id!, cards)
  return cards.sort((a, b) => (a.orderIndex ?? 0) - (b.orderIndex ?? 0)).map(unpackCard)
}

/** The topic with the times of the cards that were read: the service publishes nothing that has changed since. */
export const asRead = (topic: Topic): Topic =>
  Topic.copy(topic, {
    cards: (readCards().get(topic.id!) ?? []).map(({ id, lastUpdate }) =>
      Card.create({ id, lastUpdate }),
    ),
  })

/** Leaves a text or card set to its author. If the author has changed it since, it goes on waiting as it is now. */
export async function rejectTopic(topic: Topic): Promise<void> {
  const lastUpdate = justAfter(topic.lastUpdate)
  const rejected = Topic.copy(topic, { status: TopicStatus.rejected, lastUpdate, cards: [] })
  await withLoading(() => ask('updateObjects', { records: [rejected] }))
  if (topic.userId === userId()) await learner().ownTopics.accept([rejected])
}

const mostPages = 100

/** All topics below a folder that wait for approval by an administrator, the latest first. */
export async function loadWaitingTopics(folderId: Id, openedId: Id): Promise<Topic[]> {
  const found: Topic[] = []
  if (!isAdmin(currentUser()) || !network.isOnline) return found
  for (let page = 0; page < mostPages; page++) {
    const before = found.at(-1)?.lastUpdate ?? -1
    const asked = { folderId, openedId, appId: appId(), before }
    const { result } = await ask('getTopicsWaitingStatus', asked)
    found.push(...result)
    if (result.length < pageLength) break
  }
  return found
}
