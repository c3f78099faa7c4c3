/*
 * Turns the cards of a challenge into quizzes that can be sent to all players. Cards are loaded,
 * filtered and ordered first, then words are turned round to be asked by picture, and finally each
 * card is tried in order until enough quizzes exist.
 */
import { shuffled } from '../../../shared/basics/random'
import type { Quiz } from '../../../shared/learning/challenges'
import { asksWrongFirst } from '../../../shared/learning/settings'
import { choice } from '../../../shared/questions/kinds/choice'
import { turned } from '../../../shared/questions/parts/listening'
import { isPlayable } from '../../../shared/questions/parts/playable'
import type { Deck } from '../../../shared/questions/parts/question'
import { isWord } from '../../../shared/questions/parts/sides'
import { writeQuiz } from '../../../shared/questions/quizzes'
import type { Card } from '../../../shared/records'
import { GameType } from '../../../shared/records/codes'
import type { CardIds } from '../../core/places'
import { settings } from '../../core/settings'
import { loadGameCards } from '../../data/content/cards'
import { type Asking, askCard } from '../asking/ask'
import { findLenders } from '../asking/lenders'
import { interleaveTopics, orderForGame } from '../asking/select'

/** Makes the questions of a challenge, in the format that all players receive. */
export async function drawQuizzes(cardIds: CardIds, count: number): Promise<Quiz[]> {
  const loaded = await loadGameCards({ mode: 'practice', source: 'CHALLENGE', cardIds }, 0)
  // Turning a word moves its back image to the front and empties the front text, so a word without
  // that image would have nothing to show.
  const fair = loaded.filter(card => isPlayable(card) && (!isWord(card) || card.backImage))
  const drawn = interleaveTopics(orderForGame(shuffled(fair), asksWrongFirst(settings())))
  const lenders = await findLenders(drawn)
  const cards = drawn.map(withoutTranslation)
  const deck: Omit<Deck & Asking, 'waiting'> = {
    cards,
    gameTypes: [GameType.choice],
    percent: 0,
    isMixed: true,
    // Lenders are turned like the asked card, so that wrong choices are in the same language as
    // the right one.
    lenders: card => lenders(card).map(withoutTranslation),
  }
  const quizzes: Quiz[] = []
  for (const [index, card] of cards.entries()) {
    // Only finished quizzes count: with a count of 5 and one card that fails, a sixth card is
    // tried. The result is shorter when the cards run out.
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
