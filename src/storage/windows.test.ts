/*
 * Runs the app in simulated windows of one browser and checks that they share stored data without
 * losing, repeating or overwriting changes. The tests steer which window is shown, frozen or
 * killed, how much room the device has and whether it is online, and let simulated time pass while
 * saves are still waiting. Results are then read through the pages' own stores, often from a
 * window opened afterwards. The last test mixes such events at random from a seed. A new browser
 * with version 1 of the packed content is set up before each test, so stored data doesn't carry
 * over.
 */
import Database from 'better-sqlite3'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { packedPlans } from '../../shared/packed/databases'
import { Card, CardData, Topic } from '../../shared/records'
import { GameType, Skill, SourceCode } from '../../shared/records/codes'
import type { RecordType } from '../../shared/records/record'
import { createTable, insertRow, toRow } from '../../shared/records/row'
import { type App, Browser, buildApp, nameSize } from './testing/browser'

const topicId = '5000000000000001'
const listId = '5000000000000002'
/**
 * These become 16-digit ids, from 6000000000000001 to 6000000000000005. The topic's total and the
 * game of five answers rely on there being five.
 */
const cardIds = ['1', '2', '3', '4', '5'].map(end => `600000000000000${end}`)

/** A packed database whose topic tells its version. */
function pack(plan: { tables: Readonly<Record<string, RecordType>> }, name: string) {
  const file = new Database(':memory:')
  for (const [table, type] of Object.entries(plan.tables)) file.exec(createTable(table, type))
  const add = <T extends object>(table: string, type: RecordType<T>, ...records: T[]) => {
    for (const record of records) file.prepare(insertRow(table, type)).run(...toRow(type, record))
  }
  // A plan without topics only has to open as a database, since no test here reads its rows.
  if ('Topic' in plan.tables) {
    add('Topic', Topic, Topic.create({ id: topicId, name, childIds: [listId], totalCardNum: 5 }))
    add('CardData', CardData, CardData.create({ id: listId, parentId: topicId, cardIds }))
    add('Card', Card, ...cardIds.map(id => Card.create({ id, parentId: listId })))
  } else file.exec('CREATE TABLE Word(id)')
  return new Uint8Array(file.serialize())
}

/** What the service offers to devices. */
function serve(browser: Browser, version: string) {
  const databases = Object.values(packedPlans).map(plan => {
    // The version doubles as the topic's name, so a test can read from the tables which version a
    // window has open.
    const bytes = pack(plan, version)
    // The path carries no version, so serving again replaces the bytes of the version before.
    browser.served.set(`/content/${plan.file}`, bytes)
    return { file: plan.file, version, size: bytes.length }
  })
  const list = JSON.stringify({ databases })
  browser.served.set('/content/manifest.json', new TextEncoder().encode(list))
}

/**
 * Resolves once the window has started and its content is open. A failure of either step rejects
 * the call, which is how a test can expect an opening to fail.
 */
async function openPage(browser: Browser, version?: App) {
  const window = browser.open(version ?? app)
  const { open } = await browser.until(window.page.start(news => window.news.push(news)))
  await browser.until(open('content'))
  return { ...window.page, window, open }
}
type Page = Awaited<ReturnType<typeof openPage>>

const notes = ({ databases, Note }: Page) => databases().learner.store(Note)
/**
 * Without a content, the note contains its own id. The promise is handed back unawaited, so a test
 * can leave the save waiting while it freezes or kills the window.
 */
const write = (page: Page, id: string, noteContent = id) =>
  notes(page).save([page.Note.create({ id, noteContent })])
/**
 * Sorting by id fixes the order of the result: the text of note 'a' comes before that of note 'b',
 * whichever was saved first.
 */
const read = async (page: Page) =>
  (await notes(page).load('true ORDER BY id')).map(note => note.noteContent)

/** The first version didn't number the entries of the journal, and only knows the last ones. */
const isNewInFirst = `function isNew(database: Database, entry: string) {
  const known = database.selectValue('SELECT content FROM Kept WHERE id = ?', lastEntries)
  const ids = String(known ?? '').split(' ')
  if (ids.includes(entry)) return false
  const bind = [lastEntries, [...ids, entry].slice(-50).join(' ')]
  database.exec({ sql: 'INSERT OR REPLACE INTO Kept(id, content) VALUES(?, ?)', bind })
  return true
}
function isNewToday(`

