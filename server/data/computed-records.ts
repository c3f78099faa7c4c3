import { AppConstants } from '../../shared/basics/constants'
import { Day } from '../../shared/basics/day'
import { groupBy } from '../../shared/basics/group'
import { newUserSetting } from '../../shared/learning/settings'
import {
  type AnswerMark,
  answerMark,
  newCardDaily,
  newScoreHistory,
} from '../../shared/learning/statistics'
import { studyDays } from '../../shared/learning/study-days'
import { dateIn, midnightIn, offsetAt } from '../../shared/learning/time-zones'
import { CardDaily, type CardProgress, ScoreHistory } from '../../shared/records'
import { AnswerResult, CardType, Status } from '../../shared/records/codes'
import type { Id } from '../../shared/records/fields'
import { runYielding } from '../basics/event-loop'
import { among } from '../store/sql'
import type { Store } from '../store/store'
import type { Tables } from '../store/tables'
import type { Content } from './content'

// These records follow from the learner's answers, so they are computed whenever somebody asks for them.

/** Dates can't be much later. */
const latestDay = Date.UTC(9999, 0)

interface Data {
  readonly store: Store
  readonly tables: Tables
  readonly content: Content
}

interface Owner {
  readonly userId: string
  readonly appId: Id
}

/** The number of cards that are due from one time to another, by the midnights for which they are planned. */
export async function loadDue({ store }: Data, owner: Owner, from: number, to: number) {
  const sql = `SELECT reviewDate, count(*) AS count FROM CardProgress
    WHERE userId = ? AND appId = ? AND reviewDate BETWEEN ? AND ?
      AND NOT EXISTS (SELECT 1 FROM Card WHERE Card.id = cardId AND Card.status = ${Status.deleted})
    GROUP BY reviewDate`
  const { appId, userId } = owner
  return store.all<{ reviewDate: number; count: number }>(sql, userId, appId, from, to)
}

/** The days from one midnight to another on which something was or is to be reviewed. */
export async function loadDailies(
  context: Data,
  owner: Owner,
  firstDay: number,
  lastDay: number,
): Promise<CardDaily[]> {
  const { cardProgress, dailies, settings, topics } = context.tables
  const { appId, userId } = owner
  const first = Math.max(firstDay, 0)
  const last = Math.min(lastDay, latestDay)
  // If the clocks change in between, this leads to the first or second hour of each day.
  const offset = Math.min(offsetAt(first), offsetAt(last))
  const isStudied = 'userId = ? AND appId = ? AND lastUpdate >= ?'
  const cards = await cardProgress.select(isStudied, userId, appId, first)
  const [setting = newUserSetting(userId, false)] = await settings.select('userId = ?', userId)
  const isDictionary = 'userId = ? AND importedId = ?'
  const dictionaries = await topics.select(isDictionary, userId, AppConstants.dictionaryTopicMark)
  const learner = {
    setting,
    dictionaryIds: dictionaries.map(({ id }) => id!),
    dateAt: (time: number) => dateIn(offset, time),
  }
  const reviewed = await runYielding(countReviews(cards, first, learner), context.store.begun)
  const days = new Map<number, CardDaily>()
  const add = (date: number, counts: Partial<CardDaily>) => {
    const day = days.get(date) ?? newCardDaily(userId, appId, date)
    days.set(date, CardDaily.copy(day, { ...counts, date: midnightIn(offset, date) }))
  }
  for (const [date, count] of reviewed) {
    if (date <= Day.ofMidnight(last)) add(date, { cardNumsStudied: count })
  }
  for (const { count, reviewDate } of await loadDue(context, owner, first, last)) {
    add(Day.ofMidnight(reviewDate), { cardNums: count })
  }
  const [isOne, ids] = among(
    'id',
    [...days.values()].map(({ id }) => id),
  )
  const stored = await dailies.select(`userId = ? AND ${isOne}`, userId, ids)
  const statusOf = new Map(stored.map(({ id, status }) => [id, status]))
  return [...days.values()].map(day => CardDaily.copy(day, { status: statusOf.get(day.id) ?? 0 }))
}

/** The number of reviews on each date. Yields after each card or passage. */
function* countReviews(
  cards: readonly CardProgress[],
  since: number,
  learner: Parameters<typeof studyDays>[2],
) {
  const counts = new Map<number, number>()
  const isPart = ({ cardType }: CardProgress) => cardType === CardType.part
  const questions = groupBy(cards, card => (isPart(card) ? card.realParentId : card.cardId))
  for (const own of questions.values()) {
    for (const [date, { reviewed }] of studyDays(own, since, learner)) {
      if (reviewed) counts.set(date, (counts.get(date) ?? 0) + reviewed)
    }
    yield
  }
  return counts
}

/** The day with such an id, which ends with its date. */
export async function loadDaily(context: Data, owner: Owner, id: string) {
  const [day = 0, month = 0, year = 0] = id.split('_').at(-1)!.split('/').map(Number)
  const date = new Date(year, month - 1, day).getTime()
  if (!(date > 0 && date < latestDay)) return undefined
  // Where the learner is, reviews are planned for midnight.
  const sql =
    'SELECT min(reviewDate) AS midnight FROM CardProgress WHERE userId = ? AND appId = ? AND reviewDate >= ?'
  const { midnight } = (await context.store.first<{ midnight: number | null }>(
    sql,
    owner.userId,
    owner.appId,
    Day.add(date, -1),
  ))!
  const first = midnightIn(midnight ? offsetAt(midnight) : 0, date)
  return (await loadDailies(context, owner, first, first))[0]
}

/** How the learner answered the exam's tests the first time. Tests without an answer are left out. */
export async function loadScoreHistories(
  { content, tables }: Data,
  userId: string,
): Promise<ScoreHistory[]> {
  const tests = content.tests()
  const [isOne, ids] = among(
    'cardId',
    tests.flatMap(({ questionIds }) => questionIds),
  )
  const answered = await tables.cardProgress.select(`userId = ? AND ${isOne}`, userId, ids)
  const progress = new Map(answered.map(card => [card.cardId, card]))
  return tests.flatMap(({ isHeard, questionIds, topic }) => {
    const cards = questionIds
      .flatMap(id => progress.get(id) ?? [])
      .filter(card => card.history.length)
    if (!cards.length) return []
    const marks = cards.map(({ history }) => answerMark(isHeard, history[0] === AnswerResult.right))
    const count = (mark: AnswerMark) => marks.filter(each => each === mark).length
    const blank = newScoreHistory(userId, topic.id!, topic.parentId!, topic.appId!)
    return ScoreHistory.copy(blank, {
      answerHistories: marks,
      totalAnswer: marks.length,
      listeningCorrect: count('11'),
      readingCorrect: count('01'),
      lastUpdate: Math.max(...cards.map(({ lastUpdate = -1 }) => lastUpdate)),
    })
  })
}
