import { isPassage } from '../../learning/cards'
import type { Card } from '../../records'
import { TopicType } from '../../records/codes'
import type { QuestionData } from '../parts/question'
import { isComplete } from '../parts/sides'
import { choice } from './choice'
import { flip } from './flip'
import type { Kind } from './kind'
import { matching } from './matching'
import { order } from './order'
import { passage } from './passage'
import { speaking } from './speaking'
import { spelling } from './spelling'
import { statement } from './statement'
import { writing } from './writing'

/** All kinds by name. The content uses these names too. */
export const kinds = {
  choice,
  flip,
  matching,
  order,
  passage,
  speaking,
  spelling,
  statement,
  writing,
} satisfies Record<string, Kind<QuestionData>>

/** A question of any kind, as plain data. */
export type Question = NonNullable<ReturnType<(typeof kinds)[keyof typeof kinds]['make']>>

export type AnyKind = Kind<Question>

export const kindOf = (question: Question): AnyKind => kinds[question.kind]

const all: readonly AnyKind[] = Object.values(kinds)

/** The kinds that a practice mixes. Learners can turn them on and off in the settings. */
export const mixedKinds = all.filter(({ mix }) => mix)

/** Finds a kind by its number in settings and cards. */
export const kindOfType = (gameType: number) =>
  gameType > 0 ? all.find(kind => kind.gameType === gameType) : undefined

/** Finds the kind for cards that only one kind can ask; most cards have none. */
export const ownerOf = (card: Card) => all.find(kind => kind.owns(card))

/** Passages and tasks: only the kinds that own them can ask these. */
const needsOwner = (card: Card) =>
  isPassage(card) || card.type === TopicType.speaking || card.type === TopicType.writing

/** Whether a practice can ask the card. */
export const isPlayable = (card: Card) =>
  ownerOf(card) !== undefined || (!needsOwner(card) && isComplete(card))

/** Whether the answer to the card can be checked, which isn't so for speaking and writing tasks. */
export const isJudged = (card: Card) =>
  isPlayable(card) && card.type !== TopicType.speaking && card.type !== TopicType.writing
