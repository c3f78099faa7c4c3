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
