import { shuffled } from '../../../shared/basics/random'
import { studyQuestion } from '../../../shared/questions/kinds/flip'
import { ownerOf, type Question } from '../../../shared/questions/kinds/kinds'
import { cardsOf } from '../../../shared/questions/parts/question'
import type { Topic } from '../../../shared/records'
import { text } from '../../../shared/texts'
import { preferences } from '../../device/preferences'
import { fill } from '../../widgets/tell'

const preference = 'newCardsFirst'

/** The setting for whether new cards are shown before they are asked. */
export const newCardsFirst = {
  get: async () => (await preferences.get(preference)) === 'true',
  set: (isOn: boolean) => preferences.set(preference, String(isOn)),
}

/**
 * Shows the new cards of a game, if there are any. Returns whether the game should start; nothing if
 * another screen opens instead.
 */
export async function showNewCards(
  questions: readonly Question[],
  signal: AbortSignal,
  topic?: Topic,
): Promise<boolean | undefined> {
  if (!(await newCardsFirst.get())) return true
  const unknown = questions.flatMap(cardsOf).filter(card => !card.progress && !ownerOf(card))
  const cards = shuffled([...new Set(unknown)]).map(studyQuestion)
  if (!cards.length) return true
  const { NewCards } = await import('./new-cards-page')
  if (signal.aborted) return undefined
  const heading = cards[0]!.card.topicName || text('study')
  return fill(new NewCards(), { heading, cards, topic }).show()
}
