import type { UserInfo } from '../records'
import type { Id } from '../records/fields'
import { isAdmin } from './users'

/** What somebody may do in courses, by the `role` of a membership. */
export const CourseRole = {
  member: 0,
  /** Manages the one course. */
  teacher: 1,
  /** Manages the members of all courses. */
  registrar: 69,
  /** Is in all courses. */
  guestTeacher: 97,
  /** Manages all courses. */
  head: 99,
} as const

/** How far somebody is in a course; also the `status` of a membership. */
export const Access = { none: 1, waiting: 2, full: 3 } as const

/** The `status` of a course. */
export const CourseStatus = { deleted: -1, published: 1, open: 4 } as const

const { head, guestTeacher, registrar } = CourseRole

const hasRole = ({ personCourses }: UserInfo, ...roles: number[]) =>
  [...personCourses.values()].some(({ role }) => roles.includes(role))

const manages = (user: UserInfo, courseId: Id) =>
  isAdmin(user) || hasRole(user, head) || user.managedCourseIds.includes(courseId)

export function accessLevel(user: UserInfo, courseId: Id): number {
  if (!user.loggedIn) return Access.none
  if (manages(user, courseId) || hasRole(user, guestTeacher)) return Access.full
  return user.personCourses.get(courseId)?.status ?? Access.none
}

/** Whether somebody sees who waits to be let in. */
export const managesMembers = (user: UserInfo, courseId: Id) =>
  manages(user, courseId) || hasRole(user, registrar)

export const isPublished = ({ status }: { status: number }) =>
  status === CourseStatus.published || status === CourseStatus.open
