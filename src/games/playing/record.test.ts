/*
 * Records made-up games and reads back what they leave with the learner: boxes, due dates,
 * statistics, points and the progress of the topic. Many tests hand a log straight to
 * `practice.record`, while those about failed, interrupted and open games go through `record`,
 * which tries again or skips a game. Before each test the clock is set to `noon` and topic 1 is
 * opened with ten cards, so the expected days and percentages are exact. `logOf` moves that clock
 * on, and `keep` stores a game answer by answer.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { Day } from '../../../shared/basics/day'
import { newUuid } from '../../../shared/basics/uuid'
import { listening } from '../../../shared/editions/listening'
import type { Answer, GameLog } from '../../../shared/learning/game-log'
import { CardData, Permission, Topic, UserInfo } from '../../../shared/records'
import { appId } from '../../core/edition'
import { on } from '../../core/events'
import { beginAsGuest, beginSession, currentUser, userId } from '../../core/session'
import { loadTopics } from '../../data/content/topics'
import { learner } from '../../data/learner/learner'
import { toggleMark } from '../../data/study/card-facts'
import { examScore, storeExamScore } from '../../data/study/exam'
import { practice } from '../../data/study/practice'
import { updateStoredProgress } from '../../data/study/stored-progress'
import { useEdition } from '../../data/testing/edition'
import { openTopic } from '../../data/testing/topic'
import { card } from '../testing/fixtures'
import { recordLater, recordLostGame, recordNow, recordOpenGames } from './record'

/**
 * Months count from 0, so this is in March. Noon leaves room for the seconds and minutes that
 * tests add without reaching the next day.
 */
const noon = new Date(2026, 2, 27, 12).getTime()
const today = Day.start(noon)

/** The log of a practice of topic 1, with one answer per millisecond, a second after the one before. */
function logOf(answers: [id: number, right: boolean][]): GameLog {
  // Later games need later times. A second is enough, as even the 160 answers of the largest game
  // here span only 160 milliseconds.
  vi.setSystemTime(Date.now() + 1000)
  return {
    id: newUuid(),
    userId: userId(),
    appId: appId(),
    topicId: '1',
    topicIds: ['1'],
    answers: answers.map(
      ([id, right], index): Answer => ({
        cardId: String(id),
        database: 2,
        topicId: '1',
        parentId: '10',
        right,
        gameType: 3,
        skill: '-100',
        points: right ? 3 : -1,
        time: Date.now() + index,
      }),
    ),
  }
}

const topic = Topic.create({
  id: '1',
  name: 'Rivers',
  database: 2,
  childIds: ['10'],
  totalCardNum: 10,
})

/**
 * Does nothing until a test changes the edition. It isn't reset afterwards, so the hook below
 * calls the same function again after each later test.
 */
let restoreEdition = () => {}

beforeEach(async () => {
  // Only the date stands still, while timers run on. A test that has to skip a pause fakes
  // `setTimeout` as well.
  vi.useFakeTimers({ toFake: ['Date'], now: noon })
  await openTopic(
    topic,
    Array.from({ length: 10 }, (_, index) => card(index)),
  )
})
afterEach(() => {
  // The edition and the spies on `practice` are shared by the tests, so they would otherwise reach
  // into the next one.
  restoreEdition()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

const boxes = async () => (await practice.loadBoxes(topic))[0]!
const progressOf = async (cardId: string) =>
  (await learner().progress.ofCards([cardId])).get(cardId)
const counts = (what: 'content' | 'skills') => learner().statistics.about(what)

/** Due cards per day, starting with the first day. */
async function dueCounts() {
  // Days become distances from the first day, so [3, 3] means three cards due in three days. Cards
  // due after the 30 days don't show up.
  const days = await learner().days.reviews(today, Day.add(today, 30))
  return [...days].map(([date, due]) => [Day.between(today, date), due]).sort(([a], [b]) => a! - b!)
}

async function scoresOf(topicId: string) {
  return (await learner().histories.ofTopic(topicId)).map(({ score }) => score)
}

test('a game that found no room is recorded as soon as there is some, with all its answers', async () => {
  // The pause before each attempt of `recordLater` is a `setTimeout` of 20 seconds, which the test
  // skips through.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], now: noon })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const log = logOf([
    [1, true],
    [2, true],
  ])
  // The stored beginning lacks the second answer, so card 2 can only get its progress from the
  // complete log that `recordLater` holds.
  await practice.keepAnswers({ ...log, answers: log.answers.slice(0, 1) })
  const save = vi.spyOn(practice, 'save').mockRejectedValueOnce(new Error('full'))
  const tell = vi.fn()
  on('LearnerDataChangedEvent', tell, new AbortController().signal)
  recordLater(log)
  await vi.advanceTimersByTimeAsync(20_000)
  await vi.waitFor(() => expect(save).toHaveBeenCalledTimes(1))
  // Finds the stored beginning but skips it, because a game with the same id still waits in
  // `unsaved`. Hence card 1 has no progress yet.
  await recordLostGame()
  expect(await progressOf('1')).toBeUndefined()
  // The failed attempt plans the next one only when it has ended, so the clock is moved by a whole
  // pause until the second attempt has saved.
  await vi.waitFor(async () => {
    await vi.advanceTimersByTimeAsync(20_000)
    expect((await progressOf('2'))?.boxNum).toBe(2)
  })
  expect(await practice.keptLogs()).toEqual([])
  // Neither the failed attempt nor the search without a find fires the event, which leaves the one
  // successful attempt.
  await vi.waitFor(() => expect(tell).toHaveBeenCalledOnce())
})

