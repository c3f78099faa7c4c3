import type { Id } from '../src/model/fields'
import { groupBy } from '../src/model/group'
import { Discussion } from '../src/model/records'
import { isUpload } from '../src/model/uploads'
import { Attempts } from './attempts'
import type { Caller } from './caller'
import { Conversations } from './conversations'
import { type Desk, once, reads, writes } from './methods'
import { tellFollowers } from './notices'
import { Refused } from './refused'
import { among } from './rows'
import type { Argument } from './store'

const postType = 3
/** Posts have the edition itself as their parent, as its own discussion has. */
const isPost = ({ type, parentId, appId }: Discussion) => type === postType && parentId === appId

const pageSize = 10
const mostListed = 50
/** Around a comment that somebody was told of. */
const mostAround = 100
const olderAround = 4
/** Those that show below a comment; whoever wants more opens them. */
const repliesShown = 3
const longest = 10_000
/** In a quarter of an hour, of one account. */
const mostWritten = 300

/** The parts of a discussion that the table holds. The name is what the account is called now. */
const columns = `Discussion.id, appId, parentId, userId, type, content, image, createdTime,
  (SELECT coalesce(nullif(name, ''), account) FROM Account WHERE Account.id = userId) AS userName`

/** What learners write to each other: comments, replies, posts and the messages of conversations. */
export function discussions(desk: Desk) {
  const { live, store } = desk
  const conversations = new Conversations(desk)
  const attempts = new Attempts(store)

  const parentOf = (id: Id) =>
    store.first<{ parentId: Id; userId: string }>(
      'SELECT parentId, userId FROM Discussion WHERE id = ?',
      id,
    )

  /** Everybody reads everything but the conversations of others. */
  async function isOpenTo(parentId: Id, caller: Caller): Promise<boolean> {
    const above = await parentOf(parentId)
    if (above) return isOpenTo(above.parentId, caller)
    const members = await conversations.membersOf(parentId)
    return !members.length || members.includes(caller.account?.id ?? '')
  }

  async function mustBeOpen(parentId: Id, caller: Caller) {
    if (!(await isOpenTo(parentId, caller))) {
      throw new Refused('notAllowed', 'This conversation belongs to others')
    }
  }

  live.offer('talk', { isOpenTo })

  /** Tells whoever reads there which entry to look at again. */
  const tell = (discussion: Discussion) =>
    live.tell(pathOf(discussion), { id: discussion.id, type: discussion.type })

  async function select(condition: string, ...values: Argument[]) {
    const sql = `SELECT ${columns} FROM Discussion WHERE ${condition}`
    const rows = await store.all<Partial<Discussion>>(sql, ...values)
    return rows.map(row => Discussion.create({ ...row, userName: row.userName ?? '' }))
  }

  /** Adds who likes them. */
  async function withLikes(found: readonly Discussion[]): Promise<Discussion[]> {
    const [isOne, ids] = among(
      'discussionId',
      found.map(({ id }) => id),
    )
    const sql = `SELECT discussionId AS id, userId FROM Liking WHERE ${isOne} ORDER BY time`
    const likings = await store.all<{ id: Id; userId: string }>(sql, ids)
    const likes = groupBy(likings, ({ id }) => id)
    return found.map(discussion => ({
      ...discussion,
      likeIds: (likes.get(discussion.id!) ?? []).map(({ userId }) => userId),
    }))
  }

  /** Adds likes, the ids of all replies, and the first of them. */
  async function complete(found: readonly Discussion[]): Promise<Discussion[]> {
    const [isBelow, parents] = among(
      'parentId',
      found.map(({ id }) => id),
    )
    const sql = `SELECT id, parentId FROM Discussion WHERE ${isBelow} ORDER BY createdTime`
    const below = groupBy(
      await store.all<{ id: Id; parentId: Id }>(sql, parents),
      ({ parentId }) => parentId,
    )
    const shown = [...below.values()].flatMap(list => list.slice(0, repliesShown))
    const [isShown, ids] = among(
      'Discussion.id',
      shown.map(({ id }) => id),
    )
    const replies = shown.length
      ? await withLikes(await select(`${isShown} ORDER BY createdTime`, ids))
      : []
    return (await withLikes(found)).map(discussion => ({
      ...discussion,
      childIds: (below.get(discussion.id!) ?? []).map(({ id }) => id),
      replies: replies.filter(({ parentId }) => parentId === discussion.id),
    }))
  }

  /** A time of 0 asks for the newest, a positive one for what is newer, a negative one for what is older. */
  async function page(time: number, limit: number, condition: string, ...values: string[]) {
    const [isInTime, border] = time < 0 ? ['<', -time] : ['>', time]
    const count = Math.min(Math.max(limit, 1), mostListed)
    const sql = `${condition} AND createdTime ${isInTime} ? ORDER BY createdTime DESC LIMIT ?`
    return complete(await select(sql, ...values, border, count))
  }

  const isIn = `parentId = ? AND NOT (type = ${postType} AND parentId = appId)`
  const isPostOf = `parentId = ? AND type = ${postType} AND parentId = appId`

  async function find(id: Id | undefined, caller: Caller) {
    const [discussion] = await select('Discussion.id = ?', id)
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
        await mustBeOpen(parentId, caller)
        return page(time, limit, isIn, parentId)
      },
      /** The comment with all that came later, and a few before it; the newest page if it is gone or far. */
      async getDiscussionsAround(caller, { cardId = '', commentId }) {
        await mustBeOpen(cardId, caller)
        const [comment] = await select(`${isIn} AND Discussion.id = ?`, cardId, commentId)
        const since = `${isIn} AND createdTime >= ?`
        const sql = `SELECT count(*) AS count FROM Discussion WHERE ${since}`
        const counted =
          comment && (await store.first<{ count: number }>(sql, cardId, comment.createdTime))
        const count = (counted?.count ?? 0) + olderAround
        const limit = comment && count <= mostAround ? Math.max(count, pageSize) : pageSize
        return complete(await select(`${isIn} ORDER BY createdTime DESC LIMIT ?`, cardId, limit))
      },
      getPosts: (_caller, { time, appId = '' }) => page(time, pageSize, isPostOf, appId),
      getPostsOfUser: (_caller, { time, appId = '', userId = '' }) =>
        page(time, pageSize, `${isPostOf} AND userId = ?`, appId, userId),
      async getDiscussion(caller, { id }) {
        const discussion = await find(id, caller)
        return discussion && (await complete([discussion]))[0]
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
        if (isEmpty || content.length > longest || (image && !isUpload(image))) {
          throw new Refused('impossible', 'This is no comment')
        }
        const above = await parentOf(parentId)
        if (Number(parentId) <= 0 || (above && (await parentOf(above.parentId)))) {
          throw new Refused('impossible', 'Nothing can be written there')
        }
        await mustBeOpen(parentId, caller)
        await attempts.count(`writing of ${userId}`, mostWritten)
        // No two entries of one parent have the same time, so a page can begin after any of them.
        const createdTime = await store.nextMark(`talk ${parentId}`)
        const id = await store.newId()
        const row = { id, appId, parentId, userId, type: type ?? 0, content, image, createdTime }
        await store.put('Discussion', row)
        const written = Discussion.create(row)
        tell(written)
        if (above) await tellAbove(parentId)
        await conversations.noteMessage(parentId, createdTime)
        await tellFollowers(desk, caller.account!, written, above)
        caller.mark = createdTime
        return id
      },
      /** The second time takes it back. */
      async like(caller, { discussion }) {
        const userId = await caller.own(discussion!.userId)
        const liked = await mustFind(discussion!.id, caller)
        const isTheirs = 'discussionId = ? AND userId = ?'
        const taken = await store.run(`DELETE FROM Liking WHERE ${isTheirs}`, liked.id, userId)
        if (!taken) {
          await store.put('Liking', { discussionId: liked.id, userId, time: Date.now() })
        }
        tell(liked)
        await tellAbove(liked.parentId!)
        return (await withLikes([liked]))[0]!.likeIds
      },
    }),

    ...writes({
      async deleteDisscussion(caller, { id }) {
        const { id: userId } = caller.signedIn()
        const discussion = await find(id, caller)
        if (!discussion) return id
        if (discussion.userId !== userId && !caller.isAdmin) {
          throw new Refused('notAllowed', 'Only its author can delete this')
        }
        const isGone = 'SELECT id FROM Discussion WHERE id = ? OR parentId = ?'
        await store.run(`DELETE FROM Liking WHERE discussionId IN (${isGone})`, id, id)
        await store.run('DELETE FROM Discussion WHERE id = ? OR parentId = ?', id, id)
        tell(discussion)
        await tellAbove(discussion.parentId!)
        return id
      },
    }),

    ...conversations.methods(),
  }

  /** A comment shows its replies, so it changes with them. */
  async function tellAbove(id: Id) {
    const [above] = await select('Discussion.id = ?', id)
    if (above) tell(above)
  }
}

function pathOf(discussion: Discussion) {
  const { appId, parentId } = discussion
  return isPost(discussion) ? `talk/posts-${appId}` : `talk/${parentId}`
}
