/** The values in `codes` of an account's permission. */
export const PermissionCode = { administrator: 1 } as const

/** The types of topics. Learners can create topics of the last three. */
export const TopicType = {
  tests: 1,
  cards: 2,
  vocabulary: 3,
  /** A learner's own topic or, in the content, a category of courses. */
  own: 4,
  grammar: 11,
  /** One of several packages of an edition; its children are the tabs of the home screen. */
  package: 12,
  speaking: 13,
  writing: 14,
} as const

/** The values of `status`. Topics and courses have more of them; accounts have their own. */
export const Status = { deleted: -1, published: 1 } as const

export const TopicStatus = {
  ...Status,
  draft: 0,
  forAdministrators: 2,
  waiting: 3,
  /** Only listed in courses. */
  inCourses: 4,
  /** An administrator has looked at it, and left it to its author. */
  rejected: 5,
  /** A learner's card set that was accepted. Everybody finds a copy, unless that was taken back. */
  shared: 6,
} as const

/** The values of `childType`. */
export const ChildType = { topics: 1, cards: 2 } as const

/** The types of games, as stored in settings, cards and answers. */
export const GameType = {
  study: 1,
  choice: 3,
  spelling: 4,
  order: 5,
  matching: 6,
  passage: 15,
  memory: 16,
  statement: 17,
  speaking: 18,
  writing: 19,
} as const

/** The sources of topics and cards; the values of `database`. */
export const SourceCode = { vocabulary: 1, content: 2, own: 3 } as const

/** What a learner's progress is about; the values of `cardType`. A question of a passage (`part`) has no box. */
export const CardType = { single: 0, passage: 1, part: -1 } as const

/** The results of answers in a learner's progress. */
export const AnswerResult = { wrong: 0, right: 1 } as const

/** The box of passed cards. */
export const lastBox = 5

/** What an answer trains. In the learner's statistics, these stand in place of a topic's id. */
export const Skill = {
  reading: '-100',
  listening: '-200',
  speaking: '-300',
  writing: '-400',
} as const

/** The sources of card sets that can be imported. */
export const SetSource = { quizlet: 1, courseHero: 2, cram: 3, here: 4 } as const

/** Whether the app brings the code of a sign-in to private card sets, or asks if an earlier one still counts. */
export const SetAccess = { new: 0, earlier: 1 } as const

/** The answers to an administrator who approves a topic. */
export const Approval = { notPermitted: -1, notWaiting: 0, done: 1 } as const

/**
 * What a comment is about. `item` is the app, a course, a lesson or a task. Chat messages have the
 * type `reply`.
 */
export const TalkType = { reply: 0, item: 1, card: 2, post: 3 } as const

/** What a message to a learner is about. */
export const MessageKind = {
  activity: 0,
  challenge: 1,
  comment: 2,
  reply: 3,
  chat: 4,
  friend: 5,
} as const

/** Whether the receiver has noticed a message; the values of its `status`. */
export const MessageStatus = { unseen: 0, seen: 1, opened: 2 } as const

/** The class of messages about a new version of the app. */
export const versionNotice = 2

/** The values of `status` in an account. */
export const AccountStatus = { open: 0, locked: -1 } as const

/** How somebody signs in; the values of `provider`. */
export const SignInWay = { password: 0, socialNetwork: 2 } as const

/** The result of a sign-in or of a change of the account. */
export const AccountResult = {
  done: 0,
  nameTaken: 1,
  unknownName: 2,
  wrongPassword: 3,
  badName: 4,
  notVerified: 5,
  socialAccountTaken: 6,
} as const

/** The values of `platformShowWeb` with which the app shows the news. */
export const NewsPlatform = { all: 0, app: 2 } as const

/** Some ids from the list of languages. */
export const LanguageId = {
  arabic: 3,
  english: 16,
  korean: 37,
  serbian: 50,
  vietnamese: 62,
} as const