let app: App
let earlier: App
let browser: Browser
beforeAll(async () => {
  app = await buildApp()
  // The inserted text ends with the head of a second function, so the current body stays valid
  // under that name while callers get the early one. That one remembers 50 entries: the next one
  // pushes out the oldest.
  earlier = await buildApp((code, file) =>
    file === 'engine.ts' ? code.replace('function isNew(', isNewInFirst) : code,
  )
})
beforeEach(() => {
  // The worker logs failures that it recovers from, and these tests provoke many of them.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  browser = new Browser()
  serve(browser, '1')
})
afterEach(() => {
  vi.restoreAllMocks()
})

/** What browsers say on a full device. */
const fullErrors = ['QuotaExceededError', 'UnknownError']

test.each(fullErrors)(
  'a device with hardly any room opens again and again, and keeps nothing unfinished (%s)',
  async fullError => {
    browser.fullError = fullError
    const first = await openPage(browser)
    // All packed databases are installed while there is still room, so the list of files taken
    // below is complete.
    await browser.until(first.open('vocabulary'))
    await browser.until(first.open('dictionary'))
    await browser.until(write(first, 'kept'))
    const files = browser.files()
    // The steps stop a new file at different points: no room for its name, room for the name
    // alone, and room for 600 or 4000 bytes of content. Even 4000 is less than the 4096 bytes of a
    // header, so what is left behind counts as unfinished and has to go.
    for (const room of [nameSize - 1, nameSize, nameSize + 600, nameSize + 4000]) {
      browser.room = room
      const next = await openPage(browser)
      expect(await browser.until(read(next))).toEqual(['kept'])
      // Set again, so that the first window meets the same shortage whatever the second one has
      // used.
      browser.room = room
      browser.switchTo(first.window)
      expect(await browser.until(read(first))).toEqual(['kept'])
      next.window.kill()
      // Neither a leftover file nor a missing one is accepted. The message tells which room
      // failed.
      expect(browser.files(), `room for ${room} bytes`).toEqual(files)
    }
  },
)

test.each(fullErrors)('a new device without room says so (%s)', async fullError => {
  browser.fullError = fullError
  browser.room = 0
  // The worker turns both error names into this one problem, so the page needn't know what each
  // browser says.
  await expect(openPage(browser)).rejects.toMatchObject({ problem: 'full' })
})

test('a window from before an update of the content leaves the new one alone', async () => {
  const topic = async ({ databases, Topic }: Page) =>
    (await databases().content.store(Topic).load())[0]?.name
  const old = await openPage(browser)
  // Version 1 is installed by now. The next window therefore opens it at once and renews it in the
  // background, which is why time has to pass before its topic is read.
  serve(browser, '2')
  const next = await openPage(browser)
  await browser.pass(5000)
  expect(await browser.until(topic(next))).toBe('2')
  // Two rounds, because the old window must not only find the new version but also leave it in
  // place when it gets the files again.
  for (let times = 2; times > 0; times--) {
    browser.switchTo(old.window)
    await browser.pass(5000)
    expect(await browser.until(topic(old))).toBe('2')
    browser.switchTo(next.window)
    await browser.pass(5000)
  }
  // The version is part of the request, so this counts downloads of version 2: the windows
  // together needed one.
  expect(browser.asked.filter(path => path.endsWith('.sqlite?2'))).toHaveLength(1)
  // Offline, the content can only come from the device.
  browser.isOnline = false
  expect(await browser.until(topic(next))).toBe('2')
})

test('after an update of the tables, only what an old window has fetched is fetched again', async () => {
  // The later edition has one more upgrade step. It changes no table, so differences in the marks
  // come from the upgrade itself.
  const later = await buildApp((code, file) =>
    file === 'upgrades.ts' ? code.replace('[fromTrial', "[fromTrial, 'SELECT 1'") : code,
  )
  const marks = ({ databases, KnownMark }: Page) => databases().learner.store(KnownMark)
  const know = (page: Page, id: string, mark: number) =>
    marks(page).save([page.KnownMark.create({ id, mark })])
  const known = async (page: Page) =>
    (await browser.until(marks(page).load('true ORDER BY id'))).map(({ mark }) => mark)
  const old = await openPage(browser)
  const next = await openPage(browser, later)
  await browser.until(know(next, 'CardProgress ann 7', 100))
  await browser.until(know(next, 'Topic ann 7', 90))
  // Taking turns alone must not reset a mark in either edition.
  for (let times = 2; times > 0; times--) {
    browser.switchTo(old.window)
    expect(await known(old)).toEqual([100, 90])
    browser.switchTo(next.window)
    expect(await known(next)).toEqual([100, 90])
  }
  browser.switchTo(old.window)
  await browser.until(know(old, 'CardProgress ann 7', 200))
  await browser.until(know(old, 'Note ann 7', 50))
  browser.switchTo(next.window)
  // In the order of the ids: the old window's 200 falls back to the 100 that the later edition had
  // reached, its new mark of 50 falls back to 0, and the untouched 90 stays.
  expect(await known(next)).toEqual([100, 0, 90])
})

