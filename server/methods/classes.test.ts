/*
 * Starts a real server on a temporary folder, with courses, a lesson, a document and news packed
 * into a content database, and checks through devices what each caller gets to see. Accounts and
 * memberships go into a second database, which starts out empty and is shared by all the tests.
 * They therefore depend on their order: the member list in the second test still counts the
 * learner whom the first one left waiting. Where a membership needs a state that the called
 * methods don't give, a test writes it straight into that database.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { addTable, buildDatabase } from '../../content/packing/database'
import { managesMembers } from '../../shared/people/classes'
import {
  Course,
  DocumentInfo,
  News,
  Topic,
  TopicProgress,
  UserInfo,
  UserSetting,
} from '../../shared/records'
import { refusals } from '../../shared/wire/refusals'
import { databasePlans } from '../../src/storage/databases'
import { startServer } from '../http/server'
import { openStore } from '../store/open-store'
import { emptyDatabase } from '../testing/database'
import { appId, Device } from '../testing/device'

/**
 * The statuses cover the three cases of joining: 4 lets learners in at once, 1 makes them wait,
 * and a course with -1 is treated as if it didn't exist.
 */
const open = Course.create({ id: '4600000000000011', name: 'Fractions', status: 4 })
const closed = Course.create({ id: '4600000000000012', name: 'Exams', status: 1 })
const gone = Course.create({ id: '4600000000000013', status: -1 })
const sheet = DocumentInfo.create({ id: '4600000000000014', title: 'Sheet' })
const lesson = Topic.create({ id: '4600000000000015', documentIds: [sheet.id!] })
/**
 * Ids run from 1 to 12 and dates from 0 to 11, so the newest has id 12. Index 3, which is id 4, is
 * the one that the app must not get.
 */
const news = Array.from({ length: 12 }, (_, index) =>
  News.create({ id: String(index + 1), createDate: index, platformShowWeb: index === 3 ? 1 : 0 }),
)

const folder = mkdtempSync(join(tmpdir(), 'classes-'))
let data: Awaited<ReturnType<typeof emptyDatabase>>
let server: Awaited<ReturnType<typeof startServer>>

beforeAll(async () => {
  mkdirSync(join(folder, 'content'))
  const bytes = buildDatabase(database => {
    addTable(database, 'Card', Topic, [])
    addTable(database, 'Topic', Topic, [lesson])
    addTable(database, 'Course', Course, [open, closed, gone])
    addTable(database, 'DocumentInfo', DocumentInfo, [sheet])
    addTable(database, 'News', News, news)
  })
  writeFileSync(join(folder, 'content', databasePlans.content.file), bytes)
  data = await emptyDatabase()
  // Port 0 lets the system choose a free port, so devices have to take the address from the
  // running server.
  server = await startServer({ port: 0, database: data.database, appFolder: folder })
})
afterAll(async () => {
  // The server has to let go of its files before the database and the folder are removed.
  await server.close()
  data.remove()
  rmSync(folder, { recursive: true })
})

async function learner(account: string) {
  const device = new Device(server.address)
  await device.signUp(account)
  return device
}

/**
 * Kind 3 asks to enter at once, 2 asks to be let in. Another `userId` than the device's own serves
 * to check that nobody joins for somebody else.
 */
const enter = (device: Device, { id: courseId }: Course, kind: number, userId = device.userId) =>
  device.call('joinCourse', { userId, courseId, kind, fee: 0 })

/**
 * Gives the account names in the order of the answer. The limit of 15 is above the number of
 * members here, so only `offset` cuts the list.
 */
const membersOf = async (
  device: Device,
  { id: courseId }: Course,
  isManager = false,
  offset = 0,
) => {
  const asked = { courseId, offset, limit: 15, isManager }
  return (await device.call('getUserCourse', asked)).map(({ user }) => user?.account)
}

const refused = (problem: keyof typeof refusals) =>
  expect.objectContaining({ code: refusals[problem] })

test('an open course is joined at once, another one when a teacher agrees', async () => {
  const [ann, guest] = [await learner('ann-smith'), new Device(server.address)]
  expect(await enter(ann, open, 3)).toMatchObject({
    course: { memberNum: 1 },
    memberships: [{ courseId: open.id, status: 3 }],
  })
  // Joining twice must neither fail nor count twice: the course list below still shows one member.
  await enter(ann, open, 3)
  expect(await enter(ann, closed, 2)).toMatchObject({ memberships: [{ status: 2 }] })
  await expect(enter(ann, closed, 3)).rejects.toEqual(refused('notAllowed'))
  await expect(enter(ann, gone, 3)).rejects.toEqual(refused('impossible'))
  await expect(enter(guest, open, 3)).rejects.toEqual(refused('needsAccount'))
  const bob = await learner('bob-brown')
  // Bob's device is signed in, but names Ann as the one who joins.
  await expect(enter(bob, open, 3, ann.userId)).rejects.toEqual(refused('notAllowed'))

  // Ann waits in the closed course, so it has 0 members, and the deleted course is left out
  // altogether.
  const courses = await guest.call('getCourses', { since: -1 })
  expect(courses.map(({ id, memberNum }) => [id, memberNum])).toEqual([
    [open.id, 1],
    [closed.id, 0],
  ])
  // A course in which she waits is no joined course yet, but her membership is there for the app
  // to show.
  const user = await ann.call('getUserInfoForDevice', { userId: ann.userId, appId })
  expect(user).toMatchObject({ joinedCourseIds: [open.id], managedCourseIds: [] })
  expect(user?.personCourses.get(closed.id!)).toMatchObject({ status: 2 })
})

