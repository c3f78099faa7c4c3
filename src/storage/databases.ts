import { EditionConfig } from '../model/edition'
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
  Topic,
  TopicHistory,
  TopicProgress,
  UserInfo,
  UserSetting,
  UserSocial,
  Waiting,
  WaitingUpload,
} from '../model/records'
import type { RecordType } from '../model/records/record'
import { learnerUpgrades } from './upgrades'

export interface DatabasePlan {
  readonly file: string
  /** Comes ready-made with the app, and is replaced when a newer one comes. */
  readonly packed?: true
  readonly tables: Readonly<Record<string, RecordType>>
  /** Columns that rows are found by, besides their key. */
  readonly indexes?: Readonly<Record<string, string>>
  /** Statements that each run once, on what earlier versions left. */
  readonly upgrades?: readonly string[]
}

/** What the device keeps. The names of files and tables never change: learners have them already. */
export const databasePlans = {
  /** What the learner did and made. */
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
      WaitingUpload,
      KnownMark,
      KeptText,
      GivenAnswer,
    },
    indexes: {
      CardProgressReview: 'CardProgress(userId, appId, reviewDate)',
      CardParent: 'Card(parentId)',
    },
    upgrades: learnerUpgrades,
  },
  /** The edition's topics and cards, and what the service adds to them. */
  content: {
    file: `${EditionConfig.appName.replaceAll(' ', '_').toLowerCase()}_1.1.6.sqlite`,
    packed: true,
    tables: { Card, Topic, CardData, Course, DocumentInfo, News },
    indexes: { CardParent: 'Card(parentId)' },
  },
  /** The account and the settings. */
  account: {
    file: 'userinfo.sqlite',
    tables: { UserSetting, UserInfo, Waiting, KnownMark, KeptText },
  },
  /** Words by category and language, which the app only reads. */
  vocabulary: { file: 'language_1.1.6.db', packed: true, tables: {} },
  /** What the words of the content mean, for who looks them up. */
  dictionary: { file: 'dictionary_1.1.6.db', packed: true, tables: {} },
} as const satisfies Record<string, DatabasePlan>

export type DatabaseName = keyof typeof databasePlans
