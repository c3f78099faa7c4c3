import { AppConstants } from '../../../shared/basics/constants'
import { Day } from '../../../shared/basics/day'
import {
  countGames,
  countQuestions,
  type GameFacts,
  type GamesPlayed,
} from '../../../shared/learning/review-plan'
import { idleDay, type StudyDay, studyDays } from '../../../shared/learning/study-days'
import { dateAt, type TimeZones, withPresentZone } from '../../../shared/learning/time-zones'
import { KeptText } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { parseJson } from '../../../shared/records/json'
import { settings } from '../../core/settings'
import type { Owner } from '../sync/owner'
import type { CardProgressTable } from './card-progress'
import type { DueReviews } from './due-reviews'
import type { TopicHistoryTable } from './topic-progress'

const zonesId = 'time zones'

/** How many days before today determine whether a passage or a test comes next. */
const daysBefore = 14

/** What is due today, and what the learner has done. */
export interface DayStanding extends StudyDay {
  /** The number of all questions that are due. */
  readonly due: number
  /** How many of them belong to passages. */
  readonly dueInPassages: number
}

/** What was studied on each day, and what is due. All of it follows from the progress with the cards. */
export class Days {
  constructor(
    private readonly owner: Owner,
    private readonly progress: CardProgressTable,
    private readonly due: DueReviews,
    private readonly histories: TopicHistoryTable,
  ) {}

  /**
   * The number of questions to review on each day between two midnights. Overdue ones count for today, and
   * days without any are left out.
   */
  async reviews(first: number, last: number): Promise<Map<number, number>> {
    const due = await this.due.count(Day.add(last, 1))
    return new Map([...due].filter(([day]) => day >= first))
  }

  /** What the learner did on each day since a midnight, by the day's own midnight. Idle days are left out. */
  async studied(first: number): Promise<Map<number, StudyDay>> {
    // Where the learner was then, the day may have begun earlier.
    const since = Day.add(first, -1)
    const [zones, dictionaryIds, cards] = await Promise.all([
      this.timeZones(),
      this.dictionaryIds(),
      this.progress.answeredSince(since),
    ])
    const days = studyDays(cards, since, {
      setting: settings(),
      dictionaryIds,
      dateAt: time => dateAt(time, zones),
    })
    return new Map([...days].filter(([day]) => day >= first))
  }

  async today(): Promise<DayStanding> {
    const today = Day.start(Date.now())
    const [due, passages, studied] = await Promise.all([
      this.reviews(today, today),
      this.due.passages(Day.add(today, 1)),
      this.studied(today),
    ])
    return {
      ...(studied.get(today) ?? idleDay),
      due: due.get(today) ?? 0,
      dueInPassages: countQuestions(passages),
    }
  }

  /** The games of today, and of the days before as far as they matter. */
  async games({ size, testFolders }: GameFacts): Promise<GamesPlayed> {
    const today = Day.start(Date.now())
    const since = Day.add(today, -daysBefore)
    const [cards, ends] = await Promise.all([
      this.progress.answeredSince(since),
      this.histories.since(since),
    ])
    return countGames(cards, ends, { size, testFolders, since, midnight: today })
  }

  private async dictionaryIds(): Promise<Id[]> {
    const { databases, userId } = this.owner
    const { values } = await databases.learner.read(
      'SELECT id FROM Topic WHERE importedId = ? AND userId = ?',
      [AppConstants.dictionaryTopicMark, userId],
    )
    return values.map(String)
  }

  /** The time zones in which this device was used, with the present one. */
  private async timeZones(): Promise<TimeZones> {
    const store = this.owner.databases.learner.store(KeptText)
    const [kept] = await store.load('id = ?', [zonesId])
    const known = (parseJson(kept?.content ?? '[]') ?? []) as TimeZones
    const zones = withPresentZone(known)
    const content = JSON.stringify(zones)
    if (content !== kept?.content) await store.save([KeptText.create({ id: zonesId, content })])
    return zones
  }
}
