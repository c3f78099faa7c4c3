/*
 * Reads and saves what learners did with cards and topics, and counts the cards due today. Most
 * reads go through `rows.changed` with the caller's `since`, or through a select bound to the id
 * from `caller.own`. Only the progress by topic can be read by others, if `people.isShown` agrees,
 * and then in a shortened form. Records of cards pass `byOurClock` on their way to `rows.save`,
 * while the status of a day is updated in place.
 */
import { CardDaily, CardProgress, type MyCardData, TopicProgress } from '../src/model/records'
import type { Id } from '../src/model/records/fields'
import { once, reads, type ServiceContext, writes } from './methods'
import { among } from './rows'

const dayMs = 86_400_000

/** Smaller differences are left alone. */
const fewDays = 14

/**
 * Corrects review dates from a device whose clock is far ahead, which would put reviews off as long. The
 * device gets the new date with its next synchronisation.
 */
function byOurClock(progress: CardProgress): CardProgress {
  const { lastUpdate = 0, reviewDate } = progress
  const daysAhead = Math.round((lastUpdate - Date.now()) / dayMs)
  // Rounding puts the border at 14.5 days: 14.4 days ahead counts as 14 and stays, 14.6 counts as
  // 15 and is corrected. A missing `lastUpdate` counts as 0, far in the past, so nothing changes.
  // A `reviewDate` of 0 or less is no date to move.
  if (daysAhead <= fewDays || reviewDate <= 0) return progress
  // Whole days are taken off, which keeps the time of day. With a clock 20 days ahead, a date 23
  // days from now becomes one 3 days from now.
  return CardProgress.copy(progress, { reviewDate: reviewDate - daysAhead * dayMs })
}

/** What a learner did with cards and topics. */
export function progress({ people, store, tables, rows }: ServiceContext) {
  const { boxes, cardProgress, dailies, topicHistories, topicProgress } = tables

  // `until` itself is excluded, and there is no lower bound but 0, so cards long overdue count
  // too. The query gives a row even when nothing matches, hence the `!`.
  async function dueCards(userId: string, appId: Id | undefined, until: number) {
    const sql = `SELECT count(*) AS count FROM CardProgress
      WHERE userId = ? AND appId = ? AND reviewDate > 0 AND reviewDate < ?`
    return (await store.first<{ count: number }>(sql, userId, appId, until))!.count
  }

  return {
    ...reads({
      // `from` is included and `to` is not, so adjoining periods share no card.
      getCardProgress: async (caller, { userId, appId, from, to }) =>
        cardProgress.select(
          'userId = ? AND appId = ? AND reviewDate >= ? AND reviewDate < ?',
          await caller.own(userId),
          appId,
          from,
          to,
        ),
      getCardsProgress: (caller, { parentId, userId, appId, since }) =>
        rows.changed(caller, cardProgress, userId, since, { appId, parentId }),
      async getProgressOfCards(caller, { userId, cardIds, appId }) {
        const [isOne, values] = among('cardId', cardIds)
        const own = await caller.own(userId)
        return cardProgress.select(`userId = ? AND appId = ? AND ${isOne}`, own, appId, values)
      },
      getMyCardIdsData: (caller, { userId, appId, since }) =>
        rows.changed(caller, boxes, userId, since, { appId }),
      async getCardDailies(caller, { userId, appId, firstDay, lastDay }) {
        const own = await caller.own(userId)
        // Taken before the select: a row that is saved between the two steps then gets a later
        // mark, instead of being covered by this one without being in the answer.
        caller.mark = await store.mark(own)
        return dailies.select(
          'userId = ? AND appId = ? AND date BETWEEN ? AND ?',
          own,
          appId,
          firstDay,
          lastDay,
        )
      },
      async getCardDaily(caller, { id = '' }) {
        // The id starts with the learner's, as `updateTodayCards` builds it. The select still asks
        // for both, so the row must belong to whoever `caller.own` returns.
        const [userId] = id.split('_')
        return (await dailies.select('userId = ? AND id = ?', await caller.own(userId), id))[0]
      },
      getTopicsProgress: (caller, { parentId, userId, appId, since }) =>
        rows.changed(caller, topicProgress, userId, since, { appId, parentId }),
      getTopicrogress(caller, { ids }) {
        const [isOne, values] = among('id', ids)
        return topicProgress.select(`userId = ? AND ${isOne}`, caller.signedIn().id, values)
      },
      /** Others see only how far the learner is with each topic. */
      async getTopicProgress(caller, { userId = '' }) {
        if (userId === caller.account?.id || !(await people.isShown(userId, caller))) {
          return topicProgress.select('userId = ?', await caller.own(userId))
        }
        const found = await topicProgress.select('userId = ?', userId)
        return found.map(({ id, appId, courseId, topicId, categoryName, progress, passed }) =>
          TopicProgress.create({
            id,
            userId,
            appId,
            courseId,
            topicId,
            categoryName,
            progress,
            passed,
          }),
        )
      },
      getTopicHistories: (caller, { parentId, userId, since }) =>
        rows.changed(caller, topicHistories, userId, since, { parentId }),
      async onloadNewUserDatas(caller, { userId, appId, since }) {
        // The numbers 1 to 3 stand for the same kinds of records here as in `since`, so each kind
        // continues from its own mark.
        const changes = new Map<number, (TopicProgress | CardProgress | MyCardData)[]>()
        changes.set(1, await rows.changed(caller, topicProgress, userId, since.get(1), { appId }))
        changes.set(2, await rows.changed(caller, cardProgress, userId, since.get(2), { appId }))
        changes.set(3, await rows.changed(caller, boxes, userId, since.get(3), { appId }))
        return changes
      },
      /** Today's record with the cards that are due by the end of the day, late ones too. */
      async updateTodayCards(caller, { userId, appId, midnight, day }) {
        const own = await caller.own(userId)
        const id = [own, appId, day].join('_')
        const daily =
          (await dailies.select('userId = ? AND id = ?', own, id))[0] ??
          CardDaily.create({ id, userId: own, appId, date: midnight })
        // Counted anew even if the day has a record already, whose other fields stay. Nothing is
        // stored here; the app gets the record as the answer.
        daily.cardNums = await dueCards(own, appId, midnight + dayMs)
        return daily
      },
    }),

    ...once({
      updateObjects: (caller, { records }) => rows.save(caller, records),
    }),

    ...writes({
      updateCardProgress: (caller, { records }) => rows.save(caller, records.map(byOurClock)),
      updateMyCardData: (caller, { records }) => rows.save(caller, records),
      updateTopicProgress: (caller, { records }) => rows.save(caller, records),
      updateTopicHistory: (caller, { records }) => rows.save(caller, records),
      async updateCardDaily(caller, { id = '', status }) {
        // An update alone: if the learner has no such day, nothing is written and no error is
        // raised. The new mark is what lets other devices notice the change.
        const sql = 'UPDATE CardDaily SET status = ?, mark = ? WHERE userId = ? AND id = ?'
        const own = caller.signedIn().id
        await store.run(sql, status, await store.nextMark(own), own, id)
      },
    }),
  }
}
