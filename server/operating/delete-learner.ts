import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { Card, Topic } from '../../shared/records'
import { AccountStatus, SetSource, Status } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import type { Account } from '../callers/caller'
import { Live } from '../data/live'
import { Talks } from '../data/talks'
import type { Store } from '../store/store'
import type { Tables } from '../store/tables'

/** The tables whose rows go with a learner, and the columns that name one. */
export const namingLearners: readonly (readonly [table: string, ...columns: string[]])[] = [
  ['Activity', 'userId'],
  ['Answer', 'userId', 'session'],
  ['CardDaily', 'userId'],
  ['CardProgress', 'userId'],
  ['CardUserStatistic', 'userId'],
  ['Challenge', 'createUserId'],
  ['ChallengePair', 'hostId', 'competitorId'],
  ['Device', 'userId'],
  ['Feedback', 'userId'],
  ['Friend', 'userId', 'friendId'],
  ['ImportedSet', 'userId'],
  ['KnownDevice', 'userId'],
  ['Liking', 'userId'],
  ['Membership', 'userId'],
  ['Message', 'senderId', 'receiverId'],
  ['MyCardData', 'userId'],
  ['Note', 'userId'],
  ['Presence', 'userId'],
  ['Profile', 'userId'],
  ['Rating', 'userId'],
  ['ScoreData', 'userId'],
  ['ScoreHistory', 'userId'],
  ['SearchWord', 'id'],
  ['SocialFriend', 'userId'],
  ['TopicHistory', 'userId'],
  ['TopicProgress', 'userId'],
  ['Upload', 'userId'],
  ['UserSetting', 'userId'],
]

/** The same for columns that name a learner among other things. */
const mentioningLearners = [
  ['OwnerStart', 'owner'],
  ['RecentAttempt', 'name'],
  ['UntoldNotice', 'notice'],
]

interface Data {
  readonly store: Store
  readonly tables: Tables
  readonly uploadFolder: string
}

/**
 * Deletes an account with all that its learner has here. What stays is the id, without anything about the learner: so
 * no device can bring the data back, and the learner's own log out. Can be repeated if it was interrupted.
 */
export async function deleteLearner({ email, id }: Account, data: Data) {
  const { store } = data
  // From now on, no device changes anything.
  await store.run('UPDATE Account SET status = ? WHERE id = ?', AccountStatus.locked, id)
  await deleteConversations(id, store)
  await deleteEntries(id, store)
  await deleteFiles(id, data)
  await store.write(async () => {
    const mark = await store.nextMark(id)
    await deleteShared(id, store)
    await blank(id, mark, data)
    for (const [table, ...columns] of namingLearners) {
      for (const column of columns) await store.run(`DELETE FROM ${table} WHERE ${column} = ?`, id)
    }
    const social = 'SELECT socialId FROM SocialAccount WHERE userId = ?'
    await store.run(`DELETE FROM SocialFriend WHERE socialId IN (${social})`, id)
    await store.run('DELETE FROM SocialAccount WHERE userId = ?', id)
    if (email) await store.run('DELETE FROM Feedback WHERE email = ?', email)
    for (const [table, column] of mentioningLearners) {
      await store.run(`DELETE FROM ${table} WHERE ${column} LIKE ?`, `%${id}%`)
    }
    await store.run('DELETE FROM Account WHERE id = ?', id)
  })
}

async function deleteConversations(userId: string, store: Store) {
  const sql = 'SELECT conversationId AS id FROM Member WHERE userId = ?'
  const found = await store.all<{ id: Id }>(sql, userId)
  await withTalks(store, async talks => {
    for (const { id } of found) await store.write(() => talks.removeConversation(id))
  })
}

/** Deletes all comments, posts and messages of a learner, with the replies to them. */
export const deleteEntries = (userId: string, store: Store) =>
  withTalks(store, async talks => {
    const find = () => talks.entries.select('userId = ? LIMIT 100', userId)
    for (let found = await find(); found.length; found = await find()) {
      for (const entry of found) await store.write(() => talks.remove(entry))
    }
  })

/** Others hear of what changes, since their devices keep what they have read. */
async function withTalks(store: Store, change: (talks: Talks) => Promise<void>) {
  const live = new Live(store)
  await change(new Talks(store, live)).finally(() => live.close())
}

/** A file that others have sent, too, is theirs as well. */
async function deleteFiles(userId: string, { store, uploadFolder }: Data) {
  const sql = `SELECT name FROM Upload WHERE userId = ? AND NOT EXISTS (
    SELECT 1 FROM Upload other WHERE other.name = Upload.name AND other.userId <> ?)`
  for (const { name } of await store.all<{ name: string }>(sql, userId, userId)) {
    await rm(join(uploadFolder, name), { force: true })
  }
}

/** Deletes the copies of card sets that everybody finds. */
async function deleteShared(userId: string, store: Store) {
  const sql = `SELECT topicId AS id FROM ImportedSet WHERE userId = '' AND source = ?
    AND setId IN (SELECT id FROM Topic WHERE userId = ?)`
  for (const { id } of await store.all<{ id: Id }>(sql, SetSource.here, userId)) {
    await store.run('DELETE FROM Card WHERE parentId = ?', id)
    for (const table of ['Topic', 'CardData', 'SearchWord']) {
      await store.run(`DELETE FROM ${table} WHERE id = ?`, id)
    }
    for (const table of ['Published', 'ImportedSet']) {
      await store.run(`DELETE FROM ${table} WHERE topicId = ?`, id)
    }
  }
}

/** Devices of others may have published topics with their cards, and delete them when they get the empty ones. */
async function blank(userId: string, mark: number, { store, tables }: Data) {
  const gone = { status: Status.deleted, userId: '' }
  const own = 'FROM Topic WHERE userId = ?'
  const topics = await store.all<Partial<Topic>>(`SELECT id, parentId, appId, type ${own}`, userId)
  const sql = 'SELECT id, parentId, type FROM Card WHERE userId = ?'
  const cards = await store.all<Partial<Card>>(sql, userId)
  await store.run(`DELETE FROM CardData WHERE id IN (SELECT id ${own})`, userId)
  for (const table of ['Topic', 'Card']) {
    await store.run(`DELETE FROM ${table} WHERE userId = ?`, userId)
  }
  const empty = topics.map(topic => Topic.create({ ...topic, ...gone }))
  await tables.topics.save(empty, mark)
  const emptyCards = cards.map(card => Card.create({ ...card, ...gone }))
  await tables.cards.save(emptyCards, mark)
}
