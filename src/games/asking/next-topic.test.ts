/*
 * Checks which topic comes next, how a game is filled from several steps, how topics are found by
 * words and how a folder's standing adds up. The tests build small topic trees by hand, while the
 * card loaders are replaced before each test. There a topic's name decides whether it has new or
 * playable cards, and its progress record tells how far and how lately it was practised.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { standingIn } from '../../../shared/learning/topics'
import { Topic, TopicProgress } from '../../../shared/records'
import * as cardSource from '../../data/content/cards'
import { useDatabases } from '../../data/sync/databases'
import { openMemoryDatabases } from '../../storage/memory'
import { card } from '../testing/fixtures'
import { findTopics } from './find-topics'
import { gameOf } from './next-game'
import { nextTopic, pathOf } from './next-topic'

/**
 * Counts on through the whole run and is never reset, so no two topics or folders share an id.
 */
let ids = 0
const folder = (name: string, ...childTopics: Topic[]) =>
  Topic.create({ id: String(++ids), name, childTopics })

/**
 * Without `percent` there is no progress record at all, which is how a topic counts as new; 0
 * would still create a record.
 */
function topic(name: string, percent?: number, lastUpdate = 0) {
  const totalCardNum = 100
  const progress =
    percent === undefined
      ? undefined
      : TopicProgress.create({
          progress: percent,
          passed: percent === 100 ? 1 : 0,
          lastChildCardNum: totalCardNum,
          lastUpdate,
        })
  return Topic.create({ id: String(++ids), name, totalCardNum, progress })
}

const text = () => Topic.copy(topic('Text'), { questionPracticeNum: 0 })

beforeAll(async () => useDatabases(await openMemoryDatabases()))

/** The learner has answered all cards of the topics whose names begin with "Seen". */
beforeEach(() => {
  // Only whether the list is empty matters here: the id is the same for each topic, and the cards
  // come from the other mock.
  vi.spyOn(cardSource, 'loadNewCardIds').mockImplementation(
    async topics =>
      new Map(topics.map(({ id, name }) => [id!, name.startsWith('Seen') ? [] : ['7']])),
  )
  vi.spyOn(cardSource, 'loadCardsOf').mockImplementation(async ({ name }) =>
    name === 'Drafts' ? [card(1, { backText: '' })] : [card(1)],
  )
})
afterEach(() => vi.restoreAllMocks())

// In the second case the visit at 9 wins over those at 5 and 7, whatever the order or progress. A
// topic at 67 percent is passed over too once it has no new cards.
test.each([
  ['the first one, for who is new', [topic('Nouns'), topic('Verbs')], 'Nouns'],
  [
    'the latest visit',
    [topic('Nouns', 20, 5), topic('Verbs', 10, 9), topic('Tenses', 90, 7)],
    'Verbs',
  ],
  ['a new one, once the visited are passed', [topic('Nouns', 100, 9), topic('Verbs')], 'Verbs'],
  ['a new one, once all of the visited was seen', [topic('Seen', 67, 9), topic('Verbs')], 'Verbs'],
  ['what can be practised', [text(), topic('Drafts'), topic('Nouns')], 'Nouns'],
  ['nothing, when all is learnt', [topic('Nouns', 100, 9)], undefined],
])('goes on with %s', async (_, topics, expected) => {
  const words = folder('Words', ...topics)
  const root = folder('Root', folder('English', words))
  const next = await nextTopic(root, root.childTopics)
  expect(next?.topic.name).toBe(expected)
  if (!next) return
  expect(pathOf(next)).toBe('English › Words')
  expect(next.parent).toBe(words)
})

test('a game that other tabs fill up asks each question once, also if their next step is the same', async () => {
  const nouns = topic('Nouns')
  const next = { topic: nouns, folders: [], parent: nouns, cards: [card(1)] }
  // The lists are 2, 3 and 3, 2. After the own card 1 that makes 1, 2, 3, 3, 2, of which the first
  // of each id stays.
  const others = [2, 3].map(id => ({ ...next, cards: [card(id), card(5 - id)] }))
  const today = { due: 0, dueInPassages: 0, practised: 0, reviewed: 0 }
  const standing = { ...today, isDone: false, isTimeForPassage: false }
  const { cards = [], spare = [] } = (await gameOf(nouns, standing, next, others))!
  // Both lists are joined because the question count in the settings decides where the game ends
  // and the spare cards begin.
  expect([...cards, ...spare].map(({ id }) => id)).toEqual(['1', '2', '3'])
})

test('the parts of a subject are learnt evenly', async () => {
  const capitals = folder('Capitals', topic('Capitals of Europe', 20, 5), topic('Capitals of Asia'))
  const borders = folder('Borders', topic('Borders in Europe'))
  const root = folder('Root', folder('Geography', capitals, borders))
  const next = await nextTopic(root, root.childTopics)
  expect(next?.topic.name).toBe('Borders in Europe')
})

test('finds topics by words of their names and folders, typed with or without accents', () => {
  const topics = [folder('Đời sống', topic('Gia đình'), topic('Nhà cửa')), topic('Métiers')]
  const search = (words: string) => findTopics(topics, words).map(found => found.topic.name)
  expect(search('gia dinh')).toEqual(['Gia đình'])
  // Each word may match the topic or its folder, here one of each; case and extra spaces don't
  // count.
  expect(search(' đoi  NHA ')).toEqual(['Nhà cửa'])
  expect(search('metiers')).toEqual(['Métiers'])
  expect(search('gia metiers')).toEqual([])
})

test('a folder stands where its topics stand together, and is done only with the last of them', () => {
  const standing = (...percents: number[]) =>
    standingIn(folder('All', ...percents.map(percent => topic('One', percent))))
  expect(standing(50, 0)).toEqual({ levels: 20, reached: 5, percent: 25 })
  // The mean is 99.5, so rounding up would show the folder as done too early.
  expect(standing(100, 99).percent).toBe(99)
  expect(standing(100, 100)).toEqual({ levels: 20, reached: 20, percent: 100 })
  // A topic with nothing to practise is left out; counted as 0, it would halve the result.
  expect(standingIn(folder('All', topic('One', 100), text())).percent).toBe(100)
  expect(standingIn(folder('Empty'))).toEqual({ levels: 0, reached: 0, percent: 0 })
})
