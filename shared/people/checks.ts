const longestEmail = 254

export const isEmail = (text: string) =>
  text.length <= longestEmail && /^[a-zA-Z0-9_.+'-]+@([a-zA-Z0-9-]+\.)+[a-zA-Z0-9]{2,}$/.test(text)

export const isUserName = (text: string) => /^[a-zA-Z0-9_-]{4,30}$/.test(text)

export const isPassword = (text: string) => /^[a-zA-Z0-9]{1,30}$/.test(text)

/** Signs that can't be seen, or that change the direction of the text that follows. */
const invisible =
  /(?:\s|\p{Cc}|\u2800|(?!\u200c|\u200d|[\ufe00-\ufe0f]|[\u{e0020}-\u{e007f}])\p{Default_Ignorable_Code_Point})+/gu

/** The others belong to letters and emojis, and are invisible without them. */
const alone =
  /(?<=^|\s)\p{Default_Ignorable_Code_Point}+|(?<!\u200c|\u200d)(?:\u200c|\u200d)+(?=\s|$)/gu

/** A name as others see it, without invisible signs. */
export const tidyName = (name: string) =>
  name.replace(invisible, ' ').replace(alone, '').replace(/ +/g, ' ').trim()

/**
 * Whether a name can be read as nothing else, also where the app itself seems to speak: it is short, and
 * names no number or address to turn to.
 */
export const isPlainName = (name: string) =>
  name.length <= 40 && !/(?:\d[^\d\p{L}]*){5}|[:;!?/\\@]|\p{L}{2}\.\p{L}{2}/u.test(name)

/** The maximum length of a learner's name. */
export const longestName = 100
/** The maximum for names typed in the app. Those from a social network may be longer. */
export const longestTypedName = 30

/** The maximum length of a comment or message. */
export const longestEntry = 10_000
