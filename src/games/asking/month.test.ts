import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { readFiles, sourceFolder } from '../../../content/files/files'
import { packAll } from '../../../content/packing/app-files'
import { Day } from '../../../shared/basics/day'
import { newUuid } from '../../../shared/basics/uuid'
import { EditionConfig } from '../../../shared/editions/config'
import { listening } from '../../../shared/editions/listening'
import { newCardProgress } from '../../../shared/learning/review'
import { reviewsPerDay } from '../../../shared/learning/review-plan'
import { kinds, type Question } from '../../../shared/questions/kinds/kinds'
import { cardsOf, type Verdict } from '../../../shared/questions/parts/question'
import { Card, CardData, Topic } from '../../../shared/records'
import type { GameOptions, Place } from '../../core/places'
import { beginAsGuest } from '../../core/session'
import { settings, useSettings } from '../../core/settings'
import { loadChildTopics, loadRootTopics } from '../../data/content/topics'
import { learner } from '../../data/learner/learner'
import { updateReminders } from '../../data/learner/reminders'
import { practice } from '../../data/study/practice'
import { useDatabases } from '../../data/sync/databases'
import { useEdition } from '../../data/testing/edition'
import { network } from '../../device/network'
import { notifications } from '../../device/notifications'
import { preferences } from '../../device/preferences'
import { connect, connection } from '../../remote/connection'
import { openMemoryDatabases } from '../../storage/memory'
import { logOf } from '../playing/record'
import { answerQuestion, beginRound, nextQuestion, type Round, totalPoints } from '../playing/round'
import { seeded } from '../testing/fixtures'
import {
  bigStep,
  examParts,
  findTopics,
  gameOf,
  nextInTurn,
  nextTest,
  nextTopic,
} from './next-topic'
import { isTest, prepareGame } from './prepare'
import { loadToday, reviewOf, type Today } from './today'

const zone = process.env.TZ
const home: Place = { name: 'home' }
const root = Topic.create({ id: '1', name: 'Practice', database: 2 })

/** The number of cards in each topic of the tab. Two of the topics are in the introduction. */
const sizes = { Rivers: 23, Lakes: 4, Seas: 31, Islands: 12, Deserts: 40, Forests: 10 }
const names = Object.keys(sizes)

