/*
 * Plays one topic repeatedly to check that a game starts at once with the cards on the device, and
 * that a later game has what the service changed. Memory databases hold three old cards, and a
 * stubbed fetch gives the same reply to each request.
 */
import { expect, it, vi } from 'vitest'
import { Card, CardData, Topic } from '../../../shared/records'
import { writeReply } from '../../../shared/wire/wire'
import { beginAsGuest } from '../../core/session'
import { network } from '../../device/network'
import { connect } from '../../remote'
import { openMemoryDatabases } from '../../storage/memory'
import { useDatabases } from '../sync/databases'
import { loadGameCards } from './cards'
import { loadTopics } from './topics'

it('corrected questions reach a device that has the old ones, and removed ones go', async () => {
  const card = (id: string, frontText: string, more: Partial<Card> = {}) =>
    Card.create({ id, parentId: '7', frontText, backText: 'yes', lastUpdate: 5, ...more })
  const databases = await openMemoryDatabases()
  const { content } = databases
  useDatabases(databases)
  await content.write(
    content.store(Topic).saving([Topic.create({ id: '7', childIds: ['7'], totalCardNum: 3 })]),
    content
      .store(CardData)
      .saving([CardData.create({ id: '7', parentId: '7', cardIds: ['1', '2', '3'] })]),
    content.store(Card).saving(['1', '2', '3'].map(id => card(id, 'old'))),
  )
  beginAsGuest('guest')
  // Time 9 differs from the stored 5, so card 1 is replaced. Card 2 isn't published any more and
  // goes, which lowers the count to 3 - 1 = 2. Card 3 isn't in the reply and stays old.
  const answered = [
    card('1', 'new', { lastUpdate: 9 }),
    card('2', '', { status: -1, lastUpdate: 9 }),
  ]
  const reply = writeReply('getSpecificCardsById', new Map(answered.map(one => [one.id!, one])))
  // A response body can be read only once, so each request needs a new `Response`.
  connect({ base: '/', fetch: async () => new Response(reply) })
  vi.spyOn(network, 'isOnline', 'get').mockReturnValue(true)

  const play = async () => {
    const [topic] = await loadTopics(['7'])
    const cards = await loadGameCards({ mode: 'practice', source: 'TOPIC', topics: [topic!] }, 0)
    return { count: topic!.totalCardNum, texts: cards.map(({ frontText }) => frontText).sort() }
  }
  expect(await play()).toEqual({ count: 3, texts: ['old', 'old', 'old'] })
  // Further replies name card 2 again, but its list has already lost it, so the count stays at 2.
  await vi.waitFor(async () => expect(await play()).toEqual({ count: 2, texts: ['new', 'old'] }))
})
