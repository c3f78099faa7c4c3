import { groupBy, inParts } from '../../shared/basics/group'
import { newCardUserStatistic, withStatistics } from '../../shared/learning/statistics'
import type { CardUserStatistic } from '../../shared/records'
import type { Id } from '../../shared/records/fields'
import { everyone, learners } from '../callers/caller'
import { loadScoreHistories } from '../data/computed-records'
import { among } from '../store/sql'
import type { ServiceContext } from './context'
import { defineMethods } from './method'

/** Cards per statement, so that none takes long. */
const mostAtOnce = 1000
/** How often a learner's answers to the same question count for what others see. */
const mostOfOne = { most: 20, periodMs: 86_400_000 }
/** The ids of the vocabulary's words are short numbers. */
const wordLength = 5

/** The condition for a topic id: 0 stands for all topics, and -1 for all skills, whose ids are negative. */
function aboutTopic(topicId: Id | undefined): [condition: string, ...values: Id[]] {
  if (topicId === undefined) return ['true']
  if (topicId === '0') return ['CAST(topicId AS INTEGER) > 0']
  if (topicId === '-1') return ['CAST(topicId AS INTEGER) < 0']
  return ['topicId = ?', topicId]
}

/** How questions were answered, by the learner and by all. */
export const statistics = defineMethods({
  getCardStatistics: {
    way: 'read',
    callers: everyone,
    run: (_caller, { cardIds }, { tables }) =>
      tables.cardStatistics.select(...among('id', cardIds)),
  },
  getCardUserStatistics: {
    way: 'read',
    callers: everyone,
    async run(caller, { userId, topicId, appId, since }, { tables }) {
      const [condition, ...values] = aboutTopic(topicId)
      const own = await caller.own(userId)
      if (topicId === undefined) caller.mark = await caller.markOf(own)
      const isAsked = `userId = ? AND appId = ? AND mark > ? AND ${condition}`
      return tables.statistics.select(isAsked, own, appId, since ?? -1, ...values)
    },
  },
  updateCardUserStatistics: {
    way: 'once',
    callers: learners,
    storesMore: true,
    async run(caller, { counted }, context) {
      for (const { userId } of counted) caller.signedIn(userId ?? '')
      const { id } = caller.signedIn()
      const mark = await context.store.nextMark(id)
      const topics = groupBy(counted, ({ appId, topicId }) => `${appId} ${topicId}`)
      const answers = new Map<string, readonly CardAnswers[]>()
      for (const [topic, each] of topics) {
        await add(id, each, mark, context)
        answers.set(topic, await countedForAll(id, each, context))
      }
      // Others who answer the same questions wait for these rows. So they come last, and in the same order for all.
      const counting = [...topics.keys()].sort().filter(topic => answers.get(topic)!.length)
      await context.store.nextMarks(counting.map(topic => `answers in ${topic}`))
      for (const topic of counting) {
        for (const each of answers.get(topic)!) {
          await addForAll(topics.get(topic)![0]!, each, mark, context)
        }
      }
    },
  },
})

/** The points of learners. */
export const scores = defineMethods({
  getScoreData: {
    way: 'read',
    callers: everyone,
    async run(caller, { userId = '', appId }, { people, tables }) {
      const id = (await people.isShown(userId, caller)) ? userId : await caller.own(userId)
      return (await tables.scores.select('userId = ? AND appId = ?', id, appId))[0]
    },
  },
  getScoreHistories: {
    way: 'read',
    callers: everyone,
    async run(caller, { userId, parentId = '0' }, context) {
      const all = await loadScoreHistories(context, await caller.own(userId))
      return Number(parentId) > 0 ? all.filter(one => one.parentId === parentId) : all
    },
  },
  getScoreHistoriesOfTopics: {
    way: 'read',
    callers: everyone,
    async run(caller, { userId, parentIds }, context) {
      const all = await loadScoreHistories(context, await caller.own(userId))
      return new Map(parentIds.map(id => [id, all.filter(({ parentId }) => parentId === id)]))
    },
  },
  getAppScoreHistories: {
    way: 'read',
    callers: everyone,
    async run(caller, { userId, appId }, context) {
      const all = await loadScoreHistories(context, await caller.own(userId))
      return all.filter(one => one.appId === appId)
    },
  },
})

/** Adds what a device counted in one topic since it last told. */
async function add(
  userId: string,
  counted: readonly CardUserStatistic[],
  mark: number,
  context: ServiceContext,
) {
  const { statistics } = context.tables
  const { topicId = '0', appId = '-1' } = counted[0]!
  const total = newCardUserStatistic(userId, topicId, appId)
  const [stored] = await statistics.select('userId = ? AND id = ?', userId, total.id)
  const sum = withStatistics(stored ?? total, counted)
  await statistics.save([{ ...sum, lastUpdate: mark }], mark)
}

/** Cards that were answered equally often in the same way. */
interface CardAnswers {
  readonly column: 'corrects' | 'incorrects'
  readonly database: number
  readonly times: number
  readonly cardIds: readonly Id[]
}

/** What counts of a learner's answers in one topic for what others see. */
async function countedForAll(
  userId: string,
  counted: readonly CardUserStatistic[],
  context: ServiceContext,
): Promise<CardAnswers[]> {
  // The app sends the same answers again under the skill that they trained.
  if (!(Number(counted[0]!.topicId) > 0)) return []
  const found: CardAnswers[] = []
  for (const how of ['correct', 'incorrect'] as const) {
    const lists = counted.flatMap(each => [...each[`${how}Ids`]])
    for (const [database, own] of groupBy(lists, ([kind]) => kind)) {
      const times = new Map<Id, number>()
      for (const [, ids] of own) {
        for (const id of new Set(ids)) times.set(id, (times.get(id) ?? 0) + 1)
      }
      const cards = await known([...times.keys()], context)
      const nameOf = (id: Id) => `${userId} answers ${id}`
      const wanted = new Map(cards.map(id => [nameOf(id), times.get(id)!]))
      const taken = await context.attempts.take(wanted, mostOfOne)
      for (const [count, cardIds] of groupBy(cards, id => taken.get(nameOf(id))!)) {
        const each = { database: Number(database) || 0, times: count, cardIds }
        if (count) found.push({ column: `${how}s`, ...each })
      }
    }
  }
  return found
}

async function addForAll(
  { appId, topicId }: CardUserStatistic,
  { cardIds, column, database, times }: CardAnswers,
  mark: number,
  { store }: ServiceContext,
) {
  const sql = `INSERT INTO CardStatistic(id, appId, topicId, database, level, ${column}, lastUpdate, mark)
    SELECT value, ?, ?, CAST(? AS INTEGER), 0, CAST(? AS INTEGER), CAST(? AS INTEGER), CAST(? AS INTEGER)
    FROM json_each(?) WHERE true
    ON CONFLICT(id) DO UPDATE SET ${column} = coalesce(CardStatistic.${column}, 0) + excluded.${column},
      lastUpdate = excluded.lastUpdate, mark = excluded.mark`
  for (const part of inParts(cardIds, mostAtOnce)) {
    await store.run(sql, appId, topicId, database, times, mark, mark, part)
  }
}

/** Those that exist: invented ones would fill the table. */
async function known(cardIds: readonly Id[], { content, store }: ServiceContext) {
  const [isOne, values] = among('id', cardIds)
  const own = await store.all<{ id: Id }>(`SELECT id FROM Card WHERE ${isOne}`, values)
  const ownIds = new Set(own.map(({ id }) => id))
  return cardIds.filter(id => id.length <= wordLength || content.hasCard(id) || ownIds.has(id))
}
