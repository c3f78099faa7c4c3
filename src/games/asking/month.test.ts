/*
 * Simulates learners who follow the app's suggestions for days or weeks, and checks what they are
 * asked, how many reviews wait and when a day's work is done. `bigGame` finds the next game from
 * the stored progress, `play` answers it with a given `Knowledge` and records it, and `evenings`
 * repeats this day by day. The clock is faked and moved forward by hand, and chance comes from
 * seeded generators in the long runs. Each game depends on what the earlier ones stored, so they
 * have to be played one after another.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { readFiles, sourceFolder } from '../../../content/files/files'
import { packAll } from '../../../content/packing/app-files'
import { AppConstants } from '../../../shared/basics/constants'
import { Day } from '../../../shared/basics/day'
import { newUuid } from '../../../shared/basics/uuid'
import { EditionConfig } from '../../../shared/editions/config'
import { listening } from '../../../shared/editions/listening'
import { newCardProgress } from '../../../shared/learning/review'
import { kinds, type Question } from '../../../shared/questions/kinds/kinds'
import { cardsOf, type Verdict } from '../../../shared/questions/parts/question'
import { Card, CardData, Topic } from '../../../shared/records'
import { TopicType } from '../../../shared/records/codes'
import type { GameOptions } from '../../core/places'
import { beginAsGuest } from '../../core/session'
import { settings, useSettings } from '../../core/settings'
import { ownRootOf } from '../../data/content/own'
import { addOwnCard, createOwnTopic } from '../../data/content/own-topics'
import { loadChildTopics, loadRootTopics } from '../../data/content/topics'
import { learner } from '../../data/learner/learner'
import { updateReminders } from '../../data/learner/reminders'
import { practice } from '../../data/study/practice'
import { cardsToReview } from '../../data/study/reviews'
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
import { gameOf, stepOf } from './next-game'
import { nextOfExam } from './next-test'
import { nextIn } from './next-topic'
import { isTest } from './options'
import { playableNow } from './playable'
import { prepareGame } from './prepare'
import { loadToday, type Today } from './today'
import { testsIn, topicsInside } from './topics-inside'

const zone = process.env.TZ
const root = Topic.create({ id: '1', name: 'Practice', database: 2 })

/** The number of cards in each topic of the tab. Two of the topics are in the introduction. */
const sizes = { Rivers: 23, Lakes: 4, Seas: 31, Islands: 12, Deserts: 40, Forests: 10 }
/**
 * The keys keep the order in which they are written, which is also the order of the topics'
 * priorities.
 */
const names = Object.keys(sizes)

/**
 * Builds a tab whose 120 cards are all known by id, and returns their number.
 */
