const progressId = "appId || '_' || cardId || '_' || userId"

const boxLists = ['cardBox1', 'cardBox2', 'cardBox3', 'cardBox4', 'cardBoxn']

/**
 * What earlier versions of the app left otherwise than this one reads it. Each statement runs once in
 * the life of a database, so new ones go to the end.
 */
export const learnerUpgrades: readonly string[] = [
  // A card had several rows after a guest had signed up; the latest tells how the learner stands.
  `DELETE FROM CardProgress WHERE rowid NOT IN (SELECT latest FROM (
     SELECT rowid AS latest, max(CAST(lastUpdate AS INTEGER)) FROM CardProgress
     GROUP BY userId, appId, cardId))`,
  `UPDATE OR IGNORE CardProgress SET id = ${progressId} WHERE id <> ${progressId}`,
  // Boxes were stored as lists, which may name cards that have no progress.
  ...boxLists.map(
    (list, index) => `INSERT OR IGNORE INTO
      CardProgress(id, userId, appId, cardId, parentId, boxNum, dataType, status, lastUpdate, reviewDate)
      SELECT appId || '_' || value || '_' || userId, userId, appId, value, parentId, ${index + 1},
        database, 1, lastUpdate, '-1'
      FROM CardIdData, json_each(CASE WHEN json_valid(${list}) THEN ${list} ELSE '[]' END)
      WHERE appId IS NOT NULL AND userId IS NOT NULL`,
  ),
  `UPDATE CardIdData SET ${boxLists.map(list => `${list} = '[]'`)}`,
]