test('a change that waits in a hidden window is made once, and replaces nothing newer', async () => {
  const [first, second] = [await openPage(browser), await openPage(browser)]
  // Not awaited: the window is frozen a moment later, with the save still on its way.
  const waiting = write(first, 'a', 'old')
  await browser.pass(1)
  first.window.isFrozen = true
  browser.switchTo(second.window)
  // The window hears of the change when it comes back.
  second.window.show(false)
  browser.switchTo(second.window)
  await browser.until(write(second, 'a', 'new'))
  // Sixty changes are more than the 50 entries that the early edition remembers, so the waiting
  // change must be recognised even after that many others.
  for (let index = 0; index < 60; index++) await browser.until(write(second, 'b', String(index)))
  browser.switchTo(first.window)
  await browser.until(waiting)
  // The first window's 'old' must not come back over 'new', and 59 is the last number of the loop.
  expect(await browser.until(read(first))).toEqual(['new', '59'])
})

test('a change that waits for another window outlives its own', async () => {
  const [first, second, third] = [
    await openPage(browser),
    await openPage(browser),
    await openPage(browser),
  ]
  // Earlier news is dropped, so that 'here' below means that this window has just got the files
  // again.
  first.window.news.length = 0
  browser.switchTo(first.window)
  while (!first.window.news.includes('here')) await browser.pass(1)
  browser.switchTo(second.window)
  await browser.pass(1000)
  for (const page of [third, first]) {
    // The promise is ignored, since its window is killed before the save can be relied on to
    // finish. The change has to survive in the journal.
    void write(page, page === third ? 'a' : 'b')
    await browser.pass(10)
    page.window.kill()
  }
  expect(await browser.until(read(await openPage(browser)))).toEqual(['a', 'b'])
})

test('a hidden window that gets the files first makes what an ended one has left', async () => {
  const [ended, hidden, used] = [
    await openPage(browser),
    await openPage(browser),
    await openPage(browser),
  ]
  // This save gives the files to the third window, so the one that is killed below can't make its
  // change itself.
  await browser.until(write(used, 'b'))
  void write(ended, 'a', 'old')
  await browser.pass(100)
  ended.window.kill()
  used.window.show(false)
  // Reading makes the changes left in the journal first, so 'old' is visible here although its
  // window has ended.
  expect(await browser.until(read(hidden))).toEqual(['old', 'b'])
  await browser.until(write(hidden, 'a', 'new'))
  browser.switchTo(used.window)
  await browser.until(write(used, 'b', 'later'))
  // The window that gets the files back must not make the journal's 'old' a second time over
  // 'new'.
  expect(await browser.until(read(used))).toEqual(['new', 'later'])
})

test('what an ended window has left on a full device waits for room', async () => {
  const [ended, used] = [await openPage(browser), await openPage(browser)]
  // More than SQLite has kept room for.
  const ids = Array.from({ length: 200 }, (_, at) => `a${at}`)
  // One call saves 200 notes of 4000 letters, 800,000 in all. The first letter of each note tells
  // which call it came from.
  const writeAll = (page: Page, letter: string) =>
    notes(page).save(ids.map(id => page.Note.create({ id, noteContent: letter.repeat(4000) })))
  await browser.until(writeAll(used, 'x'))
  void writeAll(ended, 'y')
  await browser.pass(100)
  for (const { window } of [ended, used]) window.kill()
  browser.room = 0
  const next = await openPage(browser)
  const letters = async () => new Set((await browser.until(read(next))).map(text => text[0]))
  // Reading goes on when the journal can't be worked off, so the earlier notes are still shown.
  expect(await letters()).toEqual(new Set('x'))
  browser.room = Number.POSITIVE_INFINITY
  // A write tries the journal again before its own change. With room, the 200 notes turn to 'y'
  // and the new note adds 'b'.
  await browser.until(write(next, 'b'))
  expect(await letters()).toEqual(new Set('yb'))
})

