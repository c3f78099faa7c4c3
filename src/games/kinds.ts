import type { Card } from '../model/records'
import { TopicType } from '../model/records/codes'
import { choice } from './choice/choice'
import type { Kind, QuestionData } from './engine/kind'
import { isComplete } from './engine/sides'
import { flip } from './flip/flip'
import { matching } from './matching/matching'
import { order } from './order/order'
import { passage } from './passage/passage'
import { speaking } from './speaking/speaking'
import { spelling } from './spelling/spelling'
import { statement } from './statement/statement'
import { writing } from './writing/writing'

/** Every kind of question. */
const kinds = {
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

/** One question of a game, as plain data. */
export type Question = NonNullable<ReturnType<(typeof kinds)[keyof typeof kinds]['make']>>

export type AnyKind = Kind<Question>

export const kindOf = (question: Question): AnyKind => kinds[question.kind]

const all: readonly AnyKind[] = Object.values(kinds)

/** Those that a practice mixes; learners choose among them in their settings. */
export const mixedKinds = all.filter(({ mix }) => mix)

/** The kind that the settings and the cards call by this number. */
export const kindOfType = (gameType: number) =>
  gameType > 0 ? all.find(kind => kind.gameType === gameType) : undefined

/** The only kind that can ask the card; most cards suit several. */
export const ownerOf = (card: Card) => all.find(kind => kind.owns(card))

/** Only a kind that owns them can ask these. */
const isTask = ({ hasChild, type }: Card) =>
  hasChild === 1 || type === TopicType.speaking || type === TopicType.writing

/** Whether a practice can ask the card. */
export const isPlayable = (card: Card) =>
  ownerOf(card) !== undefined || (!isTask(card) && isComplete(card))

/** Whether a practice finds out if the learner knows the card. */
export const isJudged = (card: Card) =>
  isPlayable(card) && card.type !== TopicType.speaking && card.type !== TopicType.writing
