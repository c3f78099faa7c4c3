/*
 * Checks which questions prepareGame and prepareShared make of a game's options, settings and
 * cards. The card loaders are replaced by spies, so a test decides by its mocked list what can be
 * asked, while ordering, filtering and question making run for real. A seeded random keeps most
 * games repeatable. The tests on writing tasks also need an open in-memory database and a guest,
 * because the order of such tasks depends on what was stored in earlier rounds.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { mediaAddress } from '../../../shared/basics/media'
import { newUserSetting } from '../../../shared/learning/settings'
import { cardsOf } from '../../../shared/questions/parts/question'
import { Topic } from '../../../shared/records'
import { GameType, TopicType } from '../../../shared/records/codes'
import type { GameOptions } from '../../core/places'
import { beginAsGuest } from '../../core/session'
import * as cardSource from '../../data/content/cards'
import { mediaName } from '../../data/media/files'
import { keepDraft } from '../../data/people/unsent'
import { leaveTask, noteTask } from '../../data/study/done-tasks'
import { useDatabases } from '../../data/sync/databases'
import { mediaFiles } from '../../device/media-files'
import { network } from '../../device/network'
import { openMemoryDatabases } from '../../storage/memory'
import { card, seeded } from '../testing/fixtures'
import { prepareGame, prepareShared } from './prepare'

const passage = card(50, { hasChild: 1, childCards: [card(51)] })
/**
 * Odd ids get box 1 and even ones no progress, so beside the passage there are six new cards and
 * six answered ones.
 */
const cards = [
  passage,
  ...Array.from({ length: 12 }, (_, index) => card(index, {}, index % 2 || undefined)),
]

beforeEach(() => {
  vi.spyOn(cardSource, 'loadGameCards').mockResolvedValue(cards.slice(1))
  vi.spyOn(cardSource, 'loadLenders').mockResolvedValue(new Map([['10', cards]]))
})

// Tests replace the default list, and one also takes the network offline. Without the restore,
// that would leak into the next test.
afterEach(() => vi.restoreAllMocks())

const prepare = (mode: 'practice' | 'study', numberQuestion: number) =>
  prepareGame(
    { mode, source: 'TOPIC' },
    { ...newUserSetting('u', false), numberQuestion, gameTypes: [3] },
    seeded(),
  )

test('a practice has as many questions as the learner wants, new ones first', async () => {
  const questions = await prepare('practice', 5)
  expect(questions.map(question => question.kind)).toEqual(Array(5).fill('choice'))
  expect(questions.every(question => !question.card.progress)).toBe(true)
  // A count of 0 is no wish, so questionCount falls back to 10. With 25 wanted, the game ends at
  // the 12 cards there are and repeats none.
  expect(await prepare('practice', 0)).toHaveLength(10)
  const all = (await prepare('practice', 25)).map(question => question.card.id)
  expect(new Set(all).size).toBe(12)
})

test('a game whose settings were changed asks nothing twice, and is filled up with other cards', async () => {
  // Cards 3 to 11 are in the spare ones as well as in the loaded ones. prepareGame drops these, so
  // the 12 loaded cards can only be filled up to 15 from cards 20 to 28.
  const spare = [...cards.slice(4), ...Array.from({ length: 9 }, (_, id) => card(id + 20))]
  const setting = { ...newUserSetting('u', false), numberQuestion: 15, gameTypes: [3] }
  const game: GameOptions = { mode: 'practice', source: 'TOPIC', topics: [Topic.create()], spare }
  const asked = (await prepareGame(game, setting, seeded())).map(question => question.card.id)
  expect(new Set(asked).size).toBe(15)
})

test('a passage is a practice of its own, and one card among others to study', async () => {
  vi.spyOn(cardSource, 'loadGameCards').mockResolvedValue(cards)
  // The array must match in length too: withTasks cuts the game down to the passage alone,
  // although five questions were wanted. Studying doesn't go through withTasks.
  expect(await prepare('practice', 5)).toMatchObject([{ kind: 'passage' }])
  const questions = await prepare('study', 5)
  expect(questions[0]).toMatchObject({ kind: 'flip', card: { id: '50' } })
})

