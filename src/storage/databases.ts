import { type DatabasePlan, packedPlans } from '../../shared/packed/databases'
import {
  Card,
  CardDaily,
  CardData,
  CardProgress,
  CardStatistic,
  CardUserStatistic,
  GivenAnswer,
  KeptText,
  KnownMark,
  MediaDownloaded,
  MyCardData,
  Note,
  Profile,
  ScoreData,
  ScoreHistory,
  Sent,
  Topic,
  TopicHistory,
  TopicProgress,
  UserInfo,
  UserSetting,
  UserSocial,
  Waiting,
  WaitingUpload,
} from '../../shared/records'
import { CardType } from '../../shared/records/codes'

/**
 * All databases on the device. Their file and table names must never change, since learners already
 * have them.
 *
 * The ids in the tables `Kept` mustn't change either. Choose another one for each new text:
 *
 * | Database | Id | Made in `src/` |
 * | --- | --- | --- |
 * | both | last journal entry, last journal numbers | `storage/engine.ts` |
 * | learner | chosen topic, counted cards, done tasks, recorded game, each with the edition and the learner | `data/learner/kept-texts.ts` |
 * | learner | test, with the edition, the learner and the test | `data/study/open-questions.ts` |
 * | learner | suspended questions, with the edition | `data/learner/due-reviews.ts` |
 * | learner | time zones | `data/learner/days.ts` |
 * | learner | letter and draft, each with the writer and what it is about | `data/people/unsent.ts` |
 * | learner | challenge, with the learner and its own id | `data/challenges/challenges.ts` |
 * | account | device, guest, session | `data/account/device-session.ts` |
 * | account | ended login | `data/account/account.ts` |
 * | account | courses | `data/learner/memberships.ts` |
 */
export const databasePlans = {
  /** The learner's progress and own content. */
  learner: {
    file: 'userdata.sqlite',
    tables: {
      TopicProgress,
      CardProgress,
      TopicHistory,
      UserProfile: Profile,
      UserSocial,
      CardData,
      CardIdData: MyCardData,
      MediaDownloaded,
      Topic,
      Card,
      CardUserStatistic,
      CardStatistic,
      Note,
      ScoreData,
      // What these two say is computed from the answers, so they stay empty.
      CardDaily,
      ScoreHistory,
      Waiting,
      Sent,
      WaitingUpload,
      KnownMark,
      Kept: KeptText,
      GivenAnswer,
    },
    indexes: {
      CardProgressPlan: 'CardProgress(userId, appId, reviewDate, cardType, cardId, dataType)',
      CardProgressTime: 'CardProgress(userId, appId, lastUpdate)',
      CardProgressPart: `CardProgress(realParentId) WHERE cardType = ${CardType.part}`,
      CardParent: 'Card(parentId)',
    },
  },
  content: packedPlans.content,
  /** The account and the settings. */
  account: {
    file: 'userinfo.sqlite',
    tables: { UserSetting, UserInfo, Waiting, Sent, KnownMark, Kept: KeptText },
  },
  vocabulary: packedPlans.vocabulary,
  dictionary: packedPlans.dictionary,
} as const satisfies Record<string, DatabasePlan>

export type DatabaseName = keyof typeof databasePlans