test('each window that is opened beside a stopped one says so, and goes on once that answers', async () => {
  const stopped = await openPage(browser)
  await browser.until(write(stopped, 'a'))
  stopped.window.isFrozen = true
  const openBeside = async () => {
    const window = browser.open(app)
    // Replaced with the real function by the first news, so it must not be called before that.
    let tapUseHere = () => {}
    const started = window.page.start((news, useHere) => {
      window.news.push(news)
      tapUseHere = useHere
    })
    await browser.pass(10_000)
    expect(window.news).toEqual(['unanswered'])
    tapUseHere()
    await browser.pass(10_000)
    expect(window.news).toEqual(['unanswered', 'unanswered'])
    // The promise of the start is wrapped in an object. Returned by itself, it would make the
    // caller wait for the stopped window.
    return { ...window.page, window, started }
  }
  const closed = await openBeside()
  // A window that ends while it waits must not keep the next one from getting its turn.
  closed.window.kill()
  const next = await openBeside()
  stopped.window.isFrozen = false
  const { open } = await browser.until(next.started)
  expect(await browser.until(read({ ...next, open }))).toEqual(['a'])
})

/** The answers of a game, of which one card each was right. */
const gameOf = ({ logOf }: Page, id: string, count: number) =>
  logOf(
    id,
    { mode: 'practice', source: 'TOPIC', topics: [Topic.create({ id: topicId })] },
    cardIds.slice(0, count).map((cardId, index) => ({
      cardId,
      database: SourceCode.content,
      topicId,
      parentId: listId,
      right: true,
      gameType: GameType.choice,
      skill: Skill.reading,
      points: 3,
      time: Date.now() + index,
    })),
  )

/**
 * Hands over the whole game so far after each answer: a count of 3 gives calls with one, two and
 * three answers.
 */
async function answer(page: Page, id: string, count: number) {
  for (let index = 1; index <= count; index++)
    await page.practice.keepAnswers(gameOf(page, id, index))
}

/**
 * Counts cards with exactly one answer in their history. A card whose answer was saved twice has
 * two and drops out, so the number reveals repetitions as well as losses.
 */
const answered = async ({ learner }: Page) =>
  (await learner().progress.load()).filter(({ history }) => history.length === 1).length

test('a game that is open in one window isn’t saved by another before it ends', async () => {
  const [first, second] = [await openPage(browser), await openPage(browser)]
  browser.switchTo(first.window)
  await browser.pass(2000)
  // The search starts before the game is announced and finishes after three answers, so it must
  // notice a game that began in between.
  const search = second.recordLostGame()
  await browser.pass(100)
  first.announceGame('game')
  await browser.until(answer(first, 'game', 3))
  browser.switchTo(second.window)
  await browser.until(search)
  browser.switchTo(first.window)
  await browser.until(first.practice.record(gameOf(first, 'game', 5)))
  expect(await browser.until(answered(first))).toBe(5)
})

const logIn = ({ accept, UserInfo }: Page, id: string) =>
  accept(UserInfo.create({ id, name: id, account: id }), `session of ${id}`)

test('a log-out that waits in a hidden window concerns only who was logged in there', async () => {
  const first = await openPage(browser)
  browser.isOnline = false
  await browser.until(logIn(first, 'ann'))
  const second = await openPage(browser)
  expect(second.userId()).toBe('ann')
  // Still waiting when the second window logs ann out and bob in. Completed later, it must not end
  // bob's session.
  const waiting = first.logOut()
  await browser.until(second.logOut())
  await browser.until(logIn(second, 'bob'))
  second.window.show(false)
  await browser.until(waiting)
  await browser.pass(5000)
  browser.switchTo(second.window)
  await browser.pass(5000)
  // The new window shows that bob is also what the device has stored, not just what the second
  // window remembers.
  expect([second.userId(), (await openPage(browser)).userId()]).toEqual(['bob', 'bob'])
  browser.switchTo(first.window)
  await browser.pass(5000)
  expect(first.userId()).toBe('bob')
})

test('whoever logs out in one window keeps the answers of a game that is open in another', async () => {
  const first = await openPage(browser)
  browser.isOnline = false
  await browser.until(logIn(first, 'ann'))
  first.announceGame('game')
  await browser.until(answer(first, 'game', 3))
  const second = await openPage(browser)
  const agree = vi.fn(async () => true)
  await browser.until(second.recordOpenGames())
  await browser.until(second.logOut(agree))
  // Offline, the answers can't have been sent, so the learner is asked about them before the
  // log-out.
  expect(agree).toHaveBeenCalledWith(['Progress'])
  await browser.until(logIn(second, 'ann'))
  expect(await browser.until(answered(second))).toBe(3)
})

