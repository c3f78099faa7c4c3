/*
 * Keeps the learner's settings as one stored record plus notes of the fields that changed. Saving
 * applies the settings at once, then writes the record and its note together within a turn, and
 * sends afterwards. When the service's record arrives, the fields in the waiting notes are laid
 * over it, so other devices' changes to the remaining fields survive.
 */
import { useSettings } from '../core/settings'
import { isListeningEdition } from '../model/edition'
import { storedFields } from '../model/json'
import { UserSetting, type Waiting } from '../model/records'
import { newUserSetting } from '../model/settings'
import type { Owner } from './owner'
import { laterThan, SyncedTable } from './synced-table'

/** The learner's study settings. What was changed on several devices is merged setting by setting. */
export class SettingTable extends SyncedTable<UserSetting> {
  constructor(owner: Owner) {
    super(owner, {
      type: UserSetting,
      database: 'account',
      async fetch({ ask, userId }, since) {
        const { result, mark } = await ask('getUserSetting', [userId, since])
        return { result: result ? [result] : [], mark }
      },
      push: ({ ask }, records) => ask('updateUserSetting', [records]),
      addsUp: true,
    })
  }

  async current(): Promise<UserSetting | undefined> {
    return (await this.load())[0]
  }

  /** Whether the service has told what it knows: only then a missing record means that there is none. */
  async isKnown() {
    return (await this.knownMark()) >= 0
  }

  override async save(setting: UserSetting) {
    const next = UserSetting.copy(setting, { userId: this.owner.userId, lastUpdate: Date.now() })
    useSettings(next)
    // The comparison reads the stored record, so reading and writing share one turn; otherwise two
    // saves could compare with the same old state.
    await this.owner.turns.take(async () => this.database.write(await this.keeping(next)))
    this.send()
  }

  override async receiving([setting]: readonly UserSetting[]) {
    return setting ? this.keeping(setting) : []
  }

  /** Notes which settings the learner changed. Takes place within a turn. */
  private async keeping(next: UserSetting) {
    const { userId, appId } = this.owner
    // Without a stored record, only what differs from the defaults is noted.
    const before = (await this.current()) ?? newUserSetting(userId, isListeningEdition(appId))
    const note = this.note(next, { content: JSON.stringify(changesBetween(before, next)) })
    return [
      ...this.store.saving([next]),
      ...this.noting([{ ...note, id: `${note.id} ${note.time}` }]),
    ]
  }

  protected override async merging(settings: readonly UserSetting[]) {
    const notes = await this.loadNotes()
    if (!notes.length) return this.store.saving(settings)
    // Later notes win field by field: {a: 1, b: 2} followed by {b: 3} gives {a: 1, b: 3}.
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

function changesBetween(before: UserSetting, after: UserSetting) {
  const [old, next] = [before, after] as unknown as Record<string, unknown>[]
  // Compared as JSON, since equal lists or objects needn't be the same instance.
  const changed = storedFields(UserSetting).filter(
    ({ name }) => JSON.stringify(old![name]) !== JSON.stringify(next![name]),
  )
  return Object.fromEntries(changed.map(({ name }) => [name, next![name]]))
}
