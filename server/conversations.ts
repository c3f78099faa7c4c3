/*
 * Opens private conversations between two learners, looks them up and notes when somebody last
 * wrote. Opening one stores a Conversation row and a Member row per participant, and those Member
 * rows then decide who may fetch it by id and who is told about a message. A new conversation
 * starts with activeTime 0 and stays out of the list until noteMessage gives it a time. Records
 * are put together in find, which checks no access itself, so its callers must settle that first.
 */
import { Conversation } from '../src/model/records'
import type { Id } from '../src/model/records/fields'
import { Attempts } from './attempts'
import { shownName } from './caller'
import { reads, type ServiceContext, writes } from './methods'
import { among } from './rows'

const mostListed = 200
/** New ones in a quarter of an hour. */
const mostBegun = 50

/** Private conversations between two learners. Their messages are discussions with the conversation as parent. */
export class Conversations {
  constructor(private readonly context: ServiceContext) {
    // The part after `chats/` is a user id, as noteMessage builds it, so learners can follow just
    // their own. Without an account the id is compared with undefined and the answer is no.
    context.live.offer('chats', { isOpenTo: (userId, { account }) => userId === account?.id })
  }

  /** Empty if there is no such conversation. */
  async membersOf(id: Id): Promise<string[]> {
    const sql = 'SELECT userId FROM Member WHERE conversationId = ?'
    const found = await this.context.store.all<{ userId: string }>(sql, id)
    return found.map(({ userId }) => userId)
  }

  /** Its members see at once that somebody wrote. */
  async noteMessage(id: Id, time: number) {
    const { live, store } = this.context
    const isOne = await store.run('UPDATE Conversation SET activeTime = ? WHERE id = ?', time, id)
    // If the update reports nothing changed, no members are read and nobody is told.
    if (isOne) for (const member of await this.membersOf(id)) live.tell(`chats/${member}`, { id })
  }

  private async find(ids: readonly Id[]): Promise<Conversation[]> {
    const { store } = this.context
    const [isOne, values] = among('id', ids)
    const sql = `SELECT id, activeTime FROM Conversation WHERE ${isOne} ORDER BY activeTime DESC`
    const found = await store.all<{ id: Id; activeTime: number }>(sql, values)
    // The ids are the same as in the first query, so its `values` serve again and just the column
    // differs.
    const [isIn] = among('conversationId', ids)
    const members = await store.all<{ conversationId: Id; id: string; name: string }>(
      `SELECT conversationId, Account.id, ${shownName} AS name
        FROM Member JOIN Account ON Account.id = userId WHERE ${isIn}`,
      values,
    )
    // Built from the rows found: unknown ids drop out, and the order is that of activeTime, not of
    // `ids`.
    return found.map(({ id, activeTime }) => {
      const own = members.filter(({ conversationId }) => conversationId === id)
      const names = new Map(own.map(({ id, name }) => [id, name]))
      return Conversation.create({ id, activeTime, members: names })
    })
  }

  private async begin(own: string, other: string) {
    const { people, store } = this.context
    await people.mustExist(other)
    // Two learners have one conversation, whichever of them opens it first.
    const pair = [own, other].sort().join(' ')
    // Sorting makes the key independent of who asks: 'bob' opening one with 'ann' looks for 'ann
    // bob', and so does 'ann' with 'bob'.
    const sql = 'SELECT id FROM Conversation WHERE pair = ?'
    const known = await store.first<{ id: Id }>(sql, pair)
    if (known) return known.id
    // Comes after the early return, so opening a known conversation again doesn't count towards
    // the limit.
    await new Attempts(store).count(`conversations of ${own}`, mostBegun)
    const id = await store.newId()
    // Earlier versions let anybody write below ids that nothing had yet.
    await store.run('DELETE FROM Discussion WHERE parentId = ?', id)
    await store.put('Conversation', { id, pair, activeTime: 0 })
    // The set leaves a single Member row if both ids are the same.
    for (const userId of new Set([own, other])) {
      await store.put('Member', { conversationId: id, userId })
    }
    return id
  }

  methods() {
    return {
      ...writes({
        // Belongs to the writes because it creates the conversation if the pair has none yet.
        getConversation: async (caller, { userId, otherId = '' }) => {
          const { id: own } = caller.signedIn(userId)
          return (await this.find([await this.begin(own, otherId)]))[0]
        },
      }),

      ...reads({
        getConversationById: async (caller, { id }) => {
          // Outsiders get undefined, just as for an id without a conversation, whose member list
          // is empty.
          const isMember = (await this.membersOf(id)).includes(caller.signedIn().id)
          return isMember ? (await this.find([id]))[0] : undefined
        },
        /** Those in which somebody has written, the latest first. */
        getConversations: async (caller, { userId }) => {
          const sql = `SELECT Conversation.id FROM Member
            JOIN Conversation ON Conversation.id = conversationId
            WHERE userId = ? AND activeTime > 0 ORDER BY activeTime DESC LIMIT ${mostListed}`
          const own = caller.signedIn(userId).id
          const found = await this.context.store.all<{ id: Id }>(sql, own)
          return this.find(found.map(({ id }) => id))
        },
      }),
    }
  }
}
