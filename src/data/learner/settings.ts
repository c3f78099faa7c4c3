import { currentUser } from '../../core/session'
import { settings, useSettings } from '../../core/settings'
import { preferences } from '../../device/preferences'
import { laterThan } from '../../model/basics/merge'
import { isListeningEdition } from '../../model/edition'
import { newUserSetting } from '../../model/learning/settings'
import { UserSetting, type Waiting } from '../../model/records'
import { storedFields } from '../../model/records/json'
import { setLanguage } from '../../texts'
import type { Owner } from '../sync/owner'
import { SyncedTable } from '../sync/synced-table'

/** The learner's study settings. Changes from several devices are merged setting by setting. */
export class SettingTable extends SyncedTable<UserSetting> {
  constructor(owner: Owner) {
    super(owner, {
      type: UserSetting,
      database: 'account',
      async fetch({ ask, userId }, since) {
        const { result, mark } = await ask('getUserSetting', { userId, since })
        return { result: result ? [result] : [], mark }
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
    const setting = await this.current()
    if (this.owner.signal.aborted) return
    useSettings(setting ?? this.blank())
    if (setting) await speak(setting)
  }

  /** New learners get default settings, but keep the language that was chosen on this device. */
  private blank(): UserSetting {
    const { userId, appId } = this.owner
    const { nativeLangId, topicId } = settings()
    return Object.assign(newUserSetting(userId, isListeningEdition(appId)), {
      nativeLangId,
      topicId,
    })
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
      const { hasAccount, turns } = this.owner
      // Nothing else changes a guest's settings, so these needn't wait for other work.
      if (!hasAccount) await this.store.save([next])
      else await turns.take(async () => this.database.write(await this.keeping(next)))
    } catch (error) {
      useSettings(before)
      throw error
    }
    this.send()
    await speak(next)
  }

  override async receiving([setting]: readonly UserSetting[]) {
    return setting ? this.keeping(setting) : []
  }

  protected override async take(settings: readonly UserSetting[], mark?: number) {
    const hasNews = await super.take(settings, mark)
    if (hasNews) await this.apply()
    return hasNews
  }

  /** The changes that store the settings and note which of them the learner changed. Call within a turn. */
  private async keeping(next: UserSetting) {
    const { userId, appId } = this.owner
    const before = (await this.current()) ?? newUserSetting(userId, isListeningEdition(appId))
    const note = this.note(next, { content: JSON.stringify(changesBetween(before, next)) })
    return [
      ...this.store.saving([next]),
      ...this.noting([{ ...note, id: `${note.id} ${note.time}` }]),
    ]
  }

  /** Sends the settings as they are, unless another device has changed them. */
  protected override async noteAll() {
    const notes = await super.noteAll()
    return notes.map(note => ({ ...note, id: `${note.id} ${note.time}`, content: '{}' }))
  }

  protected override async merging(settings: readonly UserSetting[]) {
    const notes = await this.loadNotes()
    if (!notes.length) return this.store.saving(settings)
    const changed = Object.assign({}, ...notes.map(({ content }) => JSON.parse(content)))
    return this.store.saving(
      settings.map(theirs =>
        UserSetting.copy(theirs, { ...changed, lastUpdate: laterThan(theirs.lastUpdate) }),
      ),
    )
  }

  protected override recordsOf(notes: readonly Waiting[]) {
    return this.stored(notes)
  }
}

/** Uses the learner's language. If its texts can't be loaded now, the next start does it. */
async function speak({ nativeLangId }: UserSetting) {
  await preferences.set('nativeLanguage', String(nativeLangId))
  await setLanguage(nativeLangId).catch(console.warn)
}

function changesBetween(before: UserSetting, after: UserSetting) {
  const [old, next] = [before, after] as unknown as Record<string, unknown>[]
  const changed = storedFields(UserSetting).filter(
    ({ name }) => JSON.stringify(old![name]) !== JSON.stringify(next![name]),
  )
  return Object.fromEntries(changed.map(({ name }) => [name, next![name]]))
}
