import { otherLetters, plainLetters } from '../../shared/basics/accents'
import { SettingsError } from '../basics/settings'
import { linkCopies } from './copied-cards'
import type { Store } from './store'
import { Words } from './words'

/**
 * What tables hold whose names don't say it:
 *
 * - `Answer`: the replies to requests that must not be carried out twice (`requests/receipts.ts`), not those of
 *   learners to questions; its earlier name stays
 * - `Device`: where push messages find a session's user
 * - `KnownDevice`: where a learner has signed in before
 * - `OwnerStart`: which processes of the service have changed a learner's rows, and where each began
 * - `Guest`: which session a guest's id belongs to, once something is stored under it
 * - `Message`: notices; messages of a conversation are in `Discussion`, beside comments and posts
 * - `Member`: who takes part in a conversation; `Membership` is about courses
 * - `ImportedSet`: which topic of a learner is a copy of which card set; the copies that everybody finds
 *   belong to nobody
 */
const firstTables = `
  CREATE TABLE IF NOT EXISTS Account(
    id TEXT PRIMARY KEY,
    account TEXT NOT NULL,
    name TEXT NOT NULL,
    email TEXT NOT NULL,
    password BLOB NOT NULL,
    privacy INTEGER NOT NULL DEFAULT 1,
    userType INTEGER NOT NULL DEFAULT 0,
    status INTEGER NOT NULL DEFAULT 0,
    permissions TEXT NOT NULL DEFAULT '[]'
  );
  CREATE UNIQUE INDEX IF NOT EXISTS AccountName ON Account(lower(account));
  CREATE TABLE IF NOT EXISTS OwnerClock(owner TEXT PRIMARY KEY, mark INTEGER NOT NULL) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS Attempt(
    name TEXT PRIMARY KEY,
    count INTEGER NOT NULL,
    endsAt INTEGER NOT NULL
  ) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS Session(id TEXT PRIMARY KEY, userId TEXT NOT NULL) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS SessionOf ON Session(userId);
  CREATE TABLE IF NOT EXISTS KnownDevice(
    userId TEXT NOT NULL,
    device TEXT NOT NULL,
    time INTEGER NOT NULL,
    PRIMARY KEY(userId, device)
  ) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS Device(
    session TEXT PRIMARY KEY,
    userId TEXT NOT NULL,
    deviceId TEXT NOT NULL,
    platform INTEGER NOT NULL,
    appVersion TEXT NOT NULL,
    pushToken TEXT NOT NULL
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS DeviceOf ON Device(userId);
  CREATE INDEX IF NOT EXISTS DeviceToken ON Device(pushToken);
  CREATE TABLE IF NOT EXISTS Guest(id TEXT PRIMARY KEY, session TEXT NOT NULL) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS GuestSession ON Guest(session);
  CREATE TABLE IF NOT EXISTS Answer(
    session TEXT NOT NULL,
    request TEXT NOT NULL,
    content TEXT NOT NULL,
    reply TEXT NOT NULL,
    time INTEGER NOT NULL,
    PRIMARY KEY(session, request)
  );
  CREATE INDEX IF NOT EXISTS AnswerTime ON Answer(time);
  CREATE TABLE IF NOT EXISTS Published(topicId TEXT PRIMARY KEY) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS ImportedSet(
    userId TEXT NOT NULL,
    source INTEGER NOT NULL,
    setId TEXT NOT NULL,
    topicId TEXT NOT NULL,
    PRIMARY KEY(userId, source, setId)
  ) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS SourceToken(
    session TEXT NOT NULL,
    source INTEGER NOT NULL,
    token BLOB NOT NULL,
    PRIMARY KEY(session, source)
  ) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS SearchWord(
    kind TEXT NOT NULL,
    word TEXT COLLATE BINARY NOT NULL,
    id TEXT NOT NULL,
    PRIMARY KEY(kind, word, id)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS SearchWordOf ON SearchWord(id);
  CREATE TABLE IF NOT EXISTS Rating(
    itemId TEXT NOT NULL,
    userId TEXT NOT NULL,
    stars INTEGER NOT NULL,
    PRIMARY KEY(itemId, userId)
  ) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS Message(
    id TEXT PRIMARY KEY,
    appId TEXT,
    senderId TEXT NOT NULL,
    receiverId TEXT NOT NULL,
    objectId TEXT NOT NULL,
    content TEXT NOT NULL,
    kind INTEGER NOT NULL,
    sendTime INTEGER NOT NULL,
    sentAt INTEGER NOT NULL,
    status INTEGER NOT NULL DEFAULT 0,
    UNIQUE(senderId, receiverId, sentAt, content)
  );
  CREATE INDEX IF NOT EXISTS MessageReceiver ON Message(receiverId, sendTime);
  CREATE TABLE IF NOT EXISTS Activity(
    id TEXT PRIMARY KEY,
    appId TEXT,
    userId TEXT NOT NULL,
    userName TEXT,
    message TEXT NOT NULL,
    time INTEGER NOT NULL,
    UNIQUE(userId, time, message)
  );
  CREATE TABLE IF NOT EXISTS Friend(
    userId TEXT NOT NULL,
    friendId TEXT NOT NULL,
    since INTEGER NOT NULL,
    PRIMARY KEY(userId, friendId)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS FriendOf ON Friend(friendId);
  CREATE TABLE IF NOT EXISTS Membership(
    courseId TEXT NOT NULL,
    userId TEXT NOT NULL,
    status INTEGER NOT NULL,
    role INTEGER NOT NULL DEFAULT 0,
    since INTEGER NOT NULL,
    PRIMARY KEY(courseId, userId)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS MembershipOf ON Membership(userId);
  CREATE INDEX IF NOT EXISTS MembershipTime ON Membership(courseId, since, userId);
  CREATE TABLE IF NOT EXISTS SocialAccount(
    userId TEXT PRIMARY KEY,
    socialId TEXT NOT NULL UNIQUE
  ) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS SocialFriend(
    userId TEXT NOT NULL,
    socialId TEXT NOT NULL,
    PRIMARY KEY(userId, socialId)
  ) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS Presence(
    stream TEXT PRIMARY KEY,
    userId TEXT NOT NULL,
    until INTEGER NOT NULL
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS PresenceOf ON Presence(userId, until);
  CREATE INDEX IF NOT EXISTS PresenceEnd ON Presence(until);
  CREATE TABLE IF NOT EXISTS Upload(
    name TEXT NOT NULL,
    userId TEXT NOT NULL,
    bucket TEXT NOT NULL,
    size INTEGER NOT NULL,
    time INTEGER NOT NULL,
    PRIMARY KEY(userId, name)
  ) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS Discussion(
    id TEXT PRIMARY KEY,
    appId TEXT,
    parentId TEXT NOT NULL,
    userId TEXT NOT NULL,
    type INTEGER NOT NULL,
    content TEXT NOT NULL,
    image TEXT NOT NULL,
    createdTime INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS DiscussionParent ON Discussion(parentId, createdTime);
  CREATE INDEX IF NOT EXISTS DiscussionOf ON Discussion(userId, createdTime);
  CREATE TABLE IF NOT EXISTS TalkChange(
    talk TEXT NOT NULL,
    id TEXT NOT NULL,
    mark INTEGER NOT NULL,
    PRIMARY KEY(talk, id)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS TalkChangeSince ON TalkChange(talk, mark);
  CREATE TABLE IF NOT EXISTS Liking(
    discussionId TEXT NOT NULL,
    userId TEXT NOT NULL,
    time INTEGER NOT NULL,
    PRIMARY KEY(discussionId, userId)
  ) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS Conversation(
    id TEXT PRIMARY KEY,
    pair TEXT NOT NULL UNIQUE,
    activeTime INTEGER NOT NULL
  );
  CREATE TABLE IF NOT EXISTS Member(
    conversationId TEXT NOT NULL,
    userId TEXT NOT NULL,
    PRIMARY KEY(conversationId, userId)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS MemberOf ON Member(userId);
  CREATE TABLE IF NOT EXISTS Challenge(
    id TEXT PRIMARY KEY,
    appId TEXT,
    createUserId TEXT NOT NULL,
    dataJson TEXT NOT NULL,
    name TEXT NOT NULL,
    numberQuestion INTEGER NOT NULL,
    timePerQuestion INTEGER NOT NULL,
    createdTime INTEGER NOT NULL
  );
  CREATE TABLE IF NOT EXISTS ChallengePair(
    id TEXT PRIMARY KEY,
    gameId TEXT NOT NULL,
    appId TEXT,
    hostId TEXT NOT NULL,
    competitorId TEXT NOT NULL,
    answers TEXT NOT NULL,
    state INTEGER NOT NULL DEFAULT 0,
    endsAt INTEGER NOT NULL,
    lastUpdate INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS ChallengeGame ON ChallengePair(gameId);
  CREATE INDEX IF NOT EXISTS ChallengeSent ON ChallengePair(hostId, lastUpdate);
  CREATE INDEX IF NOT EXISTS ChallengeReceived ON ChallengePair(competitorId, lastUpdate);
  CREATE TABLE IF NOT EXISTS Feedback(
    id TEXT PRIMARY KEY,
    userId TEXT,
    cardId TEXT,
    title TEXT,
    text TEXT,
    email TEXT,
    name TEXT,
    app TEXT,
    time INTEGER NOT NULL
  );
`

