/*
 * Plays through weeks of learning by asking again and again which game the big button would start,
 * answering it and recording the answers. Each recorded game changes what the next `loadToday` and
 * `nextTopic` find, so a day ends when no game is offered any more. The databases, the guest
 * session and the mocked clock are shared by all helpers, so a test has to open its databases and
 * begin the session before it loads topics. Seeded random numbers make mistakes and choices
 * repeatable. The limits that are checked, such as questions per day, hold for these seeds and
 * this content.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { packAll } from '../../../content/build'
import { readFiles, sourceFolder } from '../../../content/files'
import type { GameOptions, Place } from '../../core/places'
import { beginAsGuest } from '../../core/session'
import { settings, useSettings } from '../../core/settings'
import { loadChildTopics, loadRootTopics } from '../../data/content/topics'
import { vocabularyRoot } from '../../data/content/vocabulary'
import { learner } from '../../data/learner/learner'
import { practice } from '../../data/study/practice'
import { useDatabases } from '../../data/sync/databases'
import { useEdition } from '../../data/testing/edition'
import { network } from '../../device/network'
import { preferences } from '../../device/preferences'
import { prepareGame } from '../../games/asking/prepare'
import { loadToday, reviewOf } from '../../games/asking/today'
import { cardsOf, type Verdict } from '../../games/engine/question'
import { kinds, type Question } from '../../games/kinds/kinds'
import { logOf } from '../../games/playing/record'
import {
  answerQuestion,
  beginRound,
  nextQuestion,
  type Round,
  totalPoints,
} from '../../games/playing/round'
import { seeded } from '../../games/testing/fixtures'
import { Day } from '../../model/basics/day'
import { newUuid } from '../../model/basics/uuid'
import { EditionConfig } from '../../model/edition'
import { listening } from '../../model/editions/listening'
import { reviewsPerDay } from '../../model/learning/review-plan'
import { Card, CardData, Topic } from '../../model/records'
import { openMemoryDatabases } from '../../storage/memory'
import { bigStep, findTopics, nextTopic } from './next-topic'

const home: Place = { name: 'home' }
const root = Topic.create({ id: '1', name: 'Practice', database: 2 })

/** The number of cards in each topic of the tab. Two of the topics are in the introduction. */
const sizes = { Rivers: 23, Lakes: 4, Seas: 31, Islands: 12, Deserts: 40, Forests: 10 }
/**
 * The order counts: the first test expects the topics to be met in just this order.
 */
const names = Object.keys(sizes)

/**
 * Fills empty databases with one tab and begins a guest session on them. Returns the number of
 * cards, here 23 + 4 + 31 + 12 + 40 + 10 = 120.
 */
async function openTab() {
  const databases = await openMemoryDatabases()
  const { content } = databases
  const { introductionId } = EditionConfig
  const folder = Topic.create({ id: introductionId, parentId: '1', priority: 0, database: 2 })
  // The introduction has priority 0 and the topics beside it 2 to 5, while the two inside it have
  // 0 and 1, so no siblings share a priority.
  const topics = Object.entries(sizes).map(([name, totalCardNum], index) => {
    const id = String(100 + index)
    const parentId = index < 2 ? introductionId : '1'
    return Topic.create({ id, parentId, name, priority: index, totalCardNum, childrentIds: [id] })
  })
  const cards = topics.flatMap(({ id, totalCardNum }) =>
    Array.from({ length: totalCardNum }, (_, index) => {
      // The padding gives all ids the same length, so that their order as text is also their order
      // by number: card 7 of topic 100 becomes 100007.
      const name = `${id}${String(index).padStart(3, '0')}`
      const texts = { frontText: `question ${name}`, backText: `answer ${name}` }
      return Card.create({ id: name, parentId: id, ...texts })
    }),
  )
  // A list has the same id as its topic, which is also the only entry in the topic's
  // `childrentIds`.
  const lists = topics.map(({ id }) => {
    const own = cards.filter(({ parentId }) => parentId === id)
    return CardData.create({ id, parentId: id, cardIds: own.map(card => card.id!) })
  })
  await content.write(
    content.store(Topic).saving([root, folder, ...topics]),
    content.store(Card).saving(cards),
    content.store(CardData).saving(lists),
  )
  useDatabases(databases)
  beginAsGuest('guest')
  return cards.length
}

