import { faceText, spokenText } from '../../model/learning/cards'
import { listeningSkill } from '../../model/learning/game-log'
import type { Card } from '../../model/records'
import { LanguageId, SourceCode } from '../../model/records/codes'
import type { Id } from '../../model/records/fields'
import type { Explanation } from './kind'

/** What one side of a card shows. */
export interface Side {
  text: string
  image: string
  sound: string
  hint: string
  /** In which the text is spoken to whoever asks for it; 0 where it stays silent. */
  language: number
  /** The question is asked by its sound; what it says shows only after the answer. */
  isHeard?: boolean
}

/** Words are learnt by ear too, and their sides are translations of each other. */
export const isWord = ({ database }: Card) => database === SourceCode.vocabulary

/** Whether the card has something to ask and something to answer. */
export const isComplete = (card: Card) => !isBlank(frontOf(card)) && !isBlank(backOf(card))

/** Listening counts apart from reading in the learner's statistics. */
export const skillOf = (card: Card): Id => (card.frontSound ? listeningSkill : '-100')

/** What is told of a question about a card: the right sides, and why they are. */
export function explainSides(card: Card, front: Side, right: readonly Side[]): Explanation {
  const answers = right.map(side => side.text).filter(Boolean)
  const hints = [front.hint, right[0]?.hint ?? '']
  const why = hints
    .filter(hint => hint && !answers.some(text => isSameText(text, hint)))
    .join('<br>')
  const typeOfWord = faceText(card.typeOfWord ?? '')
  const answer = answers.join('<br>')
  return {
    answer,
    why: why && typeOfWord ? `(${typeOfWord}) ${why}` : why,
    words: isWord(card) ? [answer, front.text] : [],
  }
}

/** Whether two texts say the same to a reader. */
export const isSameText = (a: string, b: string) =>
  a.trim().toLowerCase() === b.trim().toLowerCase()

/** A text that begins with a picture has it where the pictures of other answers are. */
export function sideOf(text: string): Side {
  const [, image = '', rest = text] = /^\s*@PS@(.*?)@PE@(.*)$/s.exec(text) ?? []
  return { text: faceText(rest.trim()), image: image.trim(), sound: '', hint: '', language: 0 }
}

export const frontOf = (card: Card): Side => ({
  ...withPicture(card.frontText, card.frontImage),
  sound: isSpoken(card) ? '' : card.frontSound,
  hint: faceText(card.frontHint),
  language: card.frontLanguage || LanguageId.english,
})

/** The device speaks the question in place of a recording. */
const isSpoken = ({ frontSound }: Card) => frontSound === spokenText

/** The front as a question asks it: only words are read aloud, and what is there to be heard. */
export function askedSide(card: Card): Side {
  const front = frontOf(card)
  if (isSpoken(card)) return { ...front, isHeard: true }
  return isWord(card) ? front : { ...front, language: 0 }
}

export function backOf(card: Card): Side {
  const text = card.childCards.length > 0 ? childTexts(card) : card.backText
  return {
    ...withPicture(text || listOf(card.backTexts), card.backImage),
    sound: card.backSound,
    hint: faceText(card.backHint),
    language: card.backLanguage || LanguageId.english,
  }
}

/** The sides of which each alone answers the card. */
export function rightAnswers(card: Card): Side[] {
  const back = backOf(card)
  if (card.backText || card.backTexts.length === 0) return [back]
  const answers = card.backTexts.filter(text => text.trim()).map(sideOf)
  return withoutTwins(answers, new Set()).map(answer => ({ ...answer, hint: back.hint }))
}

const listOf = (texts: readonly string[]) =>
  texts.length > 1 ? texts.map(text => `– ${text}`).join('<br>') : (texts[0] ?? '')

const childTexts = (card: Card) =>
  card.childCards.map((child, index) => `<b>${index + 1}</b>. ${child.frontText}`).join('<br><br>')

const withPicture = (text: string, image: string) =>
  !image && text.startsWith('data:image/')
    ? { text: '', image: text }
    : { text: faceText(text), image: image.replace(/^\//, '') }

export const isBlank = (side: Side) => !side.text.trim() && !side.image && !side.sound

/** Two sides that a learner can't tell apart look the same. What is only heard is told apart by its sound. */
export const lookOf = (side: Side) =>
  `${side.text.replace(/(\s|&nbsp;)+/g, ' ').trim()}|${side.image || (isShown(side) ? '' : side.sound)}`

export function withoutTwins<T extends Side>(sides: readonly T[], taken: ReadonlySet<string>): T[] {
  const seen = new Set(taken)
  return sides.filter(side => {
    const own = lookOf(side)
    if (isBlank(side) || seen.has(own)) return false
    seen.add(own)
    return true
  })
}

/** What a side says to a reader, who doesn't mind capital letters. */
export const meaningOf = (side: Side) => lookOf(side).toLowerCase()

/** Whether there is something to see. */
export const isShown = ({ text, image }: Side) => text.trim() !== '' || image !== ''
