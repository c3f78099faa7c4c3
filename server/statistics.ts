/*
 * Keeps answer counts at two levels, one sum per learner and topic and one count per card over all
 * learners, and reads them back together with scores. A device's counts arrive in one call, are
 * grouped by app and topic, and go first into the learner's row and then, for topics above 0, into
 * the shared card rows. All rows written by one call carry the same mark, and most reads compare
 * that mark with the caller's `since` to return only what changed.
 */
import { groupBy } from '../src/model/basics/group'
import { newCardUserStatistic, withStatistics } from '../src/model/learning/statistics'
import type { CardUserStatistic } from '../src/model/records'
import type { Id } from '../src/model/records/fields'
import { once, reads, type ServiceContext } from './methods'
import { among, mapOf } from './rows'

/** Rows per statement, so that none takes long. */
const mostAtOnce = 1000
/** The ids of the vocabulary's words are short numbers. */
const wordLength = 5

/** The condition for a topic id; some ids stand for several topics. */
function aboutTopic(topicId: Id | undefined): [condition: string, ...values: Id[]] {
  // Without a topic nothing is filtered out, while '0' and '-1' cover all positive and all
  // negative topics.
  if (topicId === undefined) return ['true']
  if (topicId === '0') return ['CAST(topicId AS INTEGER) > 0']
  if (topicId === '-1') return ['CAST(topicId AS INTEGER) < 0']
  return ['topicId = ?', topicId]
}

/** How questions were answered, by the learner and by all. */
export function statistics({ content, people, store, tables, rows }: ServiceContext) {
  const { cardStatistics, scoreHistories, scores, statistics } = tables

  /** Adds what a device counted in one topic since it last told. */
  async function add(userId: string, counted: readonly CardUserStatistic[], mark: number) {
    // The first record speaks for the whole list, so the list must not be empty or mix topics or
    // apps.
    const { topicId = '0', appId = '-1' } = counted[0]!
    const total = newCardUserStatistic(userId, topicId, appId)
    const [stored] = await statistics.select('userId = ? AND id = ?', userId, total.id)
    const sum = withStatistics(stored ?? total, counted)
    // The table replaces a row only if `lastUpdate` is later, so the sum takes the new mark as its
    // time.
    await statistics.save([{ ...sum, lastUpdate: mark }], mark)
    // The app sends the same answers again under the skill that they trained.
    if (Number(topicId) <= 0) return
    await countForAll(counted, 'correct', mark)
    await countForAll(counted, 'incorrect', mark)
  }

  async function countForAll(
    counted: readonly CardUserStatistic[],
    how: 'correct' | 'incorrect',
    mark: number,
  ) {
    const { appId, topicId } = counted[0]!
    const column = `${how}s`
    // `WHERE true` keeps SQLite from reading ON CONFLICT as the ON of a join. A row may have only
    // one of the two columns filled, hence the coalesce: null plus 2 becomes 2.
    const sql = `INSERT INTO CardStatistic(id, appId, topicId, database, level, ${column}, lastUpdate, mark)
      SELECT value, ?, ?, CAST(? AS INTEGER), 0, CAST(? AS INTEGER), CAST(? AS INTEGER), CAST(? AS INTEGER)
      FROM json_each(?) WHERE true
      ON CONFLICT(id) DO UPDATE SET ${column} = coalesce(CardStatistic.${column}, 0) + excluded.${column},
        lastUpdate = excluded.lastUpdate, mark = excluded.mark`
    const lists = counted.flatMap(each => [...each[`${how}Ids`]])
    for (const [database, own] of groupBy(lists, ([kind]) => kind)) {
      const times = new Map<Id, number>()
      for (const [, ids] of own) {
        // A card counts once per list, however often the list repeats it: [a, a, b] and [a] give a
        // 2 and b 1.
        for (const id of new Set(ids)) times.set(id, (times.get(id) ?? 0) + 1)
      }
      // Always in the same order, so that two transactions can't deadlock.
      const cards = (await known([...times.keys()])).sort()
      // Cards with the same count share a statement, since it binds a single count for all its
      // ids.
      for (const [count, ids] of groupBy(cards, id => times.get(id)!)) {
        for (let start = 0; start < ids.length; start += mostAtOnce) {
          const part = ids.slice(start, start + mostAtOnce)
          await store.run(sql, appId, topicId, Number(database) || 0, count, mark, mark, part)
        }
      }
    }
  }

  /** Those that exist: invented ones would fill the table. */
  async function known(cardIds: readonly Id[]) {
    const [isOne, values] = among('id', cardIds)
    const own = await store.all<{ id: Id }>(`SELECT id FROM Card WHERE ${isOne}`, values)
    const ownIds = new Set(own.map(({ id }) => id))
    // Short ids pass without a lookup; longer ones must be in the content or in the Card table.
    return cardIds.filter(id => id.length <= wordLength || content.hasCard(id) || ownIds.has(id))
  }

  return {
    ...reads({
      getCardStatistics: (_caller, { cardIds }) => cardStatistics.select(...among('id', cardIds)),
      async getCardUserStatistics(caller, { userId, topicId, appId, since }) {
        const [condition, ...values] = aboutTopic(topicId)
        const own = await caller.own(userId)
        // Only an answer about all topics moves the mark. It is read before the rows, so a change
        // in between is sent twice rather than missed.
        if (topicId === undefined) caller.mark = await store.mark(own)
        return statistics.select(
          `userId = ? AND appId = ? AND mark > ? AND ${condition}`,
          own,
          appId,
          since ?? -1,
          ...values,
        )
      },
      async getScoreData(caller, { userId = '', appId }) {
        const id = (await people.isShown(userId, caller)) ? userId : await caller.own(userId)
        return (await scores.select('userId = ? AND appId = ?', id, appId))[0]
      },
      getScoreHistories: (caller, { userId, parentId, since }) =>
        rows.changed(caller, scoreHistories, userId, since, { parentId }),
      async getScoreHistoriesOfTopics(caller, { userId, parentIds, since }) {
        const own = await caller.own(userId)
        // Each parent has its own `since`; one missing from the map gets all its rows, as marks
        // above -1.
        const changed = (parentId: Id) =>
          scoreHistories.select(
            'userId = ? AND parentId = ? AND mark > ?',
            own,
            parentId,
            since.get(parentId) ?? -1,
          )
        return mapOf(parentIds, changed)
      },
      getAppScoreHistories: (caller, { userId, appId, since }) =>
        rows.changed(caller, scoreHistories, userId, since, { appId }),
    }),

    ...once({
      async updateCardUserStatistics(caller, { counted }) {
        for (const { userId } of counted) caller.signedIn(userId ?? '')
        const { id } = caller.signedIn()
        const mark = await store.nextMark(id)
        // `add` takes app and topic from the first record, so records that differ in either must
        // be separated here.
        const topics = groupBy(counted, ({ appId, topicId }) => `${appId} ${topicId}`)
        for (const each of topics.values()) await add(id, each, mark)
      },
    }),
  }
}
