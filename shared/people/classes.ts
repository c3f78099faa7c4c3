import { Role, type UserCourse, type UserInfo } from '../records'
import { Status } from '../records/codes'
import type { Id } from '../records/fields'
import { isAdmin } from './users'

/** The values of `role` in a course membership. */
export const CourseRole = {
  member: 0,
  /** Manages one course. */
  teacher: 1,
  /** Manages the members of all courses. */
  registrar: 69,
  /** Is a member of all courses. */
  guestTeacher: 97,
  /** Manages all courses. */
  head: 99,
} as const

/** What the roles of a membership allow in its course. */
export const CoursePermission = {
  manageCourse: 4,
  manageMembers: 5,
} as const

/** A learner's access to a course; also the values of `status` in a membership. */
export const Access = { none: 1, waiting: 2, full: 3 } as const

/** What a learner does who joins a course: members of a closed one have to be accepted. */
export const Joining = { ask: 2, enter: 3 } as const

/** The values of `status` in a course. */
export const CourseStatus = { ...Status, open: 4 } as const

const { head, guestTeacher, registrar } = CourseRole

const hasRole = ({ personCourses }: UserInfo, ...roles: number[]) =>
  [...personCourses.values()].some(({ role }) => roles.includes(role))

const manages = (user: UserInfo, courseId: Id) =>
  hasRole(user, head) || user.managedCourseIds.includes(courseId)

export function accessLevel(user: UserInfo, courseId: Id): number {
  if (!user.loggedIn) return Access.none
  if (manages(user, courseId) || hasRole(user, guestTeacher)) return Access.full
  return user.personCourses.get(courseId)?.status ?? Access.none
}

/** The roles of a membership that allows this. */
export const rolesOf = (permissions: readonly number[]) =>
  permissions.length
    ? [Role.create({ functions: new Map(permissions.map(each => [each, undefined])) })]
    : []

export const permissionsIn = ({ roles }: UserCourse) =>
  roles.flatMap(({ functions }) => [...functions.keys()])

function isPermitted({ personCourses }: UserInfo, courseId: Id, ...permissions: number[]) {
  const membership = personCourses.get(courseId)
  return membership ? permissionsIn(membership).some(each => permissions.includes(each)) : false
}

const { manageCourse, manageMembers } = CoursePermission

/** Whether the user can see who is waiting to join a course. Whoever manages the course manages its members too. */
export const managesMembers = (user: UserInfo, courseId: Id) =>
  isAdmin(user) ||
  manages(user, courseId) ||
  hasRole(user, registrar) ||
  isPermitted(user, courseId, manageCourse, manageMembers)

export const isPublished = ({ status }: { status: number }) =>
  status === CourseStatus.published || status === CourseStatus.open
