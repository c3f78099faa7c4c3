import { Day, dayMs } from '../../shared/basics/day'
import { reviewDays } from '../../shared/learning/settings'
import { dateIn, midnightIn, offsetAt } from '../../shared/learning/time-zones'
import { UserSetting } from '../../shared/records'
import { SettingsError } from '../basics/settings'
import { noteFiles } from './file-places'
import { SearchIndex } from './search-index'
import type { Store } from './store'

/** The commit whose service learners have tried before the first release, and the number of its last upgrade. */
const trial = { commit: '2be722ed', upgrade: 21 }

/** The tables that have other names in the trial. */
const renamed = {
  RecentAttempt: 'Attempt',
  Answer: 'RequestReply',
  Device: 'PushDevice',
  KnownDevice: 'TrustedDevice',
  OwnerStart: 'ServiceStart',
  Guest: 'GuestSession',
  Message: 'Notice',
  Member: 'ConversationMember',
  Membership: 'CourseMember',
  ImportedSet: 'CardSetCopy',
  Published: 'PublishedTopic',
}

/** Their indexes, which are made again with the names of these tables. */
const indexes = [
  ...['AnswerOf', 'AnswerTime', 'DeviceOf', 'DeviceToken', 'GuestSession', 'MemberOf'],
  ...['MembershipOf', 'MembershipTime', 'MessageReceiver', 'MessageUnseen'],
]

/** Names the tables of a trial's database as they are here. `done` is the number of its last upgrade. */
export async function renameTrial(store: Store, done: number): Promise<boolean> {
  // A new database has no tables yet.
  if (!done && !(await store.columnsOf('Account')).length) return false
  if (done < trial.upgrade) {
    throw new SettingsError(
      `The data are older than the commit ${trial.commit}. Start the service of that commit once, and then this one.`,
    )
  }
  await store.define(`
    DROP TABLE Attempt;
    DROP TABLE ScoreHistory;
    ${indexes.map(name => `DROP INDEX ${name};`).join('\n')}
    ${Object.entries(renamed)
      .map(([from, to]) => `ALTER TABLE ${from} RENAME TO ${to};`)
      .join('\n')}
    ALTER TABLE RequestReply RENAME COLUMN session TO owner;
  `)
  return true
}

/** Brings over what the trial has stored in another form, or not at all. */
export async function bringOverTrial(store: Store) {
  await timeAnswers(store)
  await planReviews(store)
  await noteStarts(store)
  await setNoticeClocks(store)
  await findAgain(store)
  await findFiles(store)
}

/** Gives each answer a time of its own, the same as on all devices. */
async function timeAnswers(store: Store) {
  const learners = 'SELECT DISTINCT userId FROM CardProgress'
  for (const { userId } of await store.all<{ userId: string }>(learners)) {
    const sql =
      'SELECT id, history, answerTimes, lastUpdate FROM CardProgress WHERE userId = ? AND length(history) > 2'
    const found = await store.all<AnsweredRow>(sql, userId)
    const timed = found.map(row => ({ ...row, all: timesIn(row) }))
    await store.runAll(
      'UPDATE CardProgress SET answerTimes = ? WHERE userId = ? AND id = ?',
      timed.flatMap(({ id, answerTimes, all }) => (all === answerTimes ? [] : [[all, userId, id]])),
    )
  }
}

/** Plans the reviews of deleted cards, which the trial has ended. The cards may come back. */
async function planReviews(store: Store) {
  const ended = await store.all<EndedRow>(
    `SELECT id, CardProgress.userId, boxNum, lastUpdate, midnight FROM CardProgress
       JOIN (SELECT userId, max(reviewDate) AS midnight FROM CardProgress GROUP BY userId) AS latest
         ON latest.userId = CardProgress.userId
     WHERE reviewDate = 0 AND length(history) > 2`,
  )
  const planned = ended.map(({ boxNum, id, lastUpdate, midnight, userId }) => {
    // Where the learner is, reviews are planned for midnight.
    const offset = midnight > 0 ? offsetAt(midnight) : 0
    const days = reviewDays(UserSetting.create(), boxNum)
    return [midnightIn(offset, Day.add(dateIn(offset, lastUpdate), days)), userId, id]
  })
  await store.runAll('UPDATE CardProgress SET reviewDate = ? WHERE userId = ? AND id = ?', planned)
}

