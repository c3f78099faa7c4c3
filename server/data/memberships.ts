/*
 * Turns a learner's CourseMember rows into the course fields of their user record, with one query
 * behind two lists of ids and a map of full course records.
 */
import { Access, CourseRole, rolesOf } from '../../shared/people/classes'
import { UserCourse, type UserInfo } from '../../shared/records'
import type { Id } from '../../shared/records/fields'
import type { Store } from '../store/store'

export interface Membership {
  readonly courseId: Id
  readonly status: number
  readonly role: number
  readonly since: number
  /** The numbers of what it allows in this course, as JSON. */
  readonly permissions: string
}

/**
 * The start of the membership serves as both orderTime and lastUpdate. Text in permissions that
 * isn't JSON makes this throw.
 */
export const toUserCourse = ({ courseId, permissions, role, since, status }: Membership) =>
  UserCourse.create({
    ...{ courseId, status, role, orderTime: since, lastUpdate: since },
    roles: rolesOf(JSON.parse(permissions)),
  })

/** Adds the learner's courses, and those that they manage, to the user's record. */
export async function addMemberships(store: Store, user: UserInfo) {
  const sql = 'SELECT * FROM CourseMember WHERE userId = ? ORDER BY since'
  const memberships = await store.all<Membership>(sql, user.id)
  const idsOf = (isOne: (membership: Membership) => boolean) =>
    memberships.filter(isOne).map(({ courseId }) => courseId)
  // The lists are filtered independently: a teacher with full access is in both, and a row that
  // fits neither is only in the map.
  user.joinedCourseIds = idsOf(({ status }) => status === Access.full)
  user.managedCourseIds = idsOf(({ role }) => role === CourseRole.teacher)
  user.personCourses = new Map(memberships.map(each => [each.courseId, toUserCourse(each)]))
  return user
}
