import { ownAppId } from '../../core/edition'
import { settings } from '../../core/settings'
import { NoticeKind, notifications } from '../../device/notifications'
import { Day } from '../../model/basics/day'
import { randomBetween } from '../../model/basics/random'
import { AppConstants, botAccounts, EditionConfig } from '../../model/edition'
import type { ChallengeCoupleInfo, ChallengeGame, MessageInfo } from '../../model/records'
import { parseJson } from '../../model/records/json'
import { ask } from '../../remote'
import { expectNotices } from '../learner/reminders'
import { newActivity } from '../people/activities'

/**
 * Tells all other players about a new challenge. A built-in opponent replies with a challenge, which a
 * notification on this device announces.
 */
export async function announceChallenge(game: ChallengeGame, senderId: string): Promise<void> {
  const creator = game.createUserId
  const name = game.playerNames.get(creator) ?? ''
  const others = [...game.playerNames].filter(([player]) => player !== senderId)
  expectNotices()
  for (const each of others) {
    const [player] = each
    const message = `${name} has sent you a challenge`
    const coupleId = [game.id, creator, player].join('_')
    void push(creator, player, message, 'challengeGame', coupleId)
    const robot = robotNameOf(each)
    if (robot) {
      const time = Date.now() + randomBetween(16, 30) * AppConstants.minuteMs
      const kind = NoticeKind.robotChallenge
      const title = `${robot} has sent you a challenge`
      await notifications.schedule({ kind, time, title, text: EditionConfig.appName })
    }
  }
  const logs = others.map(([, player]) =>
    newActivity(creator, ownAppId(), ` Has sent ${player} a challenge`, name),
  )
  if (logs.length) await ask('updateObjects', { records: logs }).catch(console.warn)
}

export const announceCompletion = (senderId: string, to: Player, name: string, coupleId: string) =>
  answerChallenge(senderId, to, `${name} has completed your challenge`, 'challengeGame', coupleId)

export const announceRejection = (senderId: string, to: Player, name: string, coupleId: string) =>
  answerChallenge(
    senderId,
    to,
    `${name} has rejected your challenge`,
    'challengeGameReject',
    coupleId,
  )

/** A challenge that was seen longer ago than this isn't worth a reminder. */
const recentMs = 6 * 3_600_000

/** Schedules a single reminder of a challenge that the learner hasn't played yet. */
export async function remindOfChallenge(
  messages: readonly MessageInfo[],
  waiting: readonly ChallengeCoupleInfo[],
): Promise<void> {
  const now = Date.now()
  const isWanted = settings().pushSetting === AppConstants.pushOn
  const message = messages.find(
    ({ objectId, sendTime, status }) =>
      waiting.some(({ id }) => id === objectId) &&
      (status === 0 || (status === 1 && now - sendTime < recentMs)),
  )
  const { message: title } = (parseJson(message?.content ?? '') ?? {}) as { message?: unknown }
  const kind = NoticeKind.waitingChallenge
  const time = now + randomBetween(20, 40) * AppConstants.minuteMs
  const notice = { kind, time, title: String(title), text: EditionConfig.appName }
  await notifications.replaceAll(kind, isWanted && title ? [notice] : [])
}

type Player = readonly [id: string, name: string]
type PushType = 'challengeGame' | 'challengeGameReject'

async function answerChallenge(
  senderId: string,
  to: Player,
  message: string,
  type: PushType,
  coupleId: string,
) {
  void push(senderId, to[0], message, type, coupleId)
  if (!robotNameOf(to)) return
  // The notification was scheduled up to half an hour ahead, possibly after midnight.
  for (const day of [Day.add(Date.now(), 1), Date.now()]) {
    await notifications.cancel(day, NoticeKind.robotChallenge)
  }
}

/**
 * The display name of a built-in opponent, which is known by the name of its account, whatever id that
 * got. Returns nothing for other players, and if the learner doesn't want notifications.
 */
function robotNameOf(player: Player) {
  if (settings().pushSetting !== AppConstants.pushOn) return undefined
  const robots = botAccounts()
  return player.map(name => robots.get(name)).find(name => name !== undefined)
}

function push(senderId: string, target: string, message: string, type: PushType, gameId: string) {
  const payload = JSON.stringify({ target, type, gameId, message, app_id: Number(ownAppId()) })
  const sent = ask('pushNotification', {
    senderId,
    receiverId: target,
    message,
    payload,
    gameId,
    appId: ownAppId(),
  })
  return sent.catch(console.warn)
}
