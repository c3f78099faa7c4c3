/*
 * Joins one learner's tables for one edition and runs the work that spans them: reminders, the
 * exchange with the service and the move of a guest's data. `learner()` builds this set on first
 * use and then returns the same one for that edition while the session's map lasts. The tables
 * share one `Owner`; its `changed` callback leads back to `remind`, and its `turns` is shared by
 * the session's editions.
 */
import { appId } from '../core/edition'
import { fire } from '../core/events'
import { isLoggedIn, perSession, session, userId } from '../core/session'
import { network } from '../device/network'
import type { Id } from '../model/fields'
import { ask } from '../remote'
import { AnswerStatistics } from './answer-statistics'
import { BoxTable } from './boxes'
import { CardProgressTable } from './card-progress'
import { OwnCardTable, OwnTopicTable } from './content/own-tables'
import { databases } from './databases'
import { DayTable } from './days'
import { NoteTable } from './notes'
import type { Owner } from './owner'
import { ProfileTable } from './profiles'
import { updateReminders } from './reminders'
import { ScoreHistoryTable, ScoreTable } from './scores'
import { SettingTable } from './settings'
import { TopicHistoryTable, TopicProgressTable } from './topic-progress'
import { Turns } from './turns'

/** Everything that one learner has in one edition. */
export class LearnerData {
  readonly progress: CardProgressTable
  readonly boxes: BoxTable
  readonly days: DayTable
  readonly topics: TopicProgressTable
  readonly histories: TopicHistoryTable
  readonly statistics: AnswerStatistics
  readonly scores: ScoreTable
  readonly scoreHistories: ScoreHistoryTable
  readonly notes: NoteTable
  readonly profiles: ProfileTable
  readonly settings: SettingTable
  readonly ownCards: OwnCardTable
  readonly ownTopics: OwnTopicTable
  private synchronising?: Promise<void>
  private reminding?: Promise<void>

  /**
   * `progress` must exist before `boxes` and `days`, and `ownCards` before `ownTopics`, because
   * they are passed on as arguments.
   */
  constructor(readonly owner: Owner) {
    this.progress = new CardProgressTable(owner)
    this.boxes = new BoxTable(owner, this.progress)
    this.days = new DayTable(owner, this.progress)
    this.topics = new TopicProgressTable(owner)
    this.histories = new TopicHistoryTable(owner)
    this.statistics = new AnswerStatistics(owner)
    this.scores = new ScoreTable(owner)
    this.scoreHistories = new ScoreHistoryTable(owner)
    this.notes = new NoteTable(owner)
    this.profiles = new ProfileTable(owner)
    this.settings = new SettingTable(owner)
    this.ownCards = new OwnCardTable(owner)
    this.ownTopics = new OwnTopicTable(owner, this.ownCards)
  }

  get tables() {
    const { progress, boxes, days, topics, histories, statistics } = this
    const { scores, scoreHistories, notes, profiles, settings, ownTopics, ownCards } = this
    return [
      ...[settings, profiles, progress, boxes, days, topics, histories, statistics],
      ...[scores, scoreHistories, notes, ownTopics, ownCards],
    ] as const
  }

  /** Makes the reminders fit the reviews, once for all changes of a moment. */
  remind() {
    this.reminding ??= Promise.resolve().then(() => {
      // Cleared before the update starts, so a change made while it runs plans another. Five calls
      // in one synchronous stretch still give one update, since the callback runs only after that
      // stretch.
      this.reminding = undefined
      updateReminders(this.progress, this.owner.signal).catch(console.warn)
    })
  }

  /**
   * Meets the learner's other devices at the service. `OnLoadTopicEvent` tells when they had news.
   * It never fails: what did not get through goes with the next one.
   */
  synchronise(): Promise<void> {
    // Callers during an exchange get its promise instead of starting a second one. Clearing it in
    // `finally` lets the next call start anew, however this one ended.
    this.synchronising ??= this.exchange().finally(() => {
      this.synchronising = undefined
    })
    return this.synchronising
  }

  /** Makes what a guest did on this device the learner's own: all of it, or nothing when that fails. */
  async takeOver(guestId: string): Promise<void> {
    const { databases, turns } = this.owner
    await turns.take(async () => {
      const settings = await this.settings.movingFrom(guestId)
      const others = this.tables.filter(table => table !== this.settings)
      // The changes are gathered first, so a table that fails here stops the move before either
      // write. The settings are kept apart because they go to the account database.
      const changes = await Promise.all(others.map(table => table.movingFrom(guestId)))
      await databases.learner.write(...changes)
      await databases.account.write(settings)
    })
    await Promise.all([this.settings.apply(), this.profiles.apply()])
    fire('OnLoadTopicEvent')
    this.remind()
    // Not awaited: the move is complete without an answer from the service.
    void this.synchronise()
  }

  private async exchange() {
    const { hasAccount, signal } = this.owner
    if (!hasAccount || !network.isOnline) return
    // One table's failure doesn't stop the others. With one rejected and two of the rest reporting
    // news, there is one warning and still a single event.
    const ends = await Promise.allSettled(this.tables.map(table => table.synchronise()))
    if (signal.aborted) return
    for (const end of ends)
      if (end.status === 'rejected') console.warn(`Synchronised later: ${end.reason}`)
    if (ends.some(end => end.status === 'fulfilled' && end.value)) {
      this.remind()
      fire('OnLoadTopicEvent')
    }
  }
}

const known = perSession(() => new Map<Id, LearnerData>())
/** Editions share some tables. */
const turns = perSession(() => new Turns())

/** The data of who uses the app now, in the edition that is open now. */
export function learner(): LearnerData {
  const edition = appId()
  const kept = known()
  let data = kept.get(edition)
  if (!data) {
    const { signal } = session()
    const made = new LearnerData({
      userId: userId(),
      appId: edition,
      hasAccount: isLoggedIn(),
      databases: databases(),
      ask,
      turns: turns(),
      // `made` is read only when the callback runs. A table calling it from its constructor would
      // throw, as `made` has no value until `LearnerData` is built.
      changed: () => made.remind(),
      signal,
    })
    data = made
    kept.set(edition, made)
  }
  return data
}
