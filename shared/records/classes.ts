/*
 * These records describe courses, memberships, news, documents, videos and notifications as
 * schemas that exist at run time. Each constant lists its fields with their kinds and defaults,
 * and the interface of the same name derives the TypeScript type from it, so a field is changed in
 * one place. Records point to each other by simple name, which lets them be declared in any order.
 * Such references, and lists of them, exist only in messages and memory; JSON and tables keep the
 * plain fields.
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
 * A list takes `wireOnly` from its elements, so JSON holds `documentIds` and `lessonIds` but not
 * `documents` and `lessons`. The defaults 16 and 62 are English and Vietnamese in `LanguageId`,
 * and apply to new records; a language missing in JSON is read as 0.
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
export interface Course extends RecordOf<typeof Course> {}

/**
 * `functions` is a map and `unused02` a list of `any`, both wire-only, which leaves `id`,
 * `unused04` and `unused05` for JSON.
 */
export const Role = record('com.tavrin.shared.model.classes.Role', 4273172671, {
  id: id(),
  unused02: list(any),
  functions: map(maybeInt, any),
  unused04: int(),
  unused05: maybeText(),
})
export interface Role extends RecordOf<typeof Role> {}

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
  /** One of `CourseRole`. */
  role: int(),
  roles: list(ref<Role>('Role')),
  /** One of `Access`. */
  status: int(),
  unused15: int(),
  /** The sort key in lists of members. */
  orderTime: time(0),
  unused17: int(),
  unused18: int(-1),
  unused19: ref<UserInfo>('UserInfo'),
  unused20: maybeText(),
  user: ref<UserInfo>('UserInfo'),
})
/**
 * In JSON, `courseId` alone names the course, since `course` is a reference and gets left out.
 */
export interface UserCourse extends RecordOf<typeof UserCourse> {}

/**
 * Only `result` would survive in JSON, and a 0 there is dropped too, giving an empty object.
 */
export const JoinCourseResults = record('com.tavrin.shared.model.JoinCourseResults', 146061075, {
  /** 2: the code has expired; 4: it is not valid yet. */
  result: int(),
  course: ref<Course>('Course'),
  memberships: list(ref<UserCourse>('UserCourse')),
})
export interface JoinCourseResults extends RecordOf<typeof JoinCourseResults> {}

/**
 * `lastUpdate` starts as the time of creation, but `createDate` as -1. When JSON lacks them, both
 * are read as 0, and `status` also becomes 0 instead of 1.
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
  /** The app shows what is for a `NewsPlatform`. */
  platformShowWeb: int(),
  positionShow: int(),
  status: int(1),
  title: text(),
  type: int(),
  url: text(),
})
export interface News extends RecordOf<typeof News> {}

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
/**
 * `Course` refers to this type by the text 'DocumentInfo', which the compiler doesn't compare with
 * the record's name, so both have to be renamed together.
 */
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
  /** The address of a page to be shown in a frame. */
  url: text(),
})
export interface VideoScenario extends RecordOf<typeof VideoScenario> {}

/**
 * Importing this name hides the browser's global `Notification` in that module.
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
