import type { CardIds } from '../../core/places'
import { settings } from '../../core/settings'
import { practice } from '../../data/study/practice'
import { numbersFrom, shuffled } from '../../model/basics/random'
import { spokenText } from '../../model/learning/cards'
import type { ChallengeAnswer, Quiz } from '../../model/learning/challenges'
import { Card } from '../../model/records'
import { GameType, SourceCode } from '../../model/records/codes'
import { text } from '../../texts'
import { type Asking, askCard } from '../asking/ask'
import { findLenders } from '../asking/lenders'
import { turned } from '../engine/listening'
import type { Deck } from '../engine/question'
import { inTurns, orderForGame } from '../engine/select'
import { askedSide, isWord, sideOf } from '../engine/sides'
import { type Choice, choice } from '../kinds/choice/choice'
import { isPlayable, kindOfType, type Question } from '../kinds/kinds'

/** Makes the questions of a challenge, in the format that all players receive. */
export async function drawQuizzes(cardIds: CardIds, count: number): Promise<Quiz[]> {
  const loaded = await practice.loadCards({ mode: 'practice', source: 'CHALLENGE', cardIds }, 0)
  const fair = loaded.filter(card => isPlayable(card) && (!isWord(card) || card.backImage))
  const cards = inTurns(orderForGame(shuffled(fair), settings().studyOrder === 1)).map(
    withoutTranslation,
  )
  const lenders = await findLenders(cards)
  const deck: Deck & Asking = {
    cards,
    waiting: [],
    gameTypes: [GameType.choice],
    percent: 0,
    isMixed: true,
    lenders: card => lenders(card).map(withoutTranslation),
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

/** Asks a word by its picture, since the other players may have another native language. */
const withoutTranslation = (card: Card): Card =>
  isWord(card) ? { ...turned(card), frontText: '' } : card

/** Returns nothing if the question can't be sent in a challenge. */
export function writeQuiz(question: Question, choices: readonly Choice[]): Quiz | undefined {
  const { card, gameType } = question
  const isCarried = choices.every(({ image, text }) => text.trim() && !image)
  if (!kindOfType(gameType)?.isQuick || !isCarried || !Number.isSafeInteger(Number(card.id))) {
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
    // In a challenge, text is shown instead of being read by speech synthesis.
    questionSound: card.frontSound === spokenText ? '' : card.frontSound,
    answers: choices.map(({ text }, i) => ({ a: text, i })),
    correctIndex: right.at(-1) ?? -1,
    ...(right.length > 1 && { correctIndexes: right }),
    ...(gameType !== GameType.choice && { gameType, code: card.code }),
  }
}

/**
 * Rebuilds the question from a challenge, the same for all players. Returns nothing if it can't be
 * answered.
 */
export function readQuiz(quiz: Quiz): Question | undefined {
  const { gameType = GameType.choice } = quiz
  const card = cardOf(quiz)
  if (!rightOf(quiz).length || !kindOfType(gameType)?.isQuick) return undefined
  if (gameType !== GameType.choice) {
    // Only statements need the card's wrong answers. A typed question must not have any.
    const asked = gameType === GameType.statement ? card : { ...card, multiChoices: [] }
    const deck = { cards: [asked], waiting: [], lenders: () => [], percent: 0, isMixed: true }
    const made = kindOfType(gameType)?.make(asked, { ...deck, random: numbersFrom(quiz.id) })
    if (made) return made as Question
  }
  const right = rightOf(quiz)
  const choices = quiz.answers
    .map(({ a, i }) => ({ ...sideOf(a), i, right: right.includes(a) }))
    .sort((a, b) => a.i - b.i)
  return choices.length > 1
    ? { kind: 'choice', card, gameType: GameType.choice, front: askedSide(card), choices }
    : undefined
}

const rightOf = ({ answers, correctIndex, correctIndexes = [correctIndex] }: Quiz) =>
  answers.flatMap(({ a }, place) => (correctIndexes.includes(place) ? a : []))

function cardOf(quiz: Quiz): Card {
  const right = rightOf(quiz)
  return Card.create({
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
    multiChoices: quiz.answers.flatMap(({ a }) => (right.includes(a) ? [] : a)),
    code: quiz.code ?? '',
  })
}

/** Adds to each choice the names of the other players who chose it. */
export function withNames(question: Question, chosen: readonly (readonly [number, string])[]) {
  if (question.kind !== 'choice') return question
  const namesAt = (at: number) =>
    chosen.flatMap(([index, name]) => (index === at ? name : [])).join(', ')
  const choices = question.choices.map((choice, at) => ({ ...choice, by: namesAt(at) }))
  return { ...question, choices }
}

/** Converts a response to the format of the service. */
export function writeResponse(question: Question, response: unknown) {
  const index = positionOf(response)
  if (question.kind === 'spelling') return { index, text: (response as { text: string }).text }
  if (question.kind !== 'order') return { index }
  const words = (response as readonly number[]).map(position => question.words[position])
  return { index, text: words.join(' ') }
}

/** Returns the response for the question element, if it can be restored. */
export function readResponse(question: Question, { index, text = '' }: ChallengeAnswer): unknown {
  if (question.kind === 'choice') return [index]
  if (question.kind === 'statement') return index === 1
  if (question.kind === 'order') return positionsIn(text, question.words)
  return question.kind === 'spelling' ? { text, isSent: true } : undefined
}

/** Finds the words in the order in which the text has them. */
function positionsIn(text: string, words: readonly string[]): number[] {
  const found: number[] = []
  for (let rest = `${text} `; rest; ) {
    const next = words.findIndex((word, at) => !found.includes(at) && rest.startsWith(`${word} `))
    if (next < 0) return found
    found.push(next)
    rest = rest.slice(words[next]!.length + 1)
  }
  return found
}

/** The position of the chosen answer. Other responses than choices give 0 or 1. */
function positionOf(response: unknown): number {
  if (Array.isArray(response)) return Number(response.at(-1) ?? 0)
  return typeof response === 'boolean' ? Number(response) : 0
}