test('only a device whose data is gone says who was logged in', async () => {
  const first = await openPage(browser)
  browser.isOnline = false
  await browser.until(logIn(first, 'ann'))
  // A copy, because the log-out changes the browser's own map.
  const stored = new Map(browser.preferences)
  const restore = () => {
    for (const [key, value] of stored) browser.preferences.set(key, value)
  }
  await browser.until(first.logOut())
  first.window.kill()
  // Browsers write these texts only after a while.
  restore()
  const second = await openPage(browser)
  expect(await browser.until(second.lostLogin())).toBe('')
  await browser.until(logIn(second, 'ann'))
  second.window.kill()
  // Files and journal go while the preferences stay, so the name can only come from those. The
  // browser is online again because the content has to be downloaded anew.
  browser.disk.entries.clear()
  browser.journal.clear()
  browser.isOnline = true
  const third = await openPage(browser)
  expect(await browser.until(third.lostLogin())).toBe('ann')
})

/**
 * Seeds count from 1. RUNS sets how many there are, for a longer search than the usual five.
 */
const seeds = Array.from({ length: Number(process.env.RUNS ?? 5) }, (_, index) => index + 1)

test.each(seeds)(
  'windows are shown, stopped and ended at random, and no change is lost or made twice: %i',
  async seed => {
    // Replaces the browser of the general setup, so the content has to be served again. The
    // choices below draw from its random numbers, which ties them to the seed.
    browser = new Browser(seed)
    serve(browser, '1')
    const pages = [await openPage(browser)]
    const made = new Set<string>()
    let count = 0
    const one = <T>(all: readonly T[]) => all[Math.floor(browser.random() * all.length)]!
    // The row counts how often its change was made: the insert stores 1, and a repetition raises
    // it to 2. Only confirmed changes enter the set, since a rejected one promises nothing.
    const change = ({ databases }: Page) => {
      const id = `change ${++count}`
      const sql = `INSERT INTO Kept(id, content) VALUES(?, 1)
      ON CONFLICT(id) DO UPDATE SET content = content + 1`
      databases()
        .learner.write([{ sql, values: [id] }])
        .then(
          () => made.add(id),
          () => {},
        )
    }
    // The last window stays, because each step picks one from the list.
    const end = (page: Page) => {
      if (pages.length === 1) return
      pages.splice(pages.indexOf(page), 1)
      page.window.kill()
    }
    // Repeated entries weigh the choice: 4 of 11 are changes and 2 of 11 switch windows.
    const happenings: ((page: Page) => unknown)[] = [
      change,
      change,
      change,
      change,
      page => browser.switchTo(page.window),
      page => browser.switchTo(page.window),
      page => page.window.stop(),
      end,
      async () => {
        if (pages.length > 3) return
        try {
          // Both editions may be open at once, so they have to cope with each other's journal.
          pages.push(await openPage(browser, one([app, earlier])))
        } catch {
          // The learner sees why, and closes the window.
          ;[...browser.windows].at(-1)!.kill()
        }
      },
      () => {
        browser.room = one([0, 5000, 100_000, Number.POSITIVE_INFINITY])
      },
      () => {
        // Two picks in three mean no failures, the third lets about one in twenty operations fail.
        const part = one([0, 0, 0.05])
        browser.fails = () => browser.random() < part
      },
    ]
    for (let step = 0; step < 100; step++) {
      await one(happenings)(one(pages))
      // With 0, the next event can come before the last one has had time to take effect.
      await browser.pass(one([0, 1, 5, 50, 500, 3000]))
    }
    browser.room = Number.POSITIVE_INFINITY
    browser.fails = () => false
    // With room and without failures, each remaining window gets three seconds in front to finish
    // what it still has waiting.
    for (const { window } of pages) {
      browser.switchTo(window)
      await browser.pass(3000)
    }
    const { databases } = await openPage(browser)
    const rows = await browser.until(
      databases().learner.query("SELECT id, content FROM Kept WHERE id LIKE 'change %'"),
    )
    // A change made twice would show up here with its count. The next check finds confirmed
    // changes that have no row.
    expect(rows.filter(({ content }) => String(content) !== '1')).toEqual([])
    const stored = new Set(rows.map(({ id }) => id))
    expect([...made].filter(id => !stored.has(id))).toEqual([])
  },
)
