import { withExperience } from '../../../shared/people/users'
import { Profile } from '../../../shared/records'
import { currentUser, displayName } from '../../core/session'
import type { Owner } from '../sync/owner'
import { SummedTable } from '../sync/summed-table'
import type { News } from '../sync/synced-table'

/** The learner's level and experience. Points from all devices are added up. */
export class ProfileTable extends SummedTable<Profile> {
  constructor(owner: Owner) {
    super(owner, {
      type: Profile,
      fetch: ({ ask, userId, appId }, since) => ask('getUserProfiles', { userId, appId, since }),
      push: ({ ask, userId }, records, asking) =>
        ask('updateProfiles', { userId, records }, asking),
      addsUp: true,
    })
  }

  /** The profile of this edition, if the learner has one yet. */
  async current(): Promise<Profile | undefined> {
    return (await this.load('topicId = ?', [this.owner.appId]))[0]
  }

  /** Copies the stored profile to the current user, where the app shows it. */
  async apply(): Promise<void> {
    const profiles = await this.load()
    if (this.owner.signal.aborted) return
    for (const profile of profiles) currentUser().profiles.set(profile.topicId!, profile)
  }

  protected override async take(reply: News<Profile>) {
    const hasNews = await super.take(reply)
    if (hasNews) await this.apply()
    return hasNews
  }

  override async save(...profiles: Profile[]) {
    await super.save(...profiles)
    await this.apply()
  }

  /** Adds experience points. */
  async gain(points: number): Promise<void> {
    await this.owner.turns.take(async () => this.database.write(await this.gaining(points)))
    await this.apply()
    this.send()
  }

  /** The changes that add experience points. Call within a turn. */
  async gaining(points: number) {
    const before = (await this.current()) ?? this.blank()
    const { privacy } = currentUser()
    return this.adding(this.plus(Profile.copy(before, { privacy }), points), points)
  }

  /** A new profile for a learner who has none. */
  blank(): Profile {
    const { userId, appId } = this.owner
    const id = [userId, appId].join('_')
    return Profile.create({ id, userId, topicId: appId, userName: displayName() })
  }

  protected sumOf({ experience }: Profile) {
    return experience
  }

  protected plus(profile: Profile, points: number) {
    return withExperience(profile, points)
  }
}
