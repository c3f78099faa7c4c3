import { type Random, randomInt } from '../model/basics/random'
import { EditionConfig } from '../model/edition'
import type { Kind } from './engine/kind'
import { type AnyKind, kindOfType, mixedKinds } from './kinds'

/** From this level of mastery on a card is asked in every way that the learner plays. */
const wellKnown = 5

/** The game types that the learner plays: all that are offered until some were chosen. */
export function playedTypes({
  gameTypes,
}: {
  gameTypes: readonly (number | undefined)[]
}): number[] {
  const chosen = gameTypes.filter(type => type !== undefined)
  return chosen.length ? chosen : mixedKinds.map(({ gameType }) => gameType)
}

/** Whether a practice mixes in the kind for cards of a level of mastery, from 1 on. */
const suits = ({ mix }: Kind, level: number) =>
  mix !== undefined &&
  level < wellKnown &&
  (EditionConfig.nestsContent ? mix.levels.includes(level) : mix.isForExams)

/** Chooses how a card is asked, among the game types that are allowed. */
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
