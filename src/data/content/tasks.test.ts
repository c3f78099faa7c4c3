/*
 * Runs texts and courses of a learner against a real server in this process, with its data in a
 * temporary SQLite file and the device's data in memory. The tests share the server, the signed-up
 * user and the permissions set on the way, so their order matters. Each test about texts has
 * notebook ids of its own, which keeps its counts apart from the others.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { startServer } from '../../../server/http/server'
import { newOwnId } from '../../../shared/basics/own-ids'
import { Access } from '../../../shared/people/classes'
import { Card, CardData, Course, Permission, Topic, UserCourse } from '../../../shared/records'
import { beginSession, currentUser, userId } from '../../core/session'
import { network } from '../../device/network'
import { connect } from '../../remote'
import { openMemoryDatabases } from '../../storage/memory'
import { restoreUser } from '../account/account'
import { signUp } from '../account/registration'
import { learner } from '../learner/learner'
import { databases, useDatabases } from '../sync/databases'
import { loadGameCards } from './cards'
import { accessTo, refreshCourses } from './classes'
import { approveTask, loadTasks, sendTask, withEmphasis } from './tasks'
import { rejectTopic } from './waiting'

/**
 * The folder gets a unique name, so runs at the same time don't share a database file.
 */
const folder = mkdtempSync(join(tmpdir(), 'tasks-'))
const file = join(folder, 'study.sqlite')
let server: Awaited<ReturnType<typeof startServer>>

beforeAll(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // With port 0 the system picks a free port, so the address is known only once the server has
  // started.
  server = await startServer({ port: 0, database: file, appFolder: '/nowhere' })
  connect({ base: `${server.address}/` })
  vi.spyOn(network, 'isOnline', 'get').mockReturnValue(true)
  useDatabases(await openMemoryDatabases())
  await restoreUser()
  const password = 'geheim12'
  const account = { account: 'lan_anh', name: 'Lan Anh', email: 'lan@example.org' }
  await signUp({ ...account, password, confirmation: password })
})
afterAll(async () => {
  // The server has its database in the folder, so it closes before the folder is removed.
  await server.close()
  rmSync(folder, { recursive: true })
})

/** Changes the service's data. It runs in this process, so to wait for its transaction would hold that up, too. */
const change = (sql: string) =>
  vi.waitFor(() => {
    // With a timeout of 0, a locked database throws at once instead of blocking the thread.
    // `vi.waitFor` then tries again later, and the server can finish its transaction in between.
    const service = new Database(file, { timeout: 0 })
    try {
      service.exec(sql)
    } finally {
      // Failed attempts close their connection too, so none is left open when the next one starts.
      service.close()
    }
  })

it('keeps what the learner wrote for a notebook apart until it is approved', async () => {
  const notebook = Topic.create({ id: '6000000000000070', type: 14, database: 2 })
  const other = Topic.copy(notebook, { id: '6000000000000071' })
  const task = await sendTask(notebook, {
    title: ' My day ',
    description: '',
    content: 'I got up.\nThen I **slept**.',
  })
  // The title has lost its outer spaces, and status 3 is that of a text that still waits.
  expect(task).toMatchObject({ name: 'My day', status: 3, totalCardNum: 1 })
  const names = async (...args: Parameters<typeof loadTasks>) =>
    (await loadTasks(...args)).map(({ name }) => name)
  // With `true` the learner's own texts are listed, even waiting ones. Without it, this learner
  // sees the text only after its approval.
  expect(await names(notebook, true)).toEqual(['My day'])
  expect(await names(other, true)).toEqual([])
  expect(await names(notebook)).toEqual([])

  // Only administrators may approve.
  expect(await approveTask(notebook, task)).toBe(-1)
  expect(await names(notebook)).toEqual([])
  // This changes the account in the service only. It stays that way, and the approval in the next
  // test needs it as well.
  await change("UPDATE Account SET permissions = '[1]'")
  expect(await approveTask(notebook, task)).toBe(1)
  expect(await names(notebook)).toEqual(['My day'])
  expect(await names(notebook, true)).toEqual(['My day'])
  expect(await names(other, true)).toEqual([])
  // A second approval finds nothing left to approve and gives 0, while a refused one gave -1.
  expect(await approveTask(notebook, task)).toBe(0)

  // As on a device of somebody else.
  const { content } = databases()
  // The condition `true` matches every row. With the content database empty, the topic and its
  // card have to come from the service again.
  await content.write(
    content.store(Topic).removing('true'),
    content.store(CardData).removing('true'),
    content.store(Card).removing('true'),
  )
  const topics = await loadTasks(notebook)
  expect(topics).toMatchObject([{ name: 'My day' }])
  const cards = await loadGameCards({ mode: 'practice', topics, source: 'TOPIC' }, 10)
  expect(cards).toMatchObject([{ frontText: 'I got up.<br>Then I <b>slept</b>.' }])
})

