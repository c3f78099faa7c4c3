export const isEmail = (text: string) =>
  /^[a-zA-Z0-9_.-]+@([a-zA-Z0-9-]+\.)+[a-zA-Z0-9]{2,}$/.test(text)

export const isUserName = (text: string) => /^[a-zA-Z0-9_-]{4,30}$/.test(text)

export const isPassword = (text: string) => /^[a-zA-Z0-9]{1,30}$/.test(text)

/** The longest name of an account, in letters. */
export const longestName = 100

/** The longest text that learners write to each other, in letters. */
export const longestEntry = 10_000
