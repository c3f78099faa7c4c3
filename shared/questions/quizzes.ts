import { numbersFrom } from '../basics/random'
import { spokenText } from '../learning/cards'
import {
  type ChallengeAnswer,
  type ChallengeAnswers,
  isShort,
  type Quiz,
} from '../learning/challenges'
import { Card } from '../records'
import { GameType, LanguageId, SourceCode } from '../records/codes'
import { text } from '../texts'
import type { Choice } from './kinds/choice'
import type { SentResponse } from './kinds/kind'
import { kindOf, kindOfType, type Question } from './kinds/kinds'
import { askedSide, isShown, rightAnswers, sideOf } from './parts/sides'

/** Returns nothing if the question can't be sent in a challenge. */
export function writeQuiz(question: Question, choices: readonly Choice[]): Quiz | undefined {
  const { card, gameType } = question
  const isCarried = choices.every(({ image, text }) => text.trim() && !image)
  if (!kindOfType(gameType)?.inChallenge || !isCarried || !Number.isSafeInteger(Number(card.id))) {
    return undefined
  }
  const right = choices.flatMap((choice, index) => (choice.right ? index : []))
  const quiz: Quiz = {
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
    ...(gameType !== GameType.choice && {
      gameType,
      code: card.code,
      language: card.backLanguage ?? 0,
    }),
  }
  return isShort(quiz) ? quiz : undefined
}

/**
 * Rebuilds the question from a challenge, the same for all players. Returns nothing if it can't be
 * answered.
 */
export function readQuiz(quiz: Quiz): Question | undefined {
  const { gameType = GameType.choice } = quiz
  const card = cardOf(quiz)
  if (!rightAnswers(card).some(isShown) || !kindOfType(gameType)?.inChallenge) return undefined
  if (gameType !== GameType.choice) {
    const deck = { cards: [card], waiting: [], lenders: () => [], percent: 0, isMixed: true }
    // Some kinds need the wrong answers of the card, others only ask cards without any.
    for (const asked of [card, { ...card, multiChoices: [] }]) {
      const made = kindOfType(gameType)?.make(asked, { ...deck, random: numbersFrom(quiz.id) })
      if (made) return made
    }
  }
  const right = rightOf(quiz)
  const choices = quiz.answers
    .map(({ a, i }) => ({ ...sideOf(a, card.backLanguage), i, right: right.includes(a) }))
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
    // Older apps don't send it, and judge English spellings for all languages.
    backLanguage: quiz.language ?? LanguageId.english,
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

/**
 * Checks the answers that a device has sent: an answer only counts as right if the response confirms
 * it.
 */
export function judgeAnswers(quizzes: readonly Quiz[], given: ChallengeAnswers): ChallengeAnswers {
  const known = new Map(quizzes.map(quiz => [String(quiz.id), quiz]))
  return new Map(
    [...given].flatMap(([card, answer]) => {
      const quiz = known.get(card)
      return quiz ? [[card, { ...answer, right: answer.right && isRight(quiz, answer) }]] : []
    }),
  )
}

function isRight(quiz: Quiz, answer: ChallengeAnswer) {
  // Apps that don't know the kind of question ask a multiple choice instead. They send only the index.
  if (answer.text === undefined && isRightChoice(quiz, answer)) return true
  const question = readQuiz(quiz)
  const response = question && readResponse(question, answer)
  return response !== undefined && kindOf(question!).judge(question!, response)?.right === true
}

function isRightChoice(quiz: Quiz, { index }: ChallengeAnswer) {
  const chosen = quiz.answers.toSorted((a, b) => a.i - b.i)[index]
  return chosen !== undefined && rightOf(quiz).includes(chosen.a)
}

/** Converts a response to the format of challenges. */
export const writeResponse = (question: Question, response: unknown): SentResponse =>
  kindOf(question).inChallenge!.write(question, response)

/** Returns the response for the question element, if it can be restored. */
export const readResponse = (question: Question, answer: SentResponse): unknown =>
  kindOf(question).inChallenge?.read(question, answer)
