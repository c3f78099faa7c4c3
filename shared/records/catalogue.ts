/*
 * Describes records as data: each call of `record` ties a name and a number to a set of fields,
 * and the interface below it derives the type from them. Records refer to each other by name in a
 * string, and the records of cards and statistics are imported only as types, so loading this
 * module doesn't load theirs. `allRecords` takes every value exported here, so export nothing but
 * records; types don't count, as they are gone at runtime. The number in a name like `unused05` is
 * the field's place, counting the named fields too.
 */
import type { CardProgress } from './cards'
import {
  any,
  flag,
  id,
  int,
  list,
  map,
  maybeInt,
  maybeText,
  maybeTime,
  plainId,
  ref,
  text,
  time,
} from './fields'
import { type RecordOf, record } from './record'
import type { CardStatistic } from './statistics'

/**
 * Records that are only part of the message format. This system doesn't use them, but other versions
 * may send them.
 */

export const CardUserHistory = record('com.tavrin.shared.model.CardUserHistory', 3179130005, {
  unused01: int(),
  unused02: id(),
  unused03: int(),
  id: id(),
  unused05: int(),
  unused06: plainId('0'),
  unused07: maybeText(),
})
/**
 * Shares its name with the constant, which TypeScript allows because types and values are kept
 * apart. The same import thus serves for the record and for the shape of its objects. The fields
 * are derived, so a change to the constant reaches the type without an edit here.
 */
export interface CardUserHistory extends RecordOf<typeof CardUserHistory> {}

export const RoleFunctions = record('com.tavrin.shared.model.classes.RoleFunctions', 3289145164, {
  unused01: int(),
  id: id(),
  unused03: int(),
  unused04: int(),
})
export interface RoleFunctions extends RecordOf<typeof RoleFunctions> {}

/**
 * `any` leaves the entries of the lists and maps untyped. Two of the numbers have a default of
 * their own: 1 for `unused14` and 2 for `unused22`.
 */
export const ExamInfo = record('com.tavrin.shared.model.classes.ExamInfo', 3336425332, {
  unused01: text(),
  unused02: map(any, any),
  unused03: id(),
  unused04: text(),
  unused05: id(),
  unused06: list(any),
  unused07: text(),
  id: id(),
  unused09: id(),
  unused10: int(),
  unused11: id(),
  unused12: id(),
  unused13: list(any),
  unused14: int(1),
  unused15: text(),
  unused16: int(),
  unused17: int(),
  status: int(),
  unused19: int(),
  unused20: map(any, any),
  unused21: map(any, any),
  unused22: int(2),
})
export interface ExamInfo extends RecordOf<typeof ExamInfo> {}

/**
 * The exam is referred to by the name of its record; the type argument only serves the compiler.
 * Unlike in `ExamInfo`, the default of `status` is 1.
 */
export const ExamScore = record('com.tavrin.shared.model.classes.ExamScore', 163932490, {
  unused01: id(),
  unused02: id(),
  unused03: ref<ExamInfo>('ExamInfo'),
  unused04: maybeText(),
  unused05: int(),
  unused06: list(any),
  id: id(),
  lastUpdate: maybeTime(),
  unused09: id(),
  unused10: text(),
  unused11: int(),
  unused12: id(),
  status: int(1),
  unused14: text(),
  unused15: int(),
  unused16: int(),
  unused17: int(),
  unused18: text(),
  unused19: text(),
  unused20: int(),
})
export interface ExamScore extends RecordOf<typeof ExamScore> {}

export const ExamScoreData = record('com.tavrin.shared.model.classes.ExamScoreData', 600809350, {
  unused01: int(),
  unused02: maybeText(),
  unused03: id(),
  id: id(),
  unused05: int(),
  lastUpdate: maybeTime(),
  unused07: int(),
  unused08: int(),
  unused09: int(),
})
export interface ExamScoreData extends RecordOf<typeof ExamScoreData> {}

