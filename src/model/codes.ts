/** Kinds of topics. Learners add to the last three. */
export const TopicType = {
  tests: 1,
  cards: 2,
  vocabulary: 3,
  own: 4,
  grammar: 11,
  speaking: 13,
  writing: 14,
} as const

export const TopicStatus = { published: 1, forAdministrators: 2, waiting: 3 } as const

/** Where topics and cards come from, as their `database` says. */
export const SourceCode = { vocabulary: 1, content: 2, own: 3 } as const

/** Where card sets are imported from: this service, and others that it is connected with. */
export const SetSource = { quizlet: 1, courseHero: 2, here: 4 } as const

/** Some ids of the language list. */
export const LanguageId = { english: 16, vietnamese: 62 } as const
