import { withExperience } from '../../../shared/people/users'
import { Profile } from '../../../shared/records'
import { currentUser, displayName } from '../../core/session'
import type { Owner } from '../sync/owner'
import { SyncedTable } from '../sync/synced-table'
import { gaining, sumOfGains } from './experience'

/** The learner's level and experience. */
export class ProfileTable extends SyncedTable<Profile> {
  constructor(owner: Owner) {
    super(owner, {
      type: Profile,
      merging: sumOfGains,
      fetch: ({ ask, userId, appId }, since) => ask('getUserProfiles', { userId, appId, since }),
      push: ({ ask, userId }, records, asking) =>
        ask('updateProfiles', { userId, records }, asking),
      apply: () => this.apply(),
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

  /** The changes that add experience points. Call while holding `owner.mutex`. */
  async gaining(points: number) {
    const before = (await this.current()) ?? this.blank()
    const { privacy } = currentUser()
    const after = withExperience(Profile.copy(before, { privacy }), points)
    return gaining(this.here, after, points)
  }

  /** A new profile for a learner who has none. */
  blank(): Profile {
    const { userId, appId } = this.owner
    const id = [userId, appId].join('_')
    return Profile.create({ id, userId, topicId: appId, userName: displayName() })
  }
}
