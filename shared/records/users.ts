/*
 * Declares the account record and the smaller records around it. `record` derives the message,
 * table and copy behaviour from each field list, so moving or removing even a spare field shifts
 * what follows it in messages. `UserInfo` reaches the others through `ref`, which takes a type
 * name as a string, so it can point to records that are declared further down. The type-only
 * imports vanish at run time and load no other module.
 */
import type { UserDataChange } from './catalogue'
import type { Course, UserCourse } from './classes'
import {
  any,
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
import { type RecordOf, record } from './record'

/** A user account. The id of a guest is that of the device. */
export const UserInfo = record(
  'com.tavrin.shared.model.UserInfo',
  2831014880,
  {
    account: text(),
    accountSpare1: wireOnly(maybeText()),
    accountSpare2: wireOnly(maybeText()),
    accountSpare3: wireOnly(maybeText()),
    avatar: wireOnly(text()),
    avatarSpare: wireOnly(int()),
    dataChange: ref<UserDataChange>('UserDataChange'),
    dataChangeSpare1: wireOnly(text()),
    dataChangeSpare2: wireOnly(text()),
    email: text(),
    emailSpare1: wireOnly(int()),
    emailSpare2: wireOnly(plainId('0')),
    facebookId: text(),
    facebookIdSpare: wireOnly(text()),
    facebookToken: wireOnly(text()),
    facebookTokenSpare1: list(any),
    facebookTokenSpare2: wireOnly(int(16)),
    facebookTokenSpare3: wireOnly(text()),
    gender: wireOnly(int()),
    genderSpare: wireOnly(int()),
    id: maybeText(),
    idSpare1: wireOnly(flag()),
    idSpare2: wireOnly(int()),
    joinedCourseIds: wireOnly(list(id)),
    lastUpdate: wireOnly(maybeTime()),
    loggedIn: wireOnly(flag()),
    /** One of `AccountResult`, after a sign-in. */
    loginResult: wireOnly(int()),
    managedCourseIds: wireOnly(list(id)),
    name: text(),
    password: wireOnly(maybeText()),
    permission: ref<Permission>('Permission'),
    /** Memberships by course id. */
    personCourses: map(id, ref<UserCourse>('UserCourse')),
    personCoursesSpare1: wireOnly(maybeText()),
    personCoursesSpare2: wireOnly(maybeText()),
    personCoursesSpare3: wireOnly(maybeText()),
    personCoursesSpare4: map(any, any),
    privacy: int(1),
    /** Level and experience by root topic. */
    profiles: map(id, ref<Profile>('Profile')),
    /** One of `SignInWay`. */
    provider: int(),
    providerSpare1: wireOnly(text()),
    providerSpare2: wireOnly(int()),
    providerSpare3: wireOnly(plainId('0')),
    providerSpare4: wireOnly(int()),
    providerSpare5: wireOnly(text()),
    providerSpare6: wireOnly(int()),
    providerSpare7: wireOnly(maybeText()),
    /** One of `AccountStatus`. */
    status: int(),
    statusSpare: wireOnly(int(62)),
    /** Courses joined with a code. */
    courses: map(id, ref<Course>('Course')),
    userCodesSpare: list(any),
    userSocial: ref<UserSocial>('UserSocial'),
    userType: int(),
  },
  { spareColumns: { birth: 'text' } },
)
/**
 * The table has one more text column, `birth`, which comes from `spareColumns`. `insertRow` and
 * `selectRows` name only the stored fields, so nothing from a record is written to it or read from
 * it, and replacing a row leaves it null.
 */
export interface UserInfo extends RecordOf<typeof UserInfo> {}

/**
 * Copying a `UserInfo` shares this nested record, so a change to one of its lists through the copy
 * also shows in the original.
 */
export const UserSocial = record('com.tavrin.shared.model.UserSocial', 2702725930, {
  facebookFriendIds: list(text),
  followedIds: list(text),
  followerIds: list(text),
  friendIds: list(text),
  id: maybeText(),
  lastOnline: time(),
  lastUpdate: time(),
  socialStatus: text(),
})
export interface UserSocial extends RecordOf<typeof UserSocial> {}

/** A learner's level and experience in a root topic. */
export const Profile = record(
  'com.tavrin.shared.model.Profile',
  2905374172,
  {
    experience: int(),
    id: maybeText(),
    lastUpdate: time(),
    level: int(1),
    privacy: int(1),
    ranking: int(),
    skill: int(),
    topicId: id('-1'),
    userId: text(),
    userName: text(),
  },
  { status: 1 },
)
/**
 * There is no status field; the option supplies a fixed 1 for JSON and tables. Copying an account
 * makes a new `profiles` map around the same profile objects.
 */
export interface Profile extends RecordOf<typeof Profile> {}

/**
 * To change `codes` without touching the original, copy the permission itself: that gives it a new
 * list, while copying the account around it doesn't.
 */
export const Permission = record('com.tavrin.shared.model.Permission', 2378707000, {
  /** Each is one of `PermissionCode`. */
  codes: list(maybeInt),
  id: maybeText(),
  lastUpdate: maybeTime(-1),
})
export interface Permission extends RecordOf<typeof Permission> {}

/**
 * No field is called `id` and no `key` option names another, so `keyOf` finds no key here and
 * `createTable` would mark no column as the primary key.
 */
export const AuthorizationInfo = record('com.tavrin.shared.model.AuthorizationInfo', 3967914620, {
  authText1: text(),
  authTime: maybeTime(),
  authValue1: text(),
  authValue2: text(),
  authValue3: text(),
  authValue4: text(),
  authValue5: text(),
  authValue6: int(1),
})
export interface AuthorizationInfo extends RecordOf<typeof AuthorizationInfo> {}

/** A device that is registered for push messages. */
export const DeviceInfo = record('com.tavrin.shared.model.DeviceInfo', 1895629117, {
  appVersion: text(),
  /** 0: Android; 1: other. */
  clientPlatform: int(),
  deviceId: text(),
  deviceTime: madeNow(maybeTime()),
  pushToken: text(),
  spareFlag: flag(),
  userId: text(),
  userSpare: int(),
})
/**
 * `keyOf` returns undefined for this record too, since `deviceId` isn't declared as its key.
 */
export interface DeviceInfo extends RecordOf<typeof DeviceInfo> {}
