import { practice } from '../data/study/practice'
import type { Card } from '../model/records'
import { borrowsAnswers } from './choice/choice'
import type { Deck } from './engine/kind'

/** Loads what other cards can lend to those without wrong answers of their own. */
export async function findLenders(cards: readonly Card[]): Promise<Deck['lenders']> {
  const lenders = await practice.loadLenders(cards.filter(borrowsAnswers))
  return ({ parentId }) => lenders.get(parentId!) ?? []
}
