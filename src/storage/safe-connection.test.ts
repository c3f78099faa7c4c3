/*
 * Checks that changes made through `connectSafely` reach the databases in order when a closed app,
 * a full device or a refused journal gets in the way. The journal is an array and SQLite runs in
 * memory. Both outlive a connection, so calling `connectSafely` again over them stands for a
 * restart of the app. Mocks that reject or never settle play the interruptions.
 */
import { expect, test, vi } from 'vitest'
import { KeptText, Note } from '../../shared/records'
import { type Connection, StorageError } from './connection'
import { journal, type StoredEntry } from './journal'
import { connectToMemory } from './memory'
import { connectSafely } from './safe-connection'
import { Databases } from './store'

/** A journal that outlives the app, like that of the browser. */
function keepJournal() {
  let entries: StoredEntry[] = []
  let last = 0
  // A copy, because entries can come and go while `moveJournal` still walks the list it loaded.
  vi.spyOn(journal, 'load').mockImplementation(async () => [...entries])
  vi.spyOn(journal, 'add').mockImplementation(async entry => {
    entries.push({ ...entry, key: ++last })
    return last
  })
  // Both ends are included: `remove(2)` takes just key 2. The spy is returned so that a test can
  // let one removal fail.
  return vi.spyOn(journal, 'remove').mockImplementation(async (first, end = first) => {
    entries = entries.filter(({ key }) => key < first || key > end)
  })
}

/** Starts the app on a new device. Its databases open when `load` is called. */
function start() {
  let load = (_: Connection) => {}
  const later = new Promise<Connection>(resolve => {
    load = resolve
  })
  // With `true`, the journal is read during this very call, so it has to be mocked before `start`
  // runs.
  const connection = connectSafely(later, true)
  return { connection, load, notes: new Databases(connection).learner.store(Note) }
}

const note = (id: string, noteContent = id) => Note.create({ id, userId: 'me', noteContent })
const contents = (notes: readonly Note[]) => notes.map(each => each.noteContent)

async function openReal() {
  const connection = await connectToMemory()
  const { learner } = new Databases(connection)
  return { connection, notes: learner.store(Note), kept: learner.store(KeptText) }
}

test('what is written before the databases are open reaches them once and in order', async () => {
  const remove = keepJournal()
  const first = start()
  expect(await first.notes.load()).toEqual([])
  await first.notes.save([note('a'), note('b')])
  await first.notes.save([note('a', 'changed')])

  // This connection shares only the journal with `first`; `recall` replays both entries from it.
  const second = start()
  expect(contents(await second.notes.load('userId = ? ORDER BY id', ['me']))).toEqual([
    'changed',
    'b',
  ])
  const real = await openReal()
  // The app is closed after the databases have everything, but before the journal is empty.
  remove.mockRejectedValueOnce(new Error('closed'))
  second.load(real.connection)
  await expect(second.connection.open('learner')).rejects.toThrow('closed')
  await real.notes.save([note('b', 'later')])

  // Both entries are still in the journal and are written again under their old ids. If they took
  // effect twice, note `b` would fall back from 'later' to 'b'.
  const third = connectSafely(Promise.resolve(real.connection), false)
  await third.open('learner')
  expect(contents(await real.notes.load('true ORDER BY id'))).toEqual(['changed', 'later'])
  expect(await journal.load()).toEqual([])
})

test('a journal that lags behind brings back nothing old', async () => {
  keepJournal()
  const real = await openReal()
  const connection = connectSafely(Promise.resolve(real.connection), false)
  await connection.open('learner')
  const { learner } = new Databases(connection)
  // The browser is killed while it still has to remove the first entry and to add the second.
  vi.spyOn(journal, 'remove').mockImplementationOnce(() => new Promise(() => {}))
  // The save resolves all the same, as `writeSafely` waits for the database but not for the
  // removal.
  await learner.store(Note).save([note('a', 'first')])
  vi.spyOn(journal, 'add').mockImplementationOnce(() => new Promise(() => {}))
  await learner.store(Note).save([note('a', 'second')])
  expect(await journal.load()).toHaveLength(1)

  // Only 'first' is left to move, but the database already has the later entry of that window, so
  // 'first' must count as written.
  await connectSafely(Promise.resolve(real.connection), false).open('learner')
  expect(contents(await real.notes.load())).toEqual(['second'])
})

test('a full device opens with what it has, and later gets all changes in order', async () => {
  keepJournal()
  const early = start()
  await early.notes.save([note('a', 'first')])
  const real = await openReal()
  const write = vi.spyOn(real.connection, 'write')
  write.mockRejectedValue(new StorageError('full', 'no room'))
  const { learner } = new Databases(connectSafely(Promise.resolve(real.connection), false))
  expect(await learner.store(Note).load()).toEqual([])
  // `writeSafely` also takes this entry out of the journal, or a change reported as failed could
  // still arrive later.
  await expect(learner.store(Note).save([note('a', 'refused')])).rejects.toThrow('no room')
  write.mockRestore()
  // The call that catches up first moves the entry with 'first' ahead of its own write, while the
  // other waits its turn in `catchingUp`.
  await Promise.all([
    learner.store(Note).save([note('a', 'second')]),
    learner.store(Note).save([note('b')]),
  ])
  expect(contents(await real.notes.load('true ORDER BY id'))).toEqual(['second', 'b'])
  expect(await journal.load()).toEqual([])
})

test('a wrong change doesn’t keep the others from their database', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  keepJournal()
  const { connection, load, notes } = start()
  // This resolves although the table doesn't exist. SQLite refuses the change only when
  // `moveJournal` writes it, and `skipWrong` then logs the error and lets the next entry follow.
  await connection.write('learner', [{ sql: 'INSERT INTO Missing(id) VALUES(?)', values: ['1'] }])
  await notes.save([note('a')])
  const real = await openReal()
  load(real.connection)
  await connection.open('learner')
  expect(contents(await real.notes.load())).toEqual(['a'])
})

test('without a journal, writes wait for the databases', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(journal, 'load').mockRejectedValue(new Error('refused'))
  vi.spyOn(journal, 'add').mockRejectedValue(new Error('refused'))
  const { load, notes } = start()
  // Not awaited yet: once `journal.add` has failed, the save waits for `opened`, which needs the
  // `load` below.
  const saved = notes.save([note('a')])
  const real = await openReal()
  load(real.connection)
  await saved
  expect(contents(await real.notes.load())).toEqual(['a'])
})
