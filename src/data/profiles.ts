import { currentUser } from '../core/session'
import { Profile, type Waiting } from '../model/records'
import { withExperience } from '../model/users'
import { newUuid } from '../model/uuid'
import type { Owner } from './owner'
import { laterThan, SyncedTable } from './synced-table'

/** The learner's level. The points of all devices count, so each gain waits by itself. */
export class ProfileTable extends SyncedTable<Profile> {
  constructor(owner: Owner) {
    super(owner, {
      type: Profile,
      fetch: ({ ask, userId, appId }, since) => ask('getUserProfiles', [userId, appId, since]),
      push: ({ ask, userId }, records) => ask('updateProfiles', [userId, records]),
      addsUp: true,
    })
  }

  /** The profile of this edition, if the learner has one yet. */
  async current(): Promise<Profile | undefined> {
    return (await this.load('topicId = ?', [this.owner.appId]))[0]
  }

  /** Shows the stored profiles wherever the app shows its learner. */
  async apply(): Promise<void> {
    const profiles = await this.load()
    if (this.owner.signal.aborted) return
    for (const profile of profiles) currentUser().profiles.set(profile.topicId!, profile)
  }

  protected override async take(profiles: readonly Profile[], mark?: number) {
    const hasNews = await super.take(profiles, mark)
    if (hasNews) await this.apply()
    return hasNews
  }

  override async save(...profiles: Profile[]) {
    await this.owner.turns.take(async () => this.database.write(await this.keeping(profiles)))
    await this.apply()
    this.send()
  }

  /** The changes that save profiles and note what they gained. Takes place within a turn. */
  async keeping(profiles: readonly Profile[]) {
    const known = new Map((await this.find(profiles)).map(profile => [profile.id, profile]))
    const notes = profiles.map(profile => {
      const gained = profile.experience - (known.get(profile.id)?.experience ?? 0)
      const note = this.note(profile, { content: String(gained) })
      return { ...note, id: `${note.id} ${newUuid()}` }
    })
    return [...this.store.saving(profiles), ...this.noting(notes)]
  }

  override async receiving(profiles: readonly Profile[]) {
    const known = new Map((await this.find(profiles)).map(profile => [profile.id, profile]))
    return this.keeping(
      profiles.map(profile => withExperience(profile, known.get(profile.id)?.experience ?? 0)),
    )
  }

  protected override async merging(profiles: readonly Profile[]) {
    const notes = await this.loadNotes()
    const known = new Map((await this.find(profiles)).map(profile => [profile.id, profile]))
    return this.store.saving(
      profiles.map(theirs => {
        const gains = notes.filter(({ recordId }) => recordId === theirs.id)
        if (!gains.length) return theirs
        const points = gains.reduce((sum, { content }) => sum + Number(content), 0)
        const mine = known.get(theirs.id) ?? theirs
        const sum = Profile.copy(mine, { experience: theirs.experience })
        return withExperience(sum, points, laterThan(theirs.lastUpdate))
      }),
    )
  }

  protected override recordsOf(notes: readonly Waiting[]) {
    return this.stored(notes)
  }
}
