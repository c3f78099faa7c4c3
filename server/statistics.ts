import type { Id } from '../src/model/fields'
import type { CardUserStatistic } from '../src/model/records'
import { newCardUserStatistic, withStatistic } from '../src/model/statistics'
import { type Desk, once, reads } from './methods'
import { among } from './rows'

/** The topics that a learner's answers are asked for: some numbers stand for several. */
function aboutTopic(topicId: Id | undefined): [condition: string, ...values: Id[]] {
  if (topicId === undefined) return ['true']
  if (topicId === '0') return ['CAST(topicId AS INTEGER) > 0']
  if (topicId === '-1') return ['CAST(topicId AS INTEGER) < 0']
  return ['topicId = ?', topicId]
}

/** How questions were answered, by the learner and by all. */
export function statistics({ store, tables, rows }: Desk) {
  const { cardStatistics, scoreHistories, scores, statistics } = tables

  /** Adds what a device counted since it last told. */
  function add(userId: string, counted: CardUserStatistic, mark: number) {
    const { topicId = '0', appId = '-1' } = counted
    const total = newCardUserStatistic(userId, topicId, appId)
    const stored = statistics.select('userId = ? AND id = ?', userId, total.id ?? null)[0]
    statistics.save([{ ...withStatistic(stored ?? total, counted), lastUpdate: mark }], mark)
    // The same answers come once more under the skill that they trained.
    if (Number(topicId) <= 0) return
    countForAll(counted, 'corrects', counted.correctIds, mark)
    countForAll(counted, 'incorrects', counted.incorrectIds, mark)
  }

  function countForAll(
    { appId, topicId }: CardUserStatistic,
    column: 'corrects' | 'incorrects',
    cardIds: CardUserStatistic['correctIds'],
    mark: number,
  ) {
    const sql = `INSERT INTO CardStatistic(id, appId, topicId, database, level, ${column}, lastUpdate, mark)
      VALUES(?, ?, ?, ?, 0, 1, ?, ?)
      ON CONFLICT(id) DO UPDATE SET ${column} = ifnull(${column}, 0) + 1,
        lastUpdate = excluded.lastUpdate, mark = excluded.mark`
    for (const [database, ids] of cardIds) {
      for (const id of new Set(ids)) {
        store.run(sql, id, appId ?? null, topicId ?? null, Number(database) || 0, mark, mark)
      }
    }
  }

  return {
    ...reads({
      getCardStatistics: (_caller, { cardIds }) => cardStatistics.select(...among('id', cardIds)),
      getCardUserStatistics(caller, { userId, topicId, appId, since }) {
        const [condition, ...values] = aboutTopic(topicId)
        if (topicId === undefined) caller.mark = store.mark()
        return statistics.select(
          `userId = ? AND appId = ? AND mark > ? AND ${condition}`,
          ...[caller.own(userId), appId ?? null, since ?? -1, ...values],
        )
      },
      getScoreData: (caller, { userId, appId }) =>
        scores.select('userId = ? AND appId = ?', caller.own(userId), appId ?? null)[0],
      getScoreHistories: (caller, { userId, parentId, since }) =>
        rows.changed(caller, scoreHistories, userId, since, { parentId }),
      getScoreHistoriesOfTopics(caller, { userId, parentIds, since }) {
        const own = caller.own(userId)
        const changed = (parentId: Id) =>
          scoreHistories.select(
            'userId = ? AND parentId = ? AND mark > ?',
            ...[own, parentId, since.get(parentId) ?? -1],
          )
        return new Map(parentIds.map(parentId => [parentId, changed(parentId)]))
      },
      getAppScoreHistories: (caller, { userId, appId, since }) =>
        rows.changed(caller, scoreHistories, userId, since, { appId }),
    }),

    ...once({
      updateCardUserStatistics(caller, { counted }) {
        // Several games may have counted the same topic, and each count needs a later mark.
        for (const each of counted) {
          add(caller.signedIn(each.userId ?? '').id, each, store.nextMark())
        }
      },
    }),
  }
}
