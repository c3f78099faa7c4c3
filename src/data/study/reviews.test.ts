/*
 * Checks which due cards a review hands out, and when the reviews of missing cards are suspended.
 * Before each test, fresh in-memory databases get a content card '5' and a card '6' of the
 * learner's own; other ids are missing unless a test supplies them. `ask` is mocked, so a test can
 * decide what the service says. Progress saved with `makeDue` then goes through `cardsToReview` or
 * `followContent`.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { Day } from '../../../shared/basics/day'
import { newCardProgress } from '../../../shared/learning/review'
import { Card, CardProgress } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { mostIds } from '../../../shared/wire/limits'
import { beginAsGuest } from '../../core/session'
import { network } from '../../device/network'
import { ask } from '../../remote'
import { StorageError } from '../../storage/connection'
import { openMemoryDatabases } from '../../storage/memory'
import { loadGameCards } from '../content/cards'
import { learner } from '../learner/learner'
import { databases, useDatabases } from '../sync/databases'
import { cardsToReview, followContent } from './reviews'

// Vitest lifts this call above the imports, so `./reviews` gets the mocked `ask` as well.
vi.mock('../../remote')

const today = Day.start(Date.now())

async function makeDue(database: number, ...ids: Id[]) {
  const { owner, progress } = learner()
  await progress.save(
    ...ids.map(id =>
      CardProgress.copy(newCardProgress(Card.create({ id }), owner.userId, owner.appId), {
        dataType: database,
        reviewDate: today,
        lastUpdate: 1,
      }),
    ),
  )
}

const dueCount = async () => (await learner().due.count(Day.add(today, 1))).get(today)

beforeEach(async () => {
  useDatabases(await openMemoryDatabases())
  beginAsGuest('guest')
  // Offline, `goneAmong` returns nothing and `followContent` skips its requests, so no newly
  // missing card would be suspended.
  vi.spyOn(network, 'isOnline', 'get').mockReturnValue(true)
  await databases()
    .content.store(Card)
    .save([Card.create({ id: '5', parentId: '4', frontText: 'a' })])
  await databases()
    .learner.store(Card)
    .save([Card.create({ id: '6', frontText: 'b' })])
})

test('cards of several databases come together, and those that were deleted are due no longer', async () => {
  // An id without an entry has no published status, so `goneAmong` takes it for deleted.
  vi.mocked(ask).mockResolvedValue({ result: new Map() } as never)
  await makeDue(2, '5', '8')
  await makeDue(3, '6', '9')
  expect(await cardsToReview(today, 10)).toEqual(
    new Map([
      [2, ['5']],
      [3, ['6']],
    ]),
  )
  expect(await dueCount()).toBe(2)
})

test('questions that the content no longer has are never announced', async () => {
  const found = Card.create({ id: '7', frontText: 'c' })
  // '7' isn't stored here but the service has it, so `loadCards` finds it; just '8' is left for
  // `goneAmong`.
  vi.mocked(ask).mockResolvedValue({ result: new Map([['7', found]]) } as never)
  await makeDue(2, '5', '7', '8')
  expect(await dueCount()).toBe(3)
  await followContent()
  expect(await dueCount()).toBe(2)
  expect(await cardsToReview(today, 10)).toEqual(new Map([[2, ['5', '7']]]))
})

test('questions that come back to the content are due again, and count as practised on no day', async () => {
  vi.mocked(ask).mockResolvedValue({ result: new Map() } as never)
  await makeDue(2, '5', '8')
  const { progress } = learner()
  const answered = [...(await progress.ofCards(['5', '8'])).values()]
  await progress.save(...answered.map(one => ({ ...one, history: [1], lastUpdate: 2 })))
  await followContent()
  expect(await dueCount()).toBe(1)
  expect(await learner().days.studied(today)).toEqual(new Map())

  await databases()
    .content.store(Card)
    .save([Card.create({ id: '8' })])
  // With '8' stored, nothing is missing. The new list is empty where the old one had one id, so
  // the empty list replaces it.
  await followContent()
  expect(await dueCount()).toBe(2)
})

test('so many cards were deleted that the service is asked several times', async () => {
  vi.mocked(ask).mockImplementation(async (_, asked) => {
    if ((asked as { ids: Id[] }).ids.length > mostIds) throw new Error('too many')
    return { result: new Map() } as never
  })
  // One id more than a request may hold: `inParts` makes a part of `mostIds` and a part of one.
  await makeDue(2, '5', ...Array.from({ length: mostIds + 1 }, (_, id) => String(100 + id)))
  await followContent()
  expect(await dueCount()).toBe(1)
})

test('a card that the service could not be asked about stays due', async () => {
  vi.mocked(ask).mockRejectedValue(new Error('no answer'))
  vi.spyOn(console, 'warn').mockReturnValue()
  await makeDue(2, '8')
  expect(await cardsToReview(today, 10)).toEqual(new Map())
  expect(await dueCount()).toBe(1)
})

test('a review does not wait for a card that a stalled connection does not bring', async () => {
  // This promise never settles, so `within` gives up on `forget` after `timeoutMs`. '5' was put
  // into the result before that wait.
  vi.mocked(ask).mockReturnValue(new Promise(() => {}))
  await makeDue(2, '5', '8')
  expect(await cardsToReview(today, 10)).toEqual(new Map([[2, ['5']]]))
})

test.each(['content', 'full'] as const)(
  'reviews go on without words that are not here (%s), also where a topic is gone',
  async problem => {
    const missing = new StorageError(problem, 'no vocabulary')
    vi.spyOn(databases().vocabulary, 'read').mockRejectedValue(missing)
    await makeDue(2, '5')
    // No store here has '300'. `findCards` adds a database just when it has cards to ask, so 1 is
    // absent.
    await makeDue(1, '300')
    const cardIds = await cardsToReview(today, 10)
    expect(cardIds).toEqual(new Map([[2, ['5']]]))
    const game = { mode: 'practice', source: 'CALENDAR', cardIds } as const
    expect(await loadGameCards(game, 0)).toMatchObject([{ id: '5' }])
  },
)
