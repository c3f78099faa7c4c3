import { appId } from '../src/core/edition'
import { beginAsGuest, userId } from '../src/core/session'
import { restoreUser } from '../src/data/account'
import { loadCards } from '../src/data/content/cards'
import { useDatabases } from '../src/data/databases'
import { learner } from '../src/data/learner'
import { practice } from '../src/data/practice'
import { outcomeOf, progressAfter, reviewDaysOf } from '../src/games/engine/outcome'
import { Day } from '../src/model/day'
import type { RecordType } from '../src/model/record'
import {
  Card,
  CardDaily,
  CardData,
  CardProgress,
  CardUserStatistic,
  Profile,
  Topic,
  TopicHistory,
  TopicProgress,
} from '../src/model/records'
import { newCardProgress } from '../src/model/review'
import { insertRow, toRow, type Value } from '../src/model/row'
import { openDatabases } from '../src/storage/open'
import { compare } from './bench'
import { makeCards } from './cards'
import type { Job } from './data-worker'

const parentId = '1600000000000000'
const topicId = '1600000000000001'

export async function measure() {
  const databases = await openDatabases()
  useDatabases(databases)
  beginAsGuest('bench')
  const bare = openBare()

  const topicCards = makeCards(5000).map(card => ({ ...card, parentId }))
  const cardIds = topicCards.map(({ id }) => id!)
  const topic = Topic.create({ id: topicId, childrentIds: [parentId], totalCardNum: 5000 })
  await databases.content.write(
    databases.content.store(Card).saving(topicCards),
    databases.content
      .store(CardData)
      .saving([CardData.create({ id: parentId, parentId, cardIds })]),
    databases.content.store(Topic).saving([topic]),
  )

  const today = Day.start(Date.now())
  const progress = makeCards(50_000).map((card, index) =>
    CardProgress.copy(
      newCardProgress(index < 5000 ? topicCards[index]! : card, userId(), appId()),
      { boxNum: 1 + (index % 5), reviewDate: Day.add(today, index % 100), history: [0, 1, 1] },
    ),
  )
  await databases.learner.store(CardProgress).save(progress)
  await bare({ write: [inserting(Card, topicCards), inserting(CardProgress, progress)] })

  const idsOfProgress = progress.slice(0, 5000).map(({ id }) => id!)
  const oneOf = (ids: string[]): [string, Value[]] => [
    'id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(ids)],
  ]
  const select = (table: string, [where, values]: [string, Value[]]): [string, Value[]] => [
    `SELECT * FROM ${table} WHERE ${where}`,
    values,
  ]
  const opening = await compare(
    () =>
      bare({
        read: [select('Card', oneOf(cardIds)), select('CardProgress', oneOf(idsOfProgress))],
      }),
    () => Promise.all([loadCards(2, cardIds), learner().progress.ofCards(cardIds)]),
  )

  const changes = await playedGame(cardIds)
  const rows = [
    inserting(CardProgress, changes.progress),
    inserting(CardDaily, changes.days),
    inserting(TopicProgress, changes.topics),
    inserting(TopicHistory, changes.histories),
    inserting(CardUserStatistic, changes.counted),
    inserting(Profile, [changes.profile], 'UserProfile'),
  ]
  const saving = await compare(
    () => bare({ write: rows }),
    () => practice.save(changes),
  )

  const ofUser: [string, Value[]] = ['userId = ?', [userId()]]
  const due = `SELECT reviewDate, count(*) FROM CardProgress
    WHERE userId = ? AND appId = ? AND reviewDate >= '1' AND reviewDate < ? GROUP BY reviewDate`
  const until = String(Day.add(today, 1))
  const atStart: [string, Value[]][] = [
    ['SELECT * FROM UserInfo LIMIT 1', []],
    select('UserSetting', ofUser),
    select('UserProfile', ofUser),
    select('CardDaily', ofUser),
    [due, [userId(), appId(), until]],
  ]
  const starting = await compare(
    () => bare({ read: atStart }),
    async () => {
      beginAsGuest('bench')
      await restoreUser()
      await learner().days.today()
    },
  )
  return { opening, saving, starting }
}

/** What a game over 20 cards of the topic changes. */
async function playedGame(cardIds: readonly string[]) {
  const log = {
    userId: userId(),
    appId: appId(),
    topicIds: [topicId],
    topicId,
    answers: cardIds.slice(0, 20).map((cardId, index) => ({
      ...{ cardId, database: 2, topicId, parentId, right: index % 3 > 0, gameType: 3 },
      ...{ skill: '-100', points: 3, time: Date.now() },
    })),
  }
  const before = await practice.loadLearner(log)
  const progress = progressAfter(log, before)
  return outcomeOf(log, before, progress, await practice.loadDays(reviewDaysOf(progress, before)))
}

const inserting = (
  type: RecordType,
  records: readonly object[],
  table = type.name.slice(type.name.lastIndexOf('.') + 1),
): [string, Value[][]] => [insertRow(table, type), records.map(record => toRow(type, record))]

function openBare() {
  const worker = new Worker(new URL('./data-worker.ts', import.meta.url), { type: 'module' })
  return (job: Job) =>
    new Promise((resolve, reject) => {
      worker.onmessage = event => resolve(event.data)
      worker.onerror = event => reject(new Error(event.message))
      worker.postMessage(job)
    })
}
