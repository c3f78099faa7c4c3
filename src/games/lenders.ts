import { practice } from '../data/study/practice'
import type { Card } from '../model/records'
import { borrowsAnswers } from './choice/choice'
import type { Deck } from './engine/kind'

/** Loads other cards whose answers can be used as wrong choices, for cards that have none. */
export async function findLenders(cards: readonly Card[]): Promise<Deck['lenders']> {
  const lenders = await practice.loadLenders(cards.filter(borrowsAnswers))
  return ({ parentId }) => lenders.get(parentId!) ?? []
}