export const RegisterInfo = record('com.tavrin.shared.model.classes.RegisterInfo', 1770955968, {
  unused01: int(),
  unused02: text(),
  unused03: text(),
  unused04: text(),
  unused05: text(),
  id: id(),
  lastUpdate: time(0),
  unused08: text(),
  unused09: text(),
  unused10: text(),
  unused11: text(),
  status: int(),
  unused13: id(),
  unused14: id(),
  unused15: int(-1),
  unused16: int(),
})
export interface RegisterInfo extends RecordOf<typeof RegisterInfo> {}

export const StudyDemo = record('com.tavrin.shared.model.classes.StudyDemo', 3603168288, {
  unused01: text(),
  unused02: text(),
  unused03: list(any),
  unused04: int(),
  unused05: text(),
  unused06: plainId(),
  unused07: plainId(),
  unused08: int(),
  id: id(),
  unused10: list(any),
  unused11: int(),
  unused12: plainId(),
  unused13: plainId(),
  status: int(),
})
export interface StudyDemo extends RecordOf<typeof StudyDemo> {}

export const TimeOnSite = record('com.tavrin.shared.model.classes.TimeOnSite', 4177083743, {
  unused01: plainId(),
  unused02: plainId(),
  id: id(),
  unused04: plainId('0'),
  unused05: text(),
})
export interface TimeOnSite extends RecordOf<typeof TimeOnSite> {}

export const UserGroup = record('com.tavrin.shared.model.classes.UserGroup', 2305791470, {
  unused01: text(),
  unused02: int(),
  unused03: id(),
  id: id(),
  unused05: plainId(),
  lastUpdate: time(),
  unused07: int(),
  unused08: int(),
  unused09: text(),
})
export interface UserGroup extends RecordOf<typeof UserGroup> {}

export const UserRate = record('com.tavrin.shared.model.classes.UserRate', 2609047951, {
  unused01: plainId(),
  unused02: text(),
  id: id(),
  unused04: text(),
  unused05: int(),
  lastUpdate: time(),
  unused07: int(),
  unused08: text(),
})
export interface UserRate extends RecordOf<typeof UserRate> {}

/**
 * Several defaults are real values, such as picture paths and "VND", so a field that nobody has
 * set isn't necessarily empty or 0.
 */
export const WebSetting = record('com.tavrin.shared.model.classes.WebSetting', 4105651164, {
  unused01: list(any),
  unused02: text(),
  unused03: text('/resources/images/default/background.jpg'),
  unused04: text(),
  unused05: text(),
  unused06: int(62),
  unused07: text(),
  unused08: int(),
  unused09: text(),
  unused10: text(),
  unused11: map(any, any),
  unused12: map(any, any),
  unused13: text(),
  unused14: text(),
  unused15: int(4),
  unused16: int(),
  unused17: text(),
  id: id(),
  unused19: text(),
  unused20: text(),
  lastUpdate: time(),
  unused22: int(),
  unused23: text('VND'),
  unused24: text(),
  unused25: text('qa'),
  status: int(),
  unused27: text(),
  unused28: text(),
  unused29: text(),
  unused30: text('../resources/images/default/logo.png'),
  unused31: text('Classes'),
})
export interface WebSetting extends RecordOf<typeof WebSetting> {}

/** One side of a card, as shown in a game. */
export const Face = record('com.tavrin.shared.Face', 409780745, {
  cardId: plainId(),
  /** 0 for the front, 1 for the back. */
  side: int(),
  gameType: int(),
  gameWithSound: int(1),
  spareFlag: int(1),
  hint: text(),
  image: text(),
  /** Whether the sound is a text to be spoken instead of a file. */
  soundOff: flag(),
  languageId: int(16),
  typeOfWord: text(),
  sound: text(),
  text: text(),
  extraText: text(),
})
/**
 * The game records below use this for questions, answers and tiles, and `cardId` tells which card
 * a face belongs to. Look at `soundOff` before using `sound`: if it is set, `sound` holds words to
 * speak and can't be loaded as a file.
 */
export interface Face extends RecordOf<typeof Face> {}

/**
 * A multiple choice. No field marks the right choices; compare the card ids instead: if the
 * question is of card 12 and the choices are of cards 30, 12 and 41, the second is right. An
 * `answerState` of 3 means two right answers in a row, so it can't be read as a plain count.
 */
