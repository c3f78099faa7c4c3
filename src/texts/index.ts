import { en, type Messages } from './en'

export type Language = 'en' | 'fr' | 'vi'

/** Messages that hold HTML. They go to the page through the sanitiser, all others as plain text. */
type MarkupKey = 'preferredGames' | 'wrongAnswersRetry'

export type MessageKey = Exclude<keyof Messages, MarkupKey>

/** Messages need an argument for each of {0} and {1} that they have. */
type Arguments<K extends keyof Messages> = K extends unknown
  ? (typeof en)[K] extends `${string}{1}${string}`
    ? [first: string | number, second: string | number]
    : (typeof en)[K] extends `${string}{0}${string}`
      ? [argument: string | number]
      : []
  : never

const loaders: Record<Language, () => Messages | Promise<Messages>> = {
  en: () => en,
  fr: async () => keepSigns((await import('./fr')).fr),
  vi: async () => (await import('./vi')).vi,
}

const changes = new EventTarget()
let messages: Messages = en
let current: Language = 'en'
let wanted: Language = 'en'

/** The message in the current language, as plain text. */
export function text<K extends MessageKey>(key: K, ...args: Arguments<K>) {
  return fill(messages[key], args)
}

/** The words with a capital letter, as they begin a line. */
export const capital = (words: string) => words.charAt(0).toUpperCase() + words.slice(1)

/** A message that holds HTML; its arguments stay text. */
export function markupText<K extends MarkupKey>(key: K, ...args: Arguments<K>) {
  return fill(messages[key], args.map(escapeHtml))
}

export function language() {
  return current
}

/** Which messages an id of the language list stands for. Languages without any get English. */
export const messagesOf = (languageId: number): Language =>
  languageId === 62 ? 'vi' : languageId === 21 ? 'fr' : 'en'

/**
 * Switches to the messages of an id of the language list.
 * When two calls overlap, the later one holds.
 */
export async function setLanguage(languageId: number) {
  const next = messagesOf(languageId)
  wanted = next
  const loaded = await loaders[next]()
  if (wanted !== next || current === next) return
  messages = loaded
  current = next
  changes.dispatchEvent(new Event('change'))
}

export function onLanguageChange(listener: () => void, signal: AbortSignal) {
  changes.addEventListener('change', listener, { signal })
}

/** Of words like {card|cards} the first is for what the language counts as one. */
function fill(message: string, args: (string | number)[]) {
  return message
    .replace(/\{([^{}|]*)\|([^{}]*)\}/g, (_, one: string, other: string) =>
      new Intl.PluralRules(current).select(Number(args[0])) === 'one' ? one : other,
    )
    .replace(/\{([01])\}/g, (place, index) => String(args[index] ?? place))
}

/** In French a blank stands before some signs, which never begin a line. */
const keepSigns = (messages: Messages) =>
  Object.fromEntries(
    Object.entries(messages).map(([key, message]) => [
      key,
      message.replace(/ (?=[:;?!»])/g, '\u00a0'),
    ]),
  ) as Messages

function escapeHtml(argument: string | number) {
  return String(argument).replace(/[&<>"']/g, character => `&#${character.charCodeAt(0)};`)
}
