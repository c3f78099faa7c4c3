/*
 * Saves a user's course memberships as JSON in one text of the account database, and later fills a
 * user object from it, provided that the text belongs to the same user.
 */
import { permissionsIn, rolesOf } from '../../../shared/people/classes'
import { KeptText, UserCourse, type UserInfo } from '../../../shared/records'
import { databases } from '../sync/databases'

const id = 'courses'

interface Memberships {
  userId?: string
  managed: string[]
  /**
   * Read back by position, so `keepMemberships` must write the same order.
   */
  courses: [courseId: string, status: number, role: number, permissions: number[]][]
}

const table = () => databases().account.store(KeptText)

/** Stores the learner's course memberships for offline use. */
export async function keepMemberships({ id: userId, managedCourseIds, personCourses }: UserInfo) {
  const courses = [...personCourses].map(([courseId, membership]) => {
    const { role, status } = membership
    return [courseId, status, role, permissionsIn(membership)]
  })
  const content = JSON.stringify({ userId, managed: managedCourseIds, courses })
  await table().save([KeptText.create({ id, content })])
}

export async function recallMemberships(user: UserInfo) {
  const [kept] = await table().load('id = ?', [id])
  if (!kept) return
  const { userId, managed, courses }: Memberships = JSON.parse(kept.content)
  // The id is the same for all users, so only this comparison keeps one from getting another's
  // courses.
  if (userId !== user.id) return
  user.managedCourseIds = managed
  // Courses that the user already has stay unless the same id was kept, whereas `managedCourseIds`
  // is replaced as a whole.
  for (const [courseId, status, role, permissions] of courses) {
    const membership = { courseId, status, role, roles: rolesOf(permissions) }
    user.personCourses.set(courseId, UserCourse.create(membership))
  }
}