it('shows an administrator all that waits, however much came later', async () => {
  // This affects only the user on this device, for whom `loadTasks` now lists waiting texts as
  // well.
  currentUser().permission = Permission.create({ codes: [1] })
  const notebook = Topic.create({ id: '6000000000000072', type: 14, database: 2 })
  for (let count = 0; count < 12; count++) {
    await sendTask(notebook, { title: `No. ${count}`, description: '', content: 'x' })
  }
  const waiting = await loadTasks(notebook)
  expect(waiting).toHaveLength(12)

  await rejectTopic(waiting[0]!)
  expect(await loadTasks(notebook)).toHaveLength(11)
  // The author still has it.
  const isWaiting = (await loadTasks(notebook, true)).map(({ status }) => status === 3)
  // The author's list keeps all 12 texts, but the rejected one no longer has status 3, which
  // leaves 11.
  expect(isWaiting.filter(Boolean)).toHaveLength(11)
  expect(isWaiting).toHaveLength(12)

  // After a restore from a backup, one waits again that this device still knows as accepted.
  expect(await approveTask(notebook, waiting[1]!)).toBe(1)
  const where = `WHERE id = '${waiting[1]!.id}'`
  // SQLite reads the old row for all assignments, so `importedId` gets the notebook's id although
  // `parentId` changes in the same statement.
  await change(`UPDATE Topic SET status = 3, importedId = parentId, parentId = '-300' ${where}`)
  const again = await loadTasks(notebook)
  // Of 12 texts one was rejected, and the one approved above waits again, so 11 have status 3.
  expect(again.map(({ status }) => status)).toEqual(Array(11).fill(3))
  // Its author hears of it, too.
  currentUser().permission = Permission.create()
  // The device takes the text for accepted once more, yet loading must show the service's status
  // 3.
  await learner().ownTopics.accept([waiting[1]!])
  expect(await loadTasks(notebook)).toMatchObject([{ id: waiting[1]!.id, status: 3 }])
})

it('stores a text once that is sent again, with what was changed since', async () => {
  const notebook = Topic.create({ id: '6000000000000073', type: 14, database: 2 })
  // Both rounds send the same two ids, so the second replaces the topic and the card of the first.
  // New ids would leave two texts.
  const ids = { id: newOwnId(), cardId: newOwnId() }
  for (const content of ['I gt up.', 'I got up.']) {
    await sendTask(notebook, { ...ids, title: 'My day', description: '', content })
  }
  // Empty databases and a new session stand for another device of the same user. What is found
  // afterwards can only have come from the service.
  useDatabases(await openMemoryDatabases())
  beginSession(currentUser())
  await learner().synchronise()
  const topics = await loadTasks(notebook, true)
  expect(topics).toMatchObject([{ name: 'My day', totalCardNum: 1 }])
  const cards = await loadGameCards({ mode: 'practice', topics, source: 'TOPIC' }, 10)
  expect(cards).toMatchObject([{ frontText: 'I got up.' }])
})

it('notices that a teacher has let the learner into a course', async () => {
  currentUser().permission = Permission.create({ codes: [] })
  const course = Course.create({ id: '46' })
  // The first call may insert the membership, and a later one updates the row instead of failing
  // on the existing key.
  const setStatus = (status: number) =>
    change(`INSERT INTO CourseMember(courseId, userId, status, since)
      VALUES(${course.id}, '${userId()}', ${status}, 1) ON CONFLICT DO UPDATE SET status = ${status}`)
  currentUser().personCourses.set(course.id!, UserCourse.create({ courseId: '46', status: 2 }))
  await setStatus(2)
  await refreshCourses([course])
  expect(accessTo(course)).toBe(Access.waiting)
  // For a course member 3 means admitted and 2 waiting, unlike the status of a text, where 3 means
  // waiting.
  await setStatus(3)
  await refreshCourses([course])
  expect(accessTo(course)).toBe(Access.full)
})

// A Windows line end gives one break, not two. Two bold parts in a line are matched separately,
// and an asterisk between spaces stays as typed. Typed markup is escaped, so it shows as text, and
// outer spaces go.
it.each([
  ['one\r\n**two**\n*three*', 'one<br><b>two</b><br><i>three</i>'],
  ['**a** and **b**, 2 * 3', '<b>a</b> and <b>b</b>, 2 * 3'],
  [' <img src=x> & co ', '&lt;img src=x&gt; &amp; co'],
])('turns %j into markup', (typed, markup) => expect(withEmphasis(typed)).toBe(markup))
