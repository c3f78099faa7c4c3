import { double, id, int, list, map, maybeInt, maybeText, maybeTime, text } from './fields'
import { type RecordOf, record } from './record'
import {
  usableBoxes,
  usableDays,
  usableFont,
  usableLanguage,
  usableLanguageId,
  usableSlideTime,
} from './repairs'

/** One learner's study settings. Flags are 0 or 1. */
export const UserSetting = record(
  'com.tavrin.shared.model.UserSetting',
  1211895055,
  {
    /** Days until the next review of a card in each box. */
    box1Review: int(1, { stored: usableDays(1) }),
    box2Review: int(3, { stored: usableDays(2) }),
    box3Review: int(10, { stored: usableDays(3) }),
    box4Review: int(50, { stored: usableDays(4) }),
    boxReviewMap: map(maybeInt, maybeInt),
    boxnReview: int(100, { stored: usableDays(5) }),
    cardBackground: text('#ffffff'),
    cardColor: text('#333333'),
    /** Scale of the text in games. */
    gameFont: double(2, { column: 'text', stored: usableFont }),
    /** Game types that the learner plays. */
    gameTypes: list(maybeInt),
    gameWithSound: int(),
    gameWithSpeech: int(1),
    hourPush: int(7),
    lastUpdate: maybeTime(-1),
    /** 3 or 4. */
    maxBoxNum: int(3, { stored: usableBoxes }),
    /** Selects the language of the messages. */
    nativeLangId: int(16, { stored: usableLanguage }),
    numberQuestion: int(10),
    onlineSound: int(1),
    privacy: int(1),
    /** 0: the daily reminder is on. */
    pushSetting: int(),
    searchDirect: int(),
    slideShowMode: int(),
    slideShowTime: int(4, { stored: usableSlideTime }),
    /** 0 new cards first, 1 wrong ones first. */
    studyOrder: int(),
    /** The native language as vocabulary look-ups know it; no topic, in spite of its name. */
    topicId: id('-1', { stored: usableLanguageId }),
    topicSelecteds: list(id),
    /** 0 default, 1 practice time, 2 created, 3 name. */
    topicsOrder: int(),
    userId: maybeText(),
    usingSound: int(1),
    /** 0 slow, 1 normal, 2 fast. */
    voiceSpeed: int(1),
  },
  { status: 1, key: 'userId' },
)
export interface UserSetting extends RecordOf<typeof UserSetting> {}
