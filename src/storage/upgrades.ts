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

/**
 * Migrates data of earlier versions. Each statement runs only once in a database, so new ones must be
 * added at the end.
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
  // `CardProgressDue` replaces it.
  'DROP INDEX IF EXISTS CardProgressReview',
  `DELETE FROM CardProgress WHERE cardId IN (SELECT id FROM Card WHERE parentId IN (${lookedUp}))`,
  `DELETE FROM Card WHERE parentId IN (${lookedUp})`,
  `DELETE FROM Topic WHERE id IN (${lookedUp})`,
]
