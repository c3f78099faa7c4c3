import { Profile, ScoreData } from '../../../shared/records'
import type { Id } from '../../../shared/records/fields'
import { ownAppId, perEdition } from '../../core/edition'
import { currentUser, displayName, userId } from '../../core/session'
import { ask, call } from '../../remote'
import { LoadOnce } from '../sync/load-once'

/** Requests made within this time are combined into one, since the rows of a list each ask for a person. */
const gatheringMs = 20

class Directory {
  private waiting: string[] = []
  private request?: Promise<Map<string, Profile>>
  private readonly profiles = new LoadOnce(async (id: string) => {
    this.waiting.push(id)
    this.request ??= this.load()
    return (await this.request).get(id)
  })

  constructor(private readonly edition: Id) {}

  get(id: string) {
    return this.profiles.get(id)
  }

  add(profiles: readonly Profile[]) {
    for (const profile of profiles) this.profiles.set(profile.userId, profile)
  }

  private async load() {
    await new Promise(resolve => setTimeout(resolve, gatheringMs))
    const friendIds = this.waiting
    this.waiting = []
    this.request = undefined
    const asked = { userId: userId(), friendIds, appId: this.edition }
    const { result } = await ask('getFriendProfiles', asked)
    return new Map(result.map(profile => [profile.userId, profile]))
  }
}

const directory = perEdition(() => new Directory(ownAppId()), ownAppId)

/** A person's public profile: name, level and experience in this edition. */
export const personOf = (id: string): Promise<Profile | undefined> => directory().get(id)

/** Caches profiles that came with a list, so that they aren't requested again. */
export function meet<T extends readonly Profile[]>(profiles: T): T {
  directory().add(profiles)
  return profiles
}

/** The learner's own public profile. */
export function ownProfile(): Profile {
  const known = currentUser().profiles.get(ownAppId())
  const profile = Profile.create({ userId: userId(), topicId: ownAppId(), ...known })
  profile.userName = displayName()
  return profile
}

/** Finds learners by name or account; the current learner is left out. */
export const findPeople = async (search: string): Promise<readonly Profile[]> =>
  meet(await call('findProfiles', { userId: userId(), search }, { loading: false }))

/** Random learners of this edition, possibly including friends. */
export const somePeople = async (count: number): Promise<readonly Profile[]> =>
  meet(await call('getRandomPlayers', { appId: ownAppId(), count }, { loading: false }))

/**
 * A person's exam score, in editions that have one. It is 0 before the first test, and unknown if the person hides it or
 * the service can't be reached.
 */
export async function scoreOf(id: string): Promise<ScoreData | undefined> {
  try {
    const { result } = await ask('getScoreData', { userId: id, appId: ownAppId() })
    return result ?? ScoreData.create()
  } catch (error) {
    console.warn(error)
    return undefined
  }
}

/**
 * The file name of a person's picture. Only friends from the social network have pictures, named by
 * their id there.
 */
export function pictureOf(id: string): string {
  const { avatar, facebookId } = currentUser()
  if (id === userId()) return avatar || facebookId
  return /^\d+$/.test(id) ? id : ''
}