test.each(['CALENDAR', 'STATISTICS'] as const)(
  'a list from the %s is one game, with its passages at the end',
  async source => {
    vi.spyOn(cardSource, 'loadGameCards').mockResolvedValue(cards.slice(0, 6))
    const prepare = (most?: number) =>
      prepareGame(
        { mode: 'practice', source, cardIds: new Map(), most },
        newUserSetting('u', false),
        seeded(),
      )
    // The source and a defined cardIds, even an empty map, make this a chosen list, so all six
    // cards are wanted whatever the settings say. Only `most` lowers that number.
    const questions = await prepare()
    expect(questions).toHaveLength(6)
    expect(questions.at(-1)).toMatchObject({ kind: 'passage' })
    expect(await prepare(5)).toHaveLength(5)
  },
)

test('who goes on with a topic after a review gets a practice like any other', async () => {
  vi.spyOn(cardSource, 'loadGameCards').mockResolvedValue(cards)
  const topics = [Topic.create({ id: '1' })]
  const gameTypes = [GameType.choice]
  const setting = { ...newUserSetting('u', false), numberQuestion: 5, gameTypes }
  for (const source of ['CALENDAR', 'STATISTICS'] as const) {
    const ask = (game: Partial<GameOptions>) =>
      prepareGame({ mode: 'practice', source, topics, ...game }, setting, seeded())
    // Given cards are the same review again, so all 13 are asked in spite of the 5 in the
    // settings.
    expect(await ask({ cards })).toHaveLength(cards.length)
    // Another number of questions, and a bucket of the topic.
    for (const game of [{}, { cardIds: new Map() }]) {
      // The list without the passage serves just the first call and gives five questions. The
      // second call gets the full list again, where the passage takes over the game.
      vi.spyOn(cardSource, 'loadGameCards').mockResolvedValueOnce(cards.slice(1))
      expect(await ask(game)).toHaveLength(5)
      expect(await ask(game)).toMatchObject([{ kind: 'passage' }])
    }
  }
})

test('a bucket of a topic can be matched, and a review as far as its cards are from one list', async () => {
  const setting = { ...newUserSetting('u', false), gameTypes: [GameType.matching] }
  const ask = async (topics?: Topic[]) => {
    const game = { mode: 'practice', source: 'SELECTED_CARDS', cardIds: new Map(), topics } as const
    const questions = await prepareGame(game, setting, seeded())
    return questions.map(question => (question.kind === 'matching' ? cardsOf(question).length : 0))
  }
  const lists = ['1', '1', '2', '2', '3'].map((parentId, id) => card(id, { parentId }))
  vi.spyOn(cardSource, 'loadGameCards').mockResolvedValue(lists)
  // With a topic, isMixed compares the cards with it, and even the lone card of list 3 is matched.
  // Without one, cardIds alone makes the game mixed: lists 1 and 2 give a pair each, and the lone
  // card becomes another kind of question, counted as 0.
  expect(await ask([Topic.create({ id: '1' })])).toEqual([2, 2, 2])
  expect((await ask()).sort()).toEqual([0, 2, 2])
})

test('reviews that come with new questions are only matched with cards of their own list', async () => {
  const setting = { ...newUserSetting('u', false), gameTypes: [GameType.matching] }
  const own = [1, 2, 3, 4].map(id => card(id))
  const others = [5, 6, 7].map(id => card(id, { parentId: '20', topicId: '2' }))
  vi.spyOn(cardSource, 'loadGameCards').mockResolvedValue([...own, ...others])
  const topics = [Topic.create({ id: '1' })]
  // Topic 2 isn't among the played topics, which makes the game mixed. Several seeds are tried,
  // since a single shuffle could keep the lists apart by luck.
  for (const seed of [1, 2, 3, 4]) {
    const game = { mode: 'practice', source: 'TOPIC', topics, cards: own } as const
    for (const question of await prepareGame(game, setting, seeded(seed))) {
      expect(new Set(cardsOf(question).map(({ parentId }) => parentId)).size).toBe(1)
    }
  }
})

test('the text to write that was written longest ago comes first, though nobody judges them', async () => {
  useDatabases(await openMemoryDatabases())
  beginAsGuest('guest')
  const tasks = [1, 2, 3].map(id => card(id, { type: TopicType.writing }))
  vi.spyOn(cardSource, 'loadGameCards').mockResolvedValue(tasks)
  const begun: unknown[] = []
  for (let start = 0; start < 6; start++) {
    // No random is passed, so the order must hold for any shuffle. tasksInOrder ranks a task that
    // was never done at -1 and the others by their place in the done list, so three rounds use up
    // the tasks and the next three repeat them in the same order.
    const [question] = await prepareGame(
      { mode: 'practice', source: 'TOPIC' },
      newUserSetting('u', false),
    )
    await noteTask(question!.card)
    begun.push(question!.card.id)
  }
  expect(new Set(begun.slice(0, 3)).size).toBe(3)
  expect(begun.slice(3)).toEqual(begun.slice(0, 3))
})

