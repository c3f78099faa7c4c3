import { plainText } from '../../basics/plain-text'
import { type Random, randomInt, shuffled } from '../../basics/random'
import { masteryLevel, needsChoices } from '../../learning/cards'
import { isShortAnswer } from '../../learning/study'
import type { Card } from '../../records'
import { GameType, LanguageId, Skill, SourceCode } from '../../records/codes'
import { labelled } from '../../texts'
import { withoutArticle } from '../../texts/articles'
import { isWritten, lettersFor, specialLetters, standsApart } from '../../texts/letters'
import { turned } from '../parts/listening'
import type { QuestionData } from '../parts/question'
import {
  askedSide,
  explainSides,
  frontOf,
  isShown,
  isWord,
  otherAnswers,
  rightAnswers,
  type Side,
  sideOf,
} from '../parts/sides'
import { isTypedRight } from '../parts/typed'
import { dictate } from './dictation'
import type { Kind } from './kind'

export interface SpellingQuestion extends QuestionData {
  kind: 'spelling'
  front: Side
  /** The expected answer. Several accepted answers are separated by ` / `. */
  answer: string
  /** Shuffled letter tiles; without them, the answer is typed. */
  letters?: readonly string[]
  /** Whether the learner writes the front of the card instead of the back. */
  isTurned?: boolean
  /** Whether the learner writes a part of the example instead of the word. */
  isSentence?: boolean
}

/** The language of what is written; 0 if the card doesn't say it, as in imported lists. */
export const languageOf = ({ card, isTurned }: SpellingQuestion) =>
  (isTurned ? card.frontLanguage : card.backLanguage) ?? 0

/**
 * Words may have an article, and verbs on the learner's own cards "to". A synonym is right, too, unless the learner
 * writes what was heard.
 */
function isSpelledRight(question: SpellingQuestion, text: string) {
  const { answer, card, front, isSentence } = question
  const language = languageOf(question)
  if (isSentence) return isTypedRight([answer], text, language)
  const synonyms = isWord(card) && front.isHeard ? [] : otherAnswers(card)
  const accepted = [answer, ...answer.split(' / '), ...synonyms]
  const bare = bareForm(card, language)
  return (
    isTypedRight(accepted, text, language) ||
    (bare !== undefined && isTypedRight(accepted.map(bare), bare(text), language))
  )
}

/** Returns nothing where each word counts. */
function bareForm(card: Card, language: number) {
  if (isWord(card)) return (text: string) => withoutArticle(text, language)
  const canBeEnglish = !language || language === LanguageId.english
  if (card.database !== SourceCode.own || !canBeEnglish) return undefined
  return (text: string) => text.trim().replace(/^to\s+/i, '')
}

export interface Written {
  text: string
  /** Set when the learner has finished. Typed text is only checked then. */
  isSent?: boolean
  /** The tile in each place; undefined for an empty place. */
  tiles?: readonly (number | undefined)[]
}

/** Longer answers are typed, which is faster than using tiles. */
const mostLetters = 10

/** Half of the well-known words are asked through their example, if that is a whole sentence. */
const isDictated = (card: Card, random?: Random) =>
  isWord(card) &&
  masteryLevel(card) > 3 &&
  card.backHint.trim().split(/\s+/).length > 3 &&
  randomInt(2, random) === 0

/**
 * The special letters that learners can tap. For another language than theirs, these are the letters of this answer,
 * unless a single one is all of it. For their own, they mostly have a keyboard, and the letters of the answer are only
 * offered once it was missed.
 */
export function offeredLetters(
  question: SpellingQuestion,
  { again, hasKeys, language }: { again: boolean; hasKeys: boolean; language: number },
) {
  const written = languageOf(question)
  if (written !== language || again) {
    const letters = lettersFor(question.answer, written)
    const isAnswer = letters.length === 1 && letters[0] === question.answer
    return isAnswer && !again ? [] : letters
  }
  // Phones have keyboards for all languages.
  return hasKeys ? [...specialLetters(written)] : []
}

/** The learner writes the answer; for new cards with letter tiles. */
export const spelling: Kind<SpellingQuestion, Written> = {
  label: 'gameSpelling',
  gameType: GameType.spelling,
  mix: { icon: 'spelling', levels: [3, 4], atAnyLevel: true },
  inTime: [3, 5],
  inChallenge: {
    write: (_, { text }) => ({ index: 0, text }),
    read: (_, { text }) => (text === undefined ? undefined : { text, isSent: true }),
  },
  goesOn: false,
  repeats: true,
  owns: () => false,

  make(card, { listening, random }) {
    // Listening editions ask for the word itself instead of its translation.
    const isTurned = listening !== undefined
    const { backText, frontText } = isTurned ? turned(card) : card
    const isSuited = !needsChoices(card) && isShortAnswer(card, isTurned)
    if (!isSuited || !isWritten(backText.trim())) return undefined
    const typed = typedQuestion(isTurned ? turned(card) : card)
    const question = { ...typed, answer: withoutEnd(typed.answer), card, isTurned }
    if (listening?.isOn && isDictated(card, random)) {
      const { answer, ...heard } = dictate(plainText(card.backHint), card.frontText)
      const hint = labelled(card.frontText, card.backText)
      const front = { ...frontOf(card), ...heard, hint, image: card.backImage, isHeard: true }
      return { ...question, front, answer, isSentence: true }
    }
    if (listening?.isOn && masteryLevel(card) > 1) {
      return { ...question, front: { ...frontOf(card), hint: card.backText, isHeard: true } }
    }
    const isLong = Math.max(frontText.length, backText.length) > mostLetters
    if (isLong || masteryLevel(card) > 1 || /\d/.test(backText)) return question
    const letters = mixedLetters(question.answer, random)
    return letters.length > 1 && standsApart(question.answer) ? { ...question, letters } : question
  },

  judge(question, { isSent, text }) {
    if (!isSent) return undefined
    const right = isSpelledRight(question, text)
    return { right, results: [{ card: question.card, right, skill: Skill.writing }] }
  },

  explain({ answer, card, front, isSentence, isTurned }) {
    if (isSentence) return explainSides(card, front, [sideOf(answer)])
    return explainSides(card, front, rightAnswers(isTurned ? turned(card) : card))
  },
}

/** Makes a typed question for an answer of any length. */
export const typedQuestion = (card: Card): SpellingQuestion => ({
  kind: 'spelling',
  card,
  gameType: GameType.spelling,
  front: withAnswerSpoken(askedSide(card), card),
  answer: rightAnswers(card)
    .map(({ text }) => plainText(text).normalize('NFC'))
    .join(' / '),
})

/** Without the sign that ends a sentence; those of abbreviations stay. */
const withoutEnd = (answer: string) => answer.replace(/^([^.!?]+)[.!?]$/, '$1')

/** Plays the answer to be written, unless the question itself is only a sound. */
const withAnswerSpoken = (front: Side, { backSound }: Card): Side => ({
  ...front,
  sound: (isShown(front) && backSound) || front.sound,
})

/** Shuffles the letters, and reverses them if they are still in the right order. */
function mixedLetters(answer: string, random?: () => number): string[] {
  const letters = [...answer.replaceAll(' ', '')]
  const mixed = shuffled(letters, random)
  return mixed.join('') === letters.join('') ? letters.reverse() : mixed
}