test('a practice of a large bucket asks the cards that were answered longest ago', async () => {
  const cards = Array.from({ length: 40 }, (_, index) => card(index))
  await openTopic(topic, cards)
  const answerRight = (some: typeof cards) =>
    practice.record(logOf(some.map(({ id }) => [Number(id), true])))
  const chosen = async () => practice.chooseFromBucket('passed', [await boxes()])
  // Four rounds over all cards, rather than four answers in a row for each, so the last answers
  // are in the order of the cards.
  await answerRight([...cards, ...cards, ...cards, ...cards])
  expect(await chosen()).toEqual(cards.slice(0, 30).map(({ id }) => id))
  vi.setSystemTime(noon + 60_000)
  await answerRight(cards.slice(0, 10))
  // The first ten are now the latest, so the thirty that were answered longest ago are cards 10 to
  // 39.
  expect(await chosen()).toEqual(cards.slice(10).map(({ id }) => id))
})

describe('a recorded game', () => {
  test('is one game of the day, also if a question of a test was begun first and left', async () => {
    const log = logOf(Array.from({ length: 10 }, (_, id) => [id, true]))
    const [begun, ...others] = log.answers
    // Card 0 has the earliest time but stands last, so the list is not in the order of time.
    await practice.record({ ...log, answers: [...others, begun!] })
    const facts = { size: 10, testFolders: new Map([['1', 30]]) }
    expect(await learner().days.games(facts)).toEqual({ today: 1, isTimeForPassage: false })
  })

  test('moves cards, reviews, counts and points together', async () => {
    await practice.record(
      logOf([
        [0, true],
        [1, false],
        [2, true],
        [1, true],
      ]),
    )
    const { cardBox0, cardBox2 } = await boxes()
    // Card 1 reaches box 2 like the others, because its wrong answer was followed by a right one.
    // The seven cards that weren't asked stay in box 0.
    expect([cardBox2, cardBox0.length]).toEqual([['0', '1', '2'], 7])
    expect(await progressOf('1')).toMatchObject({
      history: [0, 1],
      boxNum: 2,
      reviewDate: Day.add(noon, 3),
      parentId: '1',
      realParentId: '10',
    })
    expect(await dueCounts()).toEqual([[3, 3]])
    const [{ progress } = topic] = await loadTopics(['1'])
    // Three cards in box 2 count two thirds each, which makes 2 of 10 cards.
    expect(progress).toMatchObject({ progress: 20, viewNum: 1, passed: 0 })
    expect(await counts('content')).toMatchObject([{ topicId: '1', answerNum: 4, correctNum: 3 }])
    expect(await counts('skills')).toMatchObject([{ topicId: '-100', incorrectNum: 1 }])
    // Three points for each of the three cards: the -1 for the first try at card 1 doesn't lower
    // the sum to 8.
    expect((await learner().profiles.current())?.experience).toBe(9)
    expect([await scoresOf('1'), await scoresOf('10')]).toEqual([[9], [9]])
  })

  test('counts one review of a card that was due, however often it was asked', async () => {
    await practice.record(logOf([[0, true]]))
    // This card is practised again before it is due, which is no review.
    for (let game = 0; game < 2; game++) await practice.record(logOf([[1, true]]))
    vi.setSystemTime(Day.add(noon, 3))
    await practice.record(
      logOf([
        [0, false],
        [0, false],
        [0, true],
      ]),
    )
    // Card 0 was due on day 3 and ended with a right answer there, which adds three days. Card 1
    // was right twice on the first day and so waits until day 10.
    expect(await dueCounts()).toEqual([
      [6, 1],
      [10, 1],
    ])
    expect((await learner().days.today()).reviewed).toBe(1)
    // One answer in the first game, one in each of the next two, and three in the last.
    expect(await counts('content')).toMatchObject([{ answerNum: 6 }])
  })

  test('counts for the exam score how a test was answered the first time', async () => {
    restoreEdition = useEdition({ ...listening, nestsContent: true })
    const { databases } = learner().owner
    await databases.content.store(Topic).save([{ ...topic, examCardNum: 50 }])
    await practice.record(
      logOf([
        [0, true],
        [1, false],
        [1, true],
        [2, true],
      ]),
    )
    // Cards 0 and 2. The right second try at card 1 doesn't make up for the wrong first one.
    expect(await examScore()).toMatchObject({ readingCorrect: 2, score: 15 })
    await practice.record(
      logOf([
        [1, true],
        [3, true],
      ]),
    )
    // Card 3 is new. Card 1 still counts as wrong, although it is right at once in this second
    // game.
    const now = { listeningCorrect: 0, readingCorrect: 3 }
    expect(await examScore()).toMatchObject(now)

    // Friends read it here.
    await storeExamScore()
    expect(await learner().scores.stored()).toMatchObject(now)
  })

  test('leaves an ignored card out of the boxes', async () => {
    await learner().boxes.toggle('ignored', '0', '10', 2)
    await practice.record(logOf([[0, true]]))
    expect(await boxes()).toMatchObject({ cardBox2: [], cardIgnores: ['0'] })
  })

  test('counts a topic without its ignored cards, and takes no finished level away for them', async () => {
    const ignore = (id: number) => toggleMark(card(id, { parentId: '10', topicId: '1' }), 'ignored')
    const percent = async () => (await loadTopics(['1']))[0]?.progress
    // Two right answers finish a card, so five of ten cards give 50.
    for (let game = 0; game < 2; game++) {
      await practice.record(logOf([0, 1, 2, 3, 4].map(id => [id, true])))
    }
    expect(await percent()).toMatchObject({ progress: 50, viewNum: 2 })
    await ignore(0)
    // A finished card that is ignored stays in both numbers: still 5 of 10, not 4 of 9.
    expect(await percent()).toMatchObject({ progress: 50 })
    for (const id of [5, 6, 7, 8]) await ignore(id)
    // Unfinished cards drop out of the total when ignored: 5 of 6 is 83, rounded down.
    expect(await percent()).toMatchObject({ progress: 83, passed: 0 })
    await ignore(9)
    // Without card 9 only finished cards are left, 5 of 5.
    expect(await percent()).toMatchObject({ progress: 100, passed: 1, lastChildCardNum: 10 })
    await practice.record(logOf([[1, true]]))
    expect(await percent()).toMatchObject({ progress: 100, passed: 1, viewNum: 3 })
    await ignore(9)
    // Card 9 is back as an unfinished card, so it is 5 of 6 again and the level is no longer
    // passed.
    expect(await percent()).toMatchObject({ progress: 83, passed: 0 })
  })

  test('counts for the cards that the topic has now', async () => {
    const { content } = learner().owner.databases
    // Writes the list of cards and the total of the topic together, so that the two agree.
    const hold = (cardIds: string[]) =>
      content.write(
        content.store(CardData).saving([CardData.create({ id: '10', parentId: '10', cardIds })]),
        content.store(Topic).saving([{ ...topic, totalCardNum: cardIds.length }]),
      )
    const progress = async () => (await loadTopics(['1']))[0]?.progress
    await hold(['0', '1'])
    for (let game = 0; game < 2; game++) await practice.record(logOf([0, 1].map(id => [id, true])))
    expect(await progress()).toMatchObject({ progress: 100, passed: 1 })
    await hold(['0', '1', '2', '3', '4', '5', '6', '7', '8'])
    // Two finished cards of nine.
    expect(await progress()).toMatchObject({ progress: 22, passed: 0 })
    await practice.record(logOf([[2, true]]))
    // The new card counts two thirds after one right answer: 2.67 of 9 is 29.6, rounded down.
    expect(await progress()).toMatchObject({ progress: 29, passed: 0 })
    await hold(['0', '1'])
    expect(await progress()).toMatchObject({ progress: 100, passed: 1 })

    // Friends see it too.
    const shown = async () => {
      await updateStoredProgress()
      return (await learner().topics.load())[0]!
    }
    const now = await shown()
    expect(now).toMatchObject({ progress: 100, lastChildCardNum: 2 })
    // Another device with other questions has stored its own progress, which it would store again and again.
    await learner().topics.save({ ...now, progress: 29, lastChildCardNum: 9 })
    // The other device's numbers stay, although the two cards here would give 100.
    expect(await shown()).toMatchObject({ progress: 29, lastChildCardNum: 9 })
    await hold(['0', '1', '2', '3', '4', '5', '6', '7', '8', '9'])
    // With ten cards here the progress is worked out anew: 2.67 of 10.
    expect(await shown()).toMatchObject({ progress: 26, lastChildCardNum: 10 })
  })

  test('leaves the progress of a topic whose cards are on another device', async () => {
    for (let game = 0; game < 2; game++) {
      await practice.record(logOf([0, 1, 2, 3, 4].map(id => [id, true])))
    }
    // The condition holds for each row, so no list of cards is left to count from.
    await learner().owner.databases.content.store(CardData).remove('1 = 1')
    await practice.record(logOf([[0, true]]))
    await toggleMark(card(1, { parentId: '10', topicId: '1' }), 'ignored')
    // The game itself is still counted in `viewNum`, while the percentage stays at 5 of 10.
    expect((await loadTopics(['1']))[0]?.progress).toMatchObject({ progress: 50, viewNum: 3 })
  })

  test('keeps the questions of a passage apart, and counts them', async () => {
    const [passage] = logOf([[0, false]]).answers as [Answer]
    // The parts name the passage, card 0, as their parent and bring no points of their own.
    const parts = [true, false, true, true].map((right, index): Answer => {
      const cardId = String(50 + index)
      return { ...passage, cardId, parentId: '0', right, points: 0, isPart: true }
    })
    await practice.record({ ...logOf([]), answers: [passage, ...parts] })
    // Three of the four parts are right, which gives 75, but the passage as a whole was wrong and
    // goes to box 1.
    expect(await progressOf('0')).toMatchObject({ cardType: 1, progress: 75, boxNum: 1 })
    // A part keeps its history but gets no date for a review, as only the passage comes up again.
    expect(await progressOf('50')).toMatchObject({ cardType: -1, reviewDate: -1, history: [1] })
    expect((await boxes()).cardBox1).toEqual(['0'])
    // The statistics see one wrong answer, that of the passage, and none of the four parts.
    expect(await counts('content')).toMatchObject([
      { answerNum: 1, correctNum: 0, incorrectNum: 1, incorrectIds: new Map([['2', ['0']]]) },
    ])
    const one = [[2, ['0']]]
    expect(await learner().progress.lastAnswers()).toEqual({
      right: [],
      wrong: one,
      hasPassages: true,
    })
    const today = Day.start(noon)
    // For the day it is the other way round: the four parts count, and the passage doesn't add a
    // fifth.
    expect((await learner().days.studied(today)).get(today)?.practised).toBe(4)
    const percent = async () => (await loadTopics(['1']))[0]?.progress?.progress
    // The passage counts with its 75 percent: 0.75 of 10 cards is 7.5, rounded down.
    expect(await percent()).toBe(7)
    for (const id of [1, 2, 3, 4, 5]) {
      await toggleMark(card(id, { parentId: '10', topicId: '1' }), 'ignored')
    }
    // Five ignored cards leave a total of five, and 0.75 of 5 is 15 percent.
    expect(await percent()).toBe(15)
  })

  test('files a bad score under the topic alone', async () => {
    await practice.record(logOf([[0, false]]))
    expect([await scoresOf('1'), await scoresOf('10')]).toEqual([[-1], []])
    // The score is negative, but the experience still grows by 1.
    expect((await learner().profiles.current())?.experience).toBe(1)
  })

  test.each([
    { who: 'administrators', codes: [1], what: 'a review', experience: 1 },
    { who: 'administrators', codes: [1], what: 'a topic', topicId: '1', experience: 9 },
    { who: 'others', codes: [], what: 'a review', experience: 9 },
  ])('gives $who $experience points of experience for $what', async given => {
    const { codes, topicId, experience } = given
    currentUser().permission = Permission.create({ codes })
    const right = [1, 2, 3].map((id): [number, boolean] => [id, true])
    // In the cases of a review `topicId` is undefined, and spreading it in replaces the '1' from
    // `logOf`.
    await practice.record({ ...logOf(right), topicId })
    expect((await learner().profiles.current())?.experience).toBe(experience)
  })
})

