import type { Conversation, Discussion, Profile } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { text } from '../../../shared/texts'
import { displayName, perSession, userId } from '../../core/session'
import { ask, call } from '../../remote'
import { listen } from '../../remote/live'
import { Listing } from '../sync/listing'

export interface Chat extends Conversation {
  readonly latest?: Discussion
}

/** Small, since the latest message of each conversation is requested separately. */
const pageSize = 10

/** The conversations of the learner, the latest first. */
export const chats = perSession(() => {
  let found: readonly Conversation[] = []
  const list: Listing<Chat, number> = new Listing({
    idOf: ({ id }) => id,
    load: async (from = 0) => {
      if (!from) found = (await ask('getConversations', { userId: userId() })).result
      const next = from + pageSize
      const items = await Promise.all(found.slice(from, next).map(withLatest))
      return { items, next: next < found.length ? next : undefined, mark: 0 }
    },
    /** The service returns all conversations at once, but not their latest messages. */
    loadChanges: async () => {
      const { result } = await ask('getConversations', { userId: userId() })
      const shown = new Map(list.items.map(chat => [chat.id, chat]))
      const oldest = list.hasMore ? Math.min(...list.items.map(chat => chat.activeTime)) : 0
      const changed = result.filter(chat => {
        const before = shown.get(chat.id)
        const isSame = chat.activeTime === before?.activeTime && titleOf(chat) === titleOf(before)
        return !isSame && chat.activeTime >= oldest
      })
      if (changed.length > 2 * pageSize) return undefined
      const gone = [...shown.keys()].filter(id => !result.some(chat => chat.id === id))
      return { items: await Promise.all(changed.map(withLatest)), gone, mark: 0 }
    },
    timeOf: ({ activeTime }) => activeTime,
  })
  return list
})

async function withLatest(conversation: Conversation): Promise<Chat> {
  const asked = { time: 0, limit: 1, parentId: conversation.id }
  const latest = await ask('getDiscussions', asked).catch(() => undefined)
  return { ...conversation, latest: latest?.result[0] }
}

/** Keeps the list up to date until the signal is aborted. */
export function followChats(signal: AbortSignal) {
  listen(`chats/${userId()}`, () => chats().catchUp(), signal)
}

/** Returns the conversation with this person, and creates it if necessary. */
export const conversationWith = ({ userId: otherId, userName: otherName }: Profile) =>
  call('getConversation', {
    userId: userId(),
    userName: displayName(),
    otherId,
    otherName,
  })

export const conversationOf = async (id: Id) => await call('getConversationById', { id: id! })

/** The other members of the conversation. */
export const othersIn = ({ members }: Conversation) =>
  [...members].flatMap(([id, name]) => (id === userId() ? [] : { id, name }))

export const titleOf = (conversation: Conversation) =>
  othersIn(conversation)
    .map(({ name }) => name || text('anonymous'))
    .join(', ') || text('anonymous')
