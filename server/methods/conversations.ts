/*
 * Opens, lists and refreshes conversations. Whatever is returned to a caller goes through `find`,
 * which turns ids into records with their members, so the other queries only have to choose ids.
 * The shared state is `activeTime`: 0 at creation, set by `tellMembers` for a new message and
 * worked out again by `renewConversation` after a deletion. Both of these then publish the id to
 * each member.
 */
import { Conversation, type Discussion } from '../../shared/records'
import type { Id } from '../../shared/records/fields'
import { mostConversations } from '../../shared/wire/limits'
import { type Account, learners, shownName } from '../callers/caller'
import { limitStrangers, notify } from '../data/notices'
import { among } from '../store/sql'
import type { Argument, Store } from '../store/store'
import type { ServiceContext } from './context'
import { defineMethods } from './method'

/** Private conversations between two learners. Their messages are discussions with the conversation as parent. */
export const conversations = defineMethods({
  getConversation: {
    way: 'write',
    callers: learners,
    storesMore: true,
    async run(caller, { userId, otherId = '' }, context) {
      const { id: own } = caller.signedIn(userId)
      return (await find(context.store, [await findOrCreate(own, otherId, context)]))[0]
    },
  },
  getConversationById: {
    way: 'read',
    callers: learners,
    // An outsider gets undefined rather than a refusal, and the conversation isn't read for them.
    async run(caller, { id }, { store, talks }) {
      const isMember = (await talks.membersOf(id)).includes(caller.signedIn().id)
      return isMember ? (await find(store, [id]))[0] : undefined
    },
  },
  /** Those in which somebody has written, the latest first. */
  getConversations: {
    way: 'read',
    callers: learners,
    run: (caller, { userId }, { store }) => list(store, caller.signedIn(userId).id),
  },
  getOlderConversations: {
    way: 'read',
    callers: learners,
    // Time and id of the last conversation shown form the cursor. After time 9 and id 50 come
    // those with time 9 and a lower id, then those with time 8 and less, in the same order as
    // `list` sorts.
    run: (caller, { userId, time, id }, { store }) =>
      // Several may have the same time.
      list(
        store,
        caller.signedIn(userId).id,
        'AND (activeTime < ? OR activeTime = ? AND Conversation.id < ?)',
        ...[time, time, id],
      ),
  },
})

/** Tells the members of a conversation that somebody wrote. Returns whether there is such a conversation. */
export async function tellMembers(
  context: ServiceContext,
  sender: Account,
  { appId, createdTime, parentId }: Discussion,
): Promise<boolean> {
  const { live, store, talks } = context
  const id = parentId!
  const time = createdTime!
  // The update also tests whether the parent is a conversation. For a comment on a card no row
  // changes, and `insert` then tells the followers instead.
  const isOne = await store.run('UPDATE Conversation SET activeTime = ? WHERE id = ?', time, id)
  if (!isOne) return false
  const receivers = await talks.membersOf(id)
  for (const member of receivers) live.publish(`chats/${member}`, { id })
  const details = { CONVERSATION_ID: id }
  await notify(context, { sender, receivers, appId, time }, () => ({
    event: 'message',
    objectId: id,
    details,
  }))
  return true
}

/** Without its latest message, a conversation has the place of the one before, and without any it isn't listed. */
export async function renewConversation({ live, store, talks }: ServiceContext, id: Id) {
  const latest = 'SELECT max(createdTime) FROM Discussion WHERE parentId = Conversation.id'
  // The maximum of no rows is NULL, which would not fit the `activeTime > 0` of `list` as a plain
  // number, hence the 0.
  const sql = `UPDATE Conversation SET activeTime = coalesce((${latest}), 0) WHERE id = ?`
  if (!(await store.run(sql, id))) return
  for (const member of await talks.membersOf(id)) live.publish(`chats/${member}`, { id })
}

/**
 * `condition` becomes part of the SQL, so it must be fixed text with placeholders. Its values are
 * bound after `userId`, in the order of the placeholders.
 */
async function list(store: Store, userId: string, condition = '', ...values: Argument[]) {
  const sql = `SELECT Conversation.id FROM ConversationMember JOIN Conversation ON Conversation.id = conversationId
    WHERE userId = ? AND activeTime > 0 ${condition}
    ORDER BY activeTime DESC, Conversation.id DESC LIMIT ${mostConversations}`
  const found = await store.all<{ id: Id }>(sql, userId, ...values)
  return find(
    store,
    found.map(({ id }) => id),
  )
}

async function find(store: Store, ids: readonly Id[]): Promise<Conversation[]> {
  const [isOne, values] = among('id', ids)
  // The order of the given ids is lost in this query, so it has to sort in the same way as `list`.
  const sql = `SELECT id, activeTime FROM Conversation WHERE ${isOne} ORDER BY activeTime DESC, id DESC`
  const found = await store.all<{ id: Id; activeTime: number }>(sql, values)
  const [isIn] = among('conversationId', ids)
  const members = await store.all<{ conversationId: Id; id: string; name: string }>(
    `SELECT conversationId, Account.id, ${shownName} AS name
      FROM ConversationMember JOIN Account ON Account.id = userId WHERE ${isIn}`,
    values,
  )
  return found.map(({ id, activeTime }) => {
    const own = members.filter(({ conversationId }) => conversationId === id)
    const names = new Map(own.map(({ id, name }) => [id, name]))
    return Conversation.create({ id, activeTime, members: names })
  })
}

async function findOrCreate(own: string, other: string, context: ServiceContext) {
  const { people, store } = context
  await people.mustExist(other)
  // Two learners have one conversation, whichever of them opens it first.
  const pair = [own, other].sort().join(' ')
  const sql = 'SELECT id FROM Conversation WHERE pair = ?'
  // Sorting makes the key the same from both sides: b with a and a with b both give "a b".
  const known = await store.first<{ id: Id }>(sql, pair)
  if (known) return known.id
  // Comes after the lookup, so that opening a known conversation doesn't count against the limit.
  await limitStrangers(context, own, [other])
  const id = await store.newId()
  await store.put('Conversation', { id, pair, activeTime: 0 })
  // The set leaves one member row, not two equal ones, if somebody opens a conversation with
  // themselves.
  for (const userId of new Set([own, other])) {
    await store.put('ConversationMember', { conversationId: id, userId })
  }
  return id
}
