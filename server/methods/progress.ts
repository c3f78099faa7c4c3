/*
 * Serves what learners know of cards and topics, and their record of each day. Reads for devices
 * that keep a copy go through learnerRows.changed with since, and changed records go back through
 * learnerRows.save. Days differ: they are loaded as computed records, and only their status is
 * stored here. Their ids are joined from learner, edition and day in updateTodayCards and taken
 * apart again by ownerOf, so the two must keep the same order and separator.
 */
import { CardDaily, type CardProgress, type MyCardData, TopicProgress } from '../../shared/records'
import { Status } from '../../shared/records/codes'
import { type Caller, everyone, learners } from '../callers/caller'
import { loadDailies, loadDaily, loadDue } from '../data/computed-records'
import { among } from '../store/sql'
import { defineMethods } from './method'

/** A day on which summer time begins. Cards are due at midnight, so no later time belongs to a day. */
const shortestDayMs = 23 * 3_600_000

/** Leaves out the progress with what the learner has deleted. */
const ofExisting = (table: 'Card' | 'Topic', id: string) =>
  `NOT EXISTS (SELECT 1 FROM ${table} WHERE ${table}.id = ${id} AND ${table}.status = ${Status.deleted})`
/**
 * Starts with the placeholder for the learner. As it asks for the absence of a deleted topic,
 * progress stays visible when the Topic table has no row for its topic at all.
 */
const isShown = `userId = ? AND ${ofExisting('Topic', 'TopicProgress.topicId')}`

/** How well a learner knows cards, and when they are due. */
export const cardProgress = defineMethods({
  getCardProgress: {
    way: 'read',
    callers: everyone,
    // The range includes from and excludes to, so that ranges which follow each other count no
    // card twice.
    run: async (caller, { userId, appId, from, to }, { tables }) =>
      tables.cardProgress.select(
        'userId = ? AND appId = ? AND reviewDate >= ? AND reviewDate < ?',
        await caller.own(userId),
        appId,
        from,
        to,
      ),
  },
  getCardsProgress: {
    way: 'read',
    callers: everyone,
    run: (caller, { parentId, userId, appId, since }, { learnerRows, tables }) =>
      learnerRows.changed(caller, tables.cardProgress, userId, since, { appId, parentId }),
  },
  getProgressOfCards: {
    way: 'read',
    callers: everyone,
    async run(caller, { userId, cardIds, appId }, { tables }) {
      const [isOne, values] = among('cardId', cardIds)
      const isAsked = `userId = ? AND appId = ? AND ${isOne}`
      // The values stand in the order of the placeholders: learner, edition, then the card ids,
      // which are bound as one value.
      return tables.cardProgress.select(isAsked, await caller.own(userId), appId, values)
    },
  },
  updateCardProgress: {
    way: 'once',
    callers: learners,
    storesMore: true,
    run: (caller, { records }, { learnerRows }) => learnerRows.save(caller, records),
  },
  getMyCardIdsData: {
    way: 'read',
    callers: everyone,
    run: (caller, { userId, appId, since }, { learnerRows, tables }) =>
      learnerRows.changed(caller, tables.boxes, userId, since, { appId }),
  },
  updateMyCardData: {
    way: 'once',
    callers: learners,
    storesMore: true,
    run: (caller, { records }, { learnerRows }) => learnerRows.save(caller, records),
  },
})

/** What a learner does each day. */
export const days = defineMethods({
  getCardDailies: {
    way: 'read',
    callers: everyone,
    // Without an appId, the days are those of edition '-1', the same default that ownerOf uses.
    run: async (caller, { userId, appId = '-1', firstDay, lastDay }, context) =>
      loadDailies(context, { userId: await caller.own(userId), appId }, firstDay, lastDay),
  },
  getCardDaily: {
    way: 'read',
    callers: everyone,
    // The id is all the device sends, so learner and edition are read from it.
    run: async (caller, { id = '' }, context) => loadDaily(context, await ownerOf(caller, id), id),
  },
  /** Today's record with the cards that are due by the end of the day, late ones too. */
  updateTodayCards: {
    way: 'read',
    callers: everyone,
    // Stores nothing despite its name: the record is put together for the answer, which is why
    // guests may ask for it too.
    async run(caller, { userId, appId = '-1', midnight, day }, context) {
      const owner = { userId: await caller.own(userId), appId }
      // The same midnight as first and last day asks for a single day, which is undefined if there
      // is no record yet.
      const [daily] = await loadDailies(context, owner, midnight, midnight)
      // The limit is midnight plus 82,799,999 ms, just under 23 hours. With a full 24 hours, the
      // cards of the next day would be counted on the day that is an hour shorter.
      const due = await loadDue(context, owner, 1, midnight + shortestDayMs - 1)
      // Id and count replace those of a loaded record as well. Groups of 4 and 6 due cards give
      // 10, and no groups give 0.
      return CardDaily.copy(daily ?? CardDaily.create({ ...owner, date: midnight }), {
        id: [owner.userId, appId, day].join('_'),
        cardNums: due.reduce((sum, { count }) => sum + count, 0),
      })
    },
  },
  /** The status is all of a day that doesn't follow from the answers. */
  updateCardDaily: {
    way: 'write',
    callers: learners,
    storesMore: true,
    async run(caller, { id = '', status }, { store, tables }) {
      const owner = await ownerOf(caller, id)
      // A guest's id that has a clock would be taken.
      caller.signedIn(owner.userId)
      const mark = await store.nextMark(owner.userId)
      // Carries only the id, the owner, the status and the mark, as the rest of a day is computed
      // from the answers. One mark serves as lastUpdate and for the saving.
      await tables.dailies.save(
        [CardDaily.create({ ...owner, id, status, lastUpdate: mark })],
        mark,
      )
    },
  },
})

