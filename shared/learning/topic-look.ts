import type { Topic } from '../records'

/** The colours of subjects; `theme.css` defines their shades. Red is for wrong answers only. */
export const subjectColors = [
  'pink',
  'orange',
  'yellow',
  'green',
  'teal',
  'blue',
  'indigo',
  'purple',
] as const

export type SubjectColor = (typeof subjectColors)[number]

export interface TopicLook {
  /** The path of the picture; empty if there is none. */
  picture: string
  color: SubjectColor
}

/** Writes a topic's picture and colour as its `avatar`: a path with the colour behind it. */
export const toAvatar = ({ picture, color }: TopicLook) => `${picture}#${color}`

type Known = Pick<Topic, 'avatar' | 'id'> & Partial<Pick<Topic, 'courseId'>>

/**
 * Topics without a colour get one that never changes, so that they are easy to tell apart. The lessons of a
 * course have the same.
 */
export function lookOf({ avatar, courseId, id }: Known): TopicLook {
  const [picture = '', name] = avatar.split('#')
  const color =
    subjectColors.find(known => known === name) ?? usualColor(Number(courseId) > 0 ? courseId : id)
  return { picture, color }
}

/** Each person has a colour, which is the same everywhere. */
export function colorOfPerson(userId: string): SubjectColor {
  const sum = [...userId].reduce((sum, letter) => (sum * 31 + letter.codePointAt(0)!) % 9973, 0)
  return subjectColors[sum % subjectColors.length]!
}

const usualColor = (id = '') => subjectColors[Number(id.slice(-6)) % subjectColors.length] ?? 'teal'

/** Blanks, and the signs that keep a name from right to left in its place. */
const before = /^[\s\u200e\u200f\u2066-\u2069]+/

/** Written after a letter of Hindi and its neighbours, this joins the next one to it. */
const joins = '[\\u094d\\u09cd\\u0a4d\\u0acd\\u0b4d\\u0c4d\\u0ccd\\u0d4d\\u1039\\u17d2]'

/**
 * A letter with the signs on it, or an emoji, which can have several parts. Some vowels of Thai and Lao stand in
 * front of their letter.
 */
const wholeSign = new RegExp(
  `^(?:\\p{RI}{2}|[\\u0e40-\\u0e44\\u0ec0-\\u0ec4]?.(?:${joins}\\p{L}|\\p{M}|\\p{EMod}|[\\u{e0020}-\\u{e007f}]|\\u200d.)*)`,
  'u',
)

/** Stands for the picture of a person or a topic without any. */
export function firstLetter(name: string) {
  const sign = wholeSign.exec(name.replace(before, ''))?.[0] ?? ''
  // Georgian names have no capitals, although Unicode does.
  return /\p{Script=Georgian}/u.test(sign) ? sign : sign.toLocaleUpperCase()
}
