import { practice } from '../../data/study/practice'
import type { Card } from '../../model/records'
import type { Deck } from '../engine/question'
import { borrowsAnswers } from '../kinds/choice/choice'

/** Loads other cards whose answers can be used as wrong choices, for cards that have none. */
export async function findLenders(cards: readonly Card[]): Promise<Deck['lenders']> {
  const lenders = await practice.loadLenders(cards.filter(borrowsAnswers))
  return ({ parentId }) => lenders.get(parentId!) ?? []
}
