/*
 * Asks for access to course 7 and the right to manage its members, for two signed-in users.
 */
import { expect, test } from 'vitest'
import { Permission, UserCourse, UserInfo } from '../records'
import { Access, accessLevel, CourseRole, managesMembers } from './classes'

test('administrators see who waits for a course, and join it like others', () => {
  const permission = Permission.create({ codes: [1] })
  const admin = UserInfo.create({ id: 'a', loggedIn: true, permission })
  expect([accessLevel(admin, '7'), managesMembers(admin, '7')]).toEqual([Access.none, true])
  // The membership is in course 8, not 7: `hasRole` searches all memberships, so a head of one
  // counts everywhere.
  const headOf = (courseId: string) =>
    new Map([[courseId, UserCourse.create({ courseId, role: CourseRole.head })]])
  // Without `loggedIn`, `accessLevel` would answer none before looking at roles.
  const head = UserInfo.create({ id: 'h', loggedIn: true, personCourses: headOf('8') })
  expect([accessLevel(head, '7'), managesMembers(head, '7')]).toEqual([Access.full, true])
})
