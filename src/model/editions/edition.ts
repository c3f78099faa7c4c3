import type { Id } from '../records/fields'
import type { Score } from './exam-scores'

/** All that sets one app of the family apart from the others; `EDITION` names the one to build. */
export interface Edition {
  /** Id of the root topic whose content the app shows, and the edition's identity towards the service. */
  appId: Id
  appName: string
  /** The folder of `content/` that its topics and questions lie in. */
  contentFolder: string
  androidPackage: string
  /** Empty until the app is in that store. */
  iosStoreId: string
  /** 1 teaches a language by ear and by words, 2 prepares for exams of any kind. */
  appMode: 1 | 2
  /**
   * Topics hold topics, levels lead through them, and a topic's cards are listed under its childrentIds.
   * Otherwise they are listed under the topic itself, and each topic says how many questions it asks.
   */
  nestsContent: boolean
  /** Topics, courses and news come with the app alone; otherwise the service is asked for newer ones. */
  hasFixedTopics: boolean
  /** Of the exam, where it has a score. */
  exam?: {
    scores: ReadonlyMap<number, Score>
    /** Advice by topic id, in the form that `tipsPage` reads. */
    loadTips(): Promise<Readonly<Record<Id, string>>>
  }
}
