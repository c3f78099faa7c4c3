import {
  double,
  id,
  int,
  list,
  map,
  maybeInt,
  maybeText,
  maybeTime,
  publishedAs,
  text,
} from './fields'
import { type RecordOf, record } from './record'
import {
  usableBoxes,
  usableDays,
  usableFont,
  usableLanguage,
  usableLanguageId,
  usableSlideTime,
} from './repairs'

/**
 * A learner's study settings. Flags are 0 or 1. Changes that wait on a device are stored with the names used here, so
 * a renamed setting would lose them in an update.
 */
export const UserSetting = record(
  'com.tavrin.shared.model.UserSetting',
  1211895055,
  {
    /** The review intervals of the boxes, in days. */
    box1Review: int(1, { stored: usableDays(1) }),
    box2Review: int(3, { stored: usableDays(2) }),
    box3Review: int(10, { stored: usableDays(3) }),
    box4Review: int(50, { stored: usableDays(4) }),
    boxReviewMap: map(maybeInt, maybeInt),
    boxnReview: int(100, { stored: usableDays(5) }),
    cardBackground: text('#ffffff'),
    cardColor: text('#333333'),
    /** The text size in games. */
    gameFont: double(2, { column: 'text', stored: usableFont }),
    /** The game types that the learner has chosen. */
    gameTypes: list(maybeInt),
    gameWithSound: int(),
    gameWithSpeech: int(1),
    hourPush: int(7),
    lastUpdate: maybeTime(-1),
    /** The number of right answers after which a card is passed: 3 or 4. */
    maxBoxNum: int(3, { stored: usableBoxes }),
    /** The native language. It also determines the language of the app. */
    nativeLangId: int(16, { stored: usableLanguage }),
    numberQuestion: int(10),
    onlineSound: int(1),
    privacy: int(1),
    /** The daily reminder: 0 means on. */
    pushSetting: int(),
    searchDirect: int(),
    slideShowMode: int(),
    slideShowTime: int(4, { stored: usableSlideTime }),
    /** 0: new cards first; 1: wrong answers first. */
    studyOrder: int(),
    /** The id of the native language for the vocabulary; in spite of its name, this isn't a topic. */
    topicId: id('-1', { stored: usableLanguageId }),
    selectedTopicIds: publishedAs('topicSelecteds', list(id)),
    /** 0: default; 1: last practice; 2: created; 3: name. */
    topicsOrder: int(),
    userId: maybeText(),
    usingSound: int(1),
    /** 0: slow; 1: normal; 2: fast. */
    voiceSpeed: int(1),
  },
  { status: 1, key: 'userId' },
)
export interface UserSetting extends RecordOf<typeof UserSetting> {}
