/*
 * Builds users with a permission, a role or a membership, and checks their access to courses and
 * whether they manage the members.
 */
import { expect, test } from 'vitest'
import { Permission, UserCourse, UserInfo } from '../records'
import { Access, accessLevel, CourseRole, managesMembers, rolesOf } from './classes'

test('administrators see who waits for a course, and join it like others', () => {
  const permission = Permission.create({ codes: [1] })
  const admin = UserInfo.create({ id: 'a', loggedIn: true, permission })
  // Administrator rights count in `managesMembers` but not in `accessLevel`, so without a
  // membership the access stays none.
  expect([accessLevel(admin, '7'), managesMembers(admin, '7')]).toEqual([Access.none, true])
  const headOf = (courseId: string) =>
    new Map([[courseId, UserCourse.create({ courseId, role: CourseRole.head })]])
  // The role in course 8 also opens course 7, because `hasRole` looks through all memberships.
  const head = UserInfo.create({ id: 'h', loggedIn: true, personCourses: headOf('8') })
  expect([accessLevel(head, '7'), managesMembers(head, '7')]).toEqual([Access.full, true])
})

test.each([
  [4, true],
  [5, true],
  [6, false],
])('whose membership has the permission %i manages its members: %s', (permission, expected) => {
  // Unlike the head's role, these permissions count only in the course of the membership, so
  // course 8 gives false.
  const membership = UserCourse.create({ courseId: '7', roles: rolesOf([permission]) })
  const user = UserInfo.create({ id: 'a', personCourses: new Map([['7', membership]]) })
  expect([managesMembers(user, '7'), managesMembers(user, '8')]).toEqual([expected, false])
})
