/*
 * Compares writing 10,000 cards as a `getCards` reply and reading them back with the same round
 * trip through JSON, which is the yardstick.
 */
import { readReply, writeReply } from '../shared/wire/wire'
import { type Bench, compare } from './bench'
import { makeCards } from './cards'

export const wire: Bench = async () => {
  const cards = makeCards(10_000)
  const measured = await compare(
    () => JSON.parse(JSON.stringify(cards)),
    () => readReply('getCards', writeReply('getCards', cards)),
    25,
  )
  return [{ name: 'writing and reading 10,000 cards in the wire format', ...measured, aim: 2.5 }]
}
