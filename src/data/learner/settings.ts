import { laterThan } from '../../../shared/basics/merge'
import { isListeningEdition } from '../../../shared/editions/config'
import { newUserSetting } from '../../../shared/learning/settings'
import { UserSetting, type Waiting } from '../../../shared/records'
import { storedFields } from '../../../shared/records/json'
import { setLanguage } from '../../../shared/texts'
import { currentUser } from '../../core/session'
import { settings, useSettings } from '../../core/settings'
import { preferences } from '../../device/preferences'
import type { Owner } from '../sync/owner'
import type { MissingRequests } from '../sync/recovery'
import { type News, SyncedTable } from '../sync/synced-table'

/**
 * The learner's study settings. Changes from several devices are merged setting by setting. With an account,
 * each change waits for the service at once, and is added to the row when no other work is changing it.
 */
export class SettingTable extends SyncedTable<UserSetting> {
  /** Whether there is a row, as far as this page knows. */
  private isStored = false

  constructor(owner: Owner) {
    super(owner, {
      type: UserSetting,
      database: 'account',
      async fetch({ ask, userId }, since) {
        const reply = await ask('getUserSetting', { userId, since })
        return { ...reply, result: reply.result ? [reply.result] : [] }
      },
      push: ({ ask }, records, asking) => ask('updateUserSetting', { records }, asking),
      addsUp: true,
    })
  }

  async current(): Promise<UserSetting | undefined> {
    return (await this.load())[0]
  }

  /** Applies the stored settings to the app. */
  async apply(): Promise<void> {
    const stored = await this.current()
    const waiting = await this.loadWaiting()
    if (this.owner.signal.aborted) return
    this.isStored = stored !== undefined
    const setting =
      stored || waiting.length ? withWaiting(stored ?? this.untouched(), waiting) : undefined
    useSettings(setting ?? this.blank())
    if (setting) await speak(setting)
  }

  private untouched() {
    const { userId, appId } = this.owner
    return newUserSetting(userId, isListeningEdition(appId))
  }

  /** New learners get default settings, but keep the language that was chosen on this device. */
  private blank(): UserSetting {
    const { nativeLangId, topicId } = settings()
    return Object.assign(this.untouched(), { nativeLangId, topicId })
  }

  override async save(setting: UserSetting) {
    const next = UserSetting.copy(setting, {
      userId: this.owner.userId,
      lastUpdate: laterThan(setting.lastUpdate),
    })
    const user = currentUser()
    if (user.id === next.userId) user.privacy = next.privacy
    const before = settings()
    // Applied before saving, so that a change made meanwhile builds on this one.
    useSettings(next)
    try {
      // Nothing else changes a guest's settings, so these needn't wait for other work.
      if (!this.owner.hasAccount) await this.store.save([next])
      else await this.change(next, changesBetween(this.isStored ? before : this.untouched(), next))
      this.isStored = true
    } catch (error) {
      useSettings(before)
      throw error
    }
    this.send()
    await speak(next)
  }

  private async change(next: UserSetting, changes: Partial<UserSetting>) {
    await this.database.write(this.savingWaiting([this.waitingOf(next, changes)]))
    await this.owner.turns.take(async () => {
      const stored = (await this.current()) ?? this.untouched()
      const { lastUpdate } = next
      await this.store.save([UserSetting.copy(stored, { ...changes, lastUpdate })])
    })
  }

  /** Each change waits on its own. */
  private waitingOf(setting: UserSetting, changes: Partial<UserSetting>) {
    const row = this.toWaiting(setting, { content: JSON.stringify(changes) })
    return { ...row, id: `${row.id} ${row.time}` }
  }

  override async receiving([setting]: readonly UserSetting[]) {
    return setting ? this.keeping(setting) : []
  }

  protected override async take(reply: News<UserSetting>) {
    const hasNews = await super.take(reply)
    if (hasNews) await this.apply()
    return hasNews
  }

  /** The changes that store the settings, and let those wait that the learner changed. Call within a turn. */
  private async keeping(next: UserSetting) {
    const changes = changesBetween((await this.current()) ?? this.untouched(), next)
    return [...this.store.saving([next]), ...this.savingWaiting([this.waitingOf(next, changes)])]
  }

  /** Sends the settings as they are, unless another device has changed them. */
  protected override async allAsWaiting(missing: MissingRequests) {
    const waiting = await super.allAsWaiting(missing)
    return waiting.map(row => ({ ...row, id: `${row.id} ${row.time}`, content: '{}' }))
  }

  protected override renewed(row: Waiting, setting: UserSetting): Waiting {
    const names = Object.keys(JSON.parse(row.content))
    return { ...row, content: JSON.stringify(partOf(setting, names)) }
  }

  protected override async merging(settings: readonly UserSetting[]) {
    const waiting = await this.loadWaiting()
    if (!waiting.length) return this.store.saving(settings)
    return this.store.saving(
      settings.map(theirs =>
        UserSetting.copy(withWaiting(theirs, waiting), {
          lastUpdate: laterThan(theirs.lastUpdate),
        }),
      ),
    )
  }

  protected override async recordsOf(waiting: readonly Waiting[]) {
    const [stored = this.untouched()] = await this.stored(waiting)
    return [withWaiting(stored, waiting)]
  }
}

/** Uses the learner's language. If its texts can't be loaded now, the next start does it. */
async function speak({ nativeLangId }: UserSetting) {
  await preferences.set('nativeLanguage', String(nativeLangId))
  await setLanguage(nativeLangId).catch(console.warn)
}

/** The settings with the waiting changes, which may not be in the row yet. */
const withWaiting = (setting: UserSetting, waiting: readonly Waiting[]) =>
  UserSetting.copy(setting, Object.assign({}, ...waiting.map(({ content }) => JSON.parse(content))))

function changesBetween(before: UserSetting, after: UserSetting) {
  const [old, next] = [before, after] as unknown as Record<string, unknown>[]
  const names = storedFields(UserSetting).map(({ property }) => property)
  const isChanged = (name: string) => JSON.stringify(old![name]) !== JSON.stringify(next![name])
  return partOf(after, names.filter(isChanged))
}

const partOf = (setting: UserSetting, names: readonly string[]): Partial<UserSetting> =>
  Object.fromEntries(names.map(name => [name, setting[name as keyof UserSetting]]))
