import { en, type Messages } from './en'

// In place of i18next, which would add 14 KB to a first visit, a tenth of its script.

/** The languages of the app, with their ids in the list of languages. */
const translations = {
  en: { languageId: 16, load: () => en },
  fr: { languageId: 21, load: async () => keepSigns((await import('./fr')).fr) },
  vi: { languageId: 62, load: async () => (await import('./vi')).vi },
} satisfies Record<string, { languageId: number; load(): Messages | Promise<Messages> }>

export type Language = keyof typeof translations

export const languageCodes = Object.keys(translations) as readonly Language[]

/** Messages that contain HTML. They are sanitised; all others are used as plain text. */
type MarkupKey = 'preferredGames' | 'wrongAnswersRetry'

export type MessageKey = Exclude<keyof Messages, MarkupKey>

/** The number of arguments depends on the placeholders {0} and {1} in the message. */
type Arguments<K extends keyof Messages> = K extends unknown
  ? (typeof en)[K] extends `${string}{1}${string}`
    ? [first: string | number, second: string | number]
    : (typeof en)[K] extends `${string}{0}${string}`
      ? [argument: string | number]
      : []
  : never

const changes = new EventTarget()
let messages: Messages = en
let current: Language = 'en'
let wanted: Language = 'en'

/** The message in the current language, as plain text. */
export function text<K extends MessageKey>(key: K, ...args: Arguments<K>) {
  return fill(messages[key], args)
}

/** The text with its first letter capitalised. */
export const capital = (words: string) => words.charAt(0).toUpperCase() + words.slice(1)

/** A label and its value, such as "Time: 3 s". */
export const labelled = (label: string, value: string | number) =>
  `${text('label', label)} ${typeof value === 'number' ? amount(value) : value}`

/**
 * Returns what was made for the current language. Making a formatter takes far longer than using it, so lists would
 * stand still if each row made its own.
 */
export function perLanguage<T, O extends number[]>(make: (code: Language, ...options: O) => T) {
  const made = new Map<string, T>()
  return (...options: O): T => {
    const key = [current, ...options].join()
    if (!made.has(key)) made.set(key, make(current, ...options))
    return made.get(key)!
  }
}

const numbers = perLanguage(
  (code, most: number, least: number) =>
    new Intl.NumberFormat(code, { maximumFractionDigits: most, minimumFractionDigits: least }),
)
const plurals = perLanguage(code => new Intl.PluralRules(code))

/** A number of things or points: "93,456", or "93.456" in Vietnamese. Messages write their numbers so, too. */
export const amount = (value: number) =>
  isPlain(value) ? String(value) : numbers(3, 0).format(value)

/** Most numbers are small and look the same in all languages. Home doesn't wait for a formatter then. */
const isPlain = (value: number) => Number.isInteger(value) && value >= 0 && value < 1000

/** A label and how many there are: "Comment (1,234)". */
export const counted = (label: string, count: number) => `${label} (${amount(count)})`

/** How many of all, such as "12/2,000". */
export const outOf = (count: number, total: number) => `${amount(count)}/${amount(total)}`

/** A rounded number with at most, and at least, so many decimals: "4.5", or "4,5" in French. */
export const decimal = (value: number, digits = 1, least = digits) =>
  numbers(digits, least).format(value)

/** A message that contains HTML. Its arguments are escaped. */
export function markupText<K extends MarkupKey>(key: K, ...args: Arguments<K>) {
  return fill(messages[key], args.map(escapeHtml))
}

export function language() {
  return current
}

/** The language of the messages for an id from the list of languages. English is the default. */
export const messagesOf = (languageId: number): Language =>
  languageCodes.find(code => translations[code].languageId === languageId) ?? 'en'

/**
 * Loads the messages for an id from the list of languages. If called again meanwhile, only the last
 * call counts.
 */
export async function setLanguage(languageId: number) {
  const next = messagesOf(languageId)
  wanted = next
  const loaded = await translations[next].load()
  if (wanted !== next || current === next) return
  messages = loaded
  current = next
  changes.dispatchEvent(new Event('change'))
}

export function onLanguageChange(listener: () => void, signal: AbortSignal) {
  changes.addEventListener('change', listener, { signal })
}

/** For words like {card|cards}, the first form is used if the language treats the number as singular. */
function fill(message: string, args: (string | number)[]) {
  return message
    .replace(/\{([^{}|]*)\|([^{}]*)\}/g, (_, one: string, other: string) =>
      plurals().select(Number(args[0])) === 'one' ? one : other,
    )
    .replace(/\{([01])\}/g, (place, index) => written(args[index] ?? place))
}

const written = (argument: string | number) =>
  typeof argument === 'number' ? amount(argument) : isolated(argument)

/** The scripts that run from right to left, such as Arabic and Hebrew, with their signs. */
export const rightToLeft = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/

/** Keeps the words and numbers around a name in their order, also if it is written from right to left. */
export const isolated = (name = '') => (rightToLeft.test(name) ? `\u2068${name}\u2069` : name)

/**
 * French has a space before some punctuation marks and after an opening quotation mark. It is made
 * non-breaking, so that they don't start or end a line.
 */
const keepSigns = (messages: Messages) =>
  Object.fromEntries(
    Object.entries(messages).map(([key, message]) => [
      key,
      message.replace(/ (?=[:;?!»%])/g, '\u00a0').replace(/« /g, '«\u00a0'),
    ]),
  ) as Messages

function escapeHtml(argument: string | number) {
  if (typeof argument === 'number') return argument
  return argument.replace(/[&<>"']/g, character => `&#${character.charCodeAt(0)};`)
}
