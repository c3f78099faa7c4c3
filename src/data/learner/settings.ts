import { laterThan } from '../../../shared/basics/merge'
import { isListeningEdition } from '../../../shared/editions/config'
import { newUserSetting } from '../../../shared/learning/settings'
import { UserSetting } from '../../../shared/records'
import { storedFields } from '../../../shared/records/json'
import { setLanguage } from '../../../shared/texts'
import { currentUser } from '../../core/session'
import { settings, useSettings } from '../../core/settings'
import { preferences } from '../../device/preferences'
import type { Merging } from '../sync/exchange'
import type { LocalTable } from '../sync/local-table'
import type { Owner } from '../sync/owner'
import { SyncedTable } from '../sync/synced-table'
import type { WaitingChange } from '../sync/waiting-change'

/**
 * The learner's study settings. With an account, each change waits for the service at once, and is added to the row
 * when no other work is changing it.
 */
export class SettingTable extends SyncedTable<UserSetting> {
  /** Whether there is a row, as far as this page knows. */
  private isStored = false

  constructor(owner: Owner) {
    super(owner, {
      type: UserSetting,
      database: 'account',
      merging: settingBySetting,
      async fetch({ ask, userId }, since) {
        const reply = await ask('getUserSetting', { userId, since })
        return { ...reply, result: reply.result ? [reply.result] : [] }
      },
      push: ({ ask }, records, asking) => ask('updateUserSetting', { records }, asking),
      apply: () => this.apply(),
    })
  }

  async current(): Promise<UserSetting | undefined> {
    return (await this.load())[0]
  }

  /** Applies the stored settings to the app. */
  async apply(): Promise<void> {
    const stored = await this.current()
    const waiting = await this.here.loadWaiting()
    if (this.owner.signal.aborted) return
    this.isStored = stored !== undefined
    const setting =
      stored || waiting.length ? withWaiting(stored ?? untouched(this.owner), waiting) : undefined
    useSettings(setting ?? this.blank())
    if (setting) await speak(setting)
  }

  /** New learners get default settings, but keep the language that was chosen on this device. */
  private blank(): UserSetting {
    const { nativeLangId, topicId } = settings()
    return Object.assign(untouched(this.owner), { nativeLangId, topicId })
  }

  /** Changes these settings. The others stay as they are now, since another device may have changed them. */
  change(changes: Partial<UserSetting>): Promise<void> {
    return this.save(UserSetting.copy(settings(), changes))
  }

  override async save(setting: UserSetting) {
    const { here, owner } = this
    const next = UserSetting.copy(setting, {
      userId: owner.userId,
      lastUpdate: laterThan(setting.lastUpdate),
    })
    const user = currentUser()
    if (user.id === next.userId) user.privacy = next.privacy
    const before = settings()
    // Applied before saving, so that a change made meanwhile builds on this one.
    useSettings(next)
    try {
      // Nothing else changes a guest's settings, so these needn't wait for other work.
      if (!owner.hasAccount) await here.store.save([next])
      else await this.add(next, changesBetween(this.isStored ? before : untouched(owner), next))
      this.isStored = true
    } catch (error) {
      useSettings(before)
      throw error
    }
    this.send()
    await speak(next)
  }

  private async add(next: UserSetting, changes: Partial<UserSetting>) {
    const { here, owner } = this
    await here.database.write(here.savingWaiting([toWaiting(here, next, changes)]))
    await owner.mutex.runExclusive(async () => {
      const stored = (await this.current()) ?? untouched(owner)
      const { lastUpdate } = next
      await here.store.save([UserSetting.copy(stored, { ...changes, lastUpdate })])
    })
  }
}

/** Changes from several devices are merged setting by setting. What waits are the settings that were changed. */
const settingBySetting: Merging<UserSetting> = {
  waits: 'settings',
  addsUp: true,

  async merge(here, records) {
    const waiting = await here.loadWaiting()
    if (!waiting.length) return here.store.saving(records)
    return here.store.saving(
      records.map(theirs =>
        UserSetting.copy(withWaiting(theirs, waiting), {
          lastUpdate: laterThan(theirs.lastUpdate),
        }),
      ),
    )
  },

  async receive(here, [next]) {
    if (!next) return []
    const [before = untouched(here.owner)] = await here.load()
    const changes = changesBetween(before, next)
    return [...here.store.saving([next]), ...here.savingWaiting([toWaiting(here, next, changes)])]
  },

  async recordsOf(here, waiting) {
    const [stored = untouched(here.owner)] = await here.stored(waiting)
    return [withWaiting(stored, waiting)]
  },

  /** Sends the settings as they are, unless another device has changed them. */
  async waitAgain(here) {
    return (await here.load()).map(setting => toWaiting(here, setting, {}))
  },

  renew(_here, lost, setting) {
    if (lost.content.is !== 'settings') return lost
    const value = partOf(setting, Object.keys(lost.content.value))
    return { ...lost, content: { is: 'settings', value } }
  },
}

const untouched = ({ userId }: Owner) => newUserSetting(userId, isListeningEdition())

/** Each change waits on its own. */
function toWaiting(
  here: LocalTable<UserSetting>,
  setting: UserSetting,
  value: Partial<UserSetting>,
): WaitingChange {
  const row = here.toWaiting(setting, { is: 'settings', value })
  return { ...row, id: `${row.id} ${row.time}` }
}

/** Uses the learner's language. If its texts can't be loaded now, the next start does it. */
async function speak({ nativeLangId }: UserSetting) {
  await preferences.set('nativeLanguage', String(nativeLangId))
  await setLanguage(nativeLangId).catch(console.warn)
}

/** The settings with the waiting changes, which may not be in the row yet. */
const withWaiting = (setting: UserSetting, waiting: readonly WaitingChange[]) =>
  UserSetting.copy(
    setting,
    Object.assign(
      {},
      ...waiting.flatMap(({ content }) => (content.is === 'settings' ? content.value : [])),
    ),
  )

/** The settings that were changed. */
export function changesBetween(before: UserSetting, after: UserSetting) {
  const [old, next] = [before, after] as unknown as Record<string, unknown>[]
  const names = storedFields(UserSetting).map(({ property }) => property)
  const isChanged = (name: string) => JSON.stringify(old![name]) !== JSON.stringify(next![name])
  return partOf(after, names.filter(isChanged))
}

const partOf = (setting: UserSetting, names: readonly string[]): Partial<UserSetting> =>
  Object.fromEntries(names.map(name => [name, setting[name as keyof UserSetting]]))
