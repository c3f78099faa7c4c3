import type { Bucket } from '../../shared/learning/buckets'
import type { ChallengeRun } from '../../shared/learning/challenge-run'
import type { Card, Course, Discussion, News, Topic, UserInfo } from '../../shared/records'
import type { Id } from '../../shared/records/fields'

/** All screens and their parameters. */
export interface Places {
  /** With `goesOn`, the game of the big button begins. */
  home: { rootTopicId?: Id; hasTour?: boolean; goesOn?: boolean }
  folder: { topic: Topic }
  topic: { topic: Topic; parent?: Topic; bucket?: Bucket }
  theory: { topic: Topic; pages: string[] }
  import: { action: 'import' | 'download' }
  topicPicker: object
  game: GameOptions
  result: GameResult
  calendar: object
  intervals: object
  statistics: object
  settings: object
  about: object
  profile: { user: UserInfo }
  friends: object
  /** Back leads to the list of chats again, where that was open. */
  addFriends: { fromChats?: boolean }
  posts: object
  post: { post: Discussion }
  challenge: { tab?: 0 | 1 | 2 }
  newChallenge: object
  challengeGame: { run: ChallengeRun }
  classes: object
  course: { course: Course; tab?: number }
  lesson: { topic: Topic }
  news: { news: News }
  newsList: object
  tutorial: object
}

export interface GameResult {
  /** One entry for each answered question. Only the games know its type; use `statesOf` to read it. */
  results: readonly object[]
  topic?: Topic
  topics?: Topic[]
  cards: Card[]
  source: GameSource
  /** Whether the learner ended the game before all questions were answered. */
  isQuit: boolean
  levelBefore: number
  /** The learner's experience points, including those of this game. */
  experience: number
  /** Whether the learner had answered some of the questions before. */
  isRepeated: boolean
  seconds: number
}

/** Card ids, grouped by the code of their database. */
export type CardIds = ReadonlyMap<number, Id[]>

export type GameSource = 'SELECTED_CARDS' | 'STATISTICS' | 'CALENDAR' | 'CHALLENGE' | 'TOPIC'

export interface GameOptions {
  mode: 'practice' | 'study'
  source: GameSource
  topic?: Topic
  /** The cards to play: all cards of these topics, or only those given in `cards` or `cardIds`. */
  topics?: Topic[]
  cards?: Card[]
  /** More cards, for when some questions ask several of the `cards` and the game would be shorter. */
  spare?: Card[]
  cardIds?: CardIds
  /** How many of the cards to ask at most, if the learner has just chosen a number. */
  most?: number
  /** The cards of the previous study games, the latest last, when the learner continues studying. */
  studied?: readonly Id[]
}

export type PlaceName = keyof Places

/** The screens that can be opened without parameters. */
export type PlainPlaceName = {
  [N in PlaceName]: Record<never, never> extends Places[N] ? N : never
}[PlaceName]

/** A screen to open with its parameters. `previous` is where back leads; without it, back leads home. */
export type Place<N extends PlaceName = PlaceName> = {
  [K in N]: { readonly name: K; readonly previous?: Place } & Readonly<Places[K]>
}[N]

export interface Navigator {
  goTo(place: Place): void
  readonly current: Place | undefined
}

const nowhere: Navigator = { goTo: () => {}, current: undefined }

let navigator = nowhere

/** Set by the frame when the app starts, and by tests. */
export function navigateThrough(next: Navigator | undefined) {
  navigator = next ?? nowhere
}

export const goTo = (place: Place) => navigator.goTo(place)
export const currentPlace = () => navigator.current

export const previousOf = (place: { previous?: Place }): Place => place.previous ?? { name: 'home' }
