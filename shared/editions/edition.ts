import type { Id } from '../records/fields'

/** What makes an edition: its names, its content, and a switch for each behaviour that not all have. */
export interface Edition {
  /** The id of the root topic. The service also uses it to identify the edition. */
  appId: Id
  appName: string
  androidPackage: string
  /** Empty while the app isn't in the store. */
  iosStoreId: string
  /** The folder of the media storage in which the edition's pictures lie. */
  productFamily: string

  /** The subfolder of `content/` with the edition's topics and questions. */
  contentFolder: string
  /** The folder with a few questions of each kind, which newcomers finish before all other subjects. */
  introductionId: Id | undefined
  /**
   * Whether a topic's cards are listed under its `childIds`, and topics are ordered by priority. Otherwise cards
   * are listed under the topic itself, and topics are ordered by `orderIndex`.
   */
  nestsContent: boolean
  /**
   * Whether topics, courses and news only change with the app. Otherwise the service can have newer
   * ones.
   */
  hasFixedTopics: boolean

  /** A language has vocabulary and listening. */
  appMode: 'language' | 'exam'
  /** Whether the tests of the content give a score, as the exam does. */
  hasExamScore: boolean
  /** The exam for whose parts there is advice. */
  examTips: 'toeic' | 'ielts' | undefined

  /** Whether learners choose how many questions a practice has. Otherwise each topic sets it. */
  letsChooseCount: boolean
  /** Whether the games that ask a card depend on how well it is known. */
  mixesByLevel: boolean
  /** Whether learners are told after each answer if the question comes again, and not only if it was right. */
  announcesRepeats: boolean
  /** Whether progress is shown in levels. Otherwise it is shown in percent. */
  showsLevels: boolean
  /** Whether learners see the vocabulary and grammar in their own language only, if the content has several. */
  separatesLanguages: boolean
  /** Whether lists also have the topics that are still being prepared. */
  listsComingTopics: boolean
  /** Whether lists show which topics have a video. */
  listsVideos: boolean
  hasTutorial: boolean
}
