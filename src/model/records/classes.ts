/*
 * Declares the records for courses, their members, news, documents, exams and site settings, once
 * for all the forms they take. Each `record` call lists its fields in the order in which they
 * travel, so moving or inserting one under the same signature changes what the other side reads;
 * additions belong in the option `later`. Fields made by `ref`, `map`, `any` or `wireOnly`, and
 * lists of such elements, are skipped by JSON and rows, and `restore` gives them fresh initial
 * values. References go by simple name, so records can point at each other in whatever order they
 * are declared.
 */
import {
  any,
  double,
  flag,
  id,
  int,
  list,
  madeNow,
  map,
  maybeInt,
  maybeText,
  maybeTime,
  plainId,
  ref,
  text,
  time,
  wireOnly,
} from './fields'
import type { ItemInfo } from './others'
import { type RecordOf, record } from './record'
import type { Topic } from './topics'
import type { UserInfo } from './users'

/**
 * A course read from JSON or a row has empty `documents` and `lessons` and no `owner` or
 * `itemInfo`; `documentIds`, `lessonIds` and `ownerId` do survive. A new course starts with
 * languages 16 and 62, the English and Vietnamese of `LanguageId`, but JSON without those fields
 * gives 0 for both, since `decode` uses the zero of the type and not the initial value.
 */
export const Course = record('com.tavrin.shared.model.classes.Course', 1910281204, {
  adminIds: list(text),
  androidUrl: text(),
  avatar: text(),
  code: text(),
  cost: wireOnly(double()),
  createDate: time(0),
  description: text(),
  descriptionSpare1: wireOnly(double()),
  descriptionSpare2: wireOnly(double()),
  documentIds: list(id),
  documents: list(ref<DocumentInfo>('DocumentInfo')),
  endDate: time(0),
  fromLang: int(16),
  id: id(),
  index: wireOnly(int()),
  iosUrl: text(),
  itemInfo: ref<ItemInfo>('ItemInfo'),
  lastUpdate: time(0),
  lessonIds: list(id),
  lessons: list(ref<Topic>('Topic')),
  memberIds: list(text),
  memberNum: int(),
  name: text(),
  orderIndex: int(),
  owner: ref<UserInfo>('UserInfo'),
  ownerId: text(),
  ownerName: text(),
  password: text(),
  privacy: int(),
  ranking: int(),
  scrollTest: int(1),
  shortDescription: text(),
  status: int(),
  timeExpire: int(),
  toLang: int(62),
  toLangSpare: wireOnly(flag()),
  vote: double(),
  voteNum: int(),
})
/**
 * `Course` is both a value and a type. The type is derived from the declaration, so a field added
 * there appears here by itself.
 */
export interface Course extends RecordOf<typeof Course> {}

/** A user's membership of a course. */
export const UserCourse = record('com.tavrin.shared.model.classes.UserCourse', 4009501944, {
  unused01: text(),
  unused02: text(),
  unused03: text(),
  unused04: text(),
  course: ref<Course>('Course'),
  unused06: plainId('0'),
  id: id(),
  courseId: id(),
  lastAccess: time(0),
  lastUpdate: time(0),
  unused11: maybeText(),
  /** 99 manages all courses, 97 is in all of them, 69 manages the members of all. */
  role: int(),
  roles: list(ref<Role>('Role')),
  /** 2 waits for approval, 3 is a member. */
  status: int(),
  unused15: int(),
  /** Sorts lists of members. */
  orderTime: time(0),
  unused17: int(),
  unused18: int(-1),
  unused19: ref<UserInfo>('UserInfo'),
  unused20: maybeText(),
  user: ref<UserInfo>('UserInfo'),
})
/**
 * After `fromJson` or `fromRow`, `course`, `user` and `unused19` are undefined and `roles` is
 * empty; `courseId` is what still ties the membership to its course.
 */
export interface UserCourse extends RecordOf<typeof UserCourse> {}

/**
 * Only `result` reaches JSON or a row, since the other two hold records. With no `id` field and no
 * `key` option, `keyOf` gives undefined and `createTable` marks no primary key.
 */
export const JoinCourseResults = record('com.tavrin.shared.model.JoinCourseResults', 146061075, {
  /** 2: the code has expired; 4: it is not valid yet. */
  result: int(),
  course: ref<Course>('Course'),
  memberships: list(ref<UserCourse>('UserCourse')),
})
export interface JoinCourseResults extends RecordOf<typeof JoinCourseResults> {}

/**
 * `map` is wire-only whatever its key and value, so a role restored from JSON has an empty
 * `functions`. An empty map there doesn't prove that the role has no functions.
 */
