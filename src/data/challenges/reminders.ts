import { AppConstants } from '../../../shared/basics/constants'
import { Day } from '../../../shared/basics/day'
import { randomBetween } from '../../../shared/basics/random'
import { EditionConfig } from '../../../shared/editions/config'
import type { ChallengeCoupleInfo, ChallengeGame, MessageInfo } from '../../../shared/records'
import { MessageStatus } from '../../../shared/records/codes'
import { text } from '../../../shared/texts'
import { ownAppId } from '../../core/edition'
import { settings } from '../../core/settings'
import { NotificationKind, notifications } from '../../device/notifications'
import { ask } from '../../remote'
import { askToNotify } from '../learner/reminders'
import { newActivity } from '../people/activities'
import { noticeText } from '../people/notices'
import { botAccounts } from './bots'

/**
 * Adds a new challenge to the learner's activities. A bot replies with a challenge, which a notification
 * on this device announces. The service tells all other players.
 */
export async function followNewChallenge(game: ChallengeGame, senderId: string): Promise<void> {
  const creator = game.createUserId
  const name = game.playerNames.get(creator) ?? ''
  const others = [...game.playerNames].filter(([player]) => player !== senderId)
  askToNotify()
  for (const [id] of others) {
    const bot = botNameOf(id)
    if (!bot) continue
    const time = Date.now() + randomBetween(16, 30) * AppConstants.minuteMs
    const kind = NotificationKind.botChallenge
    const title = `${bot} ${text('sentYouChallenge')}`
    await notifications.schedule({ kind, time, title, text: EditionConfig.appName })
  }
  const logs = others.map(([, player]) =>
    newActivity(creator, ownAppId(), ` Has sent ${player} a challenge`, name),
  )
  if (logs.length) await ask('updateObjects', { records: logs }).catch(console.warn)
}

/** After the learner's reply to a bot, no more challenges of today are announced. */
export async function followReply(opponentId: string) {
  if (botNameOf(opponentId)) await cancelBots()
}

async function cancelBots() {
  // The notification was scheduled up to half an hour ahead, possibly after midnight.
  for (const day of [Day.add(Date.now(), 1), Date.now()]) {
    await notifications.cancel(day, NotificationKind.botChallenge)
  }
}

/** Whoever uses the device from now on isn't told of the last learner's challenges. */
export async function forgetReminders() {
  await notifications.replaceAll(NotificationKind.waitingChallenge, [])
  await cancelBots()
}

/** A challenge that was seen longer ago than this isn't worth a reminder. */
const recentMs = 6 * 3_600_000

/** Schedules a single reminder of a challenge that the learner hasn't played yet. */
export async function remindOfChallenge(
  notices: readonly MessageInfo[],
  waiting: readonly ChallengeCoupleInfo[],
): Promise<void> {
  const now = Date.now()
  const isWanted = settings().pushSetting === AppConstants.pushOn
  const notice = notices.find(
    ({ objectId, sendTime, status }) =>
      waiting.some(({ id }) => id === objectId) &&
      (status === MessageStatus.unseen ||
        (status === MessageStatus.seen && now - sendTime < recentMs)),
  )
  const title = notice && noticeText(notice)
  const kind = NotificationKind.waitingChallenge
  const time = now + randomBetween(20, 40) * AppConstants.minuteMs
  const reminders = title ? [{ kind, time, title, text: EditionConfig.appName }] : []
  await notifications.replaceAll(kind, isWanted ? reminders : [])
}

/**
 * The display name of a bot, whose id is the name of its account. Learners have other ids, whatever they call
 * themselves. Returns nothing for them, and if the learner doesn't want notifications.
 */
const botNameOf = (id: string) =>
  settings().pushSetting === AppConstants.pushOn ? botAccounts().get(id) : undefined
