import { within } from '../../../shared/basics/within'
import type { Id } from '../../../shared/records/fields'
import { ownAppId, perEdition } from '../../core/edition'
import { fire } from '../../core/events'
import { isLoggedIn, perSession, session, userId } from '../../core/session'
import { mediaFiles } from '../../device/media-files'
import { network } from '../../device/network'
import { ask, type CallFailure } from '../../remote'
import { isFull } from '../../storage/connection'
import { keepUploadsOf } from '../media/files'
import { Uploads } from '../media/uploads'
import { databases } from '../sync/databases'
import type { Owned } from '../sync/local-table'
import { Mutex } from '../sync/mutex'
import type { Owner } from '../sync/owner'
import { Recovery } from '../sync/recovery'
import { Retry } from '../sync/retry'
import { SyncedTable } from '../sync/synced-table'
import { findWaiting } from '../sync/waiting'
import { AnswerStatistics } from './answer-statistics'
import { BoxTable } from './boxes'
import { CardProgressTable } from './card-progress'
import { Days } from './days'
import { DueReviews } from './due-reviews'
import { KeptTexts } from './kept-texts'
import { NoteTable } from './notes'
import { OwnCardTable, OwnTopicTable } from './own-tables'
import { ProfileTable } from './profiles'
import { updateReminders } from './reminders'
import { ScoreTable } from './scores'
import { SettingTable } from './settings'
import { TopicHistoryTable, TopicProgressTable } from './topic-progress'

/** How soon a synchronisation is repeated while the learner waits for it. */
const retryMs = 5000

/** How long the learner waits for progress that is only at the service. */
const timeoutMs = 3000

/** Whether a request got no answer, or the service had no time for it. */
const isLost = (error: unknown) => (error as Partial<CallFailure>).problem === 'network'

/** All data of one learner in one edition. */
export class LearnerData {
  readonly settings = new SettingTable(this.owner)
  readonly profiles = new ProfileTable(this.owner)
  readonly progress = new CardProgressTable(this.owner)
  readonly due = new DueReviews(this.owner, this.progress)
  readonly boxes = new BoxTable(this.owner, this.progress)
  readonly topics = new TopicProgressTable(this.owner)
  readonly histories = new TopicHistoryTable(this.owner)
  readonly days = new Days(this.owner, this.progress, this.due, this.histories)
  readonly statistics = new AnswerStatistics(this.owner)
  readonly scores = new ScoreTable(this.owner)
  readonly notes = new NoteTable(this.owner)
  readonly ownCards = new OwnCardTable(this.owner)
  readonly ownTopics = new OwnTopicTable(this.owner, this.ownCards)
  readonly uploads = new Uploads(this.owner)
  readonly kept = new KeptTexts(this.owner)
  readonly recovery = new Recovery(
    this.owner,
    () => [...this.tables, this.uploads],
    now => this.progress.correctTimes(now),
  )
  /** Whether this device has what the learner did elsewhere. At a start, the tables tell. */
  private isWhole?: boolean
  /** Whether today's reviews are here, although the rest of the progress is still arriving. */
  hasDue = false
  private synchronising?: Promise<void>
  private following?: Promise<void>
  private reminding?: Promise<void>
  private readonly retry = new Retry(() => this.synchronise(), this.owner.signal)

  constructor(readonly owner: Owner) {}

  get tables(): readonly Pick<SyncedTable<Owned>, 'movingFrom' | 'sendAgain' | 'synchronise'>[] {
    return Object.values(this).filter(value => value instanceof SyncedTable)
  }

  /** Updates the reminders, once for all changes made at the same time. */
  remind() {
    this.reminding ??= Promise.resolve().then(() => {
      this.reminding = undefined
      updateReminders(this.days, this.owner.signal).catch(console.warn)
    })
  }

  /**
   * Synchronises all tables with the service, and fires `LearnerDataChangedEvent` when other devices
   * had changed something. Never throws: what failed is sent the next time.
   */
  synchronise(): Promise<void> {
    if (this.synchronising) {
      this.following ??= this.follow(this.synchronising)
      return this.following
    }
    this.synchronising = this.exchange().finally(() => {
      this.synchronising = undefined
    })
    return this.synchronising
  }

  /** What is running may have passed a table before its latest change. */
  private async follow(running: Promise<void>) {
    await running
    this.following = undefined
    const { owner } = this
    if (!owner.signal.aborted && (await findWaiting(owner)).length) await this.synchronise()
  }

  /** Fetches what other devices have sent up to a mark, unless it is here already. */
  async catchUp(mark: number): Promise<void> {
    // What is running may have passed a table before that.
    await this.synchronising
    if (!(await this.progress.isKnown(mark))) await this.synchronise()
  }