const lostCopies = `SELECT id FROM Topic WHERE userId = '' AND status <> -1
  AND id NOT IN (SELECT topicId FROM Published)`

type Upgrade = string | ((store: Store) => Promise<void>)

/**
 * Makes and changes the tables of which no record has the name. Each upgrade runs only once in a database, in this
 * order, so new ones must be added at the end, and published ones never change.
 */
export const upgrades: readonly Upgrade[] = [
  firstTables,
  'ALTER TABLE Answer ADD COLUMN userId TEXT',
  'ALTER TABLE Guest ADD COLUMN network TEXT',
  `
    CREATE INDEX IF NOT EXISTS AnswerOf ON Answer(userId);
    CREATE INDEX IF NOT EXISTS CardOf ON Card(userId);
    CREATE INDEX IF NOT EXISTS ChallengeOf ON Challenge(createUserId);
    CREATE INDEX IF NOT EXISTS TopicOf ON Topic(userId, mark);
    CREATE INDEX IF NOT EXISTS TopicStatus ON Topic(status, lastUpdate);
  `,
  // One clock served all owners before.
  `
    CREATE TABLE IF NOT EXISTS Clock(mark INTEGER NOT NULL);
    INSERT INTO OwnerClock SELECT id, mark FROM Account, Clock;
    INSERT INTO OwnerClock SELECT 'ids', mark FROM Clock;
    DROP TABLE Clock;
  `,
  indexAccounts,
  // In place of `Attempt`, where processes of earlier versions still count while an update is under way.
  `CREATE TABLE RecentAttempt(name TEXT PRIMARY KEY, forgottenAt INTEGER NOT NULL) WITHOUT ROWID`,
  'ALTER TABLE Session ADD COLUMN usedAt INTEGER NOT NULL DEFAULT 0',
  beginSessionTimes,
  `
    CREATE INDEX SessionUse ON Session(userId, usedAt);
    DROP INDEX SessionOf;
    CREATE INDEX UploadName ON Upload(name, time);
    CREATE INDEX UploadTime ON Upload(time);
    CREATE TABLE CommentCount(parentId TEXT PRIMARY KEY, count INTEGER NOT NULL) WITHOUT ROWID;
  `,
  indexOtherLetters,
  'ALTER TABLE Account ADD COLUMN since INTEGER NOT NULL DEFAULT 0',
  "ALTER TABLE Membership ADD COLUMN permissions TEXT NOT NULL DEFAULT '[]'",
  `CREATE TABLE ClockCheck(
    id INTEGER PRIMARY KEY,
    seenAt INTEGER NOT NULL,
    trustedFrom INTEGER NOT NULL
  )`,
  // An id that has a clock belongs to an account, also after this was deleted.
  `INSERT INTO OwnerClock(owner, mark)
    SELECT id, 0 FROM (
      SELECT id FROM Account
      UNION SELECT userId FROM Activity
      UNION SELECT userId FROM Friend
      UNION SELECT userId FROM Membership
      UNION SELECT receiverId FROM Message
    ) AS learners WHERE true
    ON CONFLICT DO NOTHING`,
  'CREATE TABLE UntoldNotice(id TEXT PRIMARY KEY, notice TEXT NOT NULL) WITHOUT ROWID',
  `CREATE TABLE OwnerStart(
    owner TEXT NOT NULL,
    mark INTEGER NOT NULL,
    start TEXT NOT NULL,
    PRIMARY KEY(owner, mark)
  ) WITHOUT ROWID`,
  'CREATE INDEX MessageUnseen ON Message(receiverId, appId) WHERE status = 0',
  // Card sets that were shared again, or deleted, had left their earlier copies behind, with their authors' names.
  ['Card WHERE parentId', 'CardData WHERE id', 'ImportedSet WHERE topicId', 'Topic WHERE id']
    .map(rows => `DELETE FROM ${rows} IN (${lostCopies});`)
    .join('\n'),
  indexVowelSigns,
  linkCopies,
]