export const QuizGameObject = record(
  'com.tavrin.client.activities.game.quiz.QuizGameObject',
  1589421978,
  {
    /** The choices with the question's card id are right. */
    choices: list(ref<Face>('Face')),
    box: int(),
    /** 0: not answered; 1: wrong; above 1: the number of right answers in a row, plus one. */
    answerState: int(),
    otherCardIds: list(id),
    cardStatistic: ref<CardStatistic>('CardStatistic'),
    parentId: plainId(),
    points: int(),
    database: int(),
    gameType: int(3),
    /** One of `Skill`. */
    statisticKey: int(),
    cardId: plainId(),
    missed: int(),
    questionIndex: int(),
    ready: flag(),
    isNew: flag(),
    difficulty: int(),
    choicesTapped: int(),
    answersNeeded: int(),
    historyTopicId: plainId(),
    progress: ref<CardProgress>('CardProgress'),
    question: ref<Face>('Face'),
    newCardObjects: list(any),
    pictureStyle: text('max-height: 20%; max-width: 20%;'),
    topicId: plainId(),
    title: text(),
  },
)
export interface QuizGameObject extends RecordOf<typeof QuizGameObject> {}

/**
 * Has no list of choices but four single faces: two answers and two questions. Many fields are the
 * same as in `QuizGameObject`, but some stand in another order, such as `statisticKey` before
 * `gameType`, so a common part can't be taken out without moving fields.
 */
export const TrueFalseGameObject = record(
  'com.tavrin.client.activities.game.truefalse.TrueFalseGameObject',
  2619604288,
  {
    shownAnswer: ref<Face>('Face'),
    box: int(),
    answerState: int(),
    otherCardIds: list(id),
    cardStatistic: ref<CardStatistic>('CardStatistic'),
    parentId: plainId(),
    points: int(),
    database: int(),
    statisticKey: int(),
    gameType: int(17),
    cardId: plainId(),
    missed: int(),
    questionIndex: int(),
    ready: flag(),
    ownAnswer: ref<Face>('Face'),
    difficulty: int(),
    historyTopicId: plainId(),
    progress: ref<CardProgress>('CardProgress'),
    question: ref<Face>('Face'),
    pairedQuestion: ref<Face>('Face'),
    newCardObjects: list(any),
    pictureStyle: text('max-height: 30%; max-width: 30%; margin: 0px auto;display:block'),
    topicId: plainId(),
    title: text(),
  },
)
export interface TrueFalseGameObject extends RecordOf<typeof TrueFalseGameObject> {}

/**
 * One object covers several cards, so it has neither a `question` nor a `progress` of its own. For
 * three cards, `tiles` has six entries: places 0 and 1 belong to the first card, 4 and 5 to the
 * third, with the questions at the odd places.
 */
export const MatchingGameObject = record(
  'com.tavrin.client.activities.game.matching.MatchingGameObject',
  2528569323,
  {
    answerState: int(),
    otherCardIds: list(id),
    parentId: plainId(),
    points: int(),
    database: int(),
    gameType: int(6),
    statisticKey: int(),
    cardId: plainId(),
    missed: int(),
    questionIndex: int(),
    unused11: flag(true),
    /** Two tiles for each card: first the answer, then the question. */
    tiles: list(ref<Face>('Face')),
    historyTopicId: plainId(),
    newCardObjects: list(any),
    topicId: plainId(),
    title: text(),
  },
)
export interface MatchingGameObject extends RecordOf<typeof MatchingGameObject> {}

export const AppInformation = record('com.tavrin.shared.model.AppInformation', 108236746, {
  unused01: maybeText(),
  unused02: maybeText(),
  unused03: id(),
  unused04: maybeText(),
  unused05: maybeText(),
  unused06: maybeText(),
  unused07: int(),
  unused08: maybeText(),
  unused09: int(),
})
export interface AppInformation extends RecordOf<typeof AppInformation> {}

export const TestScenario = record('com.tavrin.shared.model.TestScenario', 1525837552, {
  unused01: id(),
  unused02: text(),
  id: id(),
  lastUpdate: maybeTime(),
  unused05: list(any),
  unused06: int(),
  unused07: text(),
  unused08: int(),
})
export interface TestScenario extends RecordOf<typeof TestScenario> {}

