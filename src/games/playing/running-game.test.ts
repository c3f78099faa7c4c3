/*
 * Plays whole games through RunningGame and compares what was answered with what the learner's
 * progress holds afterwards. Each test opens a game on a shared abort signal that stands for the
 * screen, starts it with questions made from fixture cards, responds, and ends it or lets
 * recordLostGame pick up the stored answers. Opening a game aborts the signal of the one before,
 * so tests should go through open(). The last test mixes random taps to check that overlapping
 * saves neither lose nor double an answer.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { randomInt } from '../../../shared/basics/random'
import { listening } from '../../../shared/editions/listening'
import type { Question } from '../../../shared/questions/kinds/kinds'
import { type Card, Topic, UserInfo } from '../../../shared/records'
import { beginSession } from '../../core/session'
import { learner } from '../../data/learner/learner'
import { useEdition } from '../../data/testing/edition'
import { openTopic } from '../../data/testing/topic'
import { askCards } from '../asking/ask'
import { card, deck, seeded } from '../testing/fixtures'
import { recordLostGame } from './record'
import { currentState } from './round'
import { RunningGame } from './running-game'

const topic = Topic.create({
  id: '1',
  database: 2,
  childIds: ['10'],
  totalCardNum: 6,
  examCardNum: 6,
})

const choice = (id: number, more: Partial<Card> = {}) =>
  card(id, { multiChoices: ['x', 'y'], orderIndex: id, ...more })

/** A text with three questions, whose ids are ten times as high. */
const textWithQuestions = (id: number) =>
  card(id, {
    hasChild: 1,
    childCards: [0, 1, 2].map(index => choice(id * 10 + index, { parentId: String(id) })),
  })

const words = [1, 2, 3].map(id => choice(id))
/**
 * The questions of text 4 have the ids 40 to 42, those of text 5 the ids 50 to 52.
 */
const texts = [4, 5].map(textWithQuestions)

const questionsOf = (cards: readonly Card[]) => askCards(cards, cards.length, deck())

let screen = new AbortController()

/** Leaves the game before and opens another. */
function open() {
  // The abort also ends the old game's listening for session changes, so a later sign-in can't
  // make it store its answers again.
  screen.abort()
  screen = new AbortController()
  return new RunningGame(
    { mode: 'practice', source: 'TOPIC', topic, topics: [topic] },
    screen.signal,
  )
}

afterEach(() => void vi.restoreAllMocks())
beforeEach(() => {
  screen.abort()
  return openTopic(topic, [...words, ...texts])
})

/** The position of a right or wrong choice. */
const pick = (question: Question, isRight: boolean) =>
  question.kind === 'choice' ? [question.choices.findIndex(({ right }) => right === isRight)] : []

/** Answers a question of the current text; returns the response that is given then. */
function answerPart(game: RunningGame, part: number, isRight = true) {
  // A response to a text holds all its parts at once and replaces the one before. The parts given
  // earlier are therefore copied in, and those without an answer stay undefined.
  const { question, response } = currentState(game.round!)
  if (question.kind !== 'passage') throw new Error('This is no text')
  const given = (response as { parts: unknown[] } | undefined)?.parts ?? []
  const parts = question.parts.map((_, index) => given[index])
  game.respond({ parts: parts.with(part, pick(question.parts[part]!, isRight)) })
}

/** The results of each card, oldest first. */
async function histories(): Promise<Record<string, string>> {
  // A card that was answered right and then wrong reads '10'; one without saved progress has no
  // entry.
  const known = await learner().progress.load()
  return Object.fromEntries(known.map(({ cardId, history }) => [cardId, history.join('')]))
}

test('a text that is left half-answered waits as it was, and only its answers count', async () => {
  const game = open()
  await game.startNew(async () => questionsOf(texts), true)
  answerPart(game, 0)
  answerPart(game, 2, false)
  const { response } = currentState(game.round!)
  game.moveBy(1)
  expect(currentState(game.round!).response).toBeUndefined()
  game.moveBy(-1)
  // The same object must come back, because showQuestion leaves the state of a test question
  // untouched, while in a practice it would clear the response.
  expect(currentState(game.round!).response).toBe(response)

  const ended = await game.end()
  // Part 1 was never answered, so the first text has two results instead of three, and card 41 is
  // missing from the histories.
  expect(ended?.round.states.map(({ first }) => first?.parts)).toEqual([[true, false], undefined])
  expect(await histories()).toEqual({ 40: '1', 42: '0' })
})

test.each([false, true])('a text without any answer does not count (a test: %s)', async isTest => {
  const typed = card(7, {
    hasChild: 1,
    childCards: [card(70), choice(71, { backText: '', backTexts: ['1', '2'] })],
  })
  const game = open()
  await game.startNew(async () => questionsOf([typed]), isTest)
  // A blank text and one of two required answers are both only begun. Nothing is left to count, so
  // the round has no answers and end() returns undefined.
  game.respond({ parts: [{ text: ' ' }, [0]] })
  expect(await game.end()).toBeUndefined()
  expect(await histories()).toEqual({})
})

test('the questions of a test that stayed open can still count for the score', async () => {
  const restore = useEdition({ ...listening, nestsContent: true })
  try {
    const play = async (parts: number[]) => {
      const game = open()
      await game.startNew(async () => questionsOf(texts.slice(0, 1)), true)
      for (const part of parts) answerPart(game, part)
      await game.end()
      return (await learner().progress.firstAnswers(['40', '41', '42'])).size
    }
    // The first game leaves card 42 open. The second answers it and raises the number from 2 to 3,
    // where a third full game leaves it.
    expect(await play([0, 1])).toBe(2)
    expect(await play([0, 1, 2])).toBe(3)
    expect(await play([0, 1, 2])).toBe(3)
  } finally {
    restore()
  }
})