// Only `Date` is replaced, so real timers still run and asynchronous work can finish. Months count
// from 0, which makes this the 9th of March, 18:00 local time.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 9, 18) })
  // Being offline keeps out questions that need a network, which the second test relies on when it
  // counts subjects.
  vi.spyOn(network, 'isOnline', 'get').mockReturnValue(false)
  vi.spyOn(preferences, 'get').mockResolvedValue('')
  vi.spyOn(preferences, 'set').mockResolvedValue()
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/** The game that the big button starts, if there is a button. */
async function bigGame(tab: Topic): Promise<GameOptions | undefined> {
  // Loaded anew for each game, because the game before it has changed the progress.
  const today = await loadToday()
  const next = await nextTopic(tab, await loadChildTopics(tab), today)
  const step = bigStep(today, next)
  if (step === 'review') return reviewOf(Date.now(), home)
  if (step !== 'learn') return undefined
  const { cards, parent, topic } = next!
  // The topic to learn goes into `topics`, and its parent into `topic`. The second test takes a
  // game without `topics` for a review.
  return { mode: 'practice', source: 'TOPIC', topic: parent, topics: [topic], cards }
}

/**
 * Gives every card of a question the same result. A passage also gets one result for each of its
 * parts, marked with `isPart`.
 */
function verdictOn(question: Question, right: boolean): Verdict {
  const resultOf = (card: Card) => ({ card, right, skill: '-100' })
  const parts = question.kind === 'passage' ? question.parts : []
  const partResults = parts.map(({ card }) => ({ ...resultOf(card), isPart: true as const }))
  return { right, results: [...cardsOf(question).map(resultOf), ...partResults] }
}

/** Plays a game to its end. The given number of questions are answered wrong at first. */
async function play(game: GameOptions, mistakes: number, random: () => number) {
  const questions = await prepareGame(game, settings(), random)
  let round: Round | undefined = beginRound(questions)
  let last = round
  while (round) {
    // Every answer takes five seconds, so the times of the answers differ and increase.
    vi.setSystemTime(Date.now() + 5000)
    const mark = round.marks[round.index]!
    // A question that was answered before is now answered right, so mistakes don't repeat without
    // end. With one mistake, the question at index 0 is wrong at first and right when it returns.
    const right = mark.first !== undefined || round.index >= mistakes
    last = answerQuestion(round, verdictOn(mark.question, right), undefined, Date.now())
    // After the last question there is no next round, so `last` keeps the final one with all
    // answers for the record.
    round = nextQuestion(last)
  }
  const { changes } = await practice.record(logOf(newUuid(), game, last.answers))
  expect(changes.points).toBe(totalPoints(last.marks))
  return questions
}

