import { EditionConfig } from '../../shared/editions/config'
import {
  Card,
  CardDaily,
  CardData,
  CardProgress,
  CardStatistic,
  CardUserStatistic,
  Course,
  DocumentInfo,
  GivenAnswer,
  KeptText,
  KnownMark,
  MediaDownloaded,
  MyCardData,
  News,
  Note,
  PractisedDay,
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
import type { RecordType } from '../../shared/records/record'
import { learnerUpgrades } from './upgrades'

export interface DatabasePlan {
  readonly file: string
  /** The file is delivered with the app, and replaced when there is a newer one. */
  readonly packed?: true
  readonly tables: Readonly<Record<string, RecordType>>
  /** Indexes in addition to the primary key. */
  readonly indexes?: Readonly<Record<string, string>>
  /** Statements to migrate data of earlier versions. Each runs only once. */
  readonly upgrades?: readonly string[]
}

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
      CardDaily,
      PractisedDay,
      CardUserStatistic,
      CardStatistic,
      Note,
      ScoreData,
      ScoreHistory,
      Waiting,
      Sent,
      WaitingUpload,
      KnownMark,
      Kept: KeptText,
      GivenAnswer,
    },
    indexes: {
      CardProgressDue: 'CardProgress(userId, appId, reviewDate, cardType, cardId)',
      CardProgressTime: 'CardProgress(userId, appId, lastUpdate)',
      CardProgressPart: 'CardProgress(realParentId) WHERE cardType = -1',
      CardParent: 'Card(parentId)',
    },
    upgrades: learnerUpgrades,
  },
  /** The edition's topics and cards, including updates from the service. */
  content: {
    file: `${EditionConfig.appName.replaceAll(' ', '_').toLowerCase()}_1.1.6.sqlite`,
    packed: true,
    tables: { Card, Topic, CardData, Course, DocumentInfo, News },
    indexes: { CardParent: 'Card(parentId)' },
  },
  /** The account and the settings. */
  account: {
    file: 'userinfo.sqlite',
    tables: { UserSetting, UserInfo, Waiting, Sent, KnownMark, Kept: KeptText },
  },
  /** Words by category and language; read-only. */
  vocabulary: { file: 'language_1.1.6.db', packed: true, tables: {} },
  /** Translations for words in the content, for learners who look them up. */
  dictionary: { file: 'dictionary_1.1.6.db', packed: true, tables: {} },
} as const satisfies Record<string, DatabasePlan>

export type DatabaseName = keyof typeof databasePlans
