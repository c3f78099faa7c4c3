import { isUpload } from '../src/model/basics/uploads'
import { longestEntry } from '../src/model/people/checks'
import { Discussion } from '../src/model/records'
import { TalkType } from '../src/model/records/codes'
import type { Id } from '../src/model/records/fields'
import { Attempts } from './attempts'
import type { Caller } from './caller'
import { Conversations } from './conversations'
import { thinCrowd } from './crowds'
import { Entries } from './entries'
import { adds, once, reads, type ServiceContext, writes } from './methods'
import { tellFollowers } from './notices'
import { isParent, pathUp } from './parents'
import { Refused } from './refused'
import { among } from './rows'
import { parentOfTalk, TalkChanges, talkOf } from './talk-changes'

const pageSize = 10
/** Around a comment that somebody was told of. */
const mostAround = 100
const olderAround = 4
/** In a quarter of an hour, of one account. */
const mostWritten = 300
/** To one comment, whose readers get the ids of all. */
const mostReplies = 2000

/** What learners write to each other: comments, replies, posts and the messages of conversations. */
export function discussions(context: ServiceContext) {
  const { live, store } = context
  const conversations = new Conversations(context)
  const entries = new Entries(store)
  const attempts = new Attempts(store)
  const changes = new TalkChanges(store)

  const parentOf = (id: Id) =>
    store.first<{ parentId: Id; userId: string }>(
      'SELECT parentId, userId FROM Discussion WHERE id = ?',
      id,
    )

  /** Everybody reads everything but the conversations of others. */
  async function isOpenTo(parentId: Id, caller: Caller): Promise<boolean> {
    const top = (await pathUp(store, 'Discussion', parentId)).at(-1)!
    const members = await conversations.membersOf(top)
    return !members.length || members.includes(caller.account?.id ?? '')
  }

  async function countBelow(parentId: Id) {
    const sql = 'SELECT count(*) AS count FROM Discussion WHERE parentId = ?'
    return (await store.first<{ count: number }>(sql, parentId))!.count
  }

  const exists = (parentId: Id) =>
    isParent(store, parentId, ['Discussion', 'Conversation', 'Topic', 'Card'])

  async function mustBeOpen(parentId: Id, caller: Caller) {
    if (!(await isOpenTo(parentId, caller))) {
      throw new Refused('notAllowed', 'This conversation belongs to others')
    }
  }

  // Else somebody could listen to a conversation before it begins.
  live.offer('talk', {
    isOpenTo: async (id, caller) => (await exists(id)) && isOpenTo(id, caller),
  })

  /** Notes the change and tells open pages to ask for it. */
  async function tell(discussion: Discussion, mark?: number) {
    await changes.note(discussion, mark)
    live.tell(`talk/${talkOf(discussion)}`, { id: discussion.id, type: discussion.type })
  }

  /** A page, with the mark since which its list can ask for changes. Marks tell when something was written. */
  async function marked<T>(caller: Caller, talk: string, read: () => Promise<T>) {
    await mustBeOpen(talk, caller)
    caller.mark = await changes.mark(talk)
    return read()
  }

  const isIn = `parentId = ? AND NOT (type = ${TalkType.post} AND parentId = appId)`
  const isPostOf = `parentId = ? AND type = ${TalkType.post} AND parentId = appId`

  async function find(id: Id | undefined, caller: Caller) {
    const [discussion] = await entries.select('Discussion.id = ?', id)
    if (!discussion || !(await isOpenTo(discussion.parentId!, caller))) return undefined
    return discussion
  }

  /** What the caller may change. */
  async function mustFind(id: Id | undefined, caller: Caller) {
    const discussion = await find(id, caller)
    if (!discussion) throw new Refused('impossible', 'This comment has been removed')
    return discussion
  }

  return {
    ...reads({
      async getDiscussions(caller, { time, limit, parentId = '' }) {
        return marked(caller, parentId, () => entries.page(time, limit, isIn, parentId))
      },
      /** The comment with all that came later, and a few before it; the newest page if it is gone or far. */
      async getDiscussionsAround(caller, { cardId = '', commentId }) {
        await mustBeOpen(cardId, caller)
        caller.mark = await changes.mark(cardId)
        const [comment] = await entries.select(`${isIn} AND Discussion.id = ?`, cardId, commentId)
        const since = `${isIn} AND createdTime >= ?`
        const sql = `SELECT count(*) AS count FROM Discussion WHERE ${since}`
        const counted =
          comment && (await store.first<{ count: number }>(sql, cardId, comment.createdTime))
        const count = (counted?.count ?? 0) + olderAround
        const limit = comment && count <= mostAround ? Math.max(count, pageSize) : pageSize
        return entries.complete(
          await entries.select(`${isIn} ORDER BY createdTime DESC LIMIT ?`, cardId, limit),
        )
      },
      getPosts: (caller, { time, appId = '' }) =>
        marked(caller, appId, () => entries.page(time, pageSize, isPostOf, appId)),
      getPostsOfUser: (caller, { time, appId = '', userId = '' }) =>
        marked(caller, appId, () =>
          entries.page(time, pageSize, `${isPostOf} AND userId = ?`, appId, userId),
        ),
      async getDiscussionChanges(caller, { talk = '', since }) {
        await mustBeOpen(parentOfTalk(talk), caller)
        const mark = await changes.mark(talk)
        const ids = await changes.since(talk, since)
        if (!ids) return new Map()
        caller.mark = mark
        const [isOne, values] = among('Discussion.id', ids)
        const found = await entries.complete(ids.length ? await entries.select(isOne, values) : [])
        return new Map(ids.map(id => [id, found.find(entry => entry.id === id)]))
      },
      async getDiscussion(caller, { id }) {
        const discussion = await find(id, caller)
        return discussion && (await entries.complete([discussion]))[0]
      },
      async getDiscussionsNumber(caller, { parentId = '' }) {
        await mustBeOpen(parentId, caller)
        const sql = `SELECT count(*) AS count FROM Discussion WHERE ${isIn}`
        return (await store.first<{ count: number }>(sql, parentId))!.count
      },
    }),

    ...once({
      async insert(caller, { discussion }) {
        const { appId, content, image, parentId = '', type } = discussion!
        const { id: userId } = caller.signedIn(discussion!.userId)
        const isEmpty = !content && !image
        if (isEmpty || content.length > longestEntry || (image && !isUpload(image))) {
          throw new Refused('impossible', 'This is no comment')
        }
        const above = await parentOf(parentId)
        const isTooDeep = above && (await parentOf(above.parentId))
        if (Number(parentId) <= 0 || isTooDeep || !(await exists(parentId))) {
          throw new Refused('impossible', 'Nothing can be written there')
        }
        const answers = type === TalkType.reply || (type === TalkType.post && parentId !== appId)
        if (answers && !above && !(await conversations.membersOf(parentId)).length) {
          throw new Refused('impossible', 'What this answers has been removed')
        }
        await mustBeOpen(parentId, caller)
        if (above && (await countBelow(parentId)) >= mostReplies) {
          throw new Refused('impossible', 'This has too many replies')
        }
        await attempts.count(`writing of ${userId}`, mostWritten)
        // No two entries of one parent have the same time, so a page can begin after any of them.
        const createdTime = await changes.next(parentId)
        const id = await store.newId()
        const row = { id, appId, parentId, userId, type: type ?? 0, content, image, createdTime }
        await store.put('Discussion', row)
        const written = Discussion.create(row)
        await tell(written, createdTime)
        if (above) await tellAbove(parentId)
        await conversations.noteMessage(parentId, createdTime)
        await tellFollowers(context, caller.account!, written, above)
        caller.mark = createdTime
        return id
      },
    }),

    ...adds({
      like: {
        /** The second time takes it back. */
        async add(caller, { discussion }) {
          const userId = await caller.ownToKeep(discussion!.userId)
          const liked = await mustFind(discussion!.id, caller)
          await attempts.count(`likes of ${userId}`, mostWritten)
          const isTheirs = 'discussionId = ? AND userId = ?'
          const taken = await store.run(`DELETE FROM Liking WHERE ${isTheirs}`, liked.id, userId)
          if (!taken) {
            await store.put('Liking', { discussionId: liked.id, userId, time: Date.now() })
            await thinCrowd(store, 'Liking', liked.id!, caller, userId)
          }
          await tell(liked)
          await tellAbove(liked.parentId!)
          return []
        },
        show: async (_caller, { discussion }) =>
          (await entries.withLikes([discussion!]))[0]!.likeIds,
      },
    }),

    ...writes({
      async deleteDiscussion(caller, { id }) {
        const { id: userId } = caller.signedIn()
        const discussion = await find(id, caller)
        if (!discussion) return id
        if (discussion.userId !== userId && !caller.isAdmin) {
          throw new Refused('notAllowed', 'Only its author can delete this')
        }
        const isGone = 'SELECT id FROM Discussion WHERE id = ? OR parentId = ?'
        await store.run(`DELETE FROM Liking WHERE discussionId IN (${isGone})`, id, id)
        await changes.noteAllBelow(id)
        await store.run('DELETE FROM Discussion WHERE id = ? OR parentId = ?', id, id)
        live.tell(`talk/${id}`)
        await tell(discussion)
        await tellAbove(discussion.parentId!)
        return id
      },
    }),

    ...conversations.methods(),
  }

  /** A comment shows its replies, so it changes with them. */
  async function tellAbove(id: Id) {
    const [above] = await entries.select('Discussion.id = ?', id)
    if (above) await tell(above)
  }
}