/** Nobody knows when the sessions were used before, so none seems to be old. */
async function beginSessionTimes(store: Store) {
  await store.run('UPDATE Session SET usedAt = ?', Date.now())
}

/** Learners were looked for by reading all accounts before. */
async function indexAccounts(store: Store) {
  if (await store.first('SELECT 1 FROM SearchWord')) return
  const words = new Words(store)
  const sql = "SELECT id, coalesce(nullif(name, ''), account) AS name FROM Account"
  for (const { id, name } of await store.all<{ id: string; name: string }>(sql)) {
    await words.save('account', id, name)
  }
}

/** A name with "ø" was only found by who typed this letter before. */
export async function indexOtherLetters(store: Store) {
  const isOld = otherLetters.map(() => 'word LIKE ?').join(' OR ')
  const found = await store.all<{ kind: string; word: string; id: string }>(
    `SELECT kind, word, id FROM SearchWord WHERE ${isOld}`,
    ...otherLetters.map(letter => `%${letter}%`),
  )
  const rows = found.map(({ kind, word, id }) => [kind, word, id])
  await store.runAll('DELETE FROM SearchWord WHERE kind = ? AND word = ? AND id = ?', rows)
  await store.runAll(
    'INSERT INTO SearchWord(kind, word, id) VALUES(?, ?, ?) ON CONFLICT DO NOTHING',
    found.map(({ kind, word, id }) => [kind, plainLetters(word), id]),
  )
}

