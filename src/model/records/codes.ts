/** Kinds of topics. Learners add to the last three. */
export const TopicType = {
  tests: 1,
  cards: 2,
  vocabulary: 3,
  own: 4,
  grammar: 11,
  /** One of several contents of an edition; its children become the tabs of home. */
  package: 12,
  speaking: 13,
  writing: 14,
} as const

export const TopicStatus = { published: 1, forAdministrators: 2, waiting: 3 } as const

/** The ways to ask a card. The settings, the cards and each kept answer name them. */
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

/** Where topics and cards come from, as their `database` says. */
export const SourceCode = { vocabulary: 1, content: 2, own: 3 } as const

/** Where card sets are imported from: this service, and others that it is connected with. */
export const SetSource = { quizlet: 1, courseHero: 2, here: 4 } as const

/** What learners write about. An item is the app, a course, a lesson or a task; chats are replies too. */
export const TalkType = { reply: 0, item: 1, card: 2, post: 3 } as const

/** What a message to a learner is about. */
export const MessageKind = { challenge: 1, comment: 2, reply: 3, chat: 4, friend: 5 } as const

/** The class of a message that tells of a new version of the app. */
export const versionNotice = 2

/** Some ids of the language list. */
export const LanguageId = { english: 16, vietnamese: 62 } as const
