import { splitPicture } from '../../basics/picture-marks'
import { faceText, spokenText } from '../../learning/cards'
import type { Card } from '../../records'
import { LanguageId, Skill, SourceCode } from '../../records/codes'
import type { Id } from '../../records/fields'
import type { Explanation } from './question'

/** The content of one side of a card. */
export interface Side {
  text: string
  image: string
  sound: string
  hint: string
  /** The language for reading the text aloud; 0 if it isn't read. */
  language: number
  /** The language in which the text is written, if that is known. */
  writtenIn?: number
  /** Whether the question is only played. Its text is shown after the answer. */
  isHeard?: boolean
  /** The text with gaps, which can be read while listening. */
  gapped?: string
  /** The word that a picture without text shows, with a sentence that uses it. */
  pictured?: { readonly word: string; readonly example: string }
}

/**
 * Whether the card is from the vocabulary: its sides are translations of each other and can also be
 * practised by listening.
 */
export const isWord = ({ database }: Card) => database === SourceCode.vocabulary

/** Whether both sides of the card have content. */
export const isComplete = (card: Card) => !isBlank(frontOf(card)) && !isBlank(backOf(card))

/** The statistics count listening and reading separately. */
export const skillOf = (card: Card): Id => (card.frontSound ? Skill.listening : Skill.reading)

/** The right answers to a question, with their hints as explanation. */
export function explainSides(card: Card, front: Side, right: readonly Side[]): Explanation {
  const all = backOf(card).text
  const shown = right.map(({ text }) => text).filter(Boolean)
  const answers = shown.map(text => (text === faceText(card.backText) ? all : text))
  const hints = [front.hint, right[0]?.hint ?? '']
  const why = hints
    .filter(hint => hint && !answers.some(text => isSameText(text, hint)))
    .join('<br>')
  const typeOfWord = faceText(card.typeOfWord ?? '')
  const answer = answers.join('<br>')
  return {
    answer,
    answerIn: right[0]?.writtenIn,
    whyIn: writtenIn(card, card.frontLanguage),
    saysMore: String(answers) !== String(shown),
    why: why && typeOfWord ? `(${typeOfWord}) ${why}` : why,
    words: isWord(card) ? [answer, front.text] : [],
  }
}

/** Whether two texts are equal, apart from upper and lower case. */
export const isSameText = (a: string, b: string) =>
  a.trim().toLowerCase() === b.trim().toLowerCase()

/** If the text starts with a picture, it becomes the side's image. */
export function sideOf(text: string, writtenIn?: number): Side {
  const [image, rest] = splitPicture(text.trim())
  return {
    text: faceText(rest.trim()),
    image: image.trim(),
    sound: '',
    hint: '',
    language: 0,
    writtenIn,
  }
}

export const frontOf = (card: Card): Side =>
  asWritten(card, card.frontText, {
    ...withPicture(card.frontText, card.frontImage),
    sound: isSpoken(card) ? '' : card.frontSound,
    hint: faceText(card.frontHint),
    language: card.frontLanguage || LanguageId.english,
    writtenIn: writtenIn(card, card.frontLanguage),
  })

/** Learners may not have said in which language their own cards are. */
const writtenIn = ({ database }: Card, language?: number) =>
  language || (database === SourceCode.own ? undefined : LanguageId.english)

/** Learners write "null" on their own cards if they mean this word. */
const asWritten = ({ database }: Card, text: string, side: Side) =>
  database === SourceCode.own && isBlank(side) ? { ...side, text } : side

/** Whether the text is read by speech synthesis instead of a recording. */
const isSpoken = ({ frontSound }: Card) => frontSound === spokenText

/**
 * The front of the card for a question. Only vocabulary, and text that is meant to be heard, is read
 * aloud.
 */
export function askedSide(card: Card): Side {
  const front = frontOf(card)
  if (isSpoken(card)) return { ...front, isHeard: true }
  return isWord(card) ? front : { ...front, language: 0 }
}

export function backOf(card: Card): Side {
  const text = backTextOf(card)
  return asWritten(card, text, {
    ...withPicture(text, card.backImage),
    pictured: isWord(card) && !text ? { word: card.frontText, example: card.backHint } : undefined,
    sound: card.backSound,
    hint: faceText(card.backHint),
    language: card.backLanguage || LanguageId.english,
    writtenIn: writtenIn(card, card.backLanguage),
  })
}

/** The right answers; each of them is sufficient. */
export function rightAnswers(card: Card): Side[] {
  // One translation of a looked-up word is enough.
  if (card.backText) return [backOf({ ...card, backTexts: [] })]
  const back = backOf(card)
  if (card.backTexts.length === 0) return [back]
  const texts = card.backTexts.filter(text => text.trim())
  const answers = texts.map(text => sideOf(text, back.writtenIn))
  return withoutTwins(answers, new Set()).map(answer => ({ ...answer, hint: back.hint }))
}

/** Other answers that are right, such as the synonyms of a word. */
export const otherAnswers = ({ code }: Card) => code.split(/\n| \/ /).filter(text => text.trim())

function backTextOf({ backText, backTexts, childCards }: Card) {
  if (childCards.length) return childTexts(childCards)
  // A looked-up word has its other translations there.
  return backText ? [backText, ...backTexts].join(', ') : listOf(backTexts)
}

const listOf = (texts: readonly string[]) =>
  texts.length > 1 ? texts.map(text => `– ${text}`).join('<br>') : (texts[0] ?? '')

const childTexts = (cards: readonly Card[]) =>
  cards.map((child, index) => `<b>${index + 1}</b>. ${child.frontText}`).join('<br><br>')

const withPicture = (text: string, image: string) =>
  !image && text.startsWith('data:image/')
    ? { text: '', image: text }
    : { text: faceText(text), image: image.replace(/^\//, '') }

export const isBlank = (side: Side) => !side.text.trim() && !side.image && !side.sound

/** A key that is equal for two sides that look the same. Sides with only a sound are compared by it. */
export const sideKey = (side: Side) =>
  `${side.text
    .normalize('NFC')
    .replace(/(\s|&nbsp;)+/g, ' ')
    .trim()}|${side.image || (isShown(side) ? '' : side.sound)}`

export function withoutTwins<T extends Side>(sides: readonly T[], taken: ReadonlySet<string>): T[] {
  const seen = new Set(taken)
  return sides.filter(side => {
    const own = sideKey(side)
    if (isBlank(side) || seen.has(own)) return false
    seen.add(own)
    return true
  })
}

/** Like `sideKey`, but ignores upper and lower case. */
export const questionKey = (side: Side) => sideKey(side).toLowerCase()

/** A key that is equal for two answers that say the same. With a text, the picture only illustrates it. */
export const answerKey = (side: Side) =>
  questionKey(side.text.trim() ? { ...side, image: '', sound: '' } : side)

/** All answers that are right for the card, so that they can't be wrong choices. */
export const allRightAnswers = (card: Card) => [
  ...rightAnswers(card),
  ...[...card.backTexts, ...otherAnswers(card)].map(text => sideOf(text)),
]

/** Whether the side has text or an image. */
export const isShown = ({ text, image }: Side) => text.trim() !== '' || image !== ''