/** Names in Thai, Hindi and others were stored without their vowels before. */
async function indexVowelSigns(store: Store) {
  const words = new Words(store)
  const named = {
    account: "SELECT id, coalesce(nullif(name, ''), account) AS name FROM Account",
    set: `SELECT id, name, userName, description FROM Topic
      WHERE id IN (SELECT id FROM SearchWord WHERE kind = 'set')`,
  }
  for (const [kind, sql] of Object.entries(named)) {
    for (const { id, ...texts } of await store.all<{ id: string }>(sql)) {
      const text = Object.values(texts).join(' ')
      if (/\p{M}/u.test(plainLetters(text))) await words.save(kind, id, text)
    }
  }
}

/** Runs the upgrades that the database doesn't have yet. */
export async function upgrade(store: Store, steps = upgrades) {
  await store.define('CREATE TABLE IF NOT EXISTS Upgrade(number INTEGER PRIMARY KEY)')
  const sql = 'SELECT coalesce(max(number), 0) AS done FROM Upgrade'
  const { done } = (await store.first<{ done: number }>(sql))!
  if (done > steps.length) {
    throw new SettingsError(
      'The data belong to a newer version of the service. Update this one, or use a backup from before the update.',
    )
  }
  for (const [index, step] of steps.entries()) {
    if (index < done) continue
    if (typeof step !== 'string') await step(store)
    else if (!(await isThere(store, step))) await store.define(step)
    await store.put('Upgrade', { number: index + 1 })
  }
}

/** Earlier versions had no numbers, and have added some of the columns already. */
async function isThere(store: Store, step: string) {
  const [, table, column] = /^ALTER TABLE (\w+) ADD COLUMN (\w+)/.exec(step) ?? []
  return table && column && (await store.columnsOf(table)).includes(column)
}
