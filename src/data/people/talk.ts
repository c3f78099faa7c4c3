import { isUpload } from '../../../shared/basics/uploads'
import { newUuid } from '../../../shared/basics/uuid'
import { Discussion } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { pageLength } from '../../../shared/wire/limits'
import { ownAppId } from '../../core/edition'
import { displayName, perSession, session, userId } from '../../core/session'
import { ask, isRefusedForGood, type Reply } from '../../remote'
import { listen } from '../../remote/live'
import { askSyncStatus } from '../../remote/sync-status'
import { learner } from '../learner/learner'
import { askToNotify } from '../learner/reminders'
import { Listing } from '../sync/listing'
import { Mutex } from '../sync/mutex'
import { Retry } from '../sync/retry'
import { recountComments } from './comment-counts'
import { seeNoticesAbout } from './notices'
import {
  dropUnsent,
  keepDraft,
  keepUnsent,
  keptDraft,
  keptUnsent,
  type UnsentEntry,
} from './unsent'

/** A comment, message or post. Until the service has it, `state` is set and its id is a local one. */
export interface TalkEntry extends Discussion {
  readonly state?: 'sending' | 'failed'
}

/** What the discussion is about. */
export interface Subject {
  /** The id of a card, lesson, comment or conversation, or of the edition for general posts. */
  readonly parentId: Id
  /** A `TalkType`. Comments on a post have the post's type. */
  readonly type: number
  /** In a chat, a picture is sent as a message whose text is the picture's path. */
  readonly isChat?: boolean
  /** Set for posts: those of all learners of this edition, or of one learner's id. */
  readonly postsOf?: 'all' | (string & {})
}

const talks = perSession(() => new Map<string, Talk>())

/** The typed texts by what they are about. All posts and the learner's own have one field. */
const drafts = perSession(() => new Map<string, string>())
/** Those that aren't stored yet, such as on a full device. */
const unstored = perSession(() => new Map<string, Promise<void>>())

/** Returns the discussion of a subject. The same object is returned each time, so that the draft is kept. */
export function talkAbout(subject: Subject): Talk {
  const known = talks()
  const key = `${subject.parentId} ${subject.postsOf}`
  const talk = known.get(key) ?? new Talk(subject)
  known.set(key, talk)
  return talk
}

/** Shows the entries again that weren't sent before the app was closed. */
const recalled = perSession(async () => {
  const { signal } = session()
  const unsent = await keptUnsent(userId())
  if (signal.aborted) return
  for (const one of unsent) talkAbout(one.subject).resume(one)
})

/**
 * Sends entries that the service doesn't have yet. Called at each start and sign-in, and whenever the
 * service can be reached again.
 */
export async function sendUnsent(): Promise<void> {
  const known = talks()
  await recalled()
  await Promise.all([...known.values()].map(talk => talk.sendUnsent()))
}

const retry = perSession(() => new Retry(() => sendUnsent().catch(console.warn), session().signal))

export class Talk {
  readonly entries = new Listing<TalkEntry, number>({
    idOf: ({ id }) => id,
    load: async (time = 0) => {
      const { mark, result } = await this.ask(time)
      const last = result.length < pageLength ? undefined : result.at(-1)
      // A negative time requests older entries.
      return { items: result, next: last?.createdTime && -last.createdTime, mark }
    },
    loadChanges: since => this.loadChanges(since),
    timeOf,
    isLocal: ({ state }) => state !== undefined,
  })

  /** The comment to be shown, until the first page has been loaded. */
  private sought?: Id
  /** Requests run one after the other, so that they arrive in the right order. */
  private readonly requests = new Mutex()
  private inserting: Promise<unknown> = Promise.resolve()
  /** Entries that still have to be sent. Refused ones aren't included. */
  private readonly unsent = new Map<Id, Discussion>()
  /** Entries that were deleted while they were unsent. The service may have them, if only its reply was lost. */
  private readonly withdrawn = new Map<Id, Discussion>()
  private readonly author = userId()
  private readonly person = session().person
  private readonly signal = session().signal
  private readonly retry = retry()
  private readonly drafts = drafts()
  private readonly unstored = unstored()
  /** The same discussion before a login. Its text is shown until the account's is recalled. */
  private earlier?: Talk

