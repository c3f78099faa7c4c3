/*
 * Reads, writes, likes and deletes comments, replies, posts and messages, which are all rows of
 * `Discussion`, told apart by parent and type. Reading a list starts with `mustBeOpen`, which
 * refuses callers who may not see the parent. A new entry passes `mustFit`, is stored and counted,
 * and is then told to open devices, and after that to the members of a conversation or else to
 * followers. Deleting undoes this through `takeBack`, `remove` and `renewConversation`.
 */
import { isUpload } from '../../shared/basics/uploads'
import { longestEntry } from '../../shared/people/checks'
import { Discussion } from '../../shared/records'
import { TalkType } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import { pageLength } from '../../shared/wire/limits'
import { Refused } from '../basics/refused'
import { type Caller, everyone, learners } from '../callers/caller'
import { limitGuestVotes } from '../callers/guest-votes'
import { countUpTo, isComment } from '../data/comment-counts'
import { takeBack, tellFollowers } from '../data/notices'
import { parentOfTalk } from '../data/talk-changes'
import { noteFiles } from '../store/file-places'
import { among } from '../store/sql'
import type { ServiceContext } from './context'
import { renewConversation, tellMembers } from './conversations'
import { defineMethods } from './method'

/** Around a comment that somebody was told of. */
const mostAround = 100
const olderAround = 4
/** In a quarter of an hour, of one account. */
const mostWritten = 300
/** To one comment, whose readers get the ids of all. */
const mostReplies = 2000

/**
 * Answers to posts have the type of a post too, but a post as parent. The last condition keeps
 * them out.
 */
const isPost = `parentId = ? AND type = ${TalkType.post} AND parentId = appId`

/** Lists of comments and replies. */
export const comments = defineMethods({
  getDiscussions: {
    way: 'read',
    callers: everyone,
    maxPageLength: 50,
    async run(caller, { time, limit, parentId = '' }, { talks }) {
      await talks.mustBeOpen(parentId, caller)
      // Taken before the page is read, so an entry that arrives in between is told again with the
      // next changes rather than missed.
      caller.mark = await talks.changes.mark(parentId)
      return talks.entries.page(time, limit, isComment, parentId)
    },
  },
  /** The comment with all that came later, and a few before it; the newest page if it is gone or far. */
  getDiscussionsAround: {
    way: 'read',
    callers: everyone,
    async run(caller, { cardId = '', commentId }, { store, talks }) {
      const { changes, entries } = talks
      await talks.mustBeOpen(cardId, caller)
      caller.mark = await changes.mark(cardId)
      // The parent is part of the condition, so the id of a comment from another card finds
      // nothing and leads to the newest page.
      const one = `${isComment} AND Discussion.id = ?`
      const [comment] = await entries.select(one, cardId, commentId)
      const since = `${isComment} AND createdTime >= ?`
      // Counts the comment itself too, because of `>=`.
      const later = comment
        ? await countUpTo(store, mostAround, since, cardId, comment.createdTime!)
        : 0
      const wanted = later + olderAround
      // With 30 counted, 34 are wanted and read if a page is shorter than that. With 96 the wanted
      // 100 still fit, but from 97 on the comment is too far down and an ordinary page is
      // returned.
      const limit = comment && wanted <= mostAround ? Math.max(wanted, pageLength) : pageLength
      const latest = `${isComment} ORDER BY createdTime DESC LIMIT ?`
      return entries.complete(await entries.select(latest, cardId, limit))
    },
  },
  getDiscussion: {
    way: 'read',
    callers: everyone,
    async run(caller, { id }, { talks }) {
      const discussion = await talks.find(id, caller)
      return discussion && (await talks.entries.complete([discussion]))[0]
    },
  },
  getDiscussionsNumber: {
    way: 'read',
    callers: everyone,
    async run(caller, { parentId = '' }, { talks }) {
      await talks.mustBeOpen(parentId, caller)
      return talks.counts.of(parentId)
    },
  },
  getDiscussionChanges: {
    way: 'read',
    callers: everyone,
    async run(caller, { talk = '', since }, { talks }) {
      const { changes, entries } = talks
      // A talk may be named `posts-` and an id, so the parent has to be taken out of it before the
      // check.
      await talks.mustBeOpen(parentOfTalk(talk), caller)
      const mark = await changes.mark(talk)
      const ids = await changes.since(talk, since)
      // There is no list when too much has changed. Returning before `caller.mark` is set leaves
      // the device with its earlier mark.
      if (!ids) return new Map()
      caller.mark = mark
      const [isOne, values] = among('Discussion.id', ids)
      const found = await entries.complete(ids.length ? await entries.select(isOne, values) : [])
      // Goes through the ids and not the rows found, so that removed entries are reported as well,
      // with undefined.
      return new Map(ids.map(id => [id, found.find(entry => entry.id === id)]))
    },
  },
})

/** Posts of an edition, and those of one learner. */
export const posts = defineMethods({
  getPosts: {
    way: 'read',
    callers: everyone,
    async run(caller, { time, appId = '' }, { talks }) {
      await talks.mustBeOpen(appId, caller)
      caller.mark = await talks.changes.mark(appId)
      return talks.entries.page(time, pageLength, isPost, appId)
    },
  },
  getPostsOfUser: {
    way: 'read',
    callers: everyone,
    async run(caller, { time, appId = '', userId = '' }, { talks }) {
      await talks.mustBeOpen(appId, caller)
      caller.mark = await talks.changes.mark(appId)
      return talks.entries.page(time, pageLength, `${isPost} AND userId = ?`, appId, userId)
    },
  },
})

