const longestEmail = 254

export const isEmail = (text: string) =>
  text.length <= longestEmail && /^[a-zA-Z0-9_.-]+@([a-zA-Z0-9-]+\.)+[a-zA-Z0-9]{2,}$/.test(text)

export const isUserName = (text: string) => /^[a-zA-Z0-9_-]{4,30}$/.test(text)

export const isPassword = (text: string) => /^[a-zA-Z0-9]{1,30}$/.test(text)

/** The maximum length of a learner's name. */
export const longestName = 100
/** The maximum for names typed in the app. Those from a social network may be longer. */
export const longestTypedName = 30

/** The maximum length of a comment or message. */
export const longestEntry = 10_000
