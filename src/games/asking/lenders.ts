import { groupBy } from '../../../shared/basics/group'
import { borrowsAnswers } from '../../../shared/questions/kinds/choice'
import type { Deck } from '../../../shared/questions/parts/question'
import type { Card } from '../../../shared/records'
import { loadLenders } from '../../data/content/cards'

/** Loads other cards whose answers can be used as wrong choices, for cards that have none. */
export async function findLenders(cards: readonly Card[]): Promise<Deck['lenders']> {
  const lenders = await loadLenders(cards.filter(borrowsAnswers))
  // The cards of the game lend too. Otherwise their answers would only appear where they are right.
  const ofGame = groupBy(cards, ({ parentId }) => parentId!)
  return ({ parentId = '' }) => {
    const all = [...(ofGame.get(parentId) ?? []), ...(lenders.get(parentId) ?? [])]
    return [...new Map(all.map(card => [card.id, card])).values()]
  }
}