async function openTab() {
  const databases = await openMemoryDatabases()
  const { content } = databases
  const { introductionId } = EditionConfig
  const folder = Topic.create({ id: introductionId, parentId: '1', priority: 0, database: 2 })
  const topics = Object.entries(sizes).map(([name, totalCardNum], index) => {
    const id = String(100 + index)
    // Rivers and Lakes lie one level deeper than the others, in the introduction. As its priority
    // is 0, they should still come first.
    const parentId = index < 2 ? introductionId : '1'
    return Topic.create({ id, parentId, name, priority: index, totalCardNum, childIds: [id] })
  })
  const cards = topics.flatMap(({ id, totalCardNum }) =>
    Array.from({ length: totalCardNum }, (_, index) => {
      // The id joins the topic's id and a padded index: card 7 of topic 100 is 100007.
      const name = `${id}${String(index).padStart(3, '0')}`
      const texts = { frontText: `question ${name}`, backText: `answer ${name}` }
      return Card.create({ id: name, parentId: id, ...texts })
    }),
  )
  const lists = topics.map(({ id }) => {
    const own = cards.filter(({ parentId }) => parentId === id)
    // The list of a topic's cards has the same id as the topic, which is what the topic's
    // `childIds` point to.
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

/** What home offers in a tab. */
const nextOf = async (tab: Topic, today: Today) => nextIn(tab, await loadChildTopics(tab), today)

/** The game that the big button starts in a tab or, without one, in an exam, if there is a button. */
async function bigGame(tab?: Topic): Promise<GameOptions | undefined> {
  const today = await loadToday()
  const roots = await loadRootTopics()
  // The tabs of an exam are the folders of its tests, and have the same next step.
  const tabs = tab ? [tab, ...roots.filter(({ id }) => id !== tab.id)] : []
  // The tab comes first, so its step is the first of the list. The steps of the other tabs and of
  // the learner's own words are passed on too, since the game may be chosen with a view to them.
  const steps = tab
    ? await Promise.all([...tabs, ownRootOf(TopicType.own)!].map(each => nextOf(each, today)))
    : [await nextOfExam(roots, today)]
  const [next] = steps
  return stepOf(today, next) && gameOf(tab ?? roots[0]!.childTopics[0]!, today, next, steps)
}

function verdictOn(question: Question, isRight: (card: Card) => boolean): Verdict {
  // `isRight` is only called when no result is passed in. This matters for a `Knowledge` that
  // remembers: each call counts as another meeting with the card.
  const resultOf = (card: Card, right = isRight(card)) => ({ card, right, skill: '-100' })
  if (question.kind !== 'passage') {
    const results = cardsOf(question).map(card => resultOf(card))
    return { right: results.every(({ right }) => right), results }
  }
  const parts = question.parts.map(({ card }) => ({ ...resultOf(card), isPart: true as const }))
  // A passage counts as right from four fifths of its parts: four of five are enough, but with
  // four parts all have to be right.
  const right = parts.filter(part => part.right).length >= 0.8 * parts.length
  return { right, results: [resultOf(question.card, right), ...parts] }
}

/** Whether somebody answers a question right at once. */
type Knowledge = (card: Card, random: () => number) => boolean

const knowing =
  (share: number): Knowledge =>
  (_, random) =>
    random() < share

/**
 * Half of what was answered once is forgotten after ten days, and each right answer later on makes it last three times as
 * long. One in four forgotten answers is guessed.
 */
function forgetting(): Knowledge {
  const memory = new Map<string, { time: number; days: number }>()
  return ({ id }, random) => {
    const { days = 10, time = 0 } = memory.get(id!) ?? {}
    const passed = Day.between(time, Date.now())
    // A card that was never met is known with a chance of one half, and guessing adds a quarter of
    // the rest: 0.5 + 0.125 = 0.625. The same chance returns after 10 days for a card whose
    // half-life is 10 days.
    const known = time ? 0.5 ** (passed / days) : 0.5
    const isRight = random() < known + (1 - known) / 4
    // A wrong answer or a first meeting sets the half-life to 10 days. A right answer triples it
    // only if more than a day has passed, so playing a card again on the same evening doesn't make
    // it last longer.
    const next = !isRight || !time ? 10 : passed > 1 ? 3 * days : days
    memory.set(id!, { time: Date.now(), days: next })
    return isRight
  }
}

/** Plays a game to its end. */
async function play(game: GameOptions, knows: Knowledge, random: () => number) {
  const questions = await prepareGame(game, settings(), random)
  let round: Round | undefined = beginRound(questions, isTest(game))
  // `round` becomes undefined after the last question, so the finished round with all its answers
  // is kept here.
  let last = round
  while (round) {
    vi.setSystemTime(Date.now() + 5000)
    const current = round.states[round.index]!
    // A question that comes back within the game is answered right, so the game is sure to end.
    // What the learner knows is only tried at the first attempt.
    const isRight = (card: Card) => current.first !== undefined || knows(card, random)
    last = answerQuestion(round, verdictOn(current.question, isRight), undefined, Date.now())
    round = nextQuestion(last)
  }
  const { changes } = await practice.record(logOf(newUuid(), game, last.answers))
  // The points that are stored have to be those that the round itself adds up.
  expect(changes.points).toBe(totalPoints(last.states))
  return questions
}

test('each game asks all that is due but for one question, and new ones, as long as there are any', async () => {
  const random = seeded(7)
  const cardCount = await openTab()
  const met = new Set<string>()
  /** The day on which each topic began, with the number of its game. */
  const begun = new Map<string, number>()
  for (let day = 0; day < 31; day++) {
    const morning = Day.add(new Date(2026, 2, 9).getTime(), day)
    vi.setSystemTime(morning + 18 * 3_600_000)
    const seenToday = new Set<string>()
    for (let games = 0; games < 4; games++) {
      // Works out from the stored progress what is due, independently of `loadToday`, which is
      // compared with it below. This has to happen before the game, as playing moves the review
      // dates.
      const dueNow = new Set(
        (await learner().progress.load())
          .filter(({ reviewDate }) => reviewDate <= morning)
          .map(({ cardId }) => cardId),
      )
      const today = await loadToday()
      expect(today).toMatchObject({ due: dueNow.size, practised: seenToday.size })
      const left = cardCount - met.size
      const game = await bigGame(root)
      // Without a game, nothing is due and nothing new is left, so the day ends early.
      if (!game) break
      // Checked before the game is played: the day is not done after 0, 1 or 2 games, but it is
      // after 3.
      expect(today.isDone, `after ${games} games on day ${day}`).toBe(games > 2)
      const questions = await play(game, knowing(0.8), random)
      // Some questions ask several cards.
      if (dueNow.size + left > 20) expect(questions, `day ${day}`).toHaveLength(10)
      const cards = new Set(questions.flatMap(cardsOf))
      const reviewed = [...cards].filter(({ id }) => dueNow.has(id)).length
      // With 14 cards due, at least 9 of them are in the game. With 4 due, all of them are.
      expect(reviewed).toBeGreaterThanOrEqual(Math.min(dueNow.size, 9))
      for (const { id, topicName } of cards) {
        // A card may only appear if it is due or was never met. A known card that isn't due would
        // be wasted effort.
        expect(dueNow.has(id) || !met.has(id!), `card ${id} on day ${day}`).toBe(true)
        met.add(id!)
        // Only the first game of a topic is kept, as a number that sorts by time: the fourth game
        // on day 2 gives 2.3.
        begun.set(topicName, begun.get(topicName) ?? day + games / 10)
        seenToday.add(id!)
      }
    }
  }
  expect(met.size).toBe(cardCount)
  const turns = names.map(name => begun.get(name)!)
  // The topics have to begin in the order of their names above, though several may begin in the
  // same game.
  expect(turns).toEqual(turns.toSorted((a, b) => a - b))
})

test('new questions do not wait for a review that a stalled line does not bring', async () => {
  await openTab()
  const { owner, progress } = learner()
  // The content has no card with this id, so its review depends on the network.
  const card = Card.create({ id: '7', parentId: '1', topicId: '1' })
  const reviewDate = Day.start(Date.now())
  const due = { ...newCardProgress(card, owner.userId, owner.appId), dataType: 2, reviewDate }
  await progress.save(due)
  vi.spyOn(network, 'isOnline', 'get').mockReturnValue(true)
  const { fetch } = connection
  onTestFinished(() => connect({ fetch }))
  // The line counts as online, but a request never gets an answer or an error. Waiting for it
  // without a limit would hang the game.
  connect({ fetch: () => new Promise(() => {}) })
  const today = await loadToday()
  expect(today.due).toBe(1)
  const next = (await nextOf(root, today))!
  // One review is due but can't be had, so the game consists of the first ten new cards of the
  // topic.
  expect((await gameOf(root, today, next))?.cards).toEqual(next.cards?.slice(0, 10))
})

interface Learner {
  knows: Knowledge
  gamesOn(day: number): number
  timeZone?: string
}

/** Lets a learner follow the big button in the evenings of these days. */
async function* evenings(days: number, { knows, gamesOn, timeZone }: Learner, tab?: Topic) {
  // Set before the first date of the run is made, as days begin at midnight in local time.
  if (timeZone) process.env.TZ = timeZone
  vi.spyOn(notifications, 'areHere', 'get').mockReturnValue(true)
  const reminders = vi.spyOn(notifications, 'replaceAll').mockResolvedValue()
  const random = seeded(5)
  // The simulated learner and the app draw from separate generators, so that code which calls
  // `Math.random` doesn't shift the learner's answers.
  vi.spyOn(Math, 'random').mockImplementation(seeded(6))
  for (let day = 0; day < days; day++) {
    const date = new Date(2026, 2, 9 + day)
    // `setHours` changes the date itself and returns its time, so the lines below also work with 7
    // in the morning.
    vi.setSystemTime(date.setHours(7))
    const { due } = await loadToday()
    const today = Day.start(date.getTime())
    const shown = await learner().days.reviews(today, today)
    // Looks into the reminders that were set on the last evening with games. On the first morning
    // there are none yet, which has to mean that nothing is due.
    const reminder = reminders.mock.lastCall?.[1].find(({ time }) =>
      Day.isSame(time, date.getTime()),
    )
    expect(shown.get(today) ?? 0, `calendar on day ${day}`).toBe(due)
    // The word boundary keeps a 5 from matching a title that begins with 50.
    expect(reminder?.title ?? '0', `reminder on day ${day}`).toMatch(new RegExp(`^${due}\\b`))
    // On days off nothing is played and no reminder is renewed. The forecast from the last evening
    // therefore has to stay right for all the mornings until the next game.
    if (!gamesOn(day)) continue

    vi.setSystemTime(date.setHours(18))
    const games: { game: GameOptions; questions: Question[] }[] = []
    while (games.length < gamesOn(day)) {
      const game = await bigGame(tab)
      expect(game, `game ${games.length} on day ${day}`).toBeDefined()
      games.push({ game: game!, questions: await play(game!, knows, random) })
    }
    await updateReminders(learner().days, new AbortController().signal)
    // The generator pauses here, so the caller can still look at this evening before the clock
    // moves on.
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

const always = (games: number) => () => games

const usual = { knows: knowing(0.8) }

// The numbers are the cards that have to be met at least and the reviews that may wait at the end.
// The holidays are days 6 to 19, and the run starts on a Monday, so days 5 and 6 of each week are
// the weekend. In both time zones the clocks go forward in late March, so these runs contain a day
// of 23 hours.
test.each<[string, Learner, met: number, waiting: number]>([
  ['one game a day', { ...usual, gamesOn: always(1) }, 50, 30],
  ['three games', { ...usual, gamesOn: always(3), timeZone: 'Europe/Berlin' }, 180, 45],
  ['six games', { ...usual, gamesOn: always(6), timeZone: 'Asia/Beirut' }, 350, 70],
  ['two weeks of holidays', { ...usual, gamesOn: day => (day > 5 && day < 20 ? 0 : 3) }, 120, 60],
  ['time at weekends', { ...usual, gamesOn: day => (day % 7 < 5 ? 0 : 6) }, 80, 110],
])(
  'who has %s is told the same number everywhere, plays full games, and learns of all subjects',
  async (_, who, leastMet, mostWaiting) => {
    useDatabases(await openMemoryDatabases(content))
    beginAsGuest('guest')
    const [tab] = await loadRootTopics()
    const subjects = await loadChildTopics(tab!)
    const met = new Set<string>()
    const visits = new Set<Topic | undefined>()
    const passages: boolean[] = []
    let last = 0
    for await (const { day, games } of evenings(31, who, tab!)) {
      // After two weeks, the last passage doesn't matter any more.
      if (day > last + 14) passages.push(false, false)
      // With the holidays, day 5 is followed by day 20. As 20 is more than 5 + 14, two games
      // without a passage are put between them, and passages on both sides don't count as close.
      last = day
      for (const { questions } of games) {
        const isPassage = questions[0]!.kind === 'passage'
        passages.push(isPassage)
        // A passage fills a game by itself, and any other game has to have ten questions.
        expect(isPassage || questions.length === 10, `a full game on day ${day}`).toBe(true)
        for (const { id, topicId } of questions.flatMap(cardsOf)) {
          met.add(id!)
          // A card names only its own topic, so its subject is the one that has this topic
          // somewhere inside.
          visits.add(
            subjects.find(one => topicsInside([one]).some(({ topic }) => topic.id === topicId)),
          )
        }
      }
      const { isDone } = await loadToday()
      expect(isDone, `done on day ${day}`).toBe(games.length >= 3)
    }
    // Marks a passage if one of the next two games is a passage too. Passage, other, other,
    // passage is fine, but passage, other, passage is not.
    const near = passages.map(
      (isPassage, at) => isPassage && passages.slice(at + 1, at + 3).some(Boolean),
    )
    expect(near, 'passages at most in one of three games').not.toContain(true)
    expect(met.size).toBeGreaterThan(leastMet)
    expect((await loadToday()).due).toBeLessThan(mostWaiting)
    // One subject has only recordings, which need a network.
    if (who.gamesOn(0) > 1) expect(visits.size).toBe(subjects.length - 1)
  },
)

/** Opens the exam for a learner. */
async function openExam() {
  onTestFinished(useEdition(listening))
  useSettings()
  useDatabases(await openMemoryDatabases(packAll(readFiles(`content/${listening.contentFolder}`))))
  beginAsGuest('guest')
}

test('an exam brings each kind of part, and asks whole ones again so that few reviews wait', async () => {
  await openExam()
  const tests = testsIn(await loadRootTopics())
  const played = new Map<Topic | undefined, string[]>()
  const waiting: number[] = []
  for await (const { day, due, games } of evenings(31, {
    knows: forgetting(),
    gamesOn: always(3),
  })) {
    waiting.push(due)
    const parts = games.filter(({ game }) => isTest(game))
    // Of three games in an evening, exactly one is a test. The other two are reviews, which have
    // to ask at least ten things, counting each question of a text.
    expect(parts, `tests on day ${day}`).toHaveLength(1)
    for (const { game, questions } of games) {
      if (!isTest(game)) expect(countAsked(questions), `on day ${day}`).toBeGreaterThan(9)
      else {
        const { folders, topic } = tests.find(({ topic }) => topic.id === game.topics![0]!.id)!
        expect(questions, topic.name).toHaveLength(topic.totalCardNum)
        // The innermost folder around a test stands for its kind.
        const kind = folders.at(-1)
        played.set(kind, [...(played.get(kind) ?? []), topic.id!])
      }
    }
  }
  expect(played.size, 'kinds of parts').toBe(
    new Set(tests.map(({ folders }) => folders.at(-1))).size,
  )
  const all = [...played.values()].flat()
  expect(new Set(all).size, 'different parts').toBeGreaterThan(played.size)
  // One test in each of 31 evenings makes 31, so this holds with up to 15 different parts: on
  // average each is asked more than twice.
  expect(all.length, 'parts asked again').toBeGreaterThan(2 * new Set(all).size)
  expect(Math.max(...waiting)).toBeLessThan(120)
  expect(waiting.reduce((sum, due) => sum + due, 0) / waiting.length).toBeLessThan(60)
})

test('three reviews from the calendar are the work of a day, and stay so with another game', async () => {
  useDatabases(await openMemoryDatabases(content))
  beginAsGuest('guest')
  const [tab] = await loadRootTopics()
  const who = { knows: knowing(0.8), gamesOn: always(3) }
  // The loop has no body: these nine evenings are only played to give the learner cards to review.
  for await (const _ of evenings(9, who, tab!));
  // Eight days after the last of those evenings, so that enough reviews have become due.
  vi.setSystemTime(new Date(2026, 2, 25, 8))
  for (let games = 0; games < 3; games++) {
    expect((await loadToday()).isDone, `after ${games} reviews`).toBe(false)
    // Asked for again before each game, as the last one has moved the review dates of its cards.
    const cardIds = await cardsToReview(Day.start(Date.now()), 10, playableNow)
    await play({ mode: 'practice', source: 'CALENDAR', cardIds }, who.knows, seeded(games))
  }
  expect((await loadToday()).isDone).toBe(true)
  await play((await bigGame(tab!))!, who.knows, seeded(3))
  expect((await loadToday()).isDone).toBe(true)
})

test('the big button goes on with the subject that the learner has chosen', async () => {
  useDatabases(await openMemoryDatabases(content))
  beginAsGuest('guest')
  const [tab] = await loadRootTopics()
  const geography = (await loadChildTopics(tab!)).find(({ name }) => name === 'Geography')!
  const inside = new Map(topicsInside([geography]).map(({ topic }) => [topic.id, topic.name]))
  const asia = [...inside].find(([, name]) => name === 'Capitals of Asia')!
  // What is saved is a single topic deep inside the subject. The questions may come from anywhere
  // in Geography, but not from outside it.
  await learner().kept.save('chosen topic', asia[0]!)
  const met = new Set<string>()
  const who = { knows: knowing(0.9), gamesOn: always(3) }
  for await (const { games } of evenings(21, who, tab!)) {
    for (const { id, topicId } of games.flatMap(({ questions }) => questions.flatMap(cardsOf))) {
      expect([...inside.keys()]).toContain(topicId)
      met.add(id!)
    }
  }
  expect(met.size).toBeGreaterThan(150)
})

test('own words are asked until they are half learnt, new ones and old ones, before anything else', async () => {
  useDatabases(await openMemoryDatabases(content))
  beginAsGuest('guest')
  const own = await createOwnTopic('For tomorrow', AppConstants.myDataRootId)
  for (let word = 0; word < 15; word++) {
    await addOwnCard(own, Card.create({ frontText: `word ${word}`, backText: `meaning ${word}` }))
  }
  const folder = ownRootOf(TopicType.own)!
  const right = new Map<string, number>()
  // Three games of ten questions are thirty, which is two for each of the fifteen words. The
  // learner is always right, as a random number is below 1, so no word needs more turns than
  // another.
  for (let game = 0; game < 3; game++) {
    const today = await loadToday()
    const next = await nextOf(folder, today)
    const questions = await play((await gameOf(folder, today, next))!, knowing(1), seeded(game))
    for (const { id, topicId } of questions.flatMap(cardsOf)) {
      expect(topicId).toBe(own.id)
      right.set(id!, (right.get(id!) ?? 0) + 1)
    }
  }
  expect(right.size).toBe(15)
  expect(Math.min(...right.values())).toBe(2)
})

test.each([1, 2, 3])(
  'ten games of the big button bring every kind that can be judged',
  async seed => {
    useDatabases(await openMemoryDatabases(content))
    beginAsGuest('guest')
    const [tab] = await loadRootTopics()
    const random = seeded(seed)
    const games: Question[][] = []
    // Plays as many games a day as are offered and goes on to the next day when there are no more,
    // until there are ten. Each new day has to offer at least one.
    for (let day = 9; games.length < 10; day++) {
      vi.setSystemTime(new Date(2026, 2, day, 18))
      let game = await bigGame(tab!)
      expect(game, `day ${day}`).toBeDefined()
      for (; game && games.length < 10; game = await bigGame(tab!)) {
        games.push(await play(game, knowing(0.9), random))
      }
    }
    const asked = new Set(games.flat().map(({ kind }) => kind))
    // Flip, speaking and writing are left out. Each other kind has to turn up within the ten games
    // for each of the three seeds, so that it isn't the luck of one.
    const judged = Object.keys(kinds).filter(kind => !/^(flip|speaking|writing)$/.test(kind))
    expect([...asked].sort()).toEqual(judged.sort())
  },
)
