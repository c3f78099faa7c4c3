import { currentUser, displayName } from '../core/session'
import { Profile, type Waiting } from '../model/records'
import { withExperience } from '../model/users'
import { newUuid } from '../model/uuid'
import type { Owner } from './owner'
import { SyncedTable } from './synced-table'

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
    await this.database.write(this.saving(profiles))
    await this.apply()
    this.send()
  }

  /** Adds points to the learner's experience. */
  async gain(points: number): Promise<void> {
    await this.owner.turns.take(async () => this.database.write(await this.gaining(points)))
    await this.apply()
    this.send()
  }

  /** The changes that add points. Takes place within a turn. */
  async gaining(points: number) {
    const before = (await this.current()) ?? this.blank()
    const { privacy } = currentUser()
    return this.adding(withExperience(Profile.copy(before, { privacy }), points), points)
  }

  /** The profile of a learner who has none yet. */
  blank(): Profile {
    const { userId, appId } = this.owner
    const id = [userId, appId].join('_')
    return Profile.create({ id, userId, topicId: appId, userName: displayName() })
  }

  override async receiving(profiles: readonly Profile[]) {
    const known = new Map((await this.find(profiles)).map(profile => [profile.id, profile]))
    return profiles.flatMap(profile => {
      const points = profile.experience
      const existing = known.get(profile.id)
      return this.adding(existing ? withExperience(existing, points) : profile, points)
    })
  }

  private adding(profile: Profile, points: number) {
    const note = this.note(profile, { content: String(points) })
    return [
      ...this.store.saving([profile]),
      ...this.noting([{ ...note, id: `${note.id} ${newUuid()}` }]),
    ]
  }

  protected override async merging(profiles: readonly Profile[]) {
    const notes = await this.loadNotes()
    const known = new Map((await this.find(profiles)).map(profile => [profile.id, profile]))
    return profiles.flatMap(theirs => {
      const gains = notes.filter(({ recordId }) => recordId === theirs.id)
      // Some points may be in it already, when only the answer got lost.
      const waiting = gains.filter(({ request }) => request !== String(theirs.experience))
      const arrived = this.settling(gains.filter(gain => !waiting.includes(gain)))
      if (!waiting.length) return [...this.store.saving([theirs]), ...arrived]
      const points = waiting.reduce((sum, { content }) => sum + Number(content), 0)
      const mine = known.get(theirs.id) ?? theirs
      const { experience, lastUpdate } = theirs
      const sum = Profile.copy(mine, { experience, lastUpdate })
      const next = withExperience(sum, points)
      return [...this.store.saving([next]), ...arrived]
    })
  }

  /** Each note says with which sum its points went up. */
  protected override async push() {
    await this.owner.turns.take(async () => {
      const notes = await this.loadNotes()
      const sums = new Map((await this.stored(notes)).map(({ id, experience }) => [id, experience]))
      const sent = notes.map(note => ({ ...note, request: String(sums.get(note.recordId)) }))
      await this.database.write(this.noting(sent))
    })
    await super.push()
  }

  protected override recordsOf(notes: readonly Waiting[]) {
    return this.stored(notes)
  }
}