/** Stores each answer, as a running game does. */
async function keep(log: GameLog) {
  // Each call passes all answers so far, not just the newest one.
  for (const at of log.answers.keys()) {
    await practice.keepAnswers({ ...log, answers: log.answers.slice(0, at + 1) })
  }
}

describe('a game that the app was ended in', () => {
  const log = () =>
    logOf([
      [0, true],
      [1, false],
    ])

  test('is recorded at the next start, once', async () => {
    await keep(log())
    // Read before the game is recorded, since it isn't kept after that.
    const [kept] = await practice.keptLogs()
    await recordLostGame()
    await recordLostGame()
    expect(await progressOf('0')).toMatchObject({ history: [1] })

    // Everything was saved, but the learner saw an error and tried again.
    await practice.record(kept!)
    // Still the two answers of one game: recording the same log again adds nothing.
    expect(await counts('content')).toMatchObject([{ answerNum: 2, correctNum: 1 }])
  })

  test('is recorded whole, also if another window has saved its beginning', async () => {
    const played = logOf([0, 1, 2, 3].map(id => [id, true]))
    await keep({ ...played, answers: played.answers.slice(0, 2) })
    // The learner was about to log out there, but went on here.
    await recordOpenGames()
    // The log grows under the same id after its first two answers were saved, so each search may
    // add only the one new answer.
    for (const count of [3, 4]) {
      await practice.keepAnswers({ ...played, answers: played.answers.slice(0, count) })
      await recordLostGame()
      expect(await counts('content')).toMatchObject([{ answerNum: count, correctNum: count }])
    }
    await practice.record(played)
    expect(await counts('content')).toMatchObject([{ answerNum: 4, correctNum: 4 }])
  })

  test('leaves nothing to record when it came to its end', async () => {
    const played = log()
    await keep(played)
    await practice.record(played)
    expect(await practice.keptLogs()).toEqual([])
  })

  test('stays kept when saving fails', async () => {
    await keep(log())
    // Fails at each attempt, unlike a mock for one call. The error has to reach the caller, and
    // both answers have to stay stored for the next start.
    vi.spyOn(practice, 'save').mockRejectedValue(new Error('disk full'))
    await expect(recordLostGame()).rejects.toThrow('disk full')
    expect((await practice.keptLogs())[0]?.answers).toHaveLength(2)
  })
})

test('a game that is being saved follows a guest who signs in, and waits for who logs out', async () => {
  // Taken before the spy replaces it, so the mock can still do the real loading.
  const { loadLearner } = practice
  const whileSaving = (work: () => unknown) =>
    vi.spyOn(practice, 'loadLearner').mockImplementationOnce((...args) => {
      work()
      return loadLearner(...args)
    })
  const ann = UserInfo.create({ id: 'ann', name: 'Ann', loggedIn: true })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  whileSaving(() => beginSession(ann))
  // The first attempt fails, but the person is still the same for `recordNow`, so it tries again
  // under Ann's id without asking.
  expect(await recordNow(logOf([[1, true]]))).toBeDefined()
  expect(await learner().progress.load()).toMatchObject([{ cardId: '1', userId: 'ann' }])

  whileSaving(() => beginAsGuest())
  // After a log-out the person is another one, so the game goes to `recordLater` and nothing is
  // returned.
  expect(await recordNow(logOf([[2, true]]))).toBeUndefined()
  expect(await learner().progress.load()).toEqual([])
  beginSession(ann)
  // Only card 1 from the first game. The second game still waits for its next attempt.
  expect(await learner().progress.load()).toHaveLength(1)
})
