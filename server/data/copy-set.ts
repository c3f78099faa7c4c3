import { AppConstants } from '../../shared/basics/constants'
import { Card, CardData, Topic } from '../../shared/records'
import { TopicStatus, TopicType } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import type { Store } from '../store/store'
import type { Tables } from '../store/tables'

/** Makes a set with its cards a topic of somebody, and returns its id. */
export async function copySet(
  { store, tables }: { store: Store; tables: Tables },
  set: Topic,
  owner: Pick<Topic, 'userId' | 'userName'>,
  mark: number,
) {
  const id = await store.newId()
  const { userId } = owner
  const parentId = AppConstants.myDataRootId
  const ids = await store.newIds(set.cards.length)
  const copies = set.cards.map((card, index) => {
    const own = { id: ids[index]!, parentId: id, userId, orderIndex: index + 1 }
    return Card.copy(card, { ...own, lastUpdate: undefined })
  })
  const topic = Topic.create({
    id,
    parentId,
    ...owner,
    type: TopicType.own,
    status: TopicStatus.published,
    name: set.name,
    description: set.description,
    appId: set.appId,
    totalCardNum: copies.length,
    lastUpdate: undefined,
  })
  await tables.topics.save([topic], mark)
  await tables.cards.save(copies, mark)
  const cardIds = copies.map(card => card.id!)
  await tables.cardLists.save([CardData.create({ id, parentId, cardIds })], mark)
  return id
}

/** Deletes a copy that everybody finds. Learners who imported it keep theirs. */
export async function deleteCopy(id: Id, store: Store) {
  await store.run('DELETE FROM Card WHERE parentId = ?', id)
  for (const table of ['Topic', 'CardData', 'SearchWord']) {
    await store.run(`DELETE FROM ${table} WHERE id = ?`, id)
  }
  await store.run('DELETE FROM Published WHERE topicId = ?', id)
  await store.run("DELETE FROM ImportedSet WHERE userId = '' AND topicId = ?", id)
}
