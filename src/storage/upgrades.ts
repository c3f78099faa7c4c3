const answered = 'json_valid(history) AND json_array_length(history) > 0'
const times = "iif(json_valid(answerTimes), answerTimes, '[]')"
/** The time of an answer, or its place if there is none. It tells the answers apart, so all devices take the same. */
const timeOrPlace = `max(place.key + 1, coalesce(CAST(json_extract(${times}, place.fullkey) AS INTEGER), 0))`

/** Rows of these kinds are of no use: nothing sends or asks for them. */
const unusedKinds = `kind = 'local id' OR kind LIKE '% begun'
  OR kind IN ('CardDaily', 'CardDaily letter', 'ScoreHistory')`

/** The number of the first upgrade. Each database remembers that of its last one. */
export const firstUpgrade = 24

/**
 * Changes to the learner's data, for what missing tables and columns alone don't tell. Each statement runs once in a
 * database, so new ones must be added at the end. If the learner went back to an earlier version meanwhile, all of them
 * run again. So each one must recognise what an earlier version has stored, and leave alone what it has changed before.
 */
export const learnerUpgrades: readonly string[] = [
  'DROP TABLE IF EXISTS PractisedDay',
  `UPDATE CardProgress SET answerTimes = (
     SELECT json_group_array(CAST(${timeOrPlace} AS TEXT)) FROM json_each(history) AS place)
   WHERE ${answered} AND json_array_length(history) > (
     SELECT count(*) FROM json_each(${times}) WHERE CAST(value AS INTEGER) > 0)`,
  // Whether a card is there tells whether it is due.
  `UPDATE CardProgress SET reviewDate = lastUpdate WHERE reviewDate = '0' AND ${answered}`,
  `DELETE FROM Waiting WHERE ${unusedKinds}`,
  `DELETE FROM Sent WHERE ${unusedKinds}`,
  "DELETE FROM KnownMark WHERE id LIKE 'CardDaily %' OR id LIKE 'ScoreHistory %'",
  // The service knows more about copied cards.
  "UPDATE KnownMark SET mark = 0 WHERE id LIKE 'Topic %'",
]