test('a game that gives way to another is saved once, even if the learner leaves meanwhile', async () => {
  const game = open()
  await game.startNew(async () => questionsOf(words))
  game.respond(pick(currentState(game.round!).question, true))
  let arrive = (_: Question[]) => {}
  // Saving begins at once, but the questions stay on their way until arrive is called, so the
  // learner can leave in between.
  const next = game.startNew(
    () =>
      new Promise(resolve => {
        arrive = resolve
      }),
  )
  await vi.waitFor(async () => expect(Object.keys(await histories())).toHaveLength(1))
  // This gets the same promise that startNew waits for, so nothing is saved twice. startNew waited
  // first and has called load by the time this goes on, so arrive is set. The abort in end() then
  // makes startNew return false.
  const ended = await game.end()
  arrive(questionsOf(words))
  expect(await next).toBe(false)
  // The game stays closed, since only a startNew that gets through clears the ending.
  expect(game.respond([0])).toBeUndefined()
  expect(ended?.round.answers).toHaveLength(1)
  expect(await learner().statistics.about('content')).toMatchObject([{ answerNum: 1 }])
})

test('a guest who signs in during a game takes its answers along, but nobody else gets them', async () => {
  const game = open()
  await game.startNew(async () => questionsOf(words))
  const answer = () => game.respond(pick(currentState(game.round!).question, true))
  const signIn = (id: string) => beginSession(UserInfo.create({ id }))
  answer()
  // The session change makes the game store its first answer again from position 0, now for this
  // account.
  signIn('ann')
  game.next()
  answer()
  signIn('ben')
  await recordLostGame()
  // Ben is another person, so the stored answers must not reach his progress; they have to wait
  // until ann is back.
  expect(await histories()).toEqual({})
  signIn('ann')
  await recordLostGame()
  expect(Object.values(await histories())).toEqual(['1', '1'])
})

test('nothing begins on a screen that was left', async () => {
  const game = open()
  // The screen is left while the questions load. The signal passed to load combines the screen's
  // with the game's own, so it is aborted too.
  const hasBegun = game.startNew(async signal => {
    screen.abort()
    expect(signal.aborted).toBe(true)
    return questionsOf(words)
  })
  expect(await hasBegun).toBe(false)
  expect(game.round).toBeUndefined()
})

test.each([
  { what: 'a practice', isTest: false, cards: words },
  { what: 'a test', isTest: true, cards: [...words, ...texts] },
])('whatever is tapped in $what, each answer is saved once', async ({ isTest, cards }) => {
  const random = seeded(7)
  // Nobody answers the same question twice in a millisecond.
  let now = Date.now()
  vi.spyOn(Date, 'now').mockImplementation(() => ++now)
  const given: string[] = []
  const noteAnswer = (id: string, right: boolean) => given.push(`${id} ${right ? 1 : 0}`)
  let game = open()
  let isOver = false

  const taps = {
    answer() {
      const current = game.round && currentState(game.round)
      if (!current) return
      const isRight = randomInt(2, random) === 0
      if (current.question.kind === 'passage') {
        const part = randomInt(3, random)
        const { id } = current.question.parts[part]!.card
        const parts = (current.response as { parts: unknown[] } | undefined)?.parts
        // Noted beforehand, because respond returns undefined until the whole text can be judged.
        // The conditions repeat those under which the tap counts, and a part that has an answer is
        // not tapped again.
        if (!parts?.[part] && game.isOpen && !current.answered) noteAnswer(id!, isRight)
        if (!parts?.[part]) answerPart(game, part, isRight)
      } else if (game.respond(pick(current.question, isRight)) !== undefined) {
        noteAnswer(current.question.card.id!, isRight)
      }
    },
    continue() {
      if (game.next()) isOver = true
    },
    move: () => isTest && game.moveBy(randomInt(3, random) - 1),
    // Not awaited, like quitting, so that the next taps fall into the time of saving and loading.
    changeSettings: () => void game.startNew(async () => questionsOf(cards), isTest),
    quit: () => {
      isOver = true
      return void game.end()
    },
    async wait() {
      await new Promise(resolve => setTimeout(resolve, randomInt(8, random)))
    },
  }
  const often = [taps.answer, taps.answer, taps.answer, taps.continue, taps.continue, taps.move]
  // Of 16 entries six are answers and one quits, so 600 taps bring about 37 quits besides the
  // games that run out of questions.
  const all = [...often, ...often, taps.wait, taps.wait, taps.changeSettings, taps.quit]

  await game.startNew(async () => questionsOf(cards), isTest)
  for (let tap = 0; tap < 600; tap++) {
    await all[randomInt(all.length, random)]!()
    if (!isOver) continue
    // Half of the games end with the app closed instead of a result.
    if (randomInt(2, random)) await game.end()
    else await recordLostGame()
    isOver = false
    game = open()
    await game.startNew(async () => questionsOf(cards), isTest)
  }
  await game.end()
  // A history of '10' for card 2 becomes '2 1' and '2 0', the form in which the taps were noted.
  const saved = Object.entries(await histories()).flatMap(([id, results]) =>
    [...results].map(result => `${id} ${result}`),
  )
  // A judged text also has a result of its own under id 4 or 5, which no tap noted. The space in
  // the pattern keeps 40 to 52 in. Both lists are sorted because cards and taps come in different
  // orders.
  expect(saved.filter(one => !/^[45] /.test(one)).sort()).toEqual(given.sort())
})
