/*
 * Runs `UnusedFiles` on the folder and database of a running server, to which a learner's device
 * sends pictures and texts that name them. Instead of waiting for a year, the tests set times in
 * `Upload` by SQL, and delete rows there to imitate a restored backup. Then they look at what is
 * left in the folder. They share folder and database, so pictures have other numbers in each test,
 * and the first has to run before the others, since it counts all files.
 */
import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import Database from 'better-sqlite3'
import { afterAll, beforeAll, expect, inject, test } from 'vitest'
import { Card, Discussion, Note, Topic } from '../../shared/records'
import { sessionHeader } from '../../shared/wire/headers'
import { startServer } from '../http/server'
import { openStore } from '../store/open-store'
import type { Store } from '../store/store'
import { createTables, type Tables } from '../store/tables'
import { emptyDatabase } from '../testing/database'
import { appId, Device } from '../testing/device'
import { textsWithFiles, UnusedFiles } from './unused-files'

const uploadFolder = mkdtempSync(join(tmpdir(), 'unused-'))
let data: Awaited<ReturnType<typeof emptyDatabase>>
let server: Awaited<ReturnType<typeof startServer>>
let store: Store
let tables: Tables
let learner: Device

beforeAll(async () => {
  data = await emptyDatabase()
  server = await startServer({ port: 0, database: data.database, uploadFolder })
  store = openStore(data.database)
  tables = await createTables(store)
  learner = new Device(server.address)
  await learner.signUp('painter')
})
afterAll(async () => {
  await store.close()
  await server.close()
  data.remove()
  rmSync(uploadFolder, { recursive: true })
})

/** Each number is another picture. */
async function upload(picture: number) {
  const form = new FormData()
  form.append('bucket', 'userdata')
  // Only the last byte differs, so the same number gives the same bytes again, on which tests rely
  // that send a picture twice. A byte holds 0 to 255: 256 would be picture 0 again.
  form.append('file', new Blob([new Uint8Array([0xff, 0xd8, 0xff, picture])]), 'a.jpg')
  const headers = { [sessionHeader]: learner.session }
  const sent = await fetch(`${server.address}/upload`, { method: 'POST', headers, body: form })
  return sent.text()
}

const addCard = (changes: Partial<Card>) =>
  learner.call('addNewCardServer', { card: Card.create({ parentId: '-100', ...changes }) })

test('only files that nobody has sent or named for a year are deleted', async () => {
  const { userId } = learner
  const paths = []
  for (let picture = 0; picture < 9; picture++) paths.push(await upload(picture))
  const [front, within, chat, topic, note, unused, recent, named, sent] = paths as string[]
  await addCard({ frontImage: front })
  await addCard({ multiChoices: [`@PS@${within}@PE@ a dog`] })
  const entry = { appId, parentId: '7', type: 2, userId, image: chat }
  await learner.call('insert', { discussion: Discussion.create(entry) })
  await learner.call('addNewTopicServer', { topic: Topic.create({ appId, avatar: topic }) })
  const noteContent = `<img src="/${note}">`
  const saved = Note.create({ id: '7', cardId: '7', appId, userId, noteContent })
  await learner.call('saveNote', { note: saved })

  const old = Date.now() - 400 * 86_400_000
  // 400 days are more than the 365 for which files are kept, so all pictures but `recent` may now
  // go unless a text names them.
  await store.run('UPDATE Upload SET time = ? WHERE name <> ?', old, basename(recent!))
  // Somebody who had the same picture has deleted theirs.
  const released = { name: basename(recent!), userId: 'ben', bucket: 'userdata', size: 4, time: 0 }
  // The file now has two rows, one with time 0 and the learner's new one. A name is considered
  // only if none of its rows reaches the time limit, so the learner's row keeps the file.
  await store.put('Upload', released)
  let steps = 0
  const unusedFiles = new UnusedFiles(store, tables, uploadFolder)
  await unusedFiles.delete(async () => {
    // Other files have been looked for by then.
    if (++steps !== 1) return
    // `delete` waits for this: picture 7 gets its first text and picture 8 is sent once more, so
    // both must outlast a run that began when they were old and unnamed.
    await addCard({ backImage: named })
    expect(await upload(8)).toBe(sent)
  })
  const kept = paths.filter(path => path !== unused).map(path => basename(path!))
  // `sort` also changes `kept` itself, which the comparison with the names ordered by SQL needs
  // below. Hidden files are listed too, so none may be left over.
  expect(readdirSync(uploadFolder).sort()).toEqual(kept.sort())
  const left = await store.all<{ name: string }>('SELECT DISTINCT name FROM Upload ORDER BY name')
  expect(left.map(({ name }) => name)).toEqual(kept)
  expect(await upload(5)).toBe(unused)
  expect(readdirSync(uploadFolder)).toHaveLength(9)
})