export const Role = record('com.tavrin.shared.model.classes.Role', 4273172671, {
  id: id(),
  unused02: list(any),
  functions: map(maybeInt, any),
  unused04: int(),
  unused05: maybeText(),
})
export interface Role extends RecordOf<typeof Role> {}

/**
 * Travels as declared, but JSON and rows sort by type and then name: `unused01`, `unused03`,
 * `unused04`, then `id`, because int ranks before Long.
 */
export const RoleFunctions = record('com.tavrin.shared.model.classes.RoleFunctions', 3289145164, {
  unused01: int(),
  id: id(),
  unused03: int(),
  unused04: int(),
})
export interface RoleFunctions extends RecordOf<typeof RoleFunctions> {}

/**
 * `lastUpdate` is the current time in each newly created record, yet 0 when JSON lacks it.
 * `parentId` starts as '-1', but it is a boxed long, so a missing one is read as undefined; code
 * that looks for news without a parent meets both forms.
 */
export const News = record('com.tavrin.shared.model.classes.News', 1940464502, {
  advertisements: list(id),
  avatarUrl: text(),
  content: text(),
  createDate: time(),
  description: text(),
  id: id(),
  unused07: wireOnly(int()),
  keyWord: text(),
  lastUpdate: madeNow(time()),
  newsHighLight: list(id),
  newsInvolve: list(id),
  orderIndex: int(),
  parentId: id('-1'),
  /** The app shows 0 and 2. */
  platformShowWeb: int(),
  positionShow: int(),
  status: int(1),
  title: text(),
  type: int(),
  url: text(),
})
export interface News extends RecordOf<typeof News> {}

/**
 * `unused03` is a plain long: it starts as '-1', JSON leaves out '0', and a missing value comes
 * back as '0'. The boxed ids beside it come back as undefined.
 */
export const DocumentInfo = record('com.tavrin.shared.model.classes.DocumentInfo', 3569889045, {
  unused01: text(),
  unused02: id(),
  unused03: plainId(),
  unused04: text(),
  unused05: int(),
  id: id(),
  unused07: id(),
  unused08: text(),
  unused09: int(),
  size: int(),
  status: int(),
  title: text(),
  url: text(),
  unused14: maybeText(),
})
export interface DocumentInfo extends RecordOf<typeof DocumentInfo> {}

/** The video of a lesson. */
export const VideoScenario = record('com.tavrin.shared.model.classes.VideoScenario', 1384166794, {
  unused01: int(),
  unused02: id(),
  heading: text(),
  unused04: plainId(),
  id: id(),
  unused06: flag(),
  unused07: flag(),
  lastUpdate: time(),
  unused09: plainId(),
  status: int(),
  streamKey: text(),
  caption: text(),
  unused13: id(),
  unused14: int(),
  unused15: text(),
  /** The page shown in a frame. */
  url: text(),
})
/**
 * Both flags are written to JSON even when false, since only int, long and double are dropped at
 * zero.
 */
export interface VideoScenario extends RecordOf<typeof VideoScenario> {}

/**
 * The maps and the lists of `any` never reach JSON or a row. `unused14` and `unused22` start at 1
 * and 2; a stored 0 is left out of JSON and is read as 0 again, not as the initial value.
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
 * `lastUpdate` is boxed here: undefined means no time at all, while a time of 0 is still written
 * to JSON, as the text "0".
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

/**
 * The order in JSON and rows is the five ints, then `id`, `lastUpdate` and `unused03`, then the
 * text `unused02`. `fromRow` reads by position, so rows must be selected with the names from
 * `columnNames`.
 */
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

/**
 * `unused15` is -1 in a new record and is written as such; only a missing value is read as 0.
 */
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

/**
 * The four plain ids start as '-1' while `id` starts undefined, so a new record has no key until
 * one is set.
 */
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

/**
 * `unused04` starts as '0', which JSON omits and reads back unchanged; the other two plain ids
 * start as '-1' and are written.
 */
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
 * The initial texts apply to new records, and `addColumns` gives them to old rows as defaults:
 * `unused23` becomes DEFAULT 'VND'. JSON that lacks the field gives an empty text instead.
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

/**
 * A module that imports this name no longer sees the browser's global `Notification` under it.
 */
export const Notification = record('com.tavrin.shared.model.classes.Notification', 392360142, {
  unused01: text(),
  unused02: id(),
  unused03: text(),
  id: id(),
  unused05: id(),
  unused06: text(),
  unused07: text(),
  status: int(),
  unused09: text(),
  unused10: int(),
})
export interface Notification extends RecordOf<typeof Notification> {}
