import type { GameOptions } from '../core/places'
import type { Id } from '../model/fields'
import type {
  Card,
  CardDaily,
  CardProgress,
  CardStatistic,
  CardUserStatistic,
  MyCardData,
  Profile,
  Topic,
  TopicHistory,
  TopicProgress,
  UserSetting,
} from '../model/records'
import type { Answer } from './engine/round'

/** Everything that a game needs of the content and of what the learner has. */
export interface GameData {
  /**
   * The cards to choose questions from, at most that many when whole topics are played. Each has its
   * `progress`, `topicId`, `topicName` and `database`, and a passage its `childCards`.
   */
  loadCards(game: GameOptions, limit: number): Promise<Card[]>

  /**
   * Cards that can lend wrong answers, for each `parentId` of the given cards: some twenty of the same
   * parent in random order, and behind them some of neighbouring topics when there are fewer.
   */
  loadLenders(cards: readonly Card[]): Promise<Map<Id, Card[]>>

  /** How all learners answered these cards. Nothing waits for it. */
  loadStatistics(cards: readonly Card[]): Promise<Map<Id, CardStatistic>>

  saveSettings(setting: UserSetting): Promise<void>

  /** The learner's boxes of all cards of a topic, as in `Learner`. */
  loadBoxes(topic: Topic): Promise<MyCardData[]>

  loadMarks(card: Card): Promise<CardMarks>
  /** Sets the mark, or takes it away. */
  toggleMark(card: Card, mark: keyof CardMarks): Promise<void>

  /** Empty when there is none. */
  loadNote(card: Card): Promise<string>
  saveNote(card: Card, note: string): Promise<void>

  /** What the learner has now of all that these answers change. */
  loadLearner(log: GameLog): Promise<Learner>

  /** The due counts of these days (local midnights), where there are any. */
  loadDays(days: readonly number[]): Promise<CardDaily[]>

  /** Stores everything in one transaction for each database, and is done only when it is safe. */
  save(changes: GameChanges): Promise<void>

  /**
   * Keeps the running game in the preferences, where it outlives a web view that ends without a word.
   * Writing starts at once; `undefined` removes what is kept.
   */
  keepLog(log: GameLog | undefined): Promise<void>
  keptLog(): Promise<GameLog | undefined>
}

export interface CardMarks {
  bookmarked: boolean
  ignored: boolean
}

/** The answers of one practice, as JSON can hold them; all that follows from a game follows from its log. */
export interface GameLog {
  userId: Id
  appId: Id
  /** The topics that were played. */
  topicIds: Id[]
  /** The topic under which the result is filed; games over single cards have none. */
  topicId?: Id
  answers: readonly Answer[]
}

/** The records as they are stored; the game changes copies. */
export interface Learner {
  userName: string
  settings: UserSetting
  /** Of the answered cards, by card id. */
  progress: ReadonlyMap<Id, CardProgress>
  /** Those of the log, each with its `progress`, and the parents under which its cards lie. */
  topics: readonly { topic: Topic; parentIds: readonly Id[] }[]
  /** Of every parent named here or by an answer, with `allCardIds`, new cards and review list. */
  boxes: readonly MyCardData[]
  profile: Profile
}

/** Whole records, to be stored as they are: their `lastUpdate` is the time of the answer. */
export interface GameChanges {
  progress: CardProgress[]
  boxes: MyCardData[]
  days: CardDaily[]
  topics: TopicProgress[]
  histories: TopicHistory[]
  /** What this game adds to the learner's totals. */
  counted: CardUserStatistic[]
  profile: Profile
  /** What this game adds to the experience in the profile. */
  points: number
  /** When the last answer was given. */
  time: number
}

let used: GameData | undefined

export function gameData(): GameData {
  if (!used) throw new Error('The games have no data yet')
  return used
}

/** The app hands in its own at start; tests hand in theirs. */
export function useGameData(next: GameData) {
  used = next
}
