import { id, int, list, maybeInt, maybeText, maybeTime, ref, text, time, wireOnly } from './fields'
import { deviceOnly, type RecordOf, record } from './record'
import { atLeastFirstBox, withoutLeadingSlash } from './repairs'
import type { CardStatistic } from './statistics'

/** One flash card or question of the content. */
export const Card = record('com.tavrin.shared.model.Card', 3099978009, {
  backHint: text(),
  backImage: text(),
  backLanguage: maybeInt(0),
  backSound: text(),
  backText: text(),
  /** All right answers, where there are several. */
  backTexts: list(text),
  backVideo: text(),
  cardStatistic: ref<CardStatistic>('CardStatistic'),
  childCards: list(ref<Card>('Card')),
  /** The questions about this passage. */
  childIds: list(id),
  code: text(),
  /** Code of the database that the card was read from. */
  database: wireOnly(int()),
  difficultyLevel: maybeInt(0),
  frontHint: text(),
  frontImage: text('', { stored: withoutLeadingSlash }),
  frontLanguage: maybeInt(0),
  frontSound: text(),
  frontText: text(),
  frontVideo: text(),
  gameTypes: list(maybeInt),
  /** 1 for a passage with questions of its own. */
  hasChild: maybeInt(0),
  id: id(),
  lastUpdate: maybeTime(-1),
  /** The wrong choices. */
  multiChoices: list(text),
  orderIndex: maybeInt(-1),
  /** The topic, or the passage, that the card belongs to. */
  parentId: id('-1'),
  progress: ref<CardProgress>('CardProgress'),
  shuffleAnser: int(),
  status: int(1),
  /** The topic that the card was loaded for, which may be another one than its parent. */
  topicId: wireOnly(id('-1')),
  topicName: wireOnly(text()),
  type: maybeInt(0),
  typeOfWord: maybeText(),
  userId: text(),
})
export interface Card extends RecordOf<typeof Card> {}

/** The ordered cards of one topic. */
export const CardData = record(
  'com.tavrin.shared.model.CardData',
  1931091220,
  {
    cardIds: list(id),
    id: id(),
    lastUpdate: maybeTime(),
    parentId: id(),
  },
  { status: 1 },
)
export interface CardData extends RecordOf<typeof CardData> {}

/** One learner's state of one card. */
export const CardProgress = record(
  'com.tavrin.shared.model.CardProgress',
  3951929031,
  {
    appId: id('-1'),
    /** 1 wrong or just started, then one more with every right answer, 5 passed. */
    boxNum: int(1, { stored: atLeastFirstBox }),
    cardId: id('-1'),
    /** 1 for a passage, -1 for a question of one (which is never in a box), else 0. */
    cardType: int(),
    dataType: int(),
    difficultyLevel: int(),
    /** Game types in which an answer moved the card up. */
    gamesPlayed: list(maybeInt),
    /** Results from the oldest on: 1 right, 0 wrong. */
    history: list(maybeInt),
    id: maybeText(),
    languageId: int(),
    lastResult: int(),
    lastUpdate: maybeTime(-1),
    /** The day of the next review, and the day it was before: due counts move from one to the other. */
    newReviewDateString: wireOnly(text()),
    oldReviewDateString: wireOnly(text()),
    /** The topic under which the card was studied. */
    parentId: id('-1'),
    /** Of a passage: how many of its questions were last answered right, in percent. */
    progress: int(),
    /** The card's own topic, whose boxes hold the card. */
    realParentId: id('-1'),
    /** 0 or less: no review. */
    reviewDate: time(),
    status: wireOnly(int()),
    userId: maybeText(),
  },
  { status: 1 },
)
export interface CardProgress extends RecordOf<typeof CardProgress> {}

/** Which of a topic's cards lie in which of the learner's boxes. */
export const MyCardData = record(
  'com.tavrin.shared.model.MyCardData',
  1632974729,
  {
    allCardIds: wireOnly(list(id)),
    appId: id('-1'),
    cardBookmarks: list(id),
    /** New cards. */
    cardBox0: wireOnly(list(id)),
    cardBox1: list(id),
    cardBox2: list(id),
    cardBox3: list(id),
    cardBox4: list(id),
    /** Passed cards that are up for review. */
    cardBoxm: wireOnly(list(id)),
    /** Box 5: passed cards. */
    cardBoxn: list(id),
    cardIgnores: list(id),
    courseId: id('-1'),
    database: int(),
    id: maybeText(),
    lastUpdate: maybeTime(-1),
    parentId: id(),
    targetLang: maybeInt(-1),
    topicId: id(),
    userId: maybeText(),
  },
  { status: 1 },
)
export interface MyCardData extends RecordOf<typeof MyCardData> {}

/** Marks a topic whose pictures and sounds are on the device (status 3). It never leaves it. */
export const MediaDownloaded = record('com.tavrin.shared.model.MediaDownloaded', deviceOnly, {
  id: id(undefined, { column: 'integer' }),
  status: int(),
})
export interface MediaDownloaded extends RecordOf<typeof MediaDownloaded> {}
