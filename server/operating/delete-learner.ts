import { Card, Topic } from '../../shared/records'
import { AccountStatus, SetSource, Status } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import { type Account, deletedOwner } from '../callers/caller'
import { deleteCopy } from '../data/copy-set'
import { Live } from '../data/live'
import { Talks } from '../data/talks'
import { releaseFiles, UnusedFiles } from '../data/unused-files'
import { among } from '../store/sql'
import type { Store } from '../store/store'
import type { Tables } from '../store/tables'

/** The tables whose rows go with a learner, and the columns that name one. */
export const namingLearners: readonly (readonly [table: string, ...columns: string[]])[] = [
  ['Activity', 'userId'],
  ['CardDaily', 'userId'],
  ['CardProgress', 'userId'],
  ['CardSetCopy', 'userId'],
  ['CardUserStatistic', 'userId'],
  ['Challenge', 'createUserId'],
  ['ChallengePair', 'hostId', 'competitorId'],
  ['CourseMember', 'userId'],
  ['Feedback', 'userId'],
  ['FilePlace', 'rowKey'],
  ['Friend', 'userId', 'friendId'],
  ['Liking', 'userId'],
  ['MyCardData', 'userId'],
  ['Note', 'userId'],
  ['Notice', 'senderId', 'receiverId'],
  ['Presence', 'userId'],
  ['Profile', 'userId'],
  ['PushDevice', 'userId'],
  ['Rating', 'userId'],
  ['RequestReply', 'userId', 'owner'],
  ['ScoreData', 'userId'],
  ['SearchWord', 'id'],
  ['SocialFriend', 'userId'],
  ['TopicHistory', 'userId'],
  ['TopicProgress', 'userId'],
  ['TrustedDevice', 'userId'],
  ['UserSetting', 'userId'],
]

/** The same for columns that name a learner among other things. */
const mentioningLearners = [
  ['ServiceStart', 'owner'],
  ['Attempt', 'name'],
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
  // From now on, no device changes anything, and whichever asks hears that the account is deleted.
  await store.write(async () => {
    // Once it is free, all that was being saved for the learner is there to be deleted.
    await store.locked('SELECT 1 FROM Account WHERE id = ?', false, id)
    await store.run('UPDATE Account SET status = ? WHERE id = ?', AccountStatus.locked, id)
    await store.run('UPDATE Session SET userId = ? WHERE userId = ?', deletedOwner, id)
  })
  await deleteConversations(id, store)
  await deleteEntries(id, store)
  await store.write(async () => {
    const mark = await store.nextMark(id)
    await deleteShared(id, store)
    await releaseFiles(store, id)
    await blank(id, mark, data)
    for (const [table, ...columns] of namingLearners) {
      for (const column of columns) await store.run(`DELETE FROM ${table} WHERE ${column} = ?`, id)
    }
    const social = 'SELECT socialId FROM SocialAccount WHERE userId = ?'
    await store.run(`DELETE FROM SocialFriend WHERE socialId IN (${social})`, id)
    await store.run('DELETE FROM SocialAccount WHERE userId = ?', id)
    if (email) await deleteReports(id, email, store)
    for (const [table, column] of mentioningLearners) {
      await store.run(`DELETE FROM ${table} WHERE ${column} LIKE ?`, `%${id}%`)
    }
    await store.run('DELETE FROM Account WHERE id = ?', id)
    // On a device that has signed in meanwhile.
    await store.run('UPDATE Session SET userId = ? WHERE userId = ?', deletedOwner, id)
  })
  await deleteReleased(data)
}

const deleteReleased = ({ store, tables, uploadFolder }: Data) =>
  new UnusedFiles(store, tables, uploadFolder).deleteReleased(async () => {})

/** Reports that the learner has sent without an account, unless somebody else has the same address. */
async function deleteReports(userId: string, email: string, store: Store) {
  const sql = `DELETE FROM Feedback WHERE email = ? AND NOT EXISTS (
    SELECT 1 FROM Account WHERE Account.id <> ?
      AND (Account.id = Feedback.userId OR Account.email = Feedback.email))`
  await store.run(sql, email, userId)
}

/**
 * Deletes what everybody finds of a learner: all comments, posts and messages, published texts, and the copies of
 * shared card sets.
 */
export async function deleteTexts(userId: string, data: Data) {
  const { store, tables } = data
  await deleteEntries(userId, store)
  await store.write(async () => {
    const mark = await store.nextMark(userId)
    await deleteShared(userId, store)
    const isTheirs = 'userId = ? AND id IN (SELECT topicId FROM PublishedTopic)'
    const texts = await tables.topics.select(isTheirs, userId)
    const [isBelow, ids] = among(
      'parentId',
      texts.map(({ id }) => id),
    )
    const cards = await tables.cards.select(isBelow, ids)
    await saveEmpty(texts, cards, { userId }, mark, data)
  })
  await deleteReleased(data)
}

async function deleteConversations(userId: string, store: Store) {
  const sql = 'SELECT conversationId AS id FROM ConversationMember WHERE userId = ?'
  const found = await store.all<{ id: Id }>(sql, userId)
  await withTalks(store, async talks => {
    for (const { id } of found) await store.write(() => talks.removeConversation(id))
  })
}

/** With the replies to them. */
const deleteEntries = (userId: string, store: Store) =>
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

/** Deletes the copies of card sets that everybody finds. */
async function deleteShared(userId: string, store: Store) {
  const sql = `SELECT topicId AS id FROM CardSetCopy WHERE userId = '' AND source = ?
    AND setId IN (SELECT id FROM Topic WHERE userId = ?)`
  for (const { id } of await store.all<{ id: Id }>(sql, SetSource.here, userId)) {
    await deleteCopy(id, store)
  }
}

/** What the learner has made leaves no more than its ids. */
async function blank(userId: string, mark: number, data: Data) {
  const { store } = data
  const own = 'FROM Topic WHERE userId = ?'
  const topics = await store.all<Partial<Topic>>(`SELECT id, parentId, appId, type ${own}`, userId)
  const sql = 'SELECT id, parentId, type FROM Card WHERE userId = ?'
  const cards = await store.all<Partial<Card>>(sql, userId)
  await store.run(`DELETE FROM CardData WHERE id IN (SELECT id ${own})`, userId)
  for (const table of ['Topic', 'Card']) {
    await store.run(`DELETE FROM ${table} WHERE userId = ?`, userId)
  }
  await saveEmpty(topics, cards, { userId: '' }, mark, data)
}

/** Devices of others may have published topics with their cards, and delete them when they get the empty ones. */
async function saveEmpty(
  topics: readonly Partial<Topic>[],
  cards: readonly Partial<Card>[],
  { userId }: { userId: string },
  mark: number,
  { tables }: Data,
) {
  const gone = { status: Status.deleted, userId }
  await tables.topics.save(
    topics.map(({ id, parentId, appId, type }) =>
      Topic.create({ id, parentId, appId, type, ...gone }),
    ),
    mark,
  )
  await tables.cards.save(
    cards.map(({ id, parentId, type }) => Card.create({ id, parentId, type, ...gone })),
    mark,
  )
}
