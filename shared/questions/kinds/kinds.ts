import type { Card } from '../../records'
import type { QuestionData } from '../parts/question'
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
