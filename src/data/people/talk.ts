import { ownAppId } from '../../core/edition'
import { displayName, perSession, userId } from '../../core/session'
import { isUpload } from '../../model/basics/uploads'
import { newUuid } from '../../model/basics/uuid'
import { Discussion } from '../../model/records'
import type { Id } from '../../model/records/fields'
import { ask, type Reply } from '../../remote'
import { listen } from '../../remote/live'
import { learner } from '../learner/learner'
import { expectNotices } from '../learner/reminders'
import { Listing } from '../sync/listing'
import { recount } from './discussions'

/** Something written. Until the service has it, `state` says how far it got, and its id is our own. */
export interface Entry extends Discussion {
  readonly state?: 'sending' | 'failed'
}

/** What is written about. */
export interface Subject {
  /** A card, a lesson, a comment, a conversation; the edition itself for what concerns all of it. */
  readonly parentId: Id
  /** A `TalkType`. What is said about a post has its type too. */
  readonly type: number
  /** In a chat the path of a picture is the text. */
  readonly isChat?: boolean
  /** The posts of all learners of this edition, or of one. */
  readonly postsOf?: 'all' | (string & {})
}

const pageSize = 10

const talks = perSession(() => new Map<string, Talk>())

/** What learners write about a subject. It is the same talk each time, with its draft. */
export function talkAbout(subject: Subject): Talk {
  const known = talks()
  const key = `${subject.parentId} ${subject.postsOf}`
  const talk = known.get(key) ?? new Talk(subject)
  known.set(key, talk)
  return talk
}

export class Talk {
  /** What the learner typed and hasn't sent. */
  draft = ''

  readonly entries = new Listing<Entry, number>({
    idOf: ({ id }) => id,
    load: async (time = 0) => {
      const { result } = await this.ask(time)
      const last = result.length < pageSize ? undefined : result.at(-1)
      // A time below 0 asks for what is older.
      return { items: result, next: last?.createdTime && -last.createdTime }
    },
    arrange: entries => entries.toSorted((a, b) => timeOf(b) - timeOf(a)),
    isLocal: ({ state }) => state !== undefined,
  })

  /** The comment that the learner was told of, until the first page has come. */
  private sought?: Id
  /** One thing after the other, so that all arrives in the order in which it was done. */
  private work: Promise<unknown> = Promise.resolve()

  constructor(readonly subject: Subject) {}

  private ask(time: number): Promise<Reply<readonly Discussion[]>> {
    const { parentId, postsOf } = this.subject
    const { sought } = this
    this.sought = undefined
    if (sought && !time) {
      return ask('getDiscussionsAround', { time, cardId: parentId, commentId: sought })
    }
    if (postsOf === 'all') return ask('getPosts', { time, appId: parentId })
    if (postsOf) return ask('getPostsOfUser', { time, appId: parentId, userId: postsOf })
    return ask('getDiscussions', { time, limit: pageSize, parentId })
  }

  /** Begins with the page on which this comment stands. Returns whether it is there. */
  async find(commentId: Id) {
    this.sought = commentId
    await this.entries.reload()
    return this.entries.items.some(({ id }) => id === commentId)
  }

  /** Shows what others write, at once, until the signal ends. */
  follow(signal: AbortSignal) {
    const { parentId, postsOf } = this.subject
    const path = postsOf ? `posts-${parentId}` : parentId
    const hear = (news?: unknown) => {
      const { id } = (news ?? {}) as { id?: Id }
      if (id) void this.look(id)
      else void this.entries.catchUp().then(() => this.sendTwins())
    }
    listen(`talk/${path}`, hear, signal)
  }

  /** Something about this entry is new. */
  async look(id: Id) {
    // It may be the learner's own, whose id is on its way.
    await this.work
    const { entries } = this
    const { postsOf = 'all' } = this.subject
    try {
      const { result: entry } = await ask('getDiscussion', { id })
      if (!entry) return entries.remove(id)
      if (postsOf !== 'all' && entry.userId !== postsOf) return
      const isKnown = entries.items.some(other => other.id === id)
      const oldest = entries.items.at(-1)
      const isOnLaterPage = entries.hasMore && oldest && timeOf(entry) < timeOf(oldest)
      if (isKnown || !isOnLaterPage) entries.put(entry)
      this.sendTwins()
    } catch (error) {
      console.warn('An entry was not loaded:', error)
    }
  }

