import type { ChallengeRun } from '../model/learning/challenge-run'
import type { Card, Course, Discussion, News, Topic, UserInfo } from '../model/records'
import type { Id } from '../model/records/fields'

/** Every screen that can be opened, with what it needs to open. */
export interface Places {
  home: { rootTopicId?: Id }
  category: { topic: Topic }
  aboutTopic: { topic: Topic; parent?: Topic; tab?: string }
  theory: { topic: Topic; pages: string[] }
  import: { action: 'import' | 'download' }
  topicPicker: object
  game: GameOptions
  endGame: EndGame
  calendar: object
  calendarSetting: object
  statistics: object
  setting: object
  about: object
  profile: { user: UserInfo }
  friend: object
  addFriends: object
  post: object
  postItem: { post: Discussion }
  challenge: { tab?: 0 | 1 | 2 }
  newChallenge: object
  challengeGame: { run: ChallengeRun }
  homePage: object
  course: { course: Course; tab?: number }
  lesson: { topic: Topic }
  news: { news: News }
  listNews: object
  tutorial: object
}

export interface EndGame {
  /** One for each answered question. Only the games know what is in it: `marksOf` gives them. */
  results: readonly object[]
  topic?: Topic
  topics?: Topic[]
  cards: Card[]
  source: GameSource
  levelBefore: number
  /** What the learner has with this game's points. */
  experience: number
  seconds: number
}

/** Card ids by the code of the database that holds them. */
export type CardIds = ReadonlyMap<number, Id[]>

export type GameSource = 'SELECTED_CARDS' | 'STATISTICS' | 'CALENDAR' | 'CHALLENGE' | 'TOPIC'

export interface GameOptions {
  mode: 'practice' | 'study'
  source: GameSource
  topic?: Topic
  /** What is played: all cards of these topics, or just the given cards, or the cards of these ids. */
  topics?: Topic[]
  cards?: Card[]
  cardIds?: CardIds
  /** The cards of the games before, when the learner goes on studying; the latest stand last. */
  studied?: readonly Id[]
}

export type PlaceName = keyof Places

/** A screen to open, what it needs, and where back leads; without a previous place that is home. */
export type Place<N extends PlaceName = PlaceName> = {
  [K in N]: { readonly name: K; readonly previous?: Place } & Readonly<Places[K]>
}[N]

export interface Navigator {
  goTo(place: Place): void
  readonly current: Place | undefined
}

const nowhere: Navigator = { goTo: () => {}, current: undefined }

let navigator = nowhere

/** The frame hands itself in at start; tests hand in their own. */
export function navigateThrough(next: Navigator | undefined) {
  navigator = next ?? nowhere
}

export const goTo = (place: Place) => navigator.goTo(place)
export const currentPlace = () => navigator.current

export const previousOf = (place: { previous?: Place }): Place => place.previous ?? { name: 'home' }
