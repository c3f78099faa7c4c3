import type { Conversation, Discussion, Profile } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { text } from '../../../shared/texts'
import { mostConversations } from '../../../shared/wire/limits'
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
  /** Whether older ones may follow those that were found. */
  let mayGoOn = false
  const loadLatest = async () => (await ask('getConversations', { userId: userId() })).result
  const findMore = async () => {
    const { activeTime: time, id } = found.at(-1)!
    const asked = { userId: userId(), time, id: id! }
    const { result: older } = await ask('getOlderConversations', asked)
    found = [...found, ...older]
    mayGoOn = older.length >= mostConversations
  }
  const list: Listing<Chat, number> = new Listing({
    idOf: ({ id }) => id,
    load: async (from = 0) => {
      if (!from) {
        found = await loadLatest()
        mayGoOn = found.length >= mostConversations
      }
      const next = from + pageSize
      if (mayGoOn && next >= found.length) await findMore()
      const items = await Promise.all(found.slice(from, next).map(withLatest))
      return { items, next: next < found.length ? next : undefined, mark: 0 }
    },
    /** The service returns the latest conversations at once, but not their latest messages. */
    loadChanges: async () => {
      const latest = await loadLatest()
      const shown = new Map(list.items.map(chat => [chat.id, chat]))
      const oldest = list.hasMore ? Math.min(...list.items.map(chat => chat.activeTime)) : 0
      const changed = latest.filter(chat => {
        const before = shown.get(chat.id)
        const isSame = chat.activeTime === before?.activeTime && titleOf(chat) === titleOf(before)
        return !isSame && (before || chat.activeTime >= oldest)
      })
      if (changed.length > 2 * pageSize) return undefined
      const ids = new Set(latest.map(({ id }) => id))
      // Nothing is known of those that are older than a full reply.
      const end = latest.length < mostConversations ? -1 : latest.at(-1)!.activeTime
      const gone = list.items.filter(({ id, activeTime }) => activeTime > end && !ids.has(id))
      return {
        items: await Promise.all(changed.map(withLatest)),
        gone: gone.map(({ id }) => id),
        mark: 0,
      }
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
