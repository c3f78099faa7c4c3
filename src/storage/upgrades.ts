import { AppConstants } from '../../shared/basics/constants'
import { general } from '../../shared/editions/general'

const progressId = "appId || '_' || cardId || '_' || userId"

const boxLists = ['cardBox1', 'cardBox2', 'cardBox3', 'cardBox4', 'cardBoxn']

/**
 * Topics of words that guests of the general edition have looked up. They can't open these topics. Their
 * ids are times, since guests send nothing to the service. So are those of learners with an account until
 * their topic was sent, but they have fetched their data before.
 */
const lookedUp = `SELECT id FROM Topic
  WHERE importedId = '${AppConstants.dictionaryTopicMark}' AND appId = '${general.appId}' AND length(id) < 15
    AND NOT EXISTS (SELECT 1 FROM KnownMark WHERE KnownMark.id LIKE '% ' || Topic.userId || ' %')`

const isFilled = `status = -1
  AND EXISTS (SELECT 1 FROM Card WHERE Card.parentId = Topic.id AND Card.status IS NOT -1)`
const toldOfCards = ['id', 'parentId', 'userId', 'lastUpdate'] as const
/**
 * Deleted topics and cards used to keep their rows. Of a card, its ids are enough for a service that was restored;
 * a topic may come back as it was.
 */
const toldOfDeleted = {
  Topic: [...toldOfCards, 'type', 'name', 'tag', 'description', 'appId', 'userName', 'importedId'],
  Card: toldOfCards,
}

/**
 * Lets own topics or cards wait for the service. An earlier version of the app gave up those that an older service
 * refused. They have ids of 19 digits, and guests send nothing.
 */
const waitingAgain = (kind: 'Topic' | 'Card') =>
  `INSERT OR IGNORE INTO Waiting(id, kind, recordId, userId, content, request, time)
   SELECT '${kind} ' || id, '${kind}', id, userId, '', '', lastUpdate FROM ${kind}
   WHERE length(id) = 19 AND status IS NOT -1
     AND EXISTS (SELECT 1 FROM KnownMark WHERE KnownMark.id LIKE '% ' || ${kind}.userId || ' %')`

/**
 * Migrates data of earlier versions. Each statement runs once in a database, so new ones must be added at the end. If
 * the learner went back to an earlier version meanwhile, all of them run again. So each one must recognise what an
 * earlier version has stored, and leave alone what it has changed before.
 */
export const learnerUpgrades: readonly string[] = [
  // After a guest had signed up, a card could have several rows; the latest one is right.
  `DELETE FROM CardProgress WHERE rowid NOT IN (SELECT latest FROM (
     SELECT rowid AS latest, max(CAST(lastUpdate AS INTEGER)) FROM CardProgress
     GROUP BY userId, appId, cardId))`,
  `UPDATE OR IGNORE CardProgress SET id = ${progressId} WHERE id <> ${progressId}`,
  // Boxes used to be stored as lists, which may contain cards without a progress record.
  ...boxLists.map(
    (list, index) => `INSERT OR IGNORE INTO
      CardProgress(id, userId, appId, cardId, parentId, boxNum, dataType, status, lastUpdate, reviewDate)
      SELECT appId || '_' || value || '_' || userId, userId, appId, value, parentId, ${index + 1},
        database, 1, lastUpdate, '-1'
      FROM CardIdData, json_each(CASE WHEN json_valid(${list}) THEN ${list} ELSE '[]' END)
      WHERE appId IS NOT NULL AND userId IS NOT NULL`,
  ),
  `UPDATE CardIdData SET ${boxLists.map(list => `${list} = '[]'`)}`,
  // A proxy's limit used to count as the service's refusal. What the service itself refuses is refused again.
  'UPDATE WaitingUpload SET isRefused = 0',
  // `CardProgressPlan` replaces it, and its successor below.
  'DROP INDEX IF EXISTS CardProgressReview',
  `DELETE FROM CardProgress WHERE cardId IN (SELECT id FROM Card WHERE parentId IN (${lookedUp}))`,
  `DELETE FROM Card WHERE parentId IN (${lookedUp})`,
  `DELETE FROM Topic WHERE id IN (${lookedUp})`,
  'DROP INDEX IF EXISTS CardProgressDue',
  // Cards could be added to a deleted topic, where nobody found them. It comes back with them.
  `INSERT OR REPLACE INTO Waiting(id, kind, recordId, userId, content, request, time)
    SELECT 'Topic ' || id, 'Topic', id, userId, '', '', lastUpdate + 1 FROM Topic WHERE ${isFilled}`,
  `UPDATE Topic SET status = 1, lastUpdate = lastUpdate + 1 WHERE ${isFilled}`,
  ...Object.entries(toldOfDeleted).flatMap(([table, columns]) => [
    `INSERT OR IGNORE INTO Sent(id, kind, recordId, userId, content, request, time, sentAt)
      SELECT '${table} ' || id, '${table}', id, userId,
        json_object('status', -1, ${columns.map(name => `'${name}', ${name}`)}),
        '', lastUpdate, strftime('%s', 'now') || '000'
      FROM ${table} WHERE status = -1`,
    `DELETE FROM ${table} WHERE status = -1`,
  ]),
  // The path alone was the id before.
  "UPDATE OR REPLACE WaitingUpload SET id = id || ' ' || userId WHERE id NOT LIKE '% %'",
  waitingAgain('Topic'),
  waitingAgain('Card'),
]