test('a month of tapping the big button reviews all that is due, and leads through every topic', async () => {
  const random = seeded(7)
  const cardCount = await openTab()
  // Maps each card to its topic. A map keeps the order in which keys were first added, which at
  // the end shows the order of the topics.
  const met = new Map<string, string>()

  for (let day = 0; day < 31; day++) {
    const morning = Day.add(new Date(2026, 2, 9).getTime(), day)
    vi.setSystemTime(morning + 18 * 3_600_000)
    const seenToday = new Set<string>()

    for (let games = 0; ; games++) {
      // Stops a button that never runs out of games. At most 14 games fit into a day, since a
      // fifteenth would lead to another pass with `games` at 15.
      expect(games, `games on day ${day}`).toBeLessThan(15)
      // Counted directly from the progress records, as an independent check of what `loadToday`
      // reports. It is taken before the game, whose record may move the review dates.
      const dueNow = new Set(
        (await learner().progress.load())
          .filter(({ reviewDate }) => reviewDate <= morning)
          .map(({ cardId }) => cardId),
      )
      const today = await loadToday()
      expect(today.due).toBe(dueNow.size)
      expect(today.practised).toBe(seenToday.size)

      const game = await bigGame(root)
      if (!game) break
      const questions = await play(game, 1 + Math.floor(random() * 2), random)
      const cards = new Set(questions.flatMap(cardsOf))

      expect(cards.size).toBeGreaterThan(0)
      for (const { id, topicName } of cards) {
        // Due cards come first, and no card is repeated before it is due.
        expect(dueNow.size ? dueNow.has(id) : !met.has(id!), `card ${id} on day ${day}`).toBe(true)
        met.set(id!, met.get(id!) ?? topicName)
        seenToday.add(id!)
      }
    }
    expect(seenToday.size, `questions on day ${day}`).toBeLessThan(80)
  }
  expect(met.size).toBe(cardCount)
  expect([...new Set(met.values())]).toEqual(names)
}, 60_000)

/**
 * Packed once and used by several tests, each of which opens new databases from it.
 */
const content = packAll(readFiles(sourceFolder))

/** The number of answered questions: those of texts, and the cards of all others. */
const countAsked = (questions: readonly Question[]) =>
  questions
    .map(question => (question.kind === 'passage' ? question.parts : cardsOf(question)))
    .reduce((sum, { length }) => sum + length, 0)

test('a month with a holiday leads through every subject, and no day asks for too much', async () => {
  useDatabases(await openMemoryDatabases(content))
  beginAsGuest('guest')
  const [tab] = await loadRootTopics()
  const subjects = await loadChildTopics(tab!)
  const random = seeded(5)
  // Holds the last day on which each subject was learned, since later visits overwrite earlier
  // ones. Because of the holiday, a value below 14 means day 11 at the latest.
  const visits = new Map<string, number>()
  const holiday = [12, 13, 14, 15, 16]

  for (let day = 0; day < 31; day++) {
    if (holiday.includes(day)) continue
    vi.setSystemTime(new Date(2026, 2, 9 + day, 18))
    const { due, waiting } = await loadToday()
    expect(due).toBeLessThanOrEqual(reviewsPerDay)
    // Day 17 is the first after the holiday. More reviews are waiting than a day allows, yet `due`
    // stays within the limit.
    if (day === 17) expect(waiting).toBeGreaterThan(reviewsPerDay)
    let reviewed = 0
    for (let game = await bigGame(tab!); game; game = await bigGame(tab!)) {
      const questions = await play(game, 1 + Math.floor(random() * 2), random)
      const [topic] = game.topics ?? []
      if (!topic) {
        reviewed += countAsked(questions)
        continue
      }
      // The topic is either a subject itself or lies somewhere below one, where it is found by its
      // name.
      const subject = subjects.find(
        ({ id, childrentTopics }) =>
          id === topic.id || findTopics(childrentTopics, topic.name).length,
      )
      visits.set(subject!.name, day)
    }
    // `due` was read before the first game, so the reviews of the whole day have to add up to it.
    expect(reviewed, `reviews on day ${day}`).toBe(due)
    const today = await loadToday()
    expect(today).toMatchObject({ due: 0, isDone: true })
    const tomorrow = Day.add(Date.now(), 1)
    const next = (await learner().days.reviews(tomorrow, tomorrow)).get(tomorrow) ?? 0
    // What is left over moves to tomorrow, up to a full day's portion. If fewer are waiting than
    // `reviewsPerDay`, all of them have to be there.
    expect(next).toBeGreaterThanOrEqual(Math.min(today.waiting, reviewsPerDay))
    // One subject has only recordings, which need a network.
    if (day === 11) expect(visits.size).toBe(subjects.length - 1)
  }
  // The short introductory folder was finished in the first days.
  expect([...visits.values()].filter(day => day < 14)).toHaveLength(1)
}, 60_000)

