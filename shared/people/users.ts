import { laterThan } from '../basics/merge'
import {
  Card,
  CardData,
  CardProgress,
  MyCardData,
  Profile,
  Topic,
  UserInfo,
  UserSocial,
} from '../records'
import { PermissionCode } from '../records/codes'
import { recordTypeOf } from '../records/record'
import { levelForExperience } from './experience'

export const isAdmin = ({ permission }: UserInfo) =>
  permission?.codes.includes(PermissionCode.administrator) ?? false

export function withExperience(profile: Profile, points: number, now = Date.now()) {
  const experience = Math.max(profile.experience + points, 1)
  return Profile.copy(profile, {
    experience,
    level: levelForExperience(experience),
    lastUpdate: laterThan(profile.lastUpdate, now),
  })
}

/** The user's friends lists, created if missing. */
export function socialOf(user: UserInfo) {
  user.userSocial ??= UserSocial.create({ id: user.id })
  return user.userSocial
}

/** All friends, from the app and the social network, without the user. */
export const allFriendIds = ({ id, friendIds, facebookFriendIds }: UserSocial) => [
  ...new Set([...friendIds, ...facebookFriendIds].filter(friendId => friendId !== id)),
]

/** Types without user data, which are skipped for speed. */
const holdsNoUsers = new Set<unknown>([Card, CardData, CardProgress, MyCardData, Topic])

/** Removes passwords and tokens of all users in a reply, at any depth. The app doesn't need them. */
export function withoutSecrets<T>(reply: T): T {
  const seen = new Set<unknown>()
  const visit = (value: unknown) => {
    if (typeof value !== 'object' || value === null) return
    const type = recordTypeOf(value)
    if (seen.has(value) || holdsNoUsers.has(type)) return
    seen.add(value)
    if ((type as unknown) === UserInfo) {
      Object.assign(value, { password: undefined, facebookToken: '' })
    }
    if (value instanceof Map || Array.isArray(value)) value.forEach(visit)
    else Object.values(value).forEach(visit)
  }
  visit(reply)
  return reply
}