  constructor(readonly subject: Subject) {}

  private get about() {
    const { parentId, postsOf } = this.subject
    return postsOf ? 'posts' : parentId
  }

  /** The text that the learner has typed but not sent. */
  get draft(): string {
    return this.drafts.get(this.about) ?? this.earlier?.draft ?? ''
  }

  set draft(text) {
    const { about, author, drafts, unstored } = this
    drafts.set(about, text)
    const storing = keepDraft(author, about, text)
    unstored.set(about, storing)
    const note = () => unstored.get(about) === storing && unstored.delete(about)
    storing.then(note, console.warn)
  }

  /**
   * The same discussion after the learner signed in, with the typed text. The login has given that to the account, so
   * `recallDraft` finds it together with what the account had begun.
   */
  afterLogin(): Talk {
    if (this.person !== session().person) return this
    const next = talkAbout(this.subject)
    if (next !== this) next.earlier = this
    return next
  }

  /** Restores the text that was typed before the app was closed, before the login, or in another window. */
  async recallDraft() {
    const { about, author, drafts, unstored } = this
    const before = drafts.get(about)
    if (unstored.has(about)) return
    const kept = await keptDraft(author, about)
    const earlier = before === undefined && !kept ? this.earlier : undefined
    // Another window may have sent it after the login there.
    await earlier?.recallDraft()
    // The learner may have gone on typing meanwhile, or have sent the text.
    if (unstored.has(about) || drafts.get(about) !== before) return
    // What was typed here stays, unless another window has sent it.
    if (before && kept) return
    // On a full device, the login couldn't give it to the account.
    if (earlier?.draft) this.draft = earlier.draft
    else drafts.set(about, kept)
  }

  private ask(time: number): Promise<Reply<readonly Discussion[]>> {
    const { parentId, postsOf } = this.subject
    const { sought } = this
    this.sought = undefined
    if (sought && !time) {
      return ask('getDiscussionsAround', { time, cardId: parentId, commentId: sought })
    }
    if (postsOf === 'all') return ask('getPosts', { time, appId: parentId })
    if (postsOf) return ask('getPostsOfUser', { time, appId: parentId, userId: postsOf })
    return ask('getDiscussions', { time, limit: pageLength, parentId })
  }

  /** Loads the comments back to this one. Returns whether it was found. */
  async find(commentId: Id) {
    const { entries } = this
    const isHere = () => entries.items.some(({ id }) => id === commentId)
    this.sought = commentId
    await entries.reload()
    if (isHere() || entries.failed) return isHere()
    // The service returns only so many comments at once.
    const { result } = await ask('getDiscussion', { id: commentId })
    while (result && !isHere() && entries.hasMore && !entries.failed) await entries.loadMore()
    return isHere()
  }

  private get path() {
    const { parentId, postsOf } = this.subject
    return postsOf ? `posts-${parentId}` : parentId
  }

  private async loadChanges(since: number) {
    const { mark, result } = await ask('getDiscussionChanges', { talk: this.path, since })
    // The learner's own entry may be among them while its reply, which tells its id, is still on the way.
    await this.inserting
    if (mark === undefined) return undefined
    const { postsOf = 'all' } = this.subject
    const found = [...result.values()].filter(entry => entry !== undefined)
    const items = postsOf === 'all' ? found : found.filter(({ userId }) => userId === postsOf)
    return { items, gone: [...result.keys()].filter(id => !result.get(id)), mark }
  }

  /** Shows new entries of other people until the signal is aborted. */
  follow(signal: AbortSignal) {
    listen(`talk/${this.path}`, () => this.catchUp(), signal)
  }

  /** Marks notices about the entries as seen, as long as the learner sees them. */
  see(signal: AbortSignal) {
    const { parentId, postsOf } = this.subject
    // There are none about posts, and their id is also that of the edition's discussion.
    if (!postsOf) seeNoticesAbout(parentId, signal)
  }

  private async catchUp() {
    // Waits for running requests, since the entry may be the learner's own, which has no final id yet.
    await this.inserting
    await this.entries.catchUp()
    if (!this.entries.failed) await this.sendUnsent()
  }

