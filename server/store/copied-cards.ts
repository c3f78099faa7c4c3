import { groupBy } from '../../shared/basics/group'
import { Card } from '../../shared/records'
import { SetSource } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import { crc32 } from '../../shared/wire/types'
import { RecordTable } from './record-table'
import type { Store } from './store'

/** What the author of a card writes. All else belongs to whoever has the card, such as its place and languages. */
const written = [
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

const identify = (card: Card) => String(crc32(JSON.stringify(written.map(name => card[name]))))

/** The card that a learner has written, of which this may be a copy. */
export const originOf = ({ id, originId }: Card) => originId || id

/** What a copy of the card has of it. Sets of other services have no ids, so their copies are cards of their own. */
export const copiedFrom = (card: Card): Partial<Card> => ({
  ...Object.fromEntries(written.map(name => [name, card[name]])),
  originId: originOf(card),
  originText: identify(card),
})

/** Whether the learner has left a copy as it was. */
export const isUntouched = (copy: Card) => identify(copy) === copy.originText

/** Copies that were made by earlier versions get to know of which cards they are, and bring what was written there. */
export async function linkCopies(store: Store) {
  // The place of a card tells of which one it is a copy. Nobody else can use the cards meanwhile, so the many copies of
  // learners are changed all at once.
  await store.define(`CREATE TABLE SharedCard(
    setId TEXT NOT NULL,
    place INTEGER NOT NULL,
    originId TEXT,
    originText TEXT,
    PRIMARY KEY(setId, place)
  ) WITHOUT ROWID`)
  const linking = `UPDATE Card SET originId = SharedCard.originId, originText = SharedCard.originText
    FROM ImportedSet JOIN SharedCard ON SharedCard.setId = ImportedSet.setId
    WHERE source = ${SetSource.here} AND ImportedSet.userId <> '' AND Card.parentId = topicId
      AND Card.orderIndex = place`
  // What was shared earlier has a lower id, and may have been imported and shared again.
  const sql = `SELECT setId, topicId FROM ImportedSet WHERE source = ? AND userId = ''
    ORDER BY length(topicId), topicId`
  const shared = await store.all<{ setId: Id; topicId: Id }>(sql, SetSource.here)
  for (const { setId, topicId } of shared) {
    if (await store.run(`${linking} AND topicId = ?`, setId)) await unlinkAdded(store, setId)
    await linkShared(store, setId, topicId)
  }
  await store.define(linking)
  await unlinkAdded(store)
  await store.define('DROP TABLE SharedCard')
  await moveComments(store)
}

/** Links the cards that everybody finds with those of their author, who may have corrected or deleted some since. */
async function linkShared(store: Store, setId: Id, topicId: Id) {
  const cards = new RecordTable(store, Card, 'id', 'parentId, mark')
  // Of several cards at one place, all but the first were added after others had been deleted.
  const cardsOf = (id: Id) => cards.select('parentId = ? ORDER BY length(id) DESC, id DESC', id)
  const [origins, copies] = [await cardsOf(setId), await cardsOf(topicId)]
  const atPlace = new Map(origins.map(card => [card.orderIndex, card]))
  const withText = new Map(origins.map(card => [identify(card), card]))
  for (const copy of copies) {
    const text = identify(copy)
    const same = atPlace.get(copy.orderIndex)
    const origin = same && identify(same) === text ? same : (withText.get(text) ?? same)
    if (!origin) continue
    const link = { originId: originOf(origin), originText: text }
    await store.run(
      'UPDATE Card SET originId = ?, originText = ? WHERE id = ?',
      ...[link.originId, link.originText, copy.id],
    )
    const row = { setId: topicId, place: copy.orderIndex ?? -1, ...link }
    await store.put('SharedCard', row, 'setId', 'place')
  }
}

/** Learners may have deleted the last card of a copy, and added one of their own at its place. */
async function unlinkAdded(store: Store, topicId?: Id) {
  const twice = await store.all<{ parentId: Id; originId: Id }>(
    `SELECT parentId, originId FROM Card WHERE originId IS NOT NULL ${topicId ? 'AND parentId = ?' : ''}
      GROUP BY parentId, originId HAVING count(*) > 1`,
    ...(topicId ? [topicId] : []),
  )
  for (const { parentId, originId } of twice) {
    const sql = 'SELECT id FROM Card WHERE parentId = ? AND originId = ? ORDER BY length(id), id'
    const [, ...added] = await store.all<{ id: Id }>(sql, parentId, originId)
    const rows = added.map(({ id }) => [id])
    await store.runAll("UPDATE Card SET originId = NULL, originText = '' WHERE id = ?", rows)
  }
}

async function moveComments(store: Store) {
  const found = await store.all<{ id: Id; originId: Id; createdTime: number }>(
    `SELECT Discussion.id, originId, createdTime FROM Discussion JOIN Card ON Card.id = Discussion.parentId
      WHERE originId IS NOT NULL ORDER BY createdTime`,
  )
  const isTaken = (parentId: Id, time: number) =>
    store.first('SELECT 1 FROM Discussion WHERE parentId = ? AND createdTime = ?', parentId, time)
  const talks = groupBy(found, ({ originId }) => originId)
  // All processes take the marks in this order, and begin again otherwise.
  for (const originId of [...talks.keys()].sort()) {
    const mark = await store.nextMark(`talk ${originId}`)
    for (const { id, createdTime } of talks.get(originId)!) {
      let time = createdTime
      while (await isTaken(originId, time)) time++
      await store.run(
        'UPDATE Discussion SET parentId = ?, createdTime = ? WHERE id = ?',
        ...[originId, time, id],
      )
      await store.put('TalkChange', { talk: originId, id, mark }, 'talk', 'id')
    }
  }
}