test('a file also goes if an odd row names it, such as a day with its address as id', async () => {
  const path = await upload(20)
  const id = `${learner.userId}_${appId}_${path}`
  await learner.call('updateCardDaily', { id, status: 1 })
  // `deleteReleased` takes names whose rows all have a time below 1, so 0 makes it consider this
  // one.
  await store.run('UPDATE Upload SET time = 0 WHERE name = ?', basename(path))
  await new UnusedFiles(store, tables, uploadFolder).deleteReleased(async () => {})
  expect(readdirSync(uploadFolder)).not.toContain(basename(path))
})

test('a file that a restored database does not know goes after a year if nothing names it', async () => {
  const [named, unused] = [await upload(30), await upload(31)]
  await addCard({ frontImage: named })
  const names = [named, unused].map(path => basename(path)).sort()
  for (const name of names) await store.run('DELETE FROM Upload WHERE name = ?', name)
  const clean = () => new UnusedFiles(store, tables, uploadFolder).delete(async () => {})
  // This run finds no rows for the two files and adds some with the present time, so both stay.
  // The next one, after these were set back by 400 days, deletes the file that no card names.
  await clean()
  expect(readdirSync(uploadFolder)).toEqual(expect.arrayContaining(names))
  const old = Date.now() - 400 * 86_400_000
  for (const name of names) await store.run('UPDATE Upload SET time = ? WHERE name = ?', old, name)
  await clean()
  expect(readdirSync(uploadFolder).filter(name => names.includes(name))).toEqual([basename(named)])
})

test('a picture goes with its post also if a restored database has not known it', async () => {
  const paths = [await upload(40), await upload(41), await upload(42), await upload(43)]
  // Picture 40 loses its row only after unknown files were noted, 41 is noted as nobody's, 42 is
  // noted and then sent again, which gives it two rows, and 43 is noted but still named by a card.
  const [early, , , onCard] = paths as [string, string, string, string]
  const lose = (path: string) => store.run('DELETE FROM Upload WHERE name = ?', basename(path))
  const unusedFiles = new UnusedFiles(store, tables, uploadFolder)
  for (const path of paths.slice(1)) await lose(path)
  await unusedFiles.delete(async () => {})
  // Nobody has looked for unknown files since the restore.
  await lose(early)
  await upload(42)
  await addCard({ frontImage: onCard })
  for (const path of paths) {
    const post = { appId, parentId: appId, type: 1, userId: learner.userId, image: path }
    const id = await learner.call('insert', { discussion: Discussion.create(post) })
    await learner.call('deleteDiscussion', { id: id! })
  }
  // A name is taken only if all its rows have time 0 by now: for picture 42, both the learner's
  // and nobody's.
  await unusedFiles.deleteReleased(async () => {})
  const names = paths.map(path => basename(path))
  expect(readdirSync(uploadFolder).filter(name => names.includes(name))).toEqual([basename(onCard)])
})

/** Their texts name no files of learners. */
const withoutFiles = [
  'Account',
  'Activity',
  'Attempt',
  'CardDaily',
  'CardData',
  'CardProgress',
  'CardSetCopy',
  'CardStatistic',
  'CardUserStatistic',
  'ChallengePair',
  'ClockCheck',
  'CommentCount',
  'Conversation',
  'ConversationMember',
  'CourseMember',
  'FilePlace',
  'Friend',
  'GuestSession',
  'Liking',
  'MyCardData',
  'OwnerClock',
  'Presence',
  'PublishedTopic',
  'PushDevice',
  'Rating',
  'RequestReply',
  'ScoreData',
  'SearchWord',
  'ServiceStart',
  'Session',
  'SocialAccount',
  'SocialFriend',
  'SourceToken',
  'TalkChange',
  'TopicHistory',
  'TopicProgress',
  'TrustedDevice',
  'UntoldNotice',
  'Upgrade',
  'Upload',
]

test.skipIf(inject('postgres'))(
  'files that a new table names are found, or it is named here',
  () => {
    const file = new Database(data.database, { readonly: true })
    const all = file.prepare("SELECT name FROM sqlite_master WHERE type = 'table'").pluck().all()
    file.close()
    const searched = textsWithFiles(tables).map(([table]) => table)
    // The names found are sorted first, so a table added to `withoutFiles` has to stand in its
    // alphabetical place.
    expect(all.filter(name => !searched.includes(name as string)).sort()).toEqual(withoutFiles)
  },
)
