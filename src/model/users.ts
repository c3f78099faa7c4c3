import { levelForExperience } from './edition'
import type { Id } from './fields'
import { laterThan } from './merge'
import { recordTypeOf } from './record'
import {
  Card,
  CardData,
  CardProgress,
  MyCardData,
  Profile,
  Topic,
  UserInfo,
  UserSocial,
} from './records'

export const displayName = ({ name, account }: UserInfo) => name || account

/** A guest has the id of the device, and nobody is signed in without a name. */
export const isLoggedIn = (user: UserInfo, deviceId: string) =>
  Boolean(user.id) && !isGuest(user, deviceId) && user.loggedIn && displayName(user) !== ''

export const isGuest = (user: UserInfo, deviceId: string) =>
  user.id?.toLowerCase() === deviceId.toLowerCase()

export const hasPermission = ({ permission }: UserInfo, code: number) =>
  permission?.codes.includes(code) ?? false

export const isAdmin = (user: UserInfo) => hasPermission(user, 1)

/** The user's profile in a topic, made when there is none yet. */
export function profileForTopic(user: UserInfo, topicId: Id) {
  let profile = user.profiles.get(topicId)
  if (!profile) {
    const id = [user.id, topicId].join('_')
    profile = Profile.create({ id, userId: user.id, userName: displayName(user), topicId })
    user.profiles.set(topicId, profile)
  }
  profile.privacy = user.privacy
  return profile
}

export function withExperience(profile: Profile, points: number, now = Date.now()) {
  const experience = Math.max(profile.experience + points, 1)
  return Profile.copy(profile, {
    experience,
    level: levelForExperience(experience),
    lastUpdate: laterThan(profile.lastUpdate, now),
  })
}

/** The user's social lists, made when there are none yet. */
export function socialOf(user: UserInfo) {
  user.userSocial ??= UserSocial.create({ id: user.id })
  return user.userSocial
}

/** Friends here and on the social network, without the user. */
export const allFriendIds = ({ id, friendIds, facebookFriendIds }: UserSocial) => [
  ...new Set([...friendIds, ...facebookFriendIds].filter(friendId => friendId !== id)),
]

/** Replies hold thousands of these, which are not worth a search. */
const holdsNoUsers = new Set<unknown>([Card, CardData, CardProgress, MyCardData, Topic])

/**
 * Drops passwords and tokens of all users that a reply holds, however deep. The app needs none of
 * them back: the learner's own are known from signing in.
 */
export function withoutSecrets<T>(reply: T): T {
  const seen = new Set<unknown>()
  const visit = (value: unknown) => {
    if (typeof value !== 'object' || value === null) return
    const type = recordTypeOf(value)
    if (seen.has(value) || holdsNoUsers.has(type)) return
    seen.add(value)
    if ((type as unknown) === UserInfo)
      Object.assign(value, { password: undefined, facebookToken: '' })
    if (value instanceof Map || Array.isArray(value)) value.forEach(visit)
    else Object.values(value).forEach(visit)
  }
  visit(reply)
  return reply
}