export const TestPart = record('com.tavrin.shared.model.TestPart', 3601805183, {
  unused01: list(any),
  unused02: list(any),
  unused03: int(),
  unused04: id(),
  unused05: id(),
  unused06: int(),
  unused07: int(),
  unused08: id(),
  unused09: text(),
  unused10: text(),
  unused11: map(any, any),
  unused12: int(1),
  unused13: int(),
  unused14: int(),
})
export interface TestPart extends RecordOf<typeof TestPart> {}

/**
 * Spreads the answers over three maps with ids as keys: the index, the result and the time.
 * Nothing in the record makes the maps have the same keys, so an id found in one may be absent
 * from another. The questions may be of three different records, which is why the list takes `any`
 * and only the type argument narrows them to `GameObject`.
 */
export const ChallengeGameData = record('com.tavrin.shared.model.ChallengeGameData', 2527142968, {
  answerIndex: map(id, maybeInt),
  answerResult: map(id, flag),
  answerTime: map(id, maybeInt),
  gameObjects: list(any<GameObject>),
})
export interface ChallengeGameData extends RecordOf<typeof ChallengeGameData> {}

/**
 * The fields are in alphabetical order, spare ones included, and their names keep it that way:
 * `idSpare1` sorts right after `id`.
 */
export const ConversationBox = record('com.tavrin.shared.model.ConversationBox', 3433973265, {
  boxSpare1: plainId('0'),
  boxSpare2: maybeText(),
  boxSpare3: int(),
  boxSpare4: plainId('0'),
  id: id(),
  idSpare1: int(),
  idSpare2: int(),
  idSpare3: maybeText(),
})
export interface ConversationBox extends RecordOf<typeof ConversationBox> {}

/**
 * Here `id` is a `maybeText` instead of an `id`, as in `UserDataChange` and `UserFeedback`.
 */
export const FavoriteTopics = record('com.tavrin.shared.model.FavoriteTopics', 2767983584, {
  id: maybeText(),
  lastUpdate: time(),
  topics: list(any),
})
export interface FavoriteTopics extends RecordOf<typeof FavoriteTopics> {}

/**
 * `AppDataChange` is only declared further down. Referring to it by name lets this line run first;
 * using the constant itself would throw while the module loads. The maps take any keys and values,
 * so the compiler can't check what is put into them.
 */
export const UserDataChange = record('com.tavrin.shared.model.UserDataChange', 2946867865, {
  appDataChange: ref<AppDataChange>('AppDataChange'),
  appDataChangeSpare: map(any, any),
  cardProgressChange: map(any, any),
  id: maybeText(),
  profileChange: map(any, any),
  settingChange: map(any, any),
  topicHistoryChange: map(any, any),
  topicProgressChange: map(any, any),
  topicProgressChangeSpare: map(any, any),
})
export interface UserDataChange extends RecordOf<typeof UserDataChange> {}

/**
 * The default of `id` is a fixed word, so objects that keep it all have the same id, and it can't
 * tell them apart.
 */
export const AppDataChange = record('com.tavrin.shared.model.AppDataChange', 1740812069, {
  changeMapA: map(any, any),
  changeMapB: map(any, any),
  id: text('topicChange'),
})
export interface AppDataChange extends RecordOf<typeof AppDataChange> {}

/**
 * Only `lastUpdate` is declared as a time. The fields that start with the same name are ids, texts
 * and a number, so don't treat them as times.
 */
export const UserFeedback = record('com.tavrin.shared.model.UserFeedback', 2631247602, {
  feedbackNumber: plainId('0'),
  feedbackText1: maybeText(),
  feedbackText2: maybeText(),
  id: maybeText(),
  idSpare: plainId('0'),
  lastUpdate: time(0),
  lastUpdateSpare1: plainId('0'),
  lastUpdateSpare2: maybeText(),
  lastUpdateSpare3: int(),
  lastUpdateSpare4: maybeText(),
  lastUpdateSpare5: maybeText(),
  lastUpdateSpare6: maybeText(),
})
export interface UserFeedback extends RecordOf<typeof UserFeedback> {}

/** A question that can be part of a challenge. */
export type GameObject = QuizGameObject | TrueFalseGameObject | MatchingGameObject
