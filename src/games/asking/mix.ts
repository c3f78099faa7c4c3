import { type Random, randomInt } from '../../../shared/basics/random'
import { EditionConfig } from '../../../shared/editions/config'
import type { Kind } from '../../../shared/questions/kinds/kind'
import { type AnyKind, kindOfType, mixedKinds } from '../../../shared/questions/kinds/kinds'

/** Cards at this level of mastery are asked with any game type that the learner has chosen. */
const wellKnown = 5

interface Chosen {
  readonly gameTypes: readonly (number | undefined)[]
}

/** The learner's chosen game types; all if none were chosen. */
export function playedTypes({ gameTypes }: Chosen): number[] {
  const chosen = gameTypes.filter(type => type !== undefined)
  return chosen.length ? chosen : mixedKinds.map(({ gameType }) => gameType)
}

/** Whether both settings play the same games, in whichever order these were chosen. */
export const isSameMix = (one: Chosen, other: Chosen) =>
  String(playedTypes(one).toSorted()) === String(playedTypes(other).toSorted())

/** Whether a practice uses this kind at a level of mastery. */
const suits = ({ mix }: Kind, level: number) =>
  mix !== undefined &&
  level < wellKnown &&
  (EditionConfig.mixesByLevel ? mix.levels.includes(level) : mix.atAnyLevel)

/** Chooses at random how a card is asked, from the allowed game types. */
export function chooseKind(
  level: number,
  allowed: readonly number[],
  random?: Random,
): AnyKind | undefined {
  const kinds = allowed.flatMap(type => kindOfType(type) ?? [])
  const fitting = kinds.filter(kind => suits(kind, level))
  const among = fitting.length > 0 ? fitting : kinds
  return among[randomInt(among.length, random)]
}
