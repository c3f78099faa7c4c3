import { type Random, shuffled } from '../../basics/random'
import { masteryLevel } from '../../learning/cards'
import type { Card } from '../../records'
import { GameType, SourceCode } from '../../records/codes'
import { borrowAnswers } from '../parts/borrowing'
import { isTurned, sideToAsk, turned } from '../parts/listening'
import type { QuestionData } from '../parts/question'
import {
  explainSides,
  frontOf,
  isShown,
  rightAnswers,
  type Side,
  sideKey,
  sideOf,
  skillOf,
  withoutTwins,
} from '../parts/sides'
import type { Kind } from './kind'

export interface Choice extends Side {
  right: boolean
  /** The names of other players who chose this answer. */
  by?: string
}

export interface ChoiceQuestion extends QuestionData {
  kind: 'choice'
  front: Side
  choices: readonly Choice[]
  /** Whether a word is asked from its translation. */
  isTurned?: boolean
}

/**
 * Multiple choice with one or several right answers. A card without wrong answers of its own borrows
 * answers from other cards. The response lists the positions of the tapped answers.
 */
export const choice: Kind<ChoiceQuestion, readonly number[]> = {
  label: 'gameChoice',
  gameType: GameType.choice,
  mix: { icon: 'list', levels: [1, 2, 3, 4], atAnyLevel: true },
  inTime: [2, 4],
  inChallenge: {
    // The text lists all chosen answers, if the question has several right ones.
    write: (_, picked) => ({
      index: picked.at(-1) ?? 0,
      ...(picked.length > 1 && { text: picked.join(' ') }),
    }),
    read: (_, { index, text }) => (text ? [...new Set(text.split(' ').map(Number))] : [index]),
  },
  goesOn: false,
  repeats: true,
  owns: () => false,

  make(card, deck) {
    const { random } = deck
    const isBackwards = isTurned(card, deck)
    const sidesOf = isBackwards ? turned : undefined
    const asked = isBackwards ? turned(card) : card
    const right = rightAnswers(asked).map(side => ({ ...side, right: true }))
    // Answers that exist only as sound aren't suitable: nobody can remember them all.
    if (!right.every(isShown)) return undefined
    const own = card.multiChoices.map(text => ({
      ...sideOf(text, right[0]?.writtenIn),
      right: false,
    }))
    const taken = new Set([...card.backTexts.map(text => sideOf(text)), ...right].map(sideKey))
    let wrong = withoutTwins(own, taken)
    // In the content, all answers to a question can be right. Others might be right, too.
    const isWhole = card.database === SourceCode.content && !card.backText && right.length > 1
    if (wrong.length === 0 && !isWhole) {
      const count = borrowedAt(masteryLevel(card))
      wrong = borrowAnswers(card, deck, count, sidesOf).map(({ answer }) => ({
        ...answer,
        hint: '',
        right: false,
      }))
    }
    if (wrong.length === 0 && !isWhole) return undefined
    return {
      kind: 'choice',
      card,
      gameType: GameType.choice,
      // Language 0: the answer side isn't read aloud.
      front: isBackwards ? { ...frontOf(asked), language: 0 } : sideToAsk(card, deck),
      choices: inOrder([...right, ...wrong], random),
      isTurned: isBackwards,
    }
  },

  judge({ card, choices }, picked) {
    const wanted = choices.filter(isRight).length
    if (picked.length < wanted) return undefined
    const right = picked.every(index => choices[index]?.right)
    return { right, results: [{ card, right, skill: skillOf(card) }] }
  },

  explain: ({ card, front, choices }) => explainSides(card, front, choices.filter(isRight)),
}

/** Whether the card needs other cards for its wrong answers. */
export const borrowsAnswers = (card: Card) => card.multiChoices.length === 0

/** Answers that are only letters (A, B, C …) refer to a recording, so they stay in alphabetical order. */
const inOrder = (choices: readonly Choice[], random?: Random) =>
  choices.every(({ text }) => /^[A-E]$/.test(text))
    ? choices.toSorted((a, b) => (a.text < b.text ? -1 : 1))
    : shuffled(choices, random)

const isRight = ({ right }: Choice) => right

const borrowedAt = (level: number) => (level < 2 ? 2 : level < 4 ? 3 : 4)
