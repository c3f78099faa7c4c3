import { newCardUserStatistic, withStatistic } from '../src/model/learning/statistics'
import type { CardUserStatistic } from '../src/model/records'
import type { Id } from '../src/model/records/fields'
import { once, reads, type ServiceContext } from './methods'
import { among, mapOf } from './rows'

/** Rows per statement, so that none takes long. */
const mostAtOnce = 1000

/** The condition for a topic id; some ids stand for several topics. */
function aboutTopic(topicId: Id | undefined): [condition: string, ...values: Id[]] {
  if (topicId === undefined) return ['true']
  if (topicId === '0') return ['CAST(topicId AS INTEGER) > 0']
  if (topicId === '-1') return ['CAST(topicId AS INTEGER) < 0']
  return ['topicId = ?', topicId]
}

/** How questions were answered, by the learner and by all. */
export function statistics({ people, store, tables, rows }: ServiceContext) {
  const { cardStatistics, scoreHistories, scores, statistics } = tables

  /** Adds what a device counted since it last told. */
  async function add(userId: string, counted: CardUserStatistic, mark: number) {
    const { topicId = '0', appId = '-1' } = counted
    const total = newCardUserStatistic(userId, topicId, appId)
    const [stored] = await statistics.select('userId = ? AND id = ?', userId, total.id)
    await statistics.save([{ ...withStatistic(stored ?? total, counted), lastUpdate: mark }], mark)
    // The app sends the same answers again under the skill that they trained.
    if (Number(topicId) <= 0) return
    await countForAll(counted, 'corrects', counted.correctIds, mark)
    await countForAll(counted, 'incorrects', counted.incorrectIds, mark)
  }

  async function countForAll(
    { appId, topicId }: CardUserStatistic,
    column: 'corrects' | 'incorrects',
    cardIds: CardUserStatistic['correctIds'],
    mark: number,
  ) {
    const sql = `INSERT INTO CardStatistic(id, appId, topicId, database, level, ${column}, lastUpdate, mark)
      SELECT value, ?, ?, CAST(? AS INTEGER), 0, 1, CAST(? AS INTEGER), CAST(? AS INTEGER)
      FROM json_each(?) WHERE true
      ON CONFLICT(id) DO UPDATE SET ${column} = coalesce(CardStatistic.${column}, 0) + 1,
        lastUpdate = excluded.lastUpdate, mark = excluded.mark`
    for (const [database, ids] of cardIds) {
      // Always in the same order, so that two transactions can't deadlock.
      const cards = [...new Set(ids)].sort()
      for (let start = 0; start < cards.length; start += mostAtOnce) {
        const part = cards.slice(start, start + mostAtOnce)
        await store.run(sql, appId, topicId, Number(database) || 0, mark, mark, part)
      }
    }
  }

  return {
    ...reads({
      getCardStatistics: (_caller, { cardIds }) => cardStatistics.select(...among('id', cardIds)),
      async getCardUserStatistics(caller, { userId, topicId, appId, since }) {
        const [condition, ...values] = aboutTopic(topicId)
        const own = await caller.own(userId)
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
        // Several games may have counted the same topic, and each count needs a later mark.
        for (const each of counted) {
          const { id } = caller.signedIn(each.userId ?? '')
          await add(id, each, await store.nextMark(id))
        }
      },
    }),
  }
}