  /** The service may have what only seemed to fail. It says so when it is sent again. */
  private sendTwins() {
    const { items } = this.entries
    for (const failed of items.filter(({ state }) => state === 'failed')) {
      const isHere = ({ content, image, state, userId }: Entry) =>
        !state && userId === failed.userId && content + image === failed.content + failed.image
      if (items.some(isHere)) void this.send(failed)
    }
  }

  /** Shows it at once. Returns whether the service has it. */
  write(typed: string, picture = ''): Promise<boolean> {
    const { isChat, parentId, type } = this.subject
    const [content, image] = isChat ? [typed || picture, ''] : [typed, picture]
    const entry = Discussion.create({
      id: newUuid(),
      createdTime: Date.now(),
      appId: ownAppId(),
      userId: userId(),
      userName: displayName(),
      parentId,
      type,
      content,
      image,
    })
    return this.send(entry)
  }

  /** The same request is sent again: if the service has carried it out, nothing is written twice. */
  send({ state, ...entry }: Entry): Promise<boolean> {
    const { entries } = this
    const ownId = entry.id!
    entries.put({ ...entry, state: 'sending' })
    return this.doNext(async () => {
      try {
        const picture = imageOf(entry)
        if (picture) await learner().uploads.send(picture)
        const discussion = { ...entry, id: undefined }
        const { result: id, mark } = await ask('insert', { discussion }, { request: ownId })
        const newest = entries.items.find(other => !other.state)?.createdTime ?? 0
        entries.put({ ...entry, id, createdTime: mark ?? newest + 1 }, ownId)
        // An answer that came late doesn't tell the time.
        if (mark === undefined) void this.look(id!)
        this.tellAbove()
        recount(entry.parentId!)
        expectNotices()
        return true
      } catch (error) {
        console.warn('An entry was not sent:', error)
        entries.put({ ...entry, state: 'failed' })
        return false
      }
    })
  }

  /** Likes it, or takes that back. Fails when the service can't be asked. */
  like(entry: Entry): Promise<void> {
    const own = userId()
    const before = entry.likeIds
    const isLiked = before.includes(own)
    this.show({ ...entry, likeIds: isLiked ? before.filter(id => id !== own) : [...before, own] })
    return this.doNext(async () => {
      try {
        const discussion = Discussion.create({ id: entry.id, userId: own, type: this.subject.type })
        const { result: likeIds } = await ask('like', { discussion })
        this.show({ ...entry, likeIds })
      } catch (error) {
        this.show(entry)
        throw error
      }
    })
  }

  /** What was never sent only goes from here. */
  async remove(entry: Entry) {
    if (!entry.state) await ask('deleteDiscussion', { id: entry.id! })
    this.entries.remove(entry.id)
    if (entry.state) return
    this.tellAbove()
    recount(entry.parentId!)
  }

  private doNext<T>(act: () => Promise<T>): Promise<T> {
    const done = this.work.then(act)
    this.work = done.catch(() => {})
    return done
  }

  /** A reply shows in its comment. */
  private show(entry: Entry) {
    const { entries } = this
    const comment = entries.items.find(({ id }) => id === entry.parentId)
    if (!comment) return entries.put(entry)
    const replies = comment.replies.map(reply => (reply.id === entry.id ? entry : reply))
    entries.put({ ...comment, replies })
  }

  /** Comments show the first of their replies. */
  private tellAbove() {
    const { parentId } = this.subject
    for (const talk of talks().values()) {
      if (talk.entries.items.some(({ id }) => id === parentId)) void talk.look(parentId)
    }
  }
}

/** The path of a picture that stands there in place of a text. */
export const imageOf = ({ content, image }: Discussion) =>
  isUpload(content) ? content : content ? '' : image

/** What is on its way is the newest, whatever the device's clock says. */
const timeOf = ({ createdTime, state }: Entry) =>
  state ? Number.MAX_SAFE_INTEGER : (createdTime ?? 0)