/** The id of a day begins with its learner and edition. */
async function ownerOf(caller: Caller, id: string) {
  // From '12_5_340' come learner '12' and edition '5', and the rest is ignored. An id without an
  // underscore gets edition '-1'. A learner's id must not contain an underscore itself, or it
  // would be cut short.
  const [userId, appId = '-1'] = id.split('_')
  return { userId: await caller.own(userId), appId }
}

/** How far a learner is with topics. */
export const topicProgress = defineMethods({
  getTopicsProgress: {
    way: 'read',
    callers: everyone,
    run: (caller, { parentId, userId, appId, since }, { learnerRows, tables }) =>
      learnerRows.changed(caller, tables.topicProgress, userId, since, { appId, parentId }),
  },
  getTopicProgressByIds: {
    way: 'read',
    callers: learners,
    run(caller, { ids }, { tables }) {
      const [isOne, values] = among('id', ids)
      // The learner's id is part of the condition, so ids of other people's progress find nothing.
      return tables.topicProgress.select(`userId = ? AND ${isOne}`, caller.signedIn().id, values)
    },
  },
  /** Others see only how far the learner is with each topic. */
  getTopicProgress: {
    way: 'read',
    callers: everyone,
    async run(caller, { userId = '' }, { people, tables }) {
      // An id that belongs to no existing person goes to caller.own as well, which settles whose
      // rows are read. Callers without an account have no id to compare and can only come this
      // way.
      if (userId === caller.account?.id || !(await people.exists(userId))) {
        return tables.topicProgress.select(isShown, await caller.own(userId))
      }
      // Whoever may not see this learner gets an empty list, the same as for a learner without
      // progress.
      if (!(await people.isShown(userId, caller))) return []
      const found = await tables.topicProgress.select(isShown, userId)
      // Builds new records from named fields instead of passing on the stored ones. A field added
      // to TopicProgress later stays hidden from others until it is listed here.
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
  },
  updateTopicProgress: {
    way: 'once',
    callers: learners,
    storesMore: true,
    run: (caller, { records }, { learnerRows }) => learnerRows.save(caller, records),
  },
  getTopicHistories: {
    way: 'read',
    callers: everyone,
    // Histories are narrowed by parentId alone, without an edition.
    run: (caller, { parentId, userId, since }, { learnerRows, tables }) =>
      learnerRows.changed(caller, tables.topicHistories, userId, since, { parentId }),
  },
  updateTopicHistory: {
    way: 'once',
    callers: learners,
    storesMore: true,
    run: (caller, { records }, { learnerRows }) => learnerRows.save(caller, records),
  },
})

/** Records of several kinds at once. */
export const allProgress = defineMethods({
  onloadNewUserDatas: {
    way: 'read',
    callers: everyone,
    async run(caller, { userId, appId, since }, { learnerRows, tables }) {
      const { boxes, cardProgress, topicProgress } = tables
      // The keys 1, 2 and 3 mean topics, cards and boxes, both here and in since. Each kind has
      // its own since, so a device can be up to date with one and behind with another.
      const changes = new Map<number, (TopicProgress | CardProgress | MyCardData)[]>()
      changes.set(
        1,
        await learnerRows.changed(caller, topicProgress, userId, since.get(1), { appId }),
      )
      changes.set(
        2,
        await learnerRows.changed(caller, cardProgress, userId, since.get(2), { appId }),
      )
      changes.set(3, await learnerRows.changed(caller, boxes, userId, since.get(3), { appId }))
      return changes
    },
  },
  updateObjects: {
    way: 'once',
    callers: learners,
    storesMore: true,
    run: (caller, { records }, { learnerRows }) => learnerRows.save(caller, records),
  },
})
