/*
 * Joins courses against a test service and checks the access the learner ends up with. Each case
 * passes `joinCourse` a status as a device might hold it, which can differ from the one the
 * service holds; the service's status decides. The cases share one learner, so each uses a course
 * of its own.
 */
import { beforeAll, expect, test } from 'vitest'
import { addTable } from '../../../content/packing/database'
import { useService } from '../../../server/testing/service'
import { Access, CourseStatus } from '../../../shared/people/classes'
import { Course, Topic, UserInfo } from '../../../shared/records'
import { beginSession } from '../../core/session'
import { connect } from '../../remote'
import { openMemoryDatabases } from '../../storage/memory'
import { useDatabases } from '../sync/databases'
import { accessTo, joinCourse } from './classes'

const { open, published: closed } = CourseStatus
const service = useService(database => {
  const now = { 11: open, 12: closed, 13: closed, 14: open }
  const courses = Object.entries(now).map(([id, status]) => Course.create({ id, status }))
  addTable(database, 'Card', Topic, [])
  addTable(database, 'Course', Course, courses)
})

beforeAll(async () => {
  const { address, session, userId: id } = await service.learner('ann-smith')
  useDatabases(await openMemoryDatabases())
  beginSession(UserInfo.create({ id, account: 'ann-smith', loggedIn: true }))
  connect({ base: `${address}/`, session })
})

test.each([
  ['an open course is joined at once', '11', open, Access.full],
  ['a teacher decides about a closed one', '12', closed, Access.waiting],
  ['also if it was open when the device loaded it', '13', open, Access.waiting],
  ['one that has opened since then is joined', '14', closed, Access.full],
])('%s', async (_, id, known, access) => {
  // For course 13 the device says open, so `joinCourse` first tries to enter and asks only after
  // the service has refused, which leaves the learner waiting.
  const course = await joinCourse(Course.create({ id, status: known }))
  expect(accessTo(course)).toBe(access)
})
