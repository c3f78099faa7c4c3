/*
 * Brings the database up to the state that this code needs, and notes each finished step by its
 * number in the table Upgrade. A step's number comes from its place in the list, starting at 22;
 * lower numbers belong to the trial. upgrade has to run first: it creates Upgrade, refuses data
 * with a number that is too high and runs the steps that are texts. upgradeRows then runs the
 * functions. Both ask missing what is left to do, so a later call passes over what is done.
 */
import { SettingsError } from '../basics/settings'
import type { Store } from './store'
import { bringOverTrial, renameTrial } from './trial'

/** The tables of which no record has the name. A database of the trial has them, but for some indexes. */
const tables = `
  CREATE TABLE IF NOT EXISTS Account(
    id TEXT PRIMARY KEY,
    account TEXT NOT NULL,
    name TEXT NOT NULL,
    email TEXT NOT NULL,
    password BLOB NOT NULL,
    privacy INTEGER NOT NULL DEFAULT 1,
    userType INTEGER NOT NULL DEFAULT 0,
    status INTEGER NOT NULL DEFAULT 0,
    permissions TEXT NOT NULL DEFAULT '[]',
    since INTEGER NOT NULL DEFAULT 0
  );
  CREATE UNIQUE INDEX IF NOT EXISTS AccountName ON Account(lower(account));
  CREATE TABLE IF NOT EXISTS SocialAccount(
    userId TEXT PRIMARY KEY,
    socialId TEXT NOT NULL UNIQUE
  ) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS SocialFriend(
    userId TEXT NOT NULL,
    socialId TEXT NOT NULL,
    PRIMARY KEY(userId, socialId)
  ) WITHOUT ROWID;

  CREATE TABLE IF NOT EXISTS Session(
    id TEXT PRIMARY KEY,
    userId TEXT NOT NULL,
    usedAt INTEGER NOT NULL
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS SessionUse ON Session(userId, usedAt);
  CREATE TABLE IF NOT EXISTS GuestSession(
    id TEXT PRIMARY KEY,
    session TEXT NOT NULL,
    network TEXT
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS GuestSessionOf ON GuestSession(session);
  CREATE TABLE IF NOT EXISTS TrustedDevice(
    userId TEXT NOT NULL,
    device TEXT NOT NULL,
    time INTEGER NOT NULL,
    PRIMARY KEY(userId, device)
  ) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS PushDevice(
    session TEXT PRIMARY KEY,
    userId TEXT NOT NULL,
    deviceId TEXT NOT NULL,
    platform INTEGER NOT NULL,
    appVersion TEXT NOT NULL,
    pushToken TEXT NOT NULL
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS PushDeviceOf ON PushDevice(userId);
  CREATE INDEX IF NOT EXISTS PushDeviceToken ON PushDevice(pushToken);
  CREATE TABLE IF NOT EXISTS Attempt(
    name TEXT PRIMARY KEY,
    forgottenAt INTEGER NOT NULL
  ) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS Presence(
    stream TEXT PRIMARY KEY,
    userId TEXT NOT NULL,
    until INTEGER NOT NULL
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS PresenceOf ON Presence(userId, until);
  CREATE INDEX IF NOT EXISTS PresenceEnd ON Presence(until);

  CREATE TABLE IF NOT EXISTS OwnerClock(owner TEXT PRIMARY KEY, mark INTEGER NOT NULL) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS ServiceStart(
    owner TEXT NOT NULL,
    mark INTEGER NOT NULL,
    start TEXT NOT NULL,
    PRIMARY KEY(owner, mark)
  ) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS ClockCheck(
    id INTEGER PRIMARY KEY,
    seenAt INTEGER NOT NULL,
    trustedFrom INTEGER NOT NULL
  );
  CREATE TABLE IF NOT EXISTS RequestReply(
    owner TEXT NOT NULL,
    request TEXT NOT NULL,
    content TEXT NOT NULL,
    reply TEXT NOT NULL,
    time INTEGER NOT NULL,
    userId TEXT,
    PRIMARY KEY(owner, request)
  );
  CREATE INDEX IF NOT EXISTS RequestReplyTime ON RequestReply(time);
  CREATE INDEX IF NOT EXISTS RequestReplyOf ON RequestReply(userId);

  CREATE INDEX IF NOT EXISTS CardOf ON Card(userId);
  CREATE INDEX IF NOT EXISTS TopicOf ON Topic(userId, mark);
  CREATE INDEX IF NOT EXISTS TopicStatus ON Topic(status, lastUpdate);
  CREATE TABLE IF NOT EXISTS PublishedTopic(topicId TEXT PRIMARY KEY) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS CardSetCopy(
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
  CREATE TABLE IF NOT EXISTS Upload(
    name TEXT NOT NULL,
    userId TEXT NOT NULL,
    bucket TEXT NOT NULL,
    size INTEGER NOT NULL,
    time INTEGER NOT NULL,
    PRIMARY KEY(userId, name)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS UploadName ON Upload(name, time);
  CREATE INDEX IF NOT EXISTS UploadTime ON Upload(time);
  CREATE TABLE IF NOT EXISTS FilePlace(
    file TEXT NOT NULL,
    tableName TEXT NOT NULL,
    rowKey TEXT NOT NULL,
    PRIMARY KEY(file, tableName, rowKey)
  ) WITHOUT ROWID;

  CREATE TABLE IF NOT EXISTS Friend(
    userId TEXT NOT NULL,
    friendId TEXT NOT NULL,
    since INTEGER NOT NULL,
    PRIMARY KEY(userId, friendId)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS FriendOf ON Friend(friendId);
  CREATE TABLE IF NOT EXISTS Activity(
    id TEXT PRIMARY KEY,
    appId TEXT,
    userId TEXT NOT NULL,
    userName TEXT,
    message TEXT NOT NULL,
    time INTEGER NOT NULL,
    UNIQUE(userId, time, message)
  );
  CREATE TABLE IF NOT EXISTS Notice(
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
  CREATE INDEX IF NOT EXISTS NoticeReceiver ON Notice(receiverId, sendTime);
  CREATE INDEX IF NOT EXISTS NoticeUnseen ON Notice(receiverId, appId) WHERE status = 0;
  CREATE TABLE IF NOT EXISTS UntoldNotice(id TEXT PRIMARY KEY, notice TEXT NOT NULL) WITHOUT ROWID;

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
  CREATE TABLE IF NOT EXISTS CommentCount(parentId TEXT PRIMARY KEY, count INTEGER NOT NULL) WITHOUT ROWID;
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
  CREATE TABLE IF NOT EXISTS ConversationMember(
    conversationId TEXT NOT NULL,
    userId TEXT NOT NULL,
    PRIMARY KEY(conversationId, userId)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS ConversationMemberOf ON ConversationMember(userId);

  CREATE TABLE IF NOT EXISTS CourseMember(
    courseId TEXT NOT NULL,
    userId TEXT NOT NULL,
    status INTEGER NOT NULL,
    role INTEGER NOT NULL DEFAULT 0,
    since INTEGER NOT NULL,
    permissions TEXT NOT NULL DEFAULT '[]',
    PRIMARY KEY(courseId, userId)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS CourseMemberOf ON CourseMember(userId);
  CREATE INDEX IF NOT EXISTS CourseMemberTime ON CourseMember(courseId, since, userId);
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
  CREATE INDEX IF NOT EXISTS ChallengeOf ON Challenge(createUserId);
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
  CREATE TABLE IF NOT EXISTS Rating(
    itemId TEXT NOT NULL,
    userId TEXT NOT NULL,
    stars INTEGER NOT NULL,
    PRIMARY KEY(itemId, userId)
  ) WITHOUT ROWID;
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

/**
 * The typeof of a step decides who runs it: upgrade takes the texts, upgradeRows the functions.
 * Both kinds share one sequence of numbers, so in a list of text, function, text the function is
 * 23 and the last text 24.
 */
type Upgrade = string | ((store: Store) => Promise<void>)

/**
 * Creates and changes the tables that don't belong to a type of record. Each upgrade runs once in a database, in this
 * order: add new ones at the end, and never change published ones.
 *
 * A text is SQL that runs while everybody waits, so it has to be quick. A function is for changes of many rows: it runs
 * after all texts, while other processes go on, and needs a transaction for each part of its work. It may be
 * interrupted and run again, and two processes may run it at once.
 */
export const upgrades: readonly Upgrade[] = [tables]

/** The number of the first upgrade. Those below belong to the trial. */
const first = 22

/**
 * Pairs the steps that have no row in Upgrade with their numbers, in the order of the list. The
 * answer is a snapshot: what another process finishes afterwards still counts as missing in the
 * caller's loop.
 */
async function missing(store: Store, steps: readonly Upgrade[]) {
  const found = await store.all<{ number: number }>('SELECT number FROM Upgrade')
  // The highest number wouldn't be enough. With a text as 22, a function as 23 and a text as 24,
  // upgrade writes 22 and 24, and 23 has to stay open for upgradeRows.
  const done = new Set(found.map(({ number }) => number))
  // The index has to be taken before the filter: the second step is 23 whether or not 22 is done.
  // Filtering first would give it the number 22 as soon as the first step is finished. A step
  // inserted in the middle would shift the later numbers too.
  return steps
    .map((step, index) => ({ step, number: first + index }))
    .filter(({ number }) => !done.has(number))
}

/** Changes the tables as the database needs it. */
export async function upgrade(store: Store, steps = upgrades) {
  // The queries below and in missing need this table, even in a new database. The primary key
  // allows one row for each number.
  await store.define('CREATE TABLE IF NOT EXISTS Upgrade(number INTEGER PRIMARY KEY)')
  // In an empty table max gives NULL, which coalesce turns into 0. A new database therefore counts
  // as below 22, just as one of the trial does.
  const sql = 'SELECT coalesce(max(number), 0) AS done FROM Upgrade'
  const { done } = (await store.first<{ done: number }>(sql))!
  // The highest number that this code knows is first + steps.length - 1. With one step that is 22:
  // a database at 22 passes, one at 23 is refused. The check comes before renaming and before the
  // steps, so refused data stay as they were.
  if (done >= first + steps.length) {
    throw new SettingsError(
      'The data belong to a newer version of the service. Update this one, or use a backup from before the update.',
    )
  }
  // A number below 22 can also mean a new database, so the answer of renameTrial decides. done has
  // to be read before the loop, which writes numbers from 22 on and would hide that the data came
  // from the trial.
  const isTrial = done < first && (await renameTrial(store, done))
  for (const { number, step } of await missing(store, steps)) {
    if (typeof step !== 'string') continue
    // The text in tables puts indexes on Card and Topic but doesn't create these two, so they have
    // to exist by now. Its statements say IF NOT EXISTS, so a table that is already there stays as
    // it is, even if its columns differ.
    await store.define(step)
    // The number comes after the step: if define throws, no row is written, and the next call
    // tries the step again.
    await store.put('Upgrade', { number })
  }
  // The texts have run by now, so bringOverTrial finds the tables that they create.
  if (isTrial) await bringOverTrial(store)
}

/** Changes the rows that the new tables need in another form. */
export async function upgradeRows(store: Store, steps = upgrades) {
  // upgrade has to have run before, as missing reads the table that it creates. If another process
  // finishes a step after this query, the step still runs here once more.
  for (const { number, step } of await missing(store, steps)) {
    if (typeof step === 'string') continue
    await step(store)
    // Two processes may both finish the same function. The second insert then meets the number
    // that the first has written, and without the conflict clause it would fail on the primary
    // key.
    await store.run('INSERT INTO Upgrade VALUES(?) ON CONFLICT DO NOTHING', number)
  }
}
