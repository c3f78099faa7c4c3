export const isEmail = (text: string) =>
  /^[a-zA-Z0-9_.-]+@([a-zA-Z0-9-]+\.)+[a-zA-Z0-9]{2,}$/.test(text)

export const isUserName = (text: string) => /^[a-zA-Z0-9_-]{4,30}$/.test(text)

export const isPassword = (text: string) => /^[a-zA-Z0-9]{1,30}$/.test(text)

/** So many letters has at most what an account is called. */
export const longestName = 100

/** So many letters has at most what learners write to each other. */
export const longestEntry = 10_000
