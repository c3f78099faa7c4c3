import { AppConstants } from '../../shared/basics/constants'
import { Card, CardData, Topic } from '../../shared/records'
import { Status, TopicStatus, TopicType } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import { crc32 } from '../../shared/wire/types'
import { among } from '../store/sql'
import type { Store } from '../store/store'
import type { Tables } from '../store/tables'

/**
 * What the author of a card writes. All else belongs to whoever has the card, such as its place and languages. New
 * fields come at the end.
 */
export const written = [
  'frontText',
  'frontImage',
  'frontSound',
  'frontVideo',
  'frontHint',
  'backText',
  'backTexts',
  'backImage',
  'backSound',
  'backVideo',
  'backHint',
  'multiChoices',
] as const satisfies readonly (keyof Card)[]

/** The fields that count in each checksum. Later ones only count where they are filled, so that older checksums hold. */
const alwaysCounted = 12

/**
 * The checksum is stored with the copy and goes with it to its learner's devices. So it also tells what one of them has
 * changed that was offline while the copy was corrected here.
 */
function identify(card: Card) {
  const values = written.map(name => card[name])
  while (values.length > alwaysCounted && !values.at(-1)?.length) values.pop()
  return String(crc32(JSON.stringify(values)))
}

/** The card that a learner has written, of which this may be a copy. */
const originOf = ({ id, originId }: Card) => originId || id

/** What a copy of the card has of it. Sets of other services have no ids, so their copies are cards of their own. */
export const copiedFrom = (card: Card): Partial<Card> => ({
  ...Object.fromEntries(written.map(name => [name, card[name]])),
  originId: originOf(card),
  originText: identify(card),
})

/** Whether the learner has left a copy as it was. */
export const isUntouched = (copy: Card) => identify(copy) === copy.originText

/** Of those who have written about a removed card, so many are asked for their copy, the latest first. */
const mostAsked = 20
/** Of copies that a learner has twice, such as after a restore from a backup, one may be as it was. */
const mostCopies = 3

/**
 * A card that its author has removed, as somebody sees it who has a copy and wrote about it. Only for learners who have
 * had the card too, and without what others have changed in theirs.
 */
export async function removedCard(
  id: Id | undefined,
  userId: string,
  { store, tables }: SetData,
): Promise<Card | undefined> {
  const had = 'SELECT 1 FROM Card WHERE userId = ? AND (id = ? OR originId = ?) LIMIT 1'
  if (!id || !(await store.first(had, userId, id, id))) return undefined
  const writers = `SELECT userId FROM Discussion WHERE parentId = ?
    GROUP BY userId ORDER BY max(createdTime) DESC LIMIT ${mostAsked}`
  const theirs = `SELECT id FROM Card
    WHERE userId = Writer.userId AND originId = ? AND status = ${Status.published} LIMIT 1 OFFSET ?`
  const copies = `id IN (SELECT (${theirs}) FROM (${writers}) AS Writer) ORDER BY lastUpdate DESC`
  let copy: Card | undefined
  for (let place = 0; !copy && place < mostCopies; place++) {
    const found = await tables.cards.select(copies, id, place, id)
    if (!found.length) return undefined
    copy = found.find(isUntouched)
  }
  if (!copy) return undefined
  const { backLanguage, frontLanguage, lastUpdate } = copy
  return Card.create({ ...copiedFrom(copy), id, lastUpdate, backLanguage, frontLanguage })
}

export interface SetData {
  readonly store: Store
  readonly tables: Tables
}

/**
 * Makes a set with its cards a topic of somebody, and returns its id. It takes the place of an `earlier` copy, whose ids
 * stay.
 */
export async function copySet(
  { store, tables }: SetData,
  set: Topic,
  owner: Pick<Topic, 'userId' | 'userName'>,
  mark: number,
  earlier?: Id,
) {
  const id = earlier ?? (await store.newId())
  const { userId } = owner
  const parentId = AppConstants.myDataRootId
  const before = earlier ? await tables.cards.select('parentId = ?', earlier) : []
  const idOf = new Map(before.map(card => [card.originId, card.id!]))
  const ids = await store.newIds(set.cards.length)
  const copies = set.cards.map((card, index) => {
    const own = { id: idOf.get(originOf(card)) ?? ids[index]!, parentId: id, userId }
    const place = { orderIndex: index + 1, lastUpdate: undefined }
    return Card.copy(card, { ...copiedFrom(card), ...own, ...place })
  })
  const kept = new Set(copies.map(card => card.id))
  const gone = before.filter(card => !kept.has(card.id))
  const [isGone, goneIds] = among(
    'id',
    gone.map(card => card.id),
  )
  await store.run(`DELETE FROM Card WHERE ${isGone}`, goneIds)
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
  await store.run('DELETE FROM PublishedTopic WHERE topicId = ?', id)
  await store.run("DELETE FROM CardSetCopy WHERE userId = '' AND topicId = ?", id)
}
