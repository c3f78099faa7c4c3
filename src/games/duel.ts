import type { CardIds } from '../core/places'
import { settings } from '../core/settings'
import { practice } from '../data/practice'
import type { Quiz } from '../model/challenges'
import { SourceCode } from '../model/codes'
import { Card } from '../model/records'
import { text } from '../texts'
import { askCard } from './ask'
import { borrowsAnswers, type Choice, choice } from './choice/choice'
import { inTurns, orderForGame } from './engine/select'
import { askedSide, sideOf } from './engine/sides'
import { isPlayable, kindOfType, type Question } from './kinds'

const choiceType = 3
/** Choices, written answers, orders and statements: a single response is judged, and soon given. */
const quickTypes = [choiceType, 4, 5, 17]

/** Makes the questions of a challenge, in the form in which both players get them. */
export async function drawQuizzes(cardIds: CardIds, count: number): Promise<Quiz[]> {
  const loaded = await practice.loadCards({ mode: 'practice', source: 'CHALLENGE', cardIds }, 0)
  const cards = inTurns(orderForGame(loaded.filter(isPlayable), settings().studyOrder === 1))
  const lenders = await practice.loadLenders(cards.filter(borrowsAnswers))
  const deck = {
    ...{ cards, waiting: [], gameTypes: [choiceType], percent: 0, isMixed: true },
    lenders: (card: Card) => lenders.get(card.parentId!) ?? [],
  }
  const quizzes: Quiz[] = []
  for (const card of cards) {
    if (quizzes.length === count) break
    const question = askCard(card, deck)
    const choices = question && choice.make(card, deck)?.choices
    const quiz = choices && writeQuiz(question, choices)
    if (quiz) quizzes.push(quiz)
  }
  return quizzes
}

/** Nothing where a challenge can't carry the question. */
export function writeQuiz(question: Question, choices: readonly Choice[]): Quiz | undefined {
  const { card, gameType } = question
  const isCarried = choices.every(({ image, text }) => text.trim() && !image)
  if (!quickTypes.includes(gameType) || !isCarried || !Number.isSafeInteger(Number(card.id))) {
    return undefined
  }
  const right = choices.flatMap((choice, index) => (choice.right ? index : []))
  return {
    id: Number(card.id),
    parentId: Number(card.parentId ?? 0),
    topicId: Number(card.topicId ?? -1),
    topicName: text('challenge'),
    questionText: card.frontText,
    hint: card.frontHint,
    level: card.difficultyLevel ?? 0,
    questionImage: card.frontImage,
    questionSound: card.frontSound,
    answers: choices.map(({ text }, i) => ({ a: text, i })),
    correctIndex: right.at(-1) ?? -1,
    ...(right.length > 1 && { correctIndexes: right }),
    ...(gameType !== choiceType && { gameType, code: card.code }),
  }
}

/** The question as it is asked: the same one for everybody. Nothing where nobody could answer it. */
export function readQuiz(quiz: Quiz): Question | undefined {
  const { answers, correctIndex, correctIndexes = [correctIndex], gameType = choiceType } = quiz
  const isRight = (place: number) => correctIndexes.includes(place)
  const right = answers.flatMap(({ a }, place) => (isRight(place) ? a : []))
  const card = Card.create({
    id: String(quiz.id),
    parentId: String(quiz.parentId),
    topicId: String(quiz.topicId),
    topicName: quiz.topicName,
    database: SourceCode.content,
    frontText: quiz.questionText,
    frontHint: quiz.hint,
    frontImage: quiz.questionImage,
    frontSound: quiz.questionSound,
    difficultyLevel: quiz.level,
    backText: right.length === 1 ? right[0] : '',
    backTexts: right.length > 1 ? right : [],
    multiChoices: answers.flatMap(({ a }, place) => (isRight(place) ? [] : a)),
    code: quiz.code ?? '',
  })
  if (!right.length || !quickTypes.includes(gameType)) return undefined
  if (gameType !== choiceType) {
    // Only a choice needs wrong answers of its own; a written answer must not have any.
    const asked = gameType === 17 ? card : { ...card, multiChoices: [] }
    const deck = { cards: [asked], waiting: [], lenders: () => [], percent: 0, isMixed: true }
    const made = kindOfType(gameType)?.make(asked, { ...deck, random: numbersFrom(quiz.id) })
    if (made) return made as Question
  }
  const choices = answers
    .map(({ a, i }, place) => ({ ...sideOf(a), i, right: isRight(place) || right.includes(a) }))
    .sort((a, b) => a.i - b.i)
  return choices.length > 1
    ? { kind: 'choice', card, gameType: choiceType, front: askedSide(card), choices }
    : undefined
}

/** The question with who else chose which of its answers. */
export function withNames(question: Question, chosen: readonly (readonly [number, string])[]) {
  if (question.kind !== 'choice') return question
  const namesAt = (at: number) =>
    chosen.flatMap(([index, name]) => (index === at ? name : [])).join(', ')
  const choices = question.choices.map((choice, at) => ({ ...choice, by: namesAt(at) }))
  return { ...question, choices }
}

/** The position that a response chose, as far as it is one. */
export function positionOf(response: unknown): number {
  if (Array.isArray(response)) return Number(response.at(-1) ?? 0)
  return typeof response === 'boolean' ? Number(response) : 0
}

/** Always the same numbers for a question, so that both players see the same. */
function numbersFrom(seed: number) {
  let state = (seed % 2_147_483_646) + 1
  return () => {
    state = (state * 48_271) % 2_147_483_647
    return state / 2_147_483_647
  }
}
