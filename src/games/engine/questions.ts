import { faceText } from '../../model/cards'
import { SourceCode, TopicType } from '../../model/codes'
import type { Id } from '../../model/fields'
import { type Random, shuffled } from '../../model/random'
import type { Card } from '../../model/records'

/** What one side of a card shows. */
export interface Side {
  text: string
  image: string
  sound: string
  hint: string
  /** In which the text is spoken to whoever asks for it; 0 where it stays silent. */
  language: number
}

interface QuestionBase {
  card: Card
  /** Answers are recorded under this type. The study game's type leaves the boxes alone. */
  gameType: number
  front: Side
}

export interface Choice extends Side {
  right: boolean
}

export interface ChoiceQuestion extends QuestionBase {
  kind: 'choice'
  choices: readonly Choice[]
}

/** The learner turns the card over, and says whether the answer was known. */
export interface FlipQuestion extends QuestionBase {
  kind: 'flip'
  back: Side
}

/** One question of a game, as plain data. Views are chosen by its kind. */
export type Question = ChoiceQuestion | FlipQuestion

const studyType = 1
const choiceType = 3

/** Words are learnt by ear too, and their sides are translations of each other. */
export const isWord = ({ database }: Card) => database === SourceCode.vocabulary

/** Tasks that only their own views can show. */
const taskTypes: readonly number[] = [TopicType.speaking, TopicType.writing]

/** Whether a practice can ask the card. */
export const isPlayable = (card: Card) =>
  card.hasChild !== 1 && !taskTypes.includes(card.type ?? 0) && isComplete(card)

/** Whether the card has something to ask and something to answer. */
export const isComplete = (card: Card) => !isBlank(frontOf(card)) && !isBlank(backOf(card))

/**
 * Asks for the right one of several answers. A card without wrong answers of its own borrows those of
 * other cards; when there is none to borrow either, the learner judges the own answer.
 */
export function practiceQuestion(
  card: Card,
  lenders: readonly Card[],
  level: number,
  random?: Random,
): Question {
  const right = rightAnswers(card).map(side => ({ ...side, right: true }))
  const own = card.multiChoices.map(text => ({ ...sideOf(text), right: false }))
  const taken = new Set([...card.backTexts.map(sideOf), ...right].map(look))
  let wrong = withoutTwins(own, taken)
  if (wrong.length === 0) {
    const borrowed = lenders
      .filter(other => other.id !== card.id && isPlayable(other))
      .flatMap(other => rightAnswers(other).slice(0, 1))
      .map(answer => ({ ...answer, hint: '', right: false }))
    wrong = withoutTwins(borrowed, taken).slice(0, wrongAnswersAt(level))
  }
  if (wrong.length === 0) return { ...flipQuestion(card), gameType: choiceType }
  return {
    kind: 'choice',
    card,
    gameType: choiceType,
    front: isWord(card) ? frontOf(card) : { ...frontOf(card), language: 0 },
    choices: shuffled([...right, ...wrong], random),
  }
}

export const studyQuestion = (card: Card): FlipQuestion => ({
  ...flipQuestion(card),
  gameType: studyType,
})

/** What both sides say about a word stands beside the word. */
function flipQuestion(card: Card): FlipQuestion {
  const front = frontOf(card)
  const back = backOf(card)
  const hint = [front.hint, back.hint].filter(Boolean).join('<br>')
  return {
    kind: 'flip',
    card,
    gameType: studyType,
    front: isWord(card) ? { ...front, hint } : front,
    back: isWord(card) ? { ...back, hint: '' } : back,
  }
}

/** Listening counts apart from reading in the learner's statistics. */
export const skillOf = (card: Card): Id => (card.frontSound ? '-200' : '-100')

/** Whether the card needs other cards for its wrong answers. */
export const borrowsAnswers = (card: Card) => card.multiChoices.length === 0

/** What is told after the answer: the right one, and why it is. */
export function explain(question: Question) {
  const right = question.kind === 'flip' ? [question.back] : question.choices.filter(isRight)
  const answer = right.map(side => side.text).filter(Boolean)
  const hints = [question.front.hint, right[0]?.hint ?? '']
  const why = hints
    .filter(hint => hint && !answer.some(text => isSameText(text, hint)))
    .join('<br>')
  const typeOfWord = faceText(question.card.typeOfWord ?? '')
  return {
    answer: answer.join('<br>'),
    why: why && typeOfWord ? `(${typeOfWord}) ${why}` : why,
  }
}

const isRight = (choice: Choice) => choice.right

/** Whether two texts say the same to a reader. */
export const isSameText = (a: string, b: string) =>
  a.trim().toLowerCase() === b.trim().toLowerCase()

/** Judges the choices that were tapped so far; it is done when as many are as there are right ones. */
export function judge({ choices }: ChoiceQuestion, picked: readonly number[]) {
  return {
    done: picked.length >= choices.filter(isRight).length,
    right: picked.every(index => choices[index]?.right),
  }
}

const wrongAnswersAt = (level: number) => (level < 2 ? 2 : level < 4 ? 3 : 4)

const sideOf = (text: string): Side => ({
  text: faceText(text),
  image: '',
  sound: '',
  hint: '',
  language: 0,
})

const frontOf = (card: Card): Side => ({
  ...withPicture(card.frontText, card.frontImage),
  sound: card.frontSound,
  hint: faceText(card.frontHint),
  language: card.frontLanguage ?? 0,
})

function backOf(card: Card): Side {
  const text = card.childCards.length > 0 ? childTexts(card) : card.backText
  return {
    ...withPicture(text || listOf(card.backTexts), card.backImage),
    sound: card.backSound,
    hint: faceText(card.backHint),
    language: card.backLanguage ?? 0,
  }
}

function rightAnswers(card: Card): Side[] {
  const back = backOf(card)
  if (card.backText || card.backTexts.length === 0) return [back]
  const answers = card.backTexts.filter(text => text.trim()).map(sideOf)
  return withoutTwins(answers, new Set()).map(answer => ({ ...answer, hint: back.hint }))
}

const listOf = (texts: readonly string[]) =>
  texts.length > 1 ? texts.map(text => `– ${text}`).join('<br>') : (texts[0] ?? '')

const childTexts = (card: Card) =>
  card.childCards.map((child, index) => `<b>${index + 1}</b>. ${child.frontText}`).join('<br><br>')

const withPicture = (text: string, image: string) =>
  !image && text.startsWith('data:image/')
    ? { text: '', image: text }
    : { text: faceText(text), image: image.replace(/^\//, '') }

const isBlank = (side: Side) => !side.text.trim() && !side.image && !side.sound

/** Two answers that a learner can't tell apart look the same. */
const look = (side: Side) => `${side.text.replace(/(\s|&nbsp;)+/g, ' ').trim()}|${side.image}`

function withoutTwins<T extends Side>(sides: readonly T[], taken: ReadonlySet<string>): T[] {
  const seen = new Set(taken)
  return sides.filter(side => {
    const own = look(side)
    if (isBlank(side) || seen.has(own)) return false
    seen.add(own)
    return true
  })
}
