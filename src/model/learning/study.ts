import { type Random, randomInt } from '../basics/random'
import { EditionConfig, isListeningEdition } from '../edition'
import type { Card } from '../records'
import type { Id } from '../records/fields'

const multipleChoice = 3
const spelling = 4
const matching = 6
const trueOrFalse = 17

const mixedTypes = [
  [multipleChoice, matching, trueOrFalse],
  [multipleChoice, matching, trueOrFalse],
  [multipleChoice, matching, spelling],
  [multipleChoice, spelling],
]
const strictTypes = [multipleChoice, spelling]

/** What suits a card at a level of mastery; from 5 on everything does. */
function typesAt(masteryLevel: number) {
  if (masteryLevel > mixedTypes.length) return []
  return EditionConfig.nestsContent ? mixedTypes[masteryLevel - 1]! : strictTypes
}

/** Chooses how a card is asked, among the types that the learner plays. */
export function gameTypeFor(masteryLevel: number, allowed: readonly number[], random?: Random) {
  const fitting = typesAt(masteryLevel).filter(type => allowed.includes(type))
  const types = fitting.length > 0 ? fitting : allowed
  return types[randomInt(types.length, random)]!
}

/** Whether the answer is short enough to be spelled. */
export function isShortAnswer({ frontText, backText }: Card, appId: Id) {
  const isListening = isListeningEdition(appId)
  const answer = (isListening ? frontText : backText).trim()
  const isOne = isListening || !answer.includes('/')
  return answer !== '' && answer.split(/\s+/).length <= 3 && isOne
}