test('a month of English has only few texts a day, among short questions', async () => {
  useDatabases(await openMemoryDatabases(content))
  beginAsGuest('guest')
  const tab = (await loadRootTopics()).find(({ name }) => name === 'English')!
  const random = seeded(5)
  const read = new Set<string>()
  for (let day = 0; day < 31; day++) {
    vi.setSystemTime(new Date(2026, 2, 9 + day, 18))
    const { due } = await loadToday()
    expect(due).toBeLessThanOrEqual(reviewsPerDay)
    const games: Question[][] = []
    for (let game = await bigGame(tab); game; game = await bigGame(tab)) {
      games.push(await play(game, 1, random))
    }
    const asked = games.flat()
    const texts = asked.filter(({ kind }) => kind === 'passage')
    for (const { card } of texts) read.add(card.id!)
    expect(texts.length, `texts on day ${day}`).toBeLessThan(5)
    // Each passage adds one card to the list, the text itself, which is taken off again. Ten short
    // questions and two texts give 12 - 2 = 10.
    const short = asked.flatMap(cardsOf).length - texts.length
    expect(short, `short questions on day ${day}`).toBeGreaterThan(7)
    expect(countAsked(asked), `questions on day ${day}`).toBeLessThan(50)
    // Games that begin with a text are left out, so the minimum of four questions applies to the
    // others only.
    for (const game of games.filter(([first]) => first?.kind !== 'passage')) {
      expect(countAsked(game), `questions of a game on day ${day}`).toBeGreaterThan(3)
    }
  }
  expect(read.size).toBeGreaterThan(8)
}, 60_000)

test('an exam has something new each day, although its texts are reviewed again and again', async () => {
  const restore = useEdition(listening)
  useSettings()
  useDatabases(await openMemoryDatabases(packAll(readFiles(`content/${listening.contentFolder}`))))
  beginAsGuest('guest')
  const [course] = await loadRootTopics()
  const tabs = [...course!.childrentTopics, vocabularyRoot()]
  const random = seeded(5)
  const met = new Set<string>()
  for (let day = 0; day < 20; day++) {
    vi.setSystemTime(new Date(2026, 2, 9 + day, 18))
    let questions = 0
    // Compared with the size after all tabs are played: reviews alone add no new id and would fail
    // the check.
    const before = met.size
    for (const tab of tabs) {
      for (let game = await bigGame(tab); game; game = await bigGame(tab)) {
        const asked = await play(game, 1, random)
        questions += countAsked(asked)
        for (const { id } of asked.flatMap(cardsOf)) met.add(id!)
      }
    }
    expect(met.size, `new questions by day ${day}`).toBeGreaterThan(before)
    expect(questions, `questions on day ${day}`).toBeGreaterThan(8)
    expect(questions, `questions on day ${day}`).toBeLessThan(55)
  }
  restore()
}, 60_000)

test.each([1, 2, 3])(
  'ten games of the big button bring every kind that can be judged',
  async seed => {
    useDatabases(await openMemoryDatabases(content))
    beginAsGuest('guest')
    const [tab] = await loadRootTopics()
    const random = seeded(seed)
    const games: Question[][] = []
    for (let day = 9; games.length < 10; day++) {
      vi.setSystemTime(new Date(2026, 2, day, 18))
      let game = await bigGame(tab!)
      // A day without a game would add nothing to `games`, and the outer loop would go on forever.
      expect(game, `day ${day}`).toBeDefined()
      for (; game && games.length < 10; game = await bigGame(tab!)) {
        games.push(await play(game, 1, random))
      }
    }
    const asked = new Set(games.flat().map(({ kind }) => kind))
    const judged = Object.keys(kinds).filter(kind => !/^(flip|speaking|writing)$/.test(kind))
    // Both sides are sorted, since the set has the kinds in the order in which they happened to
    // come up.
    expect([...asked].sort()).toEqual(judged.sort())
  },
  60_000,
)