interface EndedRow {
  readonly id: string
  readonly userId: string
  readonly boxNum: number
  readonly lastUpdate: number
  readonly midnight: number
}

interface AnsweredRow {
  readonly id: string
  readonly history: string
  readonly answerTimes: string
  readonly lastUpdate: number
}

/**
 * The first answers have no times, so their places serve as such. Times long after the last change come from a clock that
 * was ahead.
 */
function timesIn({ answerTimes, history, lastUpdate }: AnsweredRow) {
  const known = JSON.parse(answerTimes || '[]') as string[]
  const results = JSON.parse(history) as unknown[]
  const times = results.map((_, at) => {
    const time = Number(known[at] ?? 0)
    const isAhead = time > lastUpdate + dayMs
    return isAhead ? lastUpdate - (results.length - 1 - at) : Math.max(at + 1, time)
  })
  return JSON.stringify(times.map(String))
}

/** Devices know rows that were changed before there were starts under this one. */
async function noteStarts(store: Store) {
  await store.run(`INSERT INTO ServiceStart(owner, mark, start)
    SELECT owner, 0, 'none' FROM OwnerClock WHERE mark > 0 AND NOT owner LIKE '% %'
      AND NOT EXISTS (SELECT 1 FROM ServiceStart WHERE ServiceStart.owner = OwnerClock.owner)`)
}

/** Notices have clocks of their own, which some are ahead of. */
async function setNoticeClocks(store: Store) {
  const latest = 'SELECT receiverId, max(sendTime) AS time FROM Notice GROUP BY receiverId'
  const found = await store.all<{ receiverId: string; time: number }>(latest)
  await store.runAll(
    `INSERT INTO OwnerClock VALUES(?, ?) ON CONFLICT(owner) DO UPDATE SET mark = excluded.mark
      WHERE OwnerClock.mark < excluded.mark`,
    found.map(({ receiverId, time }) => [`notices ${receiverId}`, time]),
  )
}

/** Takes the words of names apart again, since a search has learnt more writings. */
async function findAgain(store: Store) {
  const named = {
    account: "SELECT id, coalesce(nullif(name, ''), account) AS text FROM Account",
    set: "SELECT id, concat(name, ' ', userName, ' ', description) AS text FROM Topic",
  }
  const searchIndex = new SearchIndex(store)
  for (const [kind, texts] of Object.entries(named)) {
    const sql = `${texts} WHERE id IN (SELECT id FROM SearchWord WHERE kind = ?)`
    for (const { id, text } of await store.all<{ id: string; text: string }>(sql, kind)) {
      await searchIndex.save(kind, id, text)
    }
  }
}

/** The tables whose texts may name files, and the columns by which they are read. */
const naming = {
  ...{ Card: 'id', Challenge: 'id', Discussion: 'id', Feedback: 'id' },
  ...{ Note: 'userId', Notice: 'id', Profile: 'userId', Topic: 'id', UserSetting: 'userId' },
}

async function findFiles(store: Store) {
  for (const [table, key] of Object.entries(naming)) {
    const text = `concat_ws(' ', ${await store.columnsOf(table)})`
    const sql = `SELECT ${key} AS name, ${text} AS text FROM ${table} WHERE ${text} LIKE '%uploads%'`
    const found = await store.all<{ name: string; text: string }>(sql)
    await noteFiles(
      store,
      table,
      found.map(({ name, text }) => [name, text]),
    )
  }
}