test('only who manages a course sees who waits, and whom others do not find', async () => {
  const [mai, leo, eve] = [
    await learner('mai-anh'),
    await learner('leo-1990'),
    await learner('eve-moss'),
  ]
  // All three wait at first, since a closed course lets nobody in directly.
  for (const device of [mai, leo, eve]) await enter(device, closed, 2)
  const store = openStore(data.database)
  const change = (values: string, device: Device) =>
    store.run(`UPDATE CourseMember SET ${values} WHERE userId = ?`, device.userId)
  // The tiny times put both behind those who wait, whose `since` is the current time. Newest
  // first, the whole list is thus mai-anh, ann-smith, eve-moss, leo-1990.
  await change('status = 3, since = 1', leo)
  await change('status = 3, since = 2, role = 1', eve)
  await store.close()
  // With this setting Leo is a full member whom only managers, and he himself, find in the list.
  const setting = UserSetting.create({ userId: leo.userId, privacy: 0, lastUpdate: Date.now() })
  await leo.call('updateUserSetting', { records: [setting] })
  const visit = { id: '1', topicId: lesson.id, courseId: closed.id, lastUpdate: 1234 }
  const progress = TopicProgress.create({ ...visit, userId: eve.userId, appId })
  await eve.call('updateTopicProgress', { records: [progress] })

  // Asking as a manager doesn't make Mai one. She sees herself although she waits, but neither
  // Ann, who waits too, nor Leo, who is private.
  expect(await membersOf(mai, closed, true)).toEqual(['mai-anh', 'eve-moss'])
  expect(await membersOf(new Device(server.address), closed, true)).toEqual(['eve-moss'])
  expect(await membersOf(eve, closed, true)).toEqual(
    expect.arrayContaining(['mai-anh', 'ann-smith', 'eve-moss', 'leo-1990']),
  )
  // Skipping the two who wait leaves the full members, Eve with `since` 2 before Leo with 1.
  expect(await membersOf(eve, closed, true, 2)).toEqual(['eve-moss', 'leo-1990'])
  expect(await membersOf(eve, closed)).toEqual(['eve-moss'])
  const asked = { courseId: closed.id, offset: 0, limit: 15, isManager: false }
  // The time comes from her progress in a topic of this course, not from `since`, which is 2.
  expect(await eve.call('getUserCourse', asked)).toMatchObject([{ lastAccess: 1234 }])

  // Who shows another name keeps that with which they sign in.
  const user = UserInfo.create({ id: eve.userId, name: 'Eve' })
  await eve.call('updateUserInfor', { user, fromEditor: true })
  // Eve is still the one member whom a guest sees, but her account name is now blank.
  expect(await membersOf(new Device(server.address), closed)).toEqual([''])
})

test('a membership can allow somebody to manage the members of its course, and of no other', async () => {
  const [kim, tom] = [await learner('kim-lee'), await learner('tom-jones')]
  for (const device of [kim, tom])
    for (const course of [open, closed]) await enter(device, course, 2)
  const store = openStore(data.database)
  // Only Kim's row for the closed course changes, so her membership of the open one shows that the
  // permission doesn't spread.
  const sql = "UPDATE CourseMember SET permissions = '[5]' WHERE userId = ? AND courseId = ?"
  await store.run(sql, kim.userId, closed.id)
  await store.close()
  const user = await kim.call('getUserInfoForDevice', { userId: kim.userId, appId })
  // The app decides with the same function, here from the user that the server sent.
  expect([closed, open].map(({ id }) => managesMembers(user!, id!))).toEqual([true, false])
  expect(await membersOf(kim, closed, true)).toContain('tom-jones')
  // Kim waits as well, and holding a permission doesn't make her visible to Tom.
  expect(await membersOf(tom, closed, true)).not.toContain('kim-lee')
})

test('news come in pages, and documents with their lesson', async () => {
  const guest = new Device(server.address)
  const page = async (offset: number) =>
    (await guest.call('getNews', { now: 0, offset, limit: 10 })).map(({ id }) => id)
  // Id 4 is filtered out before the page is cut, so the page still has ten items and reaches down
  // to 2.
  expect(await page(0)).toEqual(['12', '11', '10', '9', '8', '7', '6', '5', '3', '2'])
  expect(await page(10)).toEqual(['1'])
  // The argument is called `courseId`, but the method expects the id of a lesson in it.
  const documents = await guest.call('getDocuments', { courseId: lesson.id, userId: guest.userId })
  expect(documents).toMatchObject([{ title: 'Sheet' }])
})
