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

export const TopicStatus = {
  deleted: -1,
  draft: 0,
  published: 1,
  forAdministrators: 2,
  waiting: 3,
  /** Only listed in courses. */
  inCourses: 4,
} as const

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

/** The sources of card sets that can be imported. */
export const SetSource = { quizlet: 1, courseHero: 2, here: 4 } as const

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

/** The class of messages about a new version of the app. */
export const versionNotice = 2

/** Some ids from the list of languages. */
export const LanguageId = { english: 16, vietnamese: 62 } as const