/** Adding, liking and deleting of any entry, also of messages in conversations. */
export const writing = defineMethods({
  insert: {
    way: 'once',
    callers: learners,
    storesMore: true,
    async run(caller, { discussion }, context) {
      const { rateLimits, store, talks } = context
      const { appId, content, image, parentId = '', type } = discussion
      // Refuses a `userId` other than that of the account, and the row below takes its author from
      // here.
      const author = caller.signedIn(discussion.userId)
      const above = await mustFit(discussion, caller, context)
      // Comes after `mustFit`, so refused entries don't use up the allowance.
      await rateLimits.count(`writing of ${author.id}`, mostWritten)
      const mark = await talks.changes.next(parentId)
      // Gives entries of one parent different times even if they arrive together, which paging by
      // time needs.
      const createdTime = await talks.entries.nextTime(parentId)
      const id = await store.newId()
      const { id: userId } = author
      const row = { id, appId, parentId, userId, type: type ?? 0, content, image, createdTime }
      await store.put('Discussion', row)
      await noteFiles(store, 'Discussion', [[id, `${content} ${image}`]])
      const written = Discussion.create(row)
      await talks.counts.change(written, 1)
      await talks.tell(written, mark)
      const isMessage = await tellMembers(context, author, written)
      // Only one of the two kinds of notice is sent. Messages have no followers beyond the
      // members.
      if (!isMessage) await tellFollowers(context, author, written, above)
      // The app takes this as the time of the entry.
      caller.mark = createdTime
      return id
    },
  },
  /** The second time takes it back. `add` keeps no response, since the list of all who like it may be long. */
  like: {
    way: 'add',
    callers: everyone,
    storesMore: true,
    async add(caller, { discussion }, { rateLimits, store, talks }) {
      const userId = await caller.ownToKeep(discussion.userId)
      const liked = await talks.find(discussion.id, caller)
      if (!liked) throw new Refused('impossible', 'This comment has been removed')
      await rateLimits.count(`likes of ${userId}`, mostWritten)
      const isTheirs = 'discussionId = ? AND userId = ?'
      // Deleting first shows whether there was a like: a removed row means that this call takes it
      // back, and none means that it adds one.
      const taken = await store.run(`DELETE FROM Liking WHERE ${isTheirs}`, liked.id, userId)
      if (!taken) {
        await store.put('Liking', { discussionId: liked.id, userId, time: Date.now() })
        await limitGuestVotes(store, 'Liking', liked.id!, caller, userId)
      }
      // Told in both cases, since the list of likes has changed either way.
      await talks.tell(liked)
      return []
    },
    // Reads the likes anew for the answer, so they include the change that `add` has just made.
    show: async (_caller, { discussion }, _ids, { talks }) =>
      (await talks.entries.withLikes([discussion]))[0]!.likeIds,
  },
  deleteDiscussion: {
    way: 'write',
    callers: learners,
    storesMore: false,
    async run(caller, { id }, context) {
      const { talks } = context
      const discussion = await talks.find(id, caller)
      // Answers as if deleted, also for a repeated call or an entry that the caller can't see.
      if (!discussion) return id
      if (discussion.userId !== caller.signedIn().id && !caller.isAdmin) {
        throw new Refused('notAllowed', 'Only its author can delete this')
      }
      await takeBack(context, discussion)
      await talks.remove(discussion)
      // Has to follow the removal, because it takes the latest time from the messages that are
      // left.
      await renewConversation(context, discussion.parentId!)
      return id
    },
  },
})

/** Refuses entries that make no sense or that don't belong there. Returns the comment that they reply to. */
async function mustFit(
  { appId, content, image, parentId = '', type }: Discussion,
  caller: Caller,
  { store, talks }: ServiceContext,
) {
  const isEmpty = !content && !image
  // An image without text is enough, but it has to be an upload.
  if (isEmpty || content.length > longestEntry || (image && !isUpload(image))) {
    throw new Refused('impossible', 'This is no comment')
  }
  const parentOf = (id: Id) =>
    store.first<{ parentId: Id; userId: string }>(
      'SELECT parentId, userId FROM Discussion WHERE id = ?',
      id,
    )
  // Undefined if the parent is a card, an app or a conversation and not an entry.
  const above = await parentOf(parentId)
  // Allows two levels. Under a card, a comment and a reply fit, but for an answer to the reply
  // both lookups find a row.
  const isTooDeep = above && (await parentOf(above.parentId))
  // `Number('')` is 0, so an entry without a parent is refused here as well.
  if (Number(parentId) <= 0 || isTooDeep || !(await talks.exists(parentId))) {
    throw new Refused('impossible', 'Nothing can be written there')
  }
  const answers = type === TalkType.reply || (type === TalkType.post && parentId !== appId)
  // Messages have no entry above them either. The members show that the parent is a conversation,
  // and that nothing has been removed.
  if (answers && !above && !(await talks.membersOf(parentId)).length) {
    throw new Refused('impossible', 'What this answers has been removed')
  }
  await talks.mustBeOpen(parentId, caller)
  // The count stops at the limit: with 1,999 replies one more fits, with 2,000 none. Comments
  // directly on a card have no such limit here.
  if (above && (await countUpTo(store, mostReplies, 'parentId = ?', parentId)) >= mostReplies) {
    throw new Refused('notAllowed', 'This has too many replies')
  }
  return above
}
