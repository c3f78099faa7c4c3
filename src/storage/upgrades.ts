import { reviewDays } from '../../shared/learning/settings'
import { UserSetting } from '../../shared/records'
import { CardType, lastBox } from '../../shared/records/codes'

const isAnswered = 'json_valid(history) AND json_array_length(history) > 0'
const times = "iif(json_valid(answerTimes), answerTimes, '[]')"
const time = `coalesce(CAST(json_extract(${times}, place.fullkey) AS INTEGER), 0)`
/** Times long after the last change come from a clock that was ahead. */
const isAhead = (time: string) => `${time} > CAST(lastUpdate AS INTEGER) + 86400000`
/** The time of an answer, or its place if there is none. All devices and the service take the same. */
const timeOrPlace = `iif(${isAhead(time)},
  CAST(lastUpdate AS INTEGER) - json_array_length(history) + 1 + place.key, max(place.key + 1, ${time}))`

/** The trial ended the reviews of deleted cards, which may come back. */
const isEnded = `reviewDate = '0' AND ${isAnswered}`
/** The usual review interval of a card's box. The learner's own are in another database. */
const days = `CASE min(max(boxNum, 1), ${lastBox})
  ${[1, 2, 3, 4, lastBox].map(box => `WHEN ${box} THEN ${reviewDays(UserSetting.create(), box)}`).join(' ')} END`

/** Nothing sends these. */
const isUnused = `kind = 'local id' OR kind LIKE '% begun'
  OR kind IN ('CardDaily', 'CardDaily letter', 'ScoreHistory')`

/** The number of the first upgrade. Each database remembers that of its last one. */
export const firstUpgrade = 24

/** Brings over what learners have stored who tried the app before its first release. */
const fromTrial = `
  DROP TABLE IF EXISTS PractisedDay;
  DELETE FROM CardDaily;
  DELETE FROM ScoreHistory;
  -- The first boxes had cards without a type.
  UPDATE CardProgress SET cardType = ${CardType.single} WHERE cardType IS NULL;
  UPDATE CardProgress SET answerTimes = (
      SELECT json_group_array(CAST(${timeOrPlace} AS TEXT)) FROM json_each(history) AS place)
    WHERE ${isAnswered} AND json_array_length(history) > (
      SELECT count(*) FROM json_each(${times})
      WHERE CAST(value AS INTEGER) > 0 AND NOT ${isAhead('CAST(value AS INTEGER)')});
  -- Whether a card exists tells whether it is due. The date follows from the last answer. The service may have one by the
  -- learner's own intervals.
  UPDATE KnownMark SET mark = 0 WHERE id LIKE 'CardProgress %'
    AND EXISTS (SELECT 1 FROM CardProgress WHERE ${isEnded});
  UPDATE CardProgress SET reviewDate = 1000 * unixepoch(
      lastUpdate / 1000, 'unixepoch', 'localtime', 'start of day', ${days} || ' days', 'utc')
    WHERE ${isEnded};
  DELETE FROM Waiting WHERE ${isUnused};
  DELETE FROM Sent WHERE ${isUnused};
  DELETE FROM KnownMark WHERE id LIKE 'CardDaily %' OR id LIKE 'ScoreHistory %';
  -- The service has linked more copied cards with the cards of their authors.
  UPDATE KnownMark SET mark = 0 WHERE id LIKE 'Topic %'
    AND (SELECT user_version FROM pragma_user_version) < ${firstUpgrade}`

/**
 * Changes what a database has stored in another form. Each upgrade runs once in a database: add new ones at the end. If
 * the learner went back to an earlier version meanwhile, all run again, so each must find only the old form. Rows that
 * are synchronised need the same change at the service.
 */
export const learnerUpgrades: readonly string[] = [fromTrial]
