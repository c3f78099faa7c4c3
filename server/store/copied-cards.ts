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
  const cards = new RecordTable(store, Card, 'id', 'parentId, mark')
  const cardsOf = (id: Id) => cards.select('parentId = ? ORDER BY orderIndex', id)
  // First those that everybody finds, which learners have imported.
  const sql = `SELECT userId, setId, topicId FROM ImportedSet WHERE source = ? ORDER BY userId, setId`
  const sets = await store.all<Record<'userId' | 'setId' | 'topicId', string>>(sql, SetSource.here)
  for (const { setId, topicId, userId } of sets) {
    const [origins, copies] = [await cardsOf(setId), await cardsOf(topicId)]
    const atPlace = new Map(origins.map(card => [card.orderIndex, card]))
    const withText = new Map(origins.map(card => [identify(card), card]))
    const rows = copies.flatMap(copy => {
      const same = atPlace.get(copy.orderIndex)
      // Its author may have corrected or deleted cards since, but nobody has changed what everybody finds.
      const origin = userId ? same : (withText.get(identify(copy)) ?? same)
      if (!origin) return []
      const { originId, originText } = copiedFrom(origin)
      return [[originId, originText, copy.id]]
    })
    await store.runAll('UPDATE Card SET originId = ?, originText = ? WHERE id = ?', rows)
  }
  await moveComments(store)
}

async function moveComments(store: Store) {
  const found = await store.all<{ id: Id; originId: Id; createdTime: number }>(
    `SELECT Discussion.id, originId, createdTime FROM Discussion JOIN Card ON Card.id = Discussion.parentId
      WHERE originId IS NOT NULL ORDER BY createdTime`,
  )
  // Together, since transactions that others could wait for take them in the order of their names.
  await store.nextMarks([...new Set(found.map(({ originId }) => `talk ${originId}`))])
  const isTaken = (parentId: Id, time: number) =>
    store.first('SELECT 1 FROM Discussion WHERE parentId = ? AND createdTime = ?', parentId, time)
  for (const { id, originId, createdTime } of found) {
    let time = createdTime
    while (await isTaken(originId, time)) time++
    await store.run(
      'UPDATE Discussion SET parentId = ?, createdTime = ? WHERE id = ?',
      ...[originId, time, id],
    )
    const mark = await store.nextMark(`talk ${originId}`)
    await store.put('TalkChange', { talk: originId, id, mark }, 'talk', 'id')
  }
}