test('a text to write that was left half written comes first, until the learner goes on', async () => {
  useDatabases(await openMemoryDatabases())
  beginAsGuest('guest')
  const tasks = Array.from({ length: 20 }, (_, id) => card(id, { type: TopicType.writing }))
  vi.spyOn(cardSource, 'loadGameCards').mockResolvedValue(tasks)
  const nextTask = async () => {
    const [question] = await prepareGame(
      { mode: 'practice', source: 'TOPIC' },
      newUserSetting('u', false),
      seeded(),
    )
    return question!.card
  }
  const first = await nextTask()
  await leaveTask(first)
  const second = await nextTask()
  // The same seed would bring up the same task again, so leaving it without a draft must have
  // moved it back.
  expect(second.id, 'nothing was written').not.toBe(first.id)

  const third = tasks.find(({ id }) => id !== first.id && id !== second.id)!
  // The draft belongs to the learner who began the session above, so both ids must agree. A begun
  // text that isn't in the done list ranks at -2, ahead of the untouched ones at -1.
  await keepDraft('guest', third.id!, 'Dear Tom,')
  await leaveTask(third)
  expect((await nextTask()).id).toBe(third.id)
  await noteTask(third)
  expect((await nextTask()).id).not.toBe(third.id)
})

test('without a network nothing is asked whose recording is not on the device', async () => {
  vi.spyOn(network, 'isOnline', 'get').mockReturnValue(false)
  const address = mediaAddress('intervals/here.mp3')
  vi.spyOn(mediaFiles, 'areHere', 'get').mockReturnValue(true)
  vi.spyOn(mediaFiles, 'find').mockImplementation(async name =>
    name === mediaName(address) ? 'blob:here' : undefined,
  )
  vi.spyOn(cardSource, 'loadGameCards').mockResolvedValue([
    card(1, { frontSound: 'intervals/far.mp3' }),
    card(2, { frontSound: 'intervals/here.mp3' }),
    card(3),
  ])
  const questions = await prepare('practice', 5)
  // Card 1 drops out because its file isn't found, while card 3 has no recording to wait for. The
  // ids are sorted because the game shuffles them.
  expect(questions.map(question => question.card.id).sort()).toEqual(['2', '3'])
})

test('studying goes on with the cards that were not studied yet, then with the first ones', async () => {
  const chosen = new Map([[2, Array.from({ length: 12 }, (_, id) => String(id))]])
  vi.spyOn(cardSource, 'loadGameCards').mockImplementation(async ({ cardIds }) =>
    cards.filter(({ id }) => cardIds?.get(2)?.includes(id!)),
  )
  const studied: string[] = []
  // Five cards are studied in each game. The third finds only two new ones left of the 12 and adds
  // the three studied longest ago, which are the first three of the first game.
  for (let game = 0; game < 3; game++) {
    const questions = await prepareGame(
      { mode: 'study', source: 'SELECTED_CARDS', cardIds: chosen, studied },
      { ...newUserSetting('u', false), numberQuestion: 5 },
      seeded(),
    )
    studied.push(...questions.map(({ card }) => card.id!))
  }
  expect(new Set(studied.slice(0, 12)).size).toBe(12)
  expect(studied.slice(12)).toEqual(studied.slice(0, 3))
})

// Each pair makes two tiles, so three cards give 6 and two give 4. With fewer than two pairs,
// prepareShared falls back to the first linked card, so the passage must come first in its row to
// be the one shown.
test.each([
  ['matching', 6, [0, 1, 2], { kind: 'matching', gameType: 6, tiles: { length: 6 } }],
  ['memory', 16, [0, 1], { kind: 'matching', gameType: 16, tiles: { length: 4 } }],
  ['a single card in place of a grid', 6, [1], { kind: 'choice' }],
  ['a passage, which is no pair', 16, [50, 2], { kind: 'passage' }],
])('a link opens %s', async (_, gameType, ids, expected) => {
  const linked = ids.map(id => cards.find(card => card.id === String(id))!)
  vi.spyOn(cardSource, 'loadGameCards').mockResolvedValue(linked)
  expect(await prepareShared(new Map(), gameType)).toMatchObject(expected)
})
