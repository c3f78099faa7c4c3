import type { CardIds } from '../../core/places'
import { settings } from '../../core/settings'
import { practice } from '../../data/study/practice'
import { shuffled } from '../../model/basics/random'
import type { Quiz } from '../../model/learning/challenges'
import type { Card } from '../../model/records'
import { GameType } from '../../model/records/codes'
import { type Asking, askCard } from '../asking/ask'
import { findLenders } from '../asking/lenders'
import { turned } from '../engine/listening'
import type { Deck } from '../engine/question'
import { inTurns, orderForGame } from '../engine/select'
import { isWord } from '../engine/sides'
import { choice } from '../kinds/choice/choice'
import { isPlayable } from '../kinds/kinds'
import { writeQuiz } from './quizzes'

/** Makes the questions of a challenge, in the format that all players receive. */
export async function drawQuizzes(cardIds: CardIds, count: number): Promise<Quiz[]> {
  const loaded = await practice.loadCards({ mode: 'practice', source: 'CHALLENGE', cardIds }, 0)
  const fair = loaded.filter(card => isPlayable(card) && (!isWord(card) || card.backImage))
  const drawn = inTurns(orderForGame(shuffled(fair), settings().studyOrder === 1))
  const lenders = await findLenders(drawn)
  const cards = drawn.map(withoutTranslation)
  const deck: Omit<Deck & Asking, 'waiting'> = {
    cards,
    gameTypes: [GameType.choice],
    percent: 0,
    isMixed: true,
    lenders: card => lenders(card).map(withoutTranslation),
  }
  const quizzes: Quiz[] = []
  for (const [index, card] of cards.entries()) {
    if (quizzes.length === count) break
    const rest = { ...deck, waiting: cards.slice(index + 1) }
    const question = askCard(card, rest)
    const choices = question && choice.make(card, rest)?.choices
    const quiz = choices && writeQuiz(question, choices)
    if (quiz) quizzes.push(quiz)
  }
  return quizzes
}

/** Asks a word by its picture, since the other players may have another native language. */
const withoutTranslation = (card: Card): Card =>
  isWord(card) ? { ...turned(card), frontText: '' } : card
