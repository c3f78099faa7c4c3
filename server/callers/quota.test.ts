/*
 * Compares the tables of a newly created database with those that the quota measures, so that a
 * new table fails the test until somebody decides where it belongs. It reads `sqlite_master` from
 * the database file, which is why it is skipped with Postgres.
 */
import Database from 'better-sqlite3'
import { expect, inject, test } from 'vitest'
import { openStore } from '../store/open-store'
import { createTables } from '../store/tables'
import { emptyDatabase } from '../testing/database'
import { otherTexts } from './quota'

/** Learners write nothing into these, or only a little. */
const small = [
  'Account',
  'Attempt',
  'CardSetCopy',
  'CardStatistic',
  'ClockCheck',
  'CommentCount',
  'Conversation',
  'ConversationMember',
  'CourseMember',
  'Feedback',
  'FilePlace',
  'Friend',
  'GuestSession',
  'Liking',
  'OwnerClock',
  'Presence',
  'PublishedTopic',
  'PushDevice',
  'Rating',
  'SearchWord',
  'ServiceStart',
  'Session',
  'SocialAccount',
  'SocialFriend',
  'SourceToken',
  'TalkChange',
  'TrustedDevice',
  'UntoldNotice',
  'Upgrade',
  'Upload',
]

test.skipIf(inject('postgres'))(
  'a new table counts towards the quota, or is named here',
  async () => {
    const data = await emptyDatabase()
    const store = openStore(data.database)
    const records = Object.values(await createTables(store))
    await store.close()
    const file = new Database(data.database, { readonly: true })
    const tables = file.prepare("SELECT name FROM sqlite_master WHERE type = 'table'").pluck().all()
    file.close()
    data.remove()
    // The same condition by which `Quota` picks the tables of records that it measures.
    const own = records.filter(({ texts }) => texts.includes('userId'))
    const counted = [...own.map(({ name }) => name), ...otherTexts.map(([name]) => name)]
    // The names are sorted, so `small` has to stay in alphabetical order, and a table that no
    // longer exists has to leave it.
    expect(tables.filter(name => !counted.includes(name as string)).sort()).toEqual(small)
  },
)
