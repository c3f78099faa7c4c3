import {
  id,
  int,
  list,
  maybeInt,
  maybeText,
  maybeTime,
  publishedAs,
  ref,
  text,
  time,
  wireOnly,
} from './fields'
import { deviceOnly, type RecordOf, record } from './record'
import { atLeastFirstBox, withoutLeadingSlash } from './repairs'
import type { CardStatistic } from './statistics'

/** One flash card or question of the content. */
export const Card = record(
  'com.tavrin.shared.model.Card',
  3099978009,
  {
    backHint: text(),
    backImage: text(),
    backLanguage: maybeInt(0),
    backSound: text(),
    backText: text(),
    /** All right answers, if there are several. */
    backTexts: list(text),
    backVideo: text(),
    cardStatistic: ref<CardStatistic>('CardStatistic'),
    childCards: list(ref<Card>('Card')),
    /** The ids of the passage's questions. */
    childIds: list(id),
    code: text(),
    /** The code of the card's database. */
    database: wireOnly(int()),
    difficultyLevel: maybeInt(0),
    frontHint: text(),
    frontImage: text('', { stored: withoutLeadingSlash }),
    frontLanguage: maybeInt(0),
    frontSound: text(),
    frontText: text(),
    frontVideo: text(),
    gameTypes: list(maybeInt),
    /** 1 for a passage with questions. */
    hasChild: maybeInt(0),
    id: id(),
    lastUpdate: maybeTime(-1),
    /** The wrong choices. */
    multiChoices: list(text),
    orderIndex: maybeInt(-1),
    /** The card's topic, or the passage that it belongs to. */
    parentId: id('-1'),
    progress: ref<CardProgress>('CardProgress'),
    shuffleAnswers: publishedAs('shuffleAnser', int()),
    status: int(1),
    /** The topic for which the card was loaded; this may be a parent of the card's own topic. */
    topicId: wireOnly(id('-1')),
    topicName: wireOnly(text()),
    type: maybeInt(0),
    typeOfWord: maybeText(),
    userId: text(),
  },
  {
    later: {
      /** Set for a copy: the card that its author has written. */
      originId: id(),
      /** Identifies the texts that a copy got from its author, to tell whether its learner has changed them. */
      originText: maybeText(),
    },
  },
)
export interface Card extends RecordOf<typeof Card> {}

/** The cards of a topic, in order. */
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

/** A learner's progress with a card. */
export const CardProgress = record(
  'com.tavrin.shared.model.CardProgress',
  3951929031,
  {
    appId: id('-1'),
    /** 1 for wrong or new, then one more with every right answer; 5 is passed. */
    boxNum: int(1, { stored: atLeastFirstBox }),
    cardId: id('-1'),
    /** One of `CardType`. */
    cardType: int(),
    dataType: int(),
    difficultyLevel: int(),
    /** The game types in which a right answer moved the card up. */
    gamesPlayed: list(maybeInt),
    /** The results, one of `AnswerResult` each, oldest first. */
    history: list(maybeInt),
    id: maybeText(),
    languageId: int(),
    lastResult: int(),
    lastUpdate: maybeTime(-1),
    /** The dates of the next review, before and after a change, for updating the counts of both days. */
    newReviewDateString: wireOnly(text()),
    oldReviewDateString: wireOnly(text()),
    /** The topic in which the card was practised. */
    parentId: id('-1'),
    /** For passages: the percentage of questions that were last answered right. */
    progress: int(),
    /** The card's own topic, which has its box. */
    realParentId: id('-1'),
    /** The date of the next review; 0 or less if there is none. */
    reviewDate: time(),
    status: wireOnly(int()),
    userId: maybeText(),
  },
  {
    status: 1,
    later: {
      /** When each result of `history` was given, which tells the answer apart from all others. */
      answerTimes: list(maybeTime),
    },
  },
)
export interface CardProgress extends RecordOf<typeof CardProgress> {}

/** The boxes and marks of a topic's cards for one learner. */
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
    /** Passed cards in the current round of reviews. */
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

/** Marks a topic whose pictures and sounds were downloaded (status 3). */
export const MediaDownloaded = record('com.tavrin.shared.model.MediaDownloaded', deviceOnly, {
  id: id(undefined, { column: 'integer' }),
  status: int(),
})
export interface MediaDownloaded extends RecordOf<typeof MediaDownloaded> {}
