/*
 * Sends questions through the format of challenges and back, and checks that nothing needed for
 * judging gets lost. `quizOf` makes a question from a card and writes it as a quiz; the tests read
 * it again, answer it, and compare the verdict of the question's own kind with that of
 * `judgeAnswers`. The last tests cover what has to be refused, both on writing and on reading.
 */
import { expect, test } from 'vitest'
import { askCard } from '../../src/games/asking/ask'
import { card, deck } from '../../src/games/testing/fixtures'
import { type ChallengeAnswer, readGame, writeGame } from '../learning/challenges'
import { choice } from './kinds/choice'
import { kindOf, kindOfType, type Question } from './kinds/kinds'
import { judgeAnswers, readQuiz, readResponse, writeQuiz, writeResponse } from './quizzes'

const all = { cards: [], waiting: [] }

/**
 * The result may be of another kind than `gameType` asks for: if that kind makes no question from
 * the card, `askCard` picks one. The choices are made separately, so that a quiz of any kind also
 * carries a multiple choice for apps that don't know the kind.
 */
const quizOf = (made: ReturnType<typeof card>, gameType = 3) => {
  const dealt = { ...deck([card(2), card(3), card(4)]), ...all }
  const question = kindOfType(gameType)?.make(made, dealt) ?? askCard(made, dealt)!
  return writeQuiz(question as Question, choice.make(made, dealt)?.choices ?? [])
}

test.each([
  ['one right answer', card(1), 3, 1],
  ['several right answers', card(1, { backText: '', backTexts: ['a', 'b'] }), 3, 2],
])('the other player gets all that is right: %s', (_, made, gameType, count) => {
  const question = readQuiz(quizOf(made, gameType)!)
  if (question?.kind !== 'choice') throw new Error('Not a choice')
  // The response to a choice is the list of the chosen places, so the places of all right choices
  // must be judged right.
  const right = question.choices.flatMap(({ right }, index) => (right ? index : []))
  expect(right).toHaveLength(count)
  expect(kindOf(question).judge(question, right)?.right).toBe(true)
})

test('an order of words travels as one, and both get the same', () => {
  const sentence = card(1, { frontText: 'She has ____ a letter today', backText: 'written' })
  const quiz = quizOf(sentence, 5)!
  const question = readQuiz(quiz)
  expect(question?.kind).toBe('order')
  // Reading twice gives the same order because the random numbers start from the quiz's id.
  expect(readQuiz(quiz)).toEqual(question)
  if (question?.kind !== 'order') throw new Error('Not an order')
  // A response is a list of places in `words`. Whether it is right doesn't matter here, only that
  // it arrives unchanged.
  const order = [...question.words.keys()].toReversed()
  const answer = { right: false, time: 1, ...writeResponse(question, order) }
  const answers = new Map([[String(quiz.id), answer]])
  // Goes through the written form of the whole game, so the response must survive that as well.
  const sent = readGame(writeGame({ quizzes: [quiz], answers }))!
  expect(readResponse(question, sent.answers.get(String(quiz.id))!)).toEqual(order)
})

const typed = { backText: 'cat', multiChoices: [] }
const gap = { frontText: 'She has ____ a letter today', backText: 'written' }

/** The service's verdict on an answer that the device calls right. */
const isBelieved = (quiz: NonNullable<ReturnType<typeof quizOf>>, answer: object) => {
  // `right` is true because a false would be kept without looking at the response.
  const given = { right: true, time: 1, index: 0, ...answer } as ChallengeAnswer
  return judgeAnswers([quiz], new Map([[String(quiz.id), given]])).get(String(quiz.id))!.right
}

// Each row ends with a right and a wrong response. Those for the order are set in the test, since
// the places of the words are only known once the question was read.
test.each<[string, number, object, unknown, unknown]>([
  ['choice', 3, { backText: '', backTexts: ['a', 'b'] }, [0, 1], [0, 2]],
  ['spelling', 4, typed, { text: 'Cat', isSent: true }, { text: 'dog', isSent: true }],
  ['order', 5, gap, 0, 1],
  ['statement', 17, {}, true, false],
])('the service judges a %s as the app does', (kind, gameType, more, first, second) => {
  const quiz = quizOf(card(1, more), gameType)!
  const question = readQuiz(quiz)!
  expect(question.kind).toBe(kind)
  let responses = [first, second]
  if (question.kind === 'order') {
    // If `words` were letter, She, a, has, today, written, then "She has written a letter today"
    // would give 1, 3, 5, 2, 0, 4.
    const order = question.sentences[0].split(' ').map(word => question.words.indexOf(word))
    responses = [order, order.toReversed()]
  }
  const verdicts = responses.map(response => kindOf(question).judge(question, response)!.right)
  const believed = responses.map(response => isBelieved(quiz, writeResponse(question, response)))
  expect(believed).toEqual(verdicts)
  // One response must be right and the other wrong; otherwise judges that agree on everything
  // would pass.
  expect(new Set(verdicts).size).toBe(2)
})

test('an app that asks a multiple choice instead sends the index of the answer', () => {
  const quiz = quizOf(card(1, typed), 4)!
  // Without `text`, the index alone decides. It counts the answers sorted by `i`, which
  // `writeQuiz` sets to their places.
  const believed = quiz.answers.map((_, index) => isBelieved(quiz, { index }))
  expect(believed).toEqual(quiz.answers.map((_, index) => index === quiz.correctIndex))
})

test.each([
  ['Hà Nội', 'spelling'],
  ["it's", 'spelling'],
  ['24/7', 'choice'],
])('"%s" is asked as %s', (backText, kind) => {
  expect(readQuiz(quizOf(card(1, { ...typed, backText }), 4)!)?.kind).toBe(kind)
})

test('a question that no app can have asked is left out', () => {
  const quiz = quizOf(card(1, typed), 4)!
  const read = (changes: object) =>
    readGame(writeGame({ quizzes: [{ ...quiz, ...changes }], answers: new Map() }))!.quizzes
  // Shows that the unchanged quiz gets through, so the empty results below are due to the changes.
  expect(read({})).toHaveLength(1)
  const long = Array.from({ length: 40_000 }, () => 9)
  const endless = { answers: long.map(i => ({ a: '', i })) }
  for (const changes of [endless, { correctIndexes: long }, { code: 'a\n'.repeat(40_000) }]) {
    expect(read(changes)).toEqual([])
  }
  // Place 0 gets "null" and place 1 a blank, so both right answers have nothing to show.
  const blank = quiz.answers.map(({ i }) => ({ a: i % 2 ? ' ' : 'null', i }))
  for (const gameType of [3, 4, 5, 17]) {
    const made = { ...quiz, answers: blank, gameType, correctIndexes: [0, 1] }
    expect(readQuiz(made)).toBeUndefined()
    // Without the list, `correctIndex` counts, and the card gets a single `backText` instead of
    // several `backTexts`.
    expect(readQuiz({ ...made, correctIndexes: undefined })).toBeUndefined()
  }
})

test('what one response can not judge is left out', () => {
  const dealt = { ...deck([card(2)]), ...all }
  const pairs = { ...choice.make(card(1), dealt)!, gameType: 6 }
  expect(writeQuiz(pairs, pairs.choices)).toBeUndefined()
  // The right answer is only a picture, but `writeQuiz` needs a text for every choice.
  expect(quizOf(card(1, { backText: '', backImage: 'flag.svg' }))).toBeUndefined()
})