  /** Called after a sign-in: only of a new account does this device know everything. */
  beginSignedIn(isNew: boolean) {
    this.isWhole = isNew
  }

  /** Whether the learner's progress on this device is still missing, or older than the sign-in. */
  async isIncomplete(): Promise<boolean> {
    if (!this.owner.hasAccount) return false
    if (this.isWhole !== undefined) return !this.isWhole
    const known = await Promise.all([this.progress.isKnown(), this.topics.isKnown()])
    return known.includes(false)
  }

  /**
   * Whether all progress with these cards is on this device. A new one fetches it if the first synchronisation hasn't
   * come to it: otherwise the cards would begin again, and their topics seem to be hardly learnt.
   */
  async hasProgressOf(cardIds: readonly Id[]): Promise<boolean> {
    if (!(await this.isIncomplete())) return true
    const fetched = this.progress.fetchOf([...new Set(cardIds)]).then(() => true)
    const isFetched = fetched.catch(() => false)
    return within(timeoutMs, isFetched, false)
  }

  /** A change that got lost on its way is sent again soon, also if it is the last one of the day. */
  sendLater(error: unknown) {
    if (isLost(error)) this.retry.planAfterFailure()
  }

  private async exchange() {
    const { hasAccount, signal } = this.owner
    if (!hasAccount || !network.isOnline) return
    const wasIncomplete = await this.isIncomplete()
    // Before the answer, older rows of a service that was restored would replace what it has lost.
    const checked = this.recovery.check()
    checked.then(() => this.uploads.sendAll()).catch(console.warn)
    const begun = wasIncomplete ? checked.then(() => this.fetchDue()) : checked
    const ends = await Promise.allSettled(
      this.tables.map(table =>
        (table === this.progress ? begun : checked).then(() => table.synchronise()),
      ),
    )
    if (signal.aborted) return
    const failures = ends.flatMap(end => (end.status === 'rejected' ? [end.reason] : []))
    for (const failure of failures)
      console.warn(`Synchronisation failed, and is repeated later: ${failure}`)
    const hasArrived = [this.progress, this.topics].every(
      table => ends[this.tables.indexOf(table)]?.status === 'fulfilled',
    )
    if (hasArrived) this.isWhole = true
    const isIncomplete = await this.isIncomplete()
    // A device without room would fetch the same thousands of answers again and again.
    if (isIncomplete && !failures.some(isFull)) {
      setTimeout(() => signal.aborted || this.synchronise(), retryMs)
    } else if (isIncomplete || failures.some(isLost)) this.retry.planAfterFailure()
    else this.retry.startAnew()
    const isComplete = wasIncomplete && !isIncomplete
    if (isComplete || ends.some(end => end.status === 'fulfilled' && end.value)) {
      this.remind()
      fire('LearnerDataChangedEvent')
    }
    this.keepUploads().catch(console.warn)
  }

  /** On a new device, the learner can do today's reviews while the progress of years is still arriving. */
  private async fetchDue() {
    const { boxes, owner, progress } = this
    if (this.hasDue || (await progress.isKnown())) return
    try {
      // Ignored cards aren't due.
      await Promise.all([progress.fetchDue(), boxes.synchronise()])
      if (owner.signal.aborted) return
      this.hasDue = true
      this.remind()
      fire('LearnerDataChangedEvent')
    } catch (error) {
      console.warn(`Today's reviews come with the rest: ${error}`)
    }
  }

  private async keepUploads() {
    if (!mediaFiles.areHere) return
    const { owner, ownCards, ownTopics } = this
    const records = await Promise.all([ownCards.withUploads(), ownTopics.withUploads()])
    await keepUploadsOf(records.flat(), owner.signal)
  }
}

/** Shared by all editions, since they have some tables in common. */
const mutex = perSession(() => new Mutex(work => databases().runExclusive(work)))

/** The data of the current learner in the current edition. Courses use the data of their edition. */
export const learner = perEdition(() => {
  const data: LearnerData = new LearnerData({
    userId: userId(),
    appId: ownAppId(),
    hasAccount: isLoggedIn(),
    databases: databases(),
    ask: (name, args, asking) => ask(name, args, { ...asking, hasLongTimeout: true }),
    mutex: mutex(),
    changed: () => data.remind(),
    failed: error => data.sendLater(error),
    checkService: () => data.recovery.check(),
    checkReply: reply => data.recovery.checkReply(reply),
    signal: session().signal,
  })
  return data
}, ownAppId)
