import { dayMs } from '../../shared/basics/day'
import { groupBy, inParts } from '../../shared/basics/group'
import { newCardUserStatistic, withStatistics } from '../../shared/learning/statistics'
import type { CardUserStatistic } from '../../shared/records'
import { SourceCode } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import { Refused } from '../basics/refused'
import { everyone, learners } from '../callers/caller'
import { loadScoreHistories } from '../data/computed-records'
import { among } from '../store/sql'
import type { ServiceContext } from './context'
import { defineMethods } from './method'

/** Cards per statement, so that none takes long. */
const mostAtOnce = 1000
/** Far more than there are: what counts in one topic is added up for each. */
const mostSources = 100
/** Topics per statement, which may have long lists of cards. */
const topicsAtOnce = 50
/** Cards of one request that count for what others see, who wait meanwhile: far more than a device gathers in a month. */
const mostCounted = 10_000
/** How often a learner's answers to the same question count for what others see. */
const mostOfOne = { most: 20, periodMs: dayMs }

/** The condition for a topic id: 0 stands for all topics, and -1 for all skills, whose ids are negative. */
function aboutTopic(topicId: Id | undefined): [condition: string, ...values: Id[]] {
  if (topicId === undefined) return ['true']
  if (topicId === '0') return ['CAST(topicId AS INTEGER) > 0']
  if (topicId === '-1') return ['CAST(topicId AS INTEGER) < 0']
  return ['topicId = ?', topicId]
}

type InTopic = Pick<CardUserStatistic, 'appId' | 'topicId'>
const topicOf = ({ appId = '-1', topicId = '0' }: InTopic) => `${appId} ${topicId}`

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
      for (const { correctIds, incorrectIds, userId } of counted) {
        caller.signedIn(userId ?? '')
        if (Math.max(correctIds.size, incorrectIds.size) > mostSources) {
          throw new Refused('impossible', 'Cards do not come from so many sources')
        }
      }
      const { id } = caller.signedIn()
      const { store } = context
      const mark = await store.nextMark(id)
      const topics = [...groupBy(counted, topicOf).values()]
      for (const part of inParts(topics, topicsAtOnce)) await add(id, part, mark, context)
      // Others who answer the same questions wait for these rows. So they come last, and in the same order for all.
      const answers = groupBy(await countedForAll(id, topics, context), topicOf)
      const counting = [...answers.keys()].sort()
      await store.nextMarks(counting.map(topic => `answers in ${topic}`))
      for (const topic of counting) {
        for (const each of answers.get(topic)!) await addForAll(each, mark, context)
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

/** Adds what a device counted in each of some topics since it last told. */
async function add(
  userId: string,
  topics: readonly (readonly CardUserStatistic[])[],
  mark: number,
  { tables: { statistics } }: ServiceContext,
) {
  const empty = topics.map(([first]) => {
    const { topicId = '0', appId = '-1' } = first!
    return newCardUserStatistic(userId, topicId, appId)
  })
  const [isOne, ids] = among(
    'id',
    empty.map(({ id }) => id),
  )
  const stored = await statistics.select(`userId = ? AND ${isOne}`, userId, ids)
  const known = new Map(stored.map(total => [total.id, total]))
  const sums = topics.map((counted, index) => {
    const none = empty[index]!
    return { ...withStatistics(known.get(none.id) ?? none, counted), lastUpdate: mark }
  })
  await statistics.save(sums, mark)
}

/** Cards of one topic that were answered equally often in the same way. */
interface CardAnswers extends InTopic {
  readonly column: 'corrects' | 'incorrects'
  readonly database: number
  readonly times: number
  readonly cardIds: readonly Id[]
}

/** What counts of a learner's answers for what others see. */
async function countedForAll(
  userId: string,
  topics: readonly (readonly CardUserStatistic[])[],
  context: ServiceContext,
): Promise<CardAnswers[]> {
  // The app sends the same answers again under the skill that they trained.
  const lists = topics.flatMap(counted => (Number(counted[0]!.topicId) > 0 ? listsOf(counted) : []))
  const wanted = new Map<Id, number>()
  for (const [id, count] of lists.flatMap(({ times }) => [...times])) {
    wanted.set(id, (wanted.get(id) ?? 0) + count)
  }
  const nameOf = (id: Id) => `${userId} answers ${id}`
  const left = new Map<Id, number>()
  for (const ids of inParts([...wanted.keys()].slice(0, mostCounted), mostAtOnce)) {
    const cards = await known(ids, context)
    const names = new Map(cards.map(id => [nameOf(id), wanted.get(id)!]))
    const taken = await context.rateLimits.take(names, mostOfOne)
    for (const id of cards) left.set(id, taken.get(nameOf(id))!)
  }
  return lists.flatMap(({ times, ...about }) => {
    const counts = [...times].map(([id, count]) => {
      const free = left.get(id) ?? 0
      const taken = Math.min(count, free)
      left.set(id, free - taken)
      return [id, taken] as const
    })
    const groups = groupBy(
      counts.filter(([, count]) => count),
      ([, count]) => count,
    )
    return [...groups].map(([count, cards]) => ({
      ...about,
      times: count,
      cardIds: cards.map(([id]) => id),
    }))
  })
}

const sources: readonly number[] = Object.values(SourceCode)

/** How often each card of one topic was answered, right and wrong. */
function listsOf(counted: readonly CardUserStatistic[]) {
  const { appId, topicId } = counted[0]!
  return (['correct', 'incorrect'] as const).flatMap(how => {
    const lists = counted.flatMap(each => [...each[`${how}Ids`]])
    const ofSources = groupBy(lists, ([source]) => sources.find(one => one === Number(source)) ?? 0)
    return [...ofSources].map(([database, own]) => {
      const times = new Map<Id, number>()
      for (const [, ids] of own) {
        for (const id of new Set(ids)) times.set(id, (times.get(id) ?? 0) + 1)
      }
      return { appId, topicId, column: `${how}s` as const, database, times }
    })
  })
}

async function addForAll(
  { appId, cardIds, column, database, times, topicId }: CardAnswers,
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
  return cardIds.filter(id => content.hasCard(id) || ownIds.has(id))
}