async function openTab() {
  const databases = await openMemoryDatabases()
  const { content } = databases
  const { introductionId } = EditionConfig
  const folder = Topic.create({ id: introductionId, parentId: '1', priority: 0, database: 2 })
  const topics = Object.entries(sizes).map(([name, totalCardNum], index) => {
    const id = String(100 + index)
    const parentId = index < 2 ? introductionId : '1'
    return Topic.create({ id, parentId, name, priority: index, totalCardNum, childIds: [id] })
  })
  const cards = topics.flatMap(({ id, totalCardNum }) =>
    Array.from({ length: totalCardNum }, (_, index) => {
      const name = `${id}${String(index).padStart(3, '0')}`
      const texts = { frontText: `question ${name}`, backText: `answer ${name}` }
      return Card.create({ id: name, parentId: id, ...texts })
    }),
  )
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

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 9, 18) })
  vi.spyOn(network, 'isOnline', 'get').mockReturnValue(false)
  vi.spyOn(preferences, 'get').mockResolvedValue('')
  vi.spyOn(preferences, 'set').mockResolvedValue()
})
afterEach(() => {
  process.env.TZ = zone
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/** What home offers: the parts of an exam in turns, or the topics of its tab; then the folders that follow. */
async function nextOf(tab: Topic, others: readonly Topic[], today: Today) {
  const parts = others.length ? examParts(await loadRootTopics()) : []
  const next = parts.length
    ? await nextTest(parts, today)
    : await nextTopic(tab, await loadChildTopics(tab), today)
  return next ?? nextInTurn(others, today)
}

/** The game that the big button starts, if there is a button. */
async function bigGame(tab: Topic, ...others: Topic[]): Promise<GameOptions | undefined> {
  const today = await loadToday()
  const next = await nextOf(tab, others, today)
  const step = bigStep(today, next)
  if (step === 'review') return reviewOf(home)
  return step === 'learn' ? gameOf(next!, today) : undefined
}

function verdictOn(question: Question, isRight: () => boolean): Verdict {
  const resultOf = (card: Card, right = isRight()) => ({ card, right, skill: '-100' })
  if (question.kind !== 'passage') {
    const results = cardsOf(question).map(card => resultOf(card))
    return { right: results.every(({ right }) => right), results }
  }
  const parts = question.parts.map(({ card }) => ({ ...resultOf(card), isPart: true as const }))
  const right = parts.every(part => part.right)
  return { right, results: [resultOf(question.card, right), ...parts] }
}

/** Plays a game to its end. `knowledge` is the share of the questions that are right at once. */
async function play(game: GameOptions, knowledge: number, random: () => number) {
  const questions = await prepareGame(game, settings(), random)
  let round: Round | undefined = beginRound(questions, isTest(game))
  let last = round
  while (round) {
    vi.setSystemTime(Date.now() + 5000)
    const current = round.states[round.index]!
    const isRight = () => current.first !== undefined || random() < knowledge
    last = answerQuestion(round, verdictOn(current.question, isRight), undefined, Date.now())
    round = nextQuestion(last)
  }
  const { changes } = await practice.record(logOf(newUuid(), game, last.answers))
  expect(changes.points).toBe(totalPoints(last.states))
  return questions
}

test('a month of tapping the big button reviews all that is due, and leads through every topic', async () => {
  const random = seeded(7)
  const cardCount = await openTab()
  const met = new Map<string, string>()

  for (let day = 0; day < 31; day++) {
    const morning = Day.add(new Date(2026, 2, 9).getTime(), day)
    vi.setSystemTime(morning + 18 * 3_600_000)
    const seenToday = new Set<string>()

    for (let games = 0; ; games++) {
      expect(games, `games on day ${day}`).toBeLessThan(15)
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
      const questions = await play(game, 0.8, random)
      const cards = new Set(questions.flatMap(cardsOf))

      expect(cards.size).toBeGreaterThan(0)
      for (const { id, topicName } of cards) {
        // Due cards come first. New ones fill up the game if few are due, and no card is repeated before it is.
        const isExpected = dueNow.has(id) || (dueNow.size < 5 && !met.has(id!))
        expect(isExpected, `card ${id} on day ${day}`).toBe(true)
        met.set(id!, met.get(id!) ?? topicName)
        seenToday.add(id!)
      }
    }
    expect(seenToday.size, `questions on day ${day}`).toBeLessThan(80)
  }
  expect(met.size).toBe(cardCount)
  expect([...new Set(met.values())]).toEqual(names)
})

test('new questions do not wait for a review that a stalled line does not bring', async () => {
  await openTab()
  const { owner, progress } = learner()
  const card = Card.create({ id: '7', parentId: '1', topicId: '1' })
  const reviewDate = Day.start(Date.now())
  const due = { ...newCardProgress(card, owner.userId, owner.appId), dataType: 2, reviewDate }
  await progress.save(due)
  vi.spyOn(network, 'isOnline', 'get').mockReturnValue(true)
  const { fetch } = connection
  onTestFinished(() => connect({ fetch }))
  connect({ fetch: () => new Promise(() => {}) })
  const today = await loadToday()
  expect(today).toMatchObject({ due: 1, takesAlong: true })
  const next = (await nextTopic(root, await loadChildTopics(root), today))!
  expect(await gameOf(next, today)).toMatchObject({ cards: next.cards })
})

interface Learner {
  knowledge: number
  isAway?: (day: number) => boolean
  gamesADay?: number
  timeZone?: string
}

/** Lets a learner follow the big button in the evenings of these days. */
async function* evenings(
  days: number,
  { knowledge, isAway, gamesADay = 99, timeZone }: Learner,
  ...tabs: [Topic, ...Topic[]]
) {
  if (timeZone) process.env.TZ = timeZone
  vi.spyOn(notifications, 'areHere', 'get').mockReturnValue(true)
  const reminders = vi.spyOn(notifications, 'replaceAll').mockResolvedValue()
  const random = seeded(5)
  vi.spyOn(Math, 'random').mockImplementation(seeded(6))
  for (let day = 0; day < days; day++) {
    const date = new Date(2026, 2, 9 + day)
    vi.setSystemTime(date.setHours(7))
    const { due } = await loadToday()
    const today = Day.start(date.getTime())
    const shown = await learner().days.reviews(today, today)
    const reminder = reminders.mock.lastCall?.[1].find(({ time }) =>
      Day.isSame(time, date.getTime()),
    )
    expect(shown.get(today) ?? 0, `calendar on day ${day}`).toBe(due)
    expect(reminder?.title ?? '0', `reminder on day ${day}`).toMatch(new RegExp(`^${due}\\b`))
    if (isAway?.(day)) continue

    vi.setSystemTime(date.setHours(18))
    const games: { game: GameOptions; questions: Question[] }[] = []
    for (let game = await bigGame(...tabs); game; game = await bigGame(...tabs)) {
      games.push({ game, questions: await play(game, knowledge, random) })
      if (games.length === gamesADay) break
    }
    await updateReminders(learner().days, new AbortController().signal)
    yield { day, due, games }
  }
}

const content = packAll(readFiles(sourceFolder))

/** The cards of the answered questions. A passage stands there once for each of its questions. */
const askedIn = (questions: readonly Question[]) =>
  questions.flatMap(question =>
    question.kind === 'passage' ? question.parts.map(() => question.card) : cardsOf(question),
  )
const countAsked = (questions: readonly Question[]) => askedIn(questions).length

test.each<[string, Learner]>([
  [
    'knows half, and is away for three weeks',
    { knowledge: 0.55, isAway: day => day > 11 && day < 33 },
  ],
  ['has time at weekends', { knowledge: 0.8, isAway: day => day % 7 < 5 }],
  ['lives in Berlin', { knowledge: 0.8, timeZone: 'Europe/Berlin' }],
  ['lives in Beirut', { knowledge: 0.8, timeZone: 'Asia/Beirut' }],
])(
  'who %s is told the same number everywhere, and learns something new each time',
  async (_, who) => {
    useDatabases(await openMemoryDatabases(content))
    beginAsGuest('guest')
    const [tab] = await loadRootTopics()
    const subjects = await loadChildTopics(tab!)
    const visits = new Set<Topic>()
    for await (const { day, due, games } of evenings(40, who, tab!)) {
      const asked = askedIn(games.flatMap(({ questions }) => questions))
      const reviewed = asked.filter(({ progress }) => progress).length
      expect(reviewed, `reviews on day ${day}`).toBeGreaterThanOrEqual(Math.min(due, 20))
      expect(reviewed, `reviews on day ${day}`).toBeLessThan(reviewsPerDay + 10)
      expect(asked.length, `new questions on day ${day}`).toBeGreaterThan(reviewed)
      for (const { topics: [topic] = [] } of games.map(one => one.game)) {
        const subject = subjects.find(
          ({ id, childTopics }) =>
            id === topic?.id || (topic && findTopics(childTopics, topic.name).length),
        )
        if (subject) visits.add(subject)
      }
    }
    // One subject has only recordings, which need a network.
    expect(visits.size).toBe(subjects.length - 1)
  },
)

test('a month of English has only few passages a day, among short questions', async () => {
  useDatabases(await openMemoryDatabases(content))
  beginAsGuest('guest')
  const tab = (await loadRootTopics()).find(({ name }) => name === 'English')!
  const read = new Set<string>()
  for await (const { day, games } of evenings(31, { knowledge: 0.9 }, tab)) {
    const asked = games.flatMap(({ questions }) => questions)
    const passages = asked.filter(({ kind }) => kind === 'passage')
    for (const { card } of passages) read.add(card.id!)
    expect(countAsked(passages), `questions about passages on day ${day}`).toBeLessThan(25)
    const short = asked.flatMap(cardsOf).length - passages.length
    expect(short, `short questions on day ${day}`).toBeGreaterThan(7)
    expect(countAsked(asked), `questions on day ${day}`).toBeLessThan(55)
  }
  expect(read.size).toBeGreaterThan(8)
})

/** Opens the exam for a learner, and returns its packages. */
async function openExam() {
  onTestFinished(useEdition(listening))
  useSettings()
  useDatabases(await openMemoryDatabases(packAll(readFiles(`content/${listening.contentFolder}`))))
  beginAsGuest('guest')
  const [heard, read, words] = await loadRootTopics()
  return [heard!, read!, words!] as const
}

test.each([0.95, 0.55])(
  'who knows %d of an exam meets all of its tests in two weeks',
  async knowledge => {
    const tabs = await openExam()
    const tests = findTopics(tabs.slice(0, 2), '').map(({ topic }) => topic.id)
    const met = new Set<string>()
    const topics = new Set<string>()
    for await (const { day, games } of evenings(14, { knowledge }, ...tabs)) {
      const asked = games.flatMap(({ questions }) => questions)
      const before = met.size
      for (const { id } of asked.flatMap(cardsOf)) met.add(id!)
      for (const { game } of games) if (game.cards) topics.add(game.topics![0]!.id!)
      expect(met.size, `new questions by day ${day}`).toBeGreaterThan(before)
      // The longest test has 39 questions.
      expect(countAsked(asked), `questions on day ${day}`).toBeLessThan(reviewsPerDay + 40)
    }
    expect([...topics]).toEqual(expect.arrayContaining(tests))
  },
)

// Summer time begins within this month, in Beirut at midnight.
test.each(['Europe/Berlin', 'Asia/Beirut'])(
  'one game a day in %s leads through both halves of an exam, and often to something new',
  async timeZone => {
    const [heard, read, words] = await openExam()
    const who = { knowledge: 0.8, gamesADay: 1, timeZone }
    const newOn = new Map<number, Topic>()
    for await (const { day, games } of evenings(31, who, heard, read, words)) {
      const [{ game }] = games as [(typeof games)[number]]
      if (game.cards) newOn.set(day, game.topics![0]!)
    }
    const halves = [...newOn.values()].map(({ name }) => findTopics([heard], name).length > 0)
    expect(halves).toEqual(halves.map((_, index) => index % 2 === 0))
    const days = [...newOn.keys()]
    const waits = days.slice(1).map((day, index) => day - days[index]!)
    expect(Math.max(...waits), 'days from one test to the next').toBeLessThan(7)
    expect(days.length).toBeGreaterThan(6)
  },
)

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
      expect(game, `day ${day}`).toBeDefined()
      for (; game && games.length < 10; game = await bigGame(tab!)) {
        games.push(await play(game, 0.9, random))
      }
    }
    const asked = new Set(games.flat().map(({ kind }) => kind))
    const judged = Object.keys(kinds).filter(kind => !/^(flip|speaking|writing)$/.test(kind))
    expect([...asked].sort()).toEqual(judged.sort())
  },
)
