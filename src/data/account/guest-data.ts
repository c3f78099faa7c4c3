import { Profile, UserSetting } from '../../../shared/records'
import { text } from '../../../shared/texts'
import { fire } from '../../core/events'
import { displayName, session } from '../../core/session'
import { ui } from '../../core/ui'
import { preferences } from '../../device/preferences'
import type { LearnerData } from '../learner/learner'
import { movingTexts } from '../learner/moving-texts'
import { recordings } from '../media/recordings'
import { guestId } from './device-session'

/** An account without settings starts with those of the device. */
export async function adoptDeviceSettings({ settings, owner }: LearnerData) {
  if ((await settings.current()) || !(await settings.isKnown())) return
  const store = owner.databases.account.store(UserSetting)
  const [guests] = await store.load('userId = ?', [await guestId()])
  if (guests && !owner.signal.aborted) await settings.save(guests)
}

/**
 * When an account is new on this device, asks once whether it takes over what a guest did here, or the learner
 * with an account that the service has lost.
 */
export async function offerGuestData(data: LearnerData) {
  const { databases, signal, userId, appId } = data.owner
  const ownerId = session().lostId ?? (await guestId())
  const answerKey = `syn_profile_${userId}` as const
  const ofGuest = 'userId = ? AND topicId = ? AND experience > 0'
  const [guest] = await databases.learner.store(Profile).load(ofGuest, [ownerId, appId])
  if (!guest || (await preferences.get(answerKey))) return
  try {
    // Only the service knows whether the account is empty.
    await data.profiles.synchronise()
  } catch {
    return
  }
  if ((await data.profiles.current())?.experience || signal.aborted) return
  const answer = await ui.ask({
    title: text('warning'),
    text: text('confirmGuestDataTakeOver', displayName()),
    buttons: [text('ok'), text('cancel')],
  })
  if (signal.aborted) return
  if (answer === 1) await preferences.set(answerKey, 'notsyn')
  if (answer !== 0) return
  const hideLoading = ui.loading(text('guestDataTakeOverStarted'))
  try {
    await takeOver(data, ownerId)
    ui.toast(text('dataSynchronized'))
  } catch {
    ui.toast(text('errorOccurred'))
  } finally {
    hideLoading()
  }
}

/** Moves a guest's data on this device to the learner, in one transaction. */
export async function takeOver(data: LearnerData, guestId: string): Promise<void> {
  const { kept, owner, profiles, settings, tables } = data
  const { databases, mutex, userId } = owner
  await mutex.runExclusive(async () => {
    const changedSettings = await settings.movingFrom(guestId)
    const others = tables.filter(table => table !== settings)
    const changes = await Promise.all(others.map(table => table.movingFrom(guestId)))
    const texts = await movingTexts(kept.store, `${kept.idOf('%', guestId)}%`, guestId, userId)
    // Also moves unfinished games and files that wait for upload.
    const rest = [
      {
        sql: 'UPDATE GivenAnswer SET userId = ? WHERE userId = ?',
        values: [userId, guestId],
      },
      {
        sql: `UPDATE OR REPLACE WaitingUpload SET id = replace(id, userId, ?), userId = ?
          WHERE userId = ?`,
        values: [userId, userId, guestId],
      },
    ]
    await databases.learner.write(...changes, texts, rest)
    await databases.account.write(changedSettings)
  })
  await recordings.moveFrom(guestId).catch(console.warn)
  await Promise.all([settings.apply(), profiles.apply()])
  fire('LearnerDataChangedEvent')
  data.remind()
  void data.synchronise()
}