  /**
   * Adds an entry, which is shown immediately. Throws if it can't be sent; then it is sent later,
   * together with all following entries.
   */
  write(typed: string, picture = ''): Promise<void> {
    const { isChat, parentId, type } = this.subject
    const [content, image] = isChat ? [typed || picture, ''] : [typed, picture]
    // If the learner types the same text again, the failed entry is sent instead of a new one.
    const failed = this.entries.items.find(
      other => other.state === 'failed' && other.content === content && other.image === image,
    )
    if (failed) return this.send(failed)
    const entry = Discussion.create({
      id: newUuid(),
      createdTime: this.nextTime,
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

  send({ state, ...entry }: TalkEntry): Promise<void> {
    const kept = this.keep(entry)
    this.resume({ entry })
    return this.requests.runExclusive(async () => {
      await kept
      await this.sendUpTo(entry)
      askToNotify()
    })
  }

  /** Shows an entry that isn't at the service, and plans to send it unless it was refused. */
  resume({ entry, isRefused, isWithdrawn }: Omit<UnsentEntry, 'subject'>) {
    if (isWithdrawn) return void this.withdrawn.set(entry.id!, entry)
    if (!isRefused) this.unsent.set(entry.id!, entry)
    this.entries.put({ ...entry, state: isRefused ? 'failed' : 'sending' })
  }

  private keep(entry: Discussion, as: Pick<UnsentEntry, 'isRefused' | 'isWithdrawn'> = {}) {
    return keepUnsent({ subject: this.subject, entry, ...as }).catch(console.warn)
  }

  async sendUnsent(): Promise<void> {
    await this.withdraw()
    const last = this.unsentInOrder.at(-1)
    if (last) await this.requests.runExclusive(() => this.sendUpTo(last)).catch(console.warn)
  }

  /** The clock may have been set back since the entry before. */
  private get nextTime() {
    const before = this.entries.items.flatMap(({ createdTime, state }) =>
      state ? createdTime! : [],
    )
    return Math.max(Date.now(), ...before.map(time => time + 1))
  }

  private get unsentInOrder() {
    return [...this.unsent.values()].sort((a, b) => a.createdTime! - b.createdTime!)
  }

  /**
   * Sends the waiting entries in order, up to and including this one. Stops at the first one that
   * fails, unless the service has refused it for good.
   */
  private async sendUpTo(last: Discussion) {
    for (const entry of this.unsentInOrder) {
      if (this.signal.aborted || !this.unsent.has(last.id!)) return
      if (!this.unsent.has(entry.id!)) continue
      try {
        await this.deliver(entry)
      } catch (error) {
        console.warn('An entry was not sent:', error)
        const isWithdrawn = !this.unsent.has(entry.id!)
        if (!isWithdrawn) this.entries.put({ ...entry, state: 'failed' })
        // After a log-out, the service refuses because another learner asks.
        const isRefused = isRefusedForGood(error) && !this.signal.aborted
        if (isRefused) {
          if (this.unsent.delete(entry.id!)) await this.keep(entry, { isRefused })
        } else this.retry.planAfterFailure()
        if (entry !== last && isRefused) continue
        if (entry !== last && this.unsent.has(last.id!)) {
          this.entries.put({ ...last, state: 'failed' })
        }
        throw error
      }
    }
  }

  private async deliver(entry: Discussion) {
    const { entries } = this
    entries.put({ ...entry, state: 'sending' })
    const picture = imageOf(entry)
    if (picture) await learner().uploads.send(picture)
    const inserted = insertInTime(entry)
    this.inserting = inserted.catch(() => {})
    const { createdTime, id } = await inserted
    this.retry.startAnew()
    if (!this.unsent.delete(entry.id!)) return
    dropUnsent(entry).catch(console.warn)
    if (createdTime) entries.put({ ...entry, id, createdTime }, entry.id)
    // An administrator has deleted it meanwhile.
    else entries.remove(entry.id)
    this.tellAbove()
    recountComments(entry.parentId!)
  }

  /** Adds or removes the learner's like. Throws when the service can't be reached. */
  like(entry: TalkEntry): Promise<void> {
    const own = userId()
    const isLiked = entry.likeIds.includes(own)
    const show = (isLiked: boolean) =>
      this.changeLikes(entry, ids => [...ids.filter(id => id !== own), ...(isLiked ? [own] : [])])
    show(!isLiked)
    return this.requests.runExclusive(async () => {
      try {
        const discussion = Discussion.create({ id: entry.id, userId: own, type: this.subject.type })
        const { result: likeIds } = await ask('like', { discussion })
        this.changeLikes(entry, () => likeIds)
      } catch (error) {
        show(isLiked)
        // The entry may have been deleted by somebody else.
        if (isRefusedForGood(error)) void this.entries.catchUp()
        throw error
      }
    })
  }

  /** Everything else may have changed since the tap. A reply is shown within its comment. */
  private changeLikes({ id, parentId }: TalkEntry, change: (likeIds: string[]) => string[]) {
    const changed = (entry: Discussion) =>
      entry.id === id ? { ...entry, likeIds: change(entry.likeIds) } : entry
    this.entries.update(id, changed)
    this.entries.update(parentId, comment => ({
      ...comment,
      replies: comment.replies.map(changed),
    }))
  }

  async remove(entry: TalkEntry) {
    if (entry.state) return this.removeUnsent(entry)
    await ask('deleteDiscussion', { id: entry.id! })
    this.entries.remove(entry.id)
    this.tellAbove()
    recountComments(entry.parentId!)
  }

  private async removeUnsent({ state, ...entry }: TalkEntry) {
    this.entries.remove(entry.id)
    // The service doesn't have what it has refused.
    if (!this.unsent.delete(entry.id!)) return dropUnsent(entry)
    this.withdrawn.set(entry.id!, entry)
    await this.keep(entry, { isWithdrawn: true })
    void this.withdraw()
  }

  /** Deletes at the service what was withdrawn here, once no request with it is running any more. */
  private async withdraw() {
    if (!this.withdrawn.size) return
    try {
      await this.requests.runExclusive(() => this.removeWithdrawn())
    } catch (error) {
      console.warn('A deleted entry may still be there:', error)
      this.retry.planAfterFailure()
    }
  }

  private async removeWithdrawn() {
    for (const entry of this.withdrawn.values()) {
      if (this.signal.aborted) return
      const status = await askSyncStatus([entry.id!])
      if (!status.missing.length) {
        await this.removeSent(entry).catch(error => {
          if (!isRefusedForGood(error)) throw error
        })
      }
      this.withdrawn.delete(entry.id!)
      await dropUnsent(entry)
    }
  }

  private async removeSent(entry: Discussion) {
    // The repeated request only returns the id.
    const { result: id } = await insert(entry)
    await ask('deleteDiscussion', { id: id! })
    this.entries.remove(id)
    this.tellAbove()
    recountComments(entry.parentId!)
  }

  /** Reloads the comment above, which shows its first replies. */
  private tellAbove() {
    const { parentId } = this.subject
    for (const talk of talks().values()) {
      if (talk.entries.items.some(({ id }) => id === parentId)) void talk.entries.catchUp()
    }
  }
}

/** A repeated request has the same id, so the service never stores an entry twice. */
const insert = (entry: Discussion) =>
  ask('insert', { discussion: { ...entry, id: undefined } }, { request: entry.id })

/** Returns the entry's id and time at the service. A repeated response has no time, so the service is asked for it. */
async function insertInTime(entry: Discussion) {
  const { mark, result } = await insert(entry)
  const id = result!
  const createdTime = mark ?? (await ask('getDiscussion', { id })).result?.createdTime
  return { createdTime, id }
}

/** The path of an entry's picture, if it has a picture instead of a text. */
export const imageOf = ({ content, image }: Discussion) =>
  isUpload(content) ? content : content ? '' : image

/** Later than any entry at the service. */
const afterAllMs = 1e15

/** Unsent entries come after all others, in the order in which they were written, even when the device's clock is wrong. */
const timeOf = ({ createdTime, state }: TalkEntry) => (createdTime ?? 0) + (state ? afterAllMs : 0)
