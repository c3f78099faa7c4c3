import type { GameOptions } from '../core/places'
import { practice } from '../data/practice'
import { masteryLevel } from '../model/cards'
import { type Random, shuffled } from '../model/random'
import type { UserSetting } from '../model/records'
import {
  borrowsAnswers,
  isComplete,
  isPlayable,
  practiceQuestion,
  type Question,
  studyQuestion,
} from './engine/questions'
import { orderForGame } from './engine/select'

/** So many times more cards than questions are looked through, so that the boxes have a choice. */
const choiceOfCards = 3

/** Learners choose one of these. */
export const questionCounts = [5, 10, 15, 20, 25]

export const questionCount = ({ numberQuestion }: UserSetting) =>
  numberQuestion > 0 ? numberQuestion : 10

/** Loads the cards of a game and makes its questions, none when there is nothing to ask. */
export async function prepareGame(
  game: GameOptions,
  settings: UserSetting,
  random?: Random,
): Promise<Question[]> {
  const count = questionCount(settings)
  const isStudy = game.mode === 'study'
  const loaded = await practice.loadCards(game, count * choiceOfCards)
  const usable = loaded.filter(isStudy ? isComplete : isPlayable)
  const shown = isStudy ? usable : shuffled(usable, random)
  const cards = orderForGame(shown, settings.studyOrder === 1, random).slice(0, count)
  if (isStudy) return cards.map(studyQuestion)

  const lenders = await practice.loadLenders(cards.filter(borrowsAnswers))
  return cards.map(card =>
    practiceQuestion(card, lenders.get(card.parentId!) ?? [], masteryLevel(card), random),
  )
}
