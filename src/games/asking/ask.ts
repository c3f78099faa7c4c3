import { masteryLevel, needsChoices } from '../../../shared/learning/cards'
import { isShortAnswer } from '../../../shared/learning/study'
import { borrowsAnswers, choice } from '../../../shared/questions/kinds/choice'
import { flip } from '../../../shared/questions/kinds/flip'
import { ownerOf, type Question } from '../../../shared/questions/kinds/kinds'
import { spelling } from '../../../shared/questions/kinds/spelling'
import { cardsOf, type Deck } from '../../../shared/questions/parts/question'
import type { Card } from '../../../shared/records'
import { GameType } from '../../../shared/records/codes'
import { chooseKind } from './mix'

export interface Asking extends Omit<Deck, 'cards' | 'waiting'> {
  /** The game types that the learner has chosen. */
  readonly gameTypes: readonly number[]
  /** Whether short answers of cards without wrong choices of their own are typed instead of chosen. */
  readonly typesAnswers?: boolean
  /** Whether the edition has an exam score. */
  readonly isExam?: boolean
}

/**
 * Makes up to `count` questions from the cards, in their order. Some kinds use several cards for one question. They are
 * left out where too few cards would remain to fill the game; `spare` is how many others can fill it up.
 */
export function askCards(
  cards: readonly Card[],
  count: number,
  asking: Asking,
  spare = Number.POSITIVE_INFINITY,
): Question[] {
  const questions: Question[] = []
  let waiting = cards
  while (waiting.length > 0 && questions.length < count) {
    const [card, ...others] = waiting
    const deck = { ...asking, cards, waiting: others }
    const without = (question?: Question) => {
      const asked = question ? cardsOf(question) : []
      return others.filter(other => !asked.includes(other))
    }
    let question = askCard(card!, deck)
    const missing = count - questions.length - 1
    if (question?.partners && without(question).length + spare < missing) {
      const { gameType } = question
      const gameTypes = asking.gameTypes.filter(type => type !== gameType)
      if (gameTypes.length) question = askCard(card!, { ...deck, gameTypes })
    }
    if (question) questions.push(question)
    waiting = without(question)
  }
  return questions
}

/** Returns nothing when only one kind can ask the card and the card lacks something for it. */
export function askCard(card: Card, asking: Asking & Deck): Question | undefined {
  const owner = ownerOf(card)
  if (owner) return owner.make(card, asking)
  const { gameTypes, isMixed } = asking
  const chosen = chosenFor(card, asking)
  const question = chosen?.make(card, asking)
  if (question) return question
  // Cards of many topics suit fewer kinds, so reviews would mostly be choices.
  const others = gameTypes.filter(type => type !== chosen?.gameType)
  if (isMixed && others.length && others.length < gameTypes.length) {
    return askCard(card, { ...asking, gameTypes: others })
  }
  return choice.make(card, asking) ?? flip.make(card, asking)
}

function chosenFor(card: Card, { gameTypes, isExam, listening, random, typesAnswers }: Asking) {
  // Several right answers can only be asked as a multiple choice.
  if (card.backTexts.length > 0) return choice
  // The questions of an exam stay as they are, also when they are reviewed.
  if (isExam && needsChoices(card)) return choice
  const own = card.gameTypes.filter(type => type !== undefined)
  const shared = gameTypes.filter(type => own.includes(type))
  const allowed = own.length === 0 ? gameTypes : shared.length > 0 ? shared : own
  const chosen = chooseKind(masteryLevel(card), allowed, random)
  const isWritten =
    typesAnswers &&
    chosen?.gameType === GameType.choice &&
    borrowsAnswers(card) &&
    isShortAnswer(card, listening !== undefined)
  return isWritten && (!own.length || own.includes(GameType.spelling)) ? spelling : chosen
}
