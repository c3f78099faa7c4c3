import type { Id } from '../records/fields'
import type { Score } from './exam-scores'

/** The properties of an edition. The environment variable `EDITION` selects the one to build. */
export interface Edition {
  /** The id of the root topic. The service also uses it to identify the edition. */
  appId: Id
  appName: string
  /** The subfolder of `content/` with the edition's topics and questions. */
  contentFolder: string
  androidPackage: string
  /** Empty while the app isn't in the store. */
  iosStoreId: string
  /** A language has vocabulary and listening. */
  appMode: 'language' | 'exam'
  /**
   * If true, topics contain other topics and have levels, and a topic's cards are listed under its
   * `childrentIds`. Otherwise cards are listed under the topic itself, and each topic sets its number
   * of questions.
   */
  nestsContent: boolean
  /**
   * If true, topics, courses and news only change with the app. Otherwise the service can have newer
   * ones.
   */
  hasFixedTopics: boolean
  /** The folder with a few questions of each kind, which newcomers finish before all other subjects. */
  introductionId?: Id
  /** Only for exams with a score. */
  exam?: {
    scores: ReadonlyMap<number, Score>
  }
}
