import type { Id } from './fields'
import {
  type ChallengeCoupleInfo,
  type ChallengeGame,
  ChallengeGameData,
  type GameObject,
} from './records'

/** What `playerStates` says of a player; whoever has another state than the first has finished. */
export const PlayerState = { playing: 0, done: 1, surrendered: 2, outOfTime: 3 }

export const isOver = ({ status }: ChallengeCoupleInfo) => status >= 1 && status <= 3

export const opponentIdOf = ({ hostId, competitorId }: ChallengeCoupleInfo, userId: string) =>
  userId === hostId ? competitorId : hostId

/** Notes how far a player is; the pairing is over when both have finished. */
export function setPlayerState(couple: ChallengeCoupleInfo, userId: string, state: number) {
  couple.playerStates.set(userId, state)
  const players = [couple.hostId, couple.competitorId]
  const finished = players.every(id => id !== undefined && couple.playerStates.get(id))
  couple.status = finished ? 1 : 0
}

export function removeAnswers(couple: ChallengeCoupleInfo, userId: string) {
  for (const answers of [couple.answerIndex, couple.answerResult, couple.answerTime]) {
    for (const ofCard of answers.values()) ofCard.delete(userId)
  }
}

/** Adds a pairing, in place of the one with the same id. */
export function putCouple(game: ChallengeGame, couple: ChallengeCoupleInfo) {
  const others = game.challengeCouples.filter(({ id }) => id !== couple.id)
  game.challengeCouples = [...others, couple]
}

/** The questions of a challenge that nobody has answered. */
export function newGameData(gameObjects: GameObject[]) {
  const forAll = <T>(value: T) => new Map(gameObjects.map(({ cardId }): [Id, T] => [cardId, value]))
  return ChallengeGameData.create({
    gameObjects,
    answerResult: forAll(false),
    answerTime: forAll(-1),
    answerIndex: forAll(-1),
  })
}
